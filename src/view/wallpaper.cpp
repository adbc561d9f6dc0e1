#include "view/wallpaper.h"

#include "editor/editor_state.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

struct BackgroundImage {
    std::string path;
    PixelImage picture;        // as the file has it
    int width = 0, height = 0; // of the texture
};

BackgroundImage background;

void readPicture(RenderDevice& device) {
    freeBackgroundImage(device);
    background.path = settings.wallpaperPath;
    if (!isRegularFile(background.path)) return;
    auto picture = loadImageFileByType(background.path);
    if (!picture) return showViewMessage(picture.reason());
    background.picture = std::move(*picture);
    expandGrey(background.picture);
}

void fitToView(RenderDevice& device) {
    const PixelImage& picture = background.picture;
    const int width = background.width = device.width, height = background.height = device.height;
    const float step = float(picture.width) / float(width);
    Bytes pixels;
    pixels.reserve(size_t(width) * height * 4);
    for (int y = 0; y < height; ++y) {
        const size_t row = uint64_t(y) * picture.height / height * picture.width;
        float column = 0;
        for (int x = 0; x < width; ++x, column += step) {
            const size_t texel = row + std::min(uint32_t(column), picture.width - 1);
            for (int channel = 0; channel < 4; ++channel)
                pixels.push_back(channel == 3 ? 255 : picture.pixels[texel * 4 + channel]);
        }
    }
    const RenderSettings settingsBefore = device.settings;
    device.settings.mipChains = false;
    device.settings.clampTextures = true;
    createTextureFromPixels(device, opaqueTexture, textureSlots::wallpaper, width, height,
                            {pixels, width, height});
    device.settings = settingsBefore;
}

} // namespace

void drawBackgroundImage(RenderDevice& device) {
    if (background.path != settings.wallpaperPath) readPicture(device);
    if (background.picture.pixels.empty()) return;
    if (background.width != device.width || background.height != device.height) fitToView(device);

    setRenderMode(device, blendOff);
    setTextureStage0(device, textureSlots::wallpaper);
    // Half a pixel back, so that each texel covers its pixel.
    drawScreenTexturedRect(device, {-0.5f, -0.5f, float(device.width), float(device.height)}, {});
}

void freeBackgroundImage(RenderDevice& device) {
    releaseTextureSlot(device.textureTable, textureSlots::wallpaper);
    background = {};
}

} // namespace korvane
