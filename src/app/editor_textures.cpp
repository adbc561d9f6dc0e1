#include "app/editor_textures.h"

#include "editor/settings.h"
#include "platform/bytes.h"
#include "render/textures.h"

namespace korvane {

void createEditorTextures(RenderDevice& device) {
    constexpr int size = 16;
    for (int axis = 0; axis < 3; ++axis) {
        Bytes pixels;
        for (int i = 0; i < size * size; ++i)
            for (int channel = 0; channel < 4; ++channel)
                pixels.push_back(channel == axis || channel == 3 ? 255 : 0);
        createTextureFromPixels(device, opaqueTexture, textureSlots::axisColours + axis, size, size,
                                {pixels, size, size});
    }
    buildPanelBackgroundTexture(device);
}

void buildPanelBackgroundTexture(RenderDevice& device) {
    constexpr int size = 512;
    Bytes pixels;
    pixels.reserve(size * size * 4);
    for (int y = 0; y < size; ++y) {
        const float white = 1 - float(y) / (2 * size);
        const auto blend = [&](int colour) {
            return uint8_t(float(colour) * (1 - white) + 255 * white);
        };
        for (int x = 0; x < size; ++x)
            pixels.insert(pixels.end(), {blend(settings.panelColorR), blend(settings.panelColorG),
                                         blend(settings.panelColorB), 255});
    }
    createTextureFromPixels(device, opaqueTexture, textureSlots::panelBackground, size, size,
                            {pixels, size, size});
}

} // namespace korvane
