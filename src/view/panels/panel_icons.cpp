#include "view/panels/panel_icons.h"

#include <algorithm>

#include "editor/editor_state.h"
#include "editor/settings.h"
#include "formats/images/png.h"
#include "platform/files.h"
#include "render/textures.h"
#include "view/panels/panel_picture.h"

namespace korvane {
namespace {

// The slot of the new texture, or -1.
int readIcon(RenderDevice& device, const std::string& name) {
    const std::string folder = "Icons" + std::to_string(settings.iconSet + 1);
    const auto image = readPngFile(programFolder() + "/" + folder + "/" + name);
    if (!image || image->grey || !image->hasPixels()) {
        showViewMessage(folder + "/" + name + ": " +
                        (image ? "the picture has no colours" : image.reason()));
        return -1;
    }
    const int width = static_cast<int>(image->width), height = static_cast<int>(image->height);
    return createTextureFromImage(device, alphaTexture, width, height,
                                  {image->pixels, width, height});
}

} // namespace

int findPanelIcon(const Panel& panel, std::string_view name) {
    int texture = -1;
    if (!name.empty())
        for (const PanelIcon& icon : panel.icons)
            if (icon.name == name) texture = icon.texture;
    return texture;
}

void loadPanelIcon(Panel& panel, const std::string& name) {
    const auto isIt = [&](const PanelIcon& icon) { return icon.name == name; };
    if (name.empty() || std::any_of(panel.icons.begin(), panel.icons.end(), isIt)) return;
    panel.icons.push_back({name, readIcon(*panel.device, name)});
}

void releasePanelIconTextures(Panel& panel) {
    for (const PanelIcon& icon : panel.icons)
        if (icon.texture >= 0) releaseTextureSlot(panel.device->textureTable, icon.texture);
    panel.icons.clear();
    ++panelPictureEdition;
}

} // namespace korvane
