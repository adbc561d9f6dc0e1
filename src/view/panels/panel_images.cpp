#include "view/panels/panel_images.h"

#include "editor/editor_state.h"
#include "editor/settings.h"
#include "formats/images/png.h"
#include "platform/files.h"
#include "render/textures.h"
#include "view/panels/panel_icons.h"
#include "view/panels/panel_picture.h"

namespace korvane {
namespace {

constexpr int whiteSlot = 0, titleSlot = 1;

void setPanelTexture(int slot, int size, PixelView pixels, int width, int height) {
    createTextureFromPixels(panelRenderDevice, opaqueTexture, slot, size, size,
                            {pixels, width, height});
}

void setPlainTexture(int slot, int red, int green, int blue) {
    constexpr int size = 32;
    Bytes pixels;
    for (int i = 0; i < size * size; ++i)
        for (const int channel : {red, green, blue, 255})
            pixels.push_back(static_cast<uint8_t>(channel));
    setPanelTexture(slot, size, pixels, size, size);
}

// White at the top, half way to the panel colour at the bottom, with white edges.
void setTitleTexture() {
    constexpr int size = 512;
    Bytes pixels;
    pixels.reserve(size * size * 4);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const bool edge = x == 0 || x >= size - 2;
            const float white = edge ? 1 : 1 - y / 1024.0f;
            for (const int channel :
                 {settings.panelColorR, settings.panelColorG, settings.panelColorB})
                pixels.push_back(static_cast<uint8_t>(channel * (1 - white) + 255 * white));
            pixels.push_back(255);
        }
    setPanelTexture(titleSlot, size, pixels, size, size);
}

void setBackgroundTexture() {
    const std::string path = programFolder() + "/panels.png";
    if (isRegularFile(path))
        if (const auto image = readPngFile(path); image && !image->grey && image->hasPixels())
            return setPanelTexture(panelBackgroundSlot, 512, image->pixels,
                                   static_cast<int>(image->width), static_cast<int>(image->height));
    setPlainTexture(panelBackgroundSlot, settings.panelColorR, settings.panelColorG,
                    settings.panelColorB);
}

} // namespace

Result<void> loadPanelImages() {
    ++panelPictureEdition;
    setPlainTexture(whiteSlot, 255, 255, 255);
    setTitleTexture();
    setBackgroundTexture();
    for (int i = 0; i < panelList.count(); ++i)
        if (Panel& panel = *panelList.at(i); panel.device) releasePanelIconTextures(panel);
    const auto fonts = buildPanelFonts(panelRenderDevice);
    if (fonts) return {};
    showViewMessage("Fonts/font5.png is missing or damaged.");
    return buildPlainPanelFonts(panelRenderDevice);
}

} // namespace korvane
