#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {

PanelRowList metaballsRows() {
    using Id = CommandId;
    return {
        heading("Create metaballs"),
        buttons(PANEL_VOID, {{"Add", Id::createMetaball, "addm.png"},
                             {"Sub", Id::createSubMetaball, "subm.png"}}),
        heading("Compilation"),
        buttons(PANEL_VOID, {{"Compile the metaballs", Id::compileMetaballs}}),
        heading("Parameters"),
        slider("Div", 0, 100, editor.metaballDivisions),
    };
}

} // namespace korvane
