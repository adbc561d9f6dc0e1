#include "app/texture_strip.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "app/commands.h"
#include "app/dialogs/textures_dialog.h"
#include "app/editor_windows.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "render/preview_bitmaps.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int thumbnailSize = 96, thumbnailStep = 112, margin = 16, top = 28;

std::vector<GdiPreview> thumbnails;

// All but the thumbnails that decides what the strip shows.
using StripLook = std::array<int, 7>;
std::optional<StripLook> shownLook;

// White at the upper edge, half the panel colour from a sixth of the height on.
uint32_t backgroundColour(int row, int height) {
    const float white = std::max(0.5f, 1 - float(row * 128 / height) / 40);
    const auto blend = [&](int colour) {
        return uint32_t(float(colour) * (1 - white) + 255 * white);
    };
    return blend(settings.panelColorR) << 16 | blend(settings.panelColorG) << 8 |
           blend(settings.panelColorB);
}

class Canvas {
public:
    explicit Canvas(Window& window)
        : window_(window), size_(window.size()), pixels_(window.beginPaint()) {}
    ~Canvas() { window_.endPaint(); }

    // `colourAt` gets the place inside the rectangle.
    template <class ColourAt>
    void fill(const Area& area, ColourAt colourAt) {
        const int right = std::min(area.x + area.width, size_.width);
        const int bottom = std::min(area.y + area.height, size_.height);
        for (int y = std::max(area.y, 0); y < bottom; ++y)
            for (int x = std::max(area.x, 0); x < right; ++x)
                pixels_[size_t(y) * size_.width + x] = colourAt(x - area.x, y - area.y);
    }

private:
    Window& window_;
    PixelSize size_;
    std::span<uint32_t> pixels_;
};

Area squareAround(int thumbnail, int border) {
    const int size = thumbnailSize + 2 * border;
    return {editor.thumbnailScroll + thumbnailStep * thumbnail + margin - border, top - border,
            size, size};
}

} // namespace

void showTextureStrip(bool shown) {
    editor.texturePanelVisible = shown;
    layoutChildWindows();
    rebuildTextureThumbnails();
    if (shown &&
        margin + thumbnailStep * int(thumbnails.size()) > windows->texturesWindow.size().width)
        showViewMessage("There are more textures: the wheel moves the strip.");
}

void rebuildTextureThumbnails() {
    thumbnails.clear();
    shownLook.reset();
    editor.thumbnailSlots.clear();
    editor.thumbnailScroll = 0;
    editor.pluginTextureIndex = -1; // the mark follows its texture when others come or go
    editor.paintRequested = true;
    if (!editor.texturePanelVisible) return;
    for (int slot = 0; slot < sceneTextureCount; ++slot) {
        const TextureSlot& texture = theScene.textureSlots[slot];
        if (!texture.used || texture.pixels.empty()) continue;
        if (slot == editor.thumbnailTextureSlot) editor.pluginTextureIndex = int(thumbnails.size());
        editor.thumbnailSlots.push_back(slot);
        thumbnails.push_back(
            createGdiPreviewBitmap(thumbnailSize, thumbnailSize,
                                   {texture.pixels, int(texture.width), int(texture.height)}));
    }
}

void paintTextureStrip() {
    if (!editor.texturePanelVisible) return;
    const auto [width, height] = windows->texturesWindow.size();
    const StripLook look{width,
                         height,
                         editor.thumbnailScroll,
                         editor.pluginTextureIndex,
                         settings.panelColorR,
                         settings.panelColorG,
                         settings.panelColorB};
    if (std::exchange(shownLook, look) == look) return;
    Canvas canvas(windows->texturesWindow);
    canvas.fill({0, 0, width, height},
                [height = height](int, int y) { return backgroundColour(y, height); });
    for (int i = 0; i < int(thumbnails.size()); ++i) {
        if (i == editor.pluginTextureIndex)
            canvas.fill(squareAround(i, 8), [](int, int) { return 0xFF0000; });
        canvas.fill(squareAround(i, 1), [](int, int) { return 0xFFFFFF; });
        canvas.fill(squareAround(i, 0), [&](int x, int y) {
            return thumbnails[i].pixels[size_t(y) * thumbnailSize + x];
        });
    }
}

void scrollTextureStrip(int distance) {
    editor.thumbnailScroll = std::min(0, editor.thumbnailScroll + distance);
    editor.paintRequested = true;
}

void turnWheelOverTextureStrip(int distance) {
    const int end = margin + thumbnailStep * int(thumbnails.size());
    const int left = windows->texturesWindow.size().width - end - editor.thumbnailScroll;
    scrollTextureStrip(std::max(distance, std::min(left, 0)));
}

void pressThumbnail() {
    const int x = cursorPosition(windows->texturesWindow).x;
    const int index = (x - editor.thumbnailScroll - margin) / thumbnailStep;
    const bool valid = index < int(editor.thumbnailSlots.size());
    const bool again = std::exchange(editor.pluginTextureIndex, valid ? index : -1) == index;
    const bool afterClick = std::exchange(editor.thumbnailClickState, false);
    editor.thumbnailTextureSlot = valid ? editor.thumbnailSlots[index] : -1;
    if (!valid) return;
    editor.textureDragActive = !(afterClick && again);
    if (editor.textureDragActive) return;
    editor.mouseButtonState = false;
    currentTextureIndex = editor.thumbnailTextureSlot;
    postCommand(CommandId::textureModifier);
}

} // namespace korvane
