#include "view/panels/panel_picture.h"

#include <utility>

#include "render/render_modes.h"
#include "render/textures.h"

namespace korvane {
namespace {

constexpr Colour labelGrey{0.75f, 0.75f, 0.75f}, white{};

} // namespace

void PanelPicture::add(Layer layer, int texture, const ScreenRect& place, Colour colour) {
    layers_[layer].push_back({texture,
                              {place.x, place.y, place.width, place.height},
                              {colour.red, colour.green, colour.blue}});
}

void PanelPicture::addLabel(const BitmapFont& font, int x, int y, std::string text) {
    labels_.push_back({&font, x, y, std::move(text)});
}

void PanelPicture::drawLayer(RenderDevice& device, Layer layer) const {
    setRenderMode(device, layer == icons ? blendAlpha : blendOff);
    for (const auto& [texture, place, colour] : layers_[layer]) {
        setTextureStage0(device, texture);
        drawScreenQuadColored(device, {place[0], place[1], place[2], place[3]},
                              {colour[0], colour[1], colour[2]});
    }
}

void PanelPicture::draw(RenderDevice& device) const {
    const bool batchWasOpen = std::exchange(device.quadBatchOpen, true);
    for (const Layer layer : {background, titles, boxes, icons}) drawLayer(device, layer);
    setRenderMode(device, blendAlpha);
    for (const auto& [font, x, y, text] : labels_)
        addBitmapText(*font, x, y, text, 1, font == &panelLightFont ? white : labelGrey);
    drawLayer(device, marks);
    setRenderMode(device, blendOff); // draws what waits
    device.quadBatchOpen = batchWasOpen;
}

} // namespace korvane
