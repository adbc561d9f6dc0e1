// The panel column, which is painted with every picture of the view.
#include "compare.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_column.h"
#include "view/panels/panel_images.h"
#include "view/panels/panel_picture.h"

namespace korvane::bench {
namespace {

const Group panels("panels", [] {
    if (!initRenderDevice(panelRenderDevice, 290, 857)) return;
    if (!defineBuiltinPanels() || !loadPanelImages()) return;
    for (int i = 0; i < panelList.count(); ++i) panelList.at(i)->open = true;
    panelScroll = -700;                               // a full window of buttons
    for (int i = 0; i < 100; ++i) paintPanelColumn(); // until all have opened
    measure("paint the panels, nothing new", paintPanelColumn);
    measure("paint the panels, all open", [] {
        ++panelPictureEdition;
        paintPanelColumn();
        panelRenderDevice.d3dDevice->readTarget(); // as the window does
    });
    releasePanels();
    releaseRenderDevice(panelRenderDevice);
});

} // namespace
} // namespace korvane::bench
