#include "render/textures.h"

#include <algorithm>

#include "render/primitives.h"
#include "render/render_log.h"

namespace korvane {
namespace {

bool isClear(const TextureImage& image) {
    const size_t size = size_t(image.width) * size_t(image.height) * 4;
    if (size == 0 || image.pixels.size() < size) return false;
    uint8_t most = 0;
    for (size_t i = 3; i < size; i += 4) most = std::max(most, image.pixels[i]);
    return most < solidAlpha;
}

bool isTarget(int texture) { return texture < 0 && texture >= -maxRenderTargets; }

// What waits is drawn with the texture that was bound for it, also when its slot has another now.
void bindTexture(RenderDevice& device, int stage, int texture) {
    auto found = findTexture(device, texture);
    if (found != device.d3dDevice->texture(stage)) flushQuadBatch(device);
    device.d3dDevice->setTexture(stage, std::move(found));
    if (const auto sampling = findSampling(device, texture))
        device.d3dDevice->setSampling(stage, *sampling);
    if (isTarget(texture))
        for (const SamplerState state : {SAMP_MAGFILTER, SAMP_MINFILTER})
            device.d3dDevice->setSamplerState(stage, state, TEXF_LINEAR);
}

} // namespace

void createTextureFromPixels(RenderDevice& device, int flags, int slot, int width, int height,
                             const TextureImage& image) {
    if (slot < 0 || slot >= textureSlots::count) return;
    const RenderSettings& settings = device.settings;
    const int maxSize = settings.maxTextureSize;

    auto record = std::make_unique<GpuTexture>();
    record->nameTag = device.textureTable.nameTag;
    record->clamp = settings.clampTextures;
    record->hasMipChain = settings.mipChains;
    record->isClear = flags & alphaTexture && isClear(image);
    record->texture = createTextureOfImage({.width = std::min(width, maxSize),
                                            .height = std::min(height, maxSize),
                                            .alpha = (flags & alphaTexture) != 0,
                                            .mipChain = record->hasMipChain,
                                            .sixteenBits = settings.textures32Bit == 0,
                                            .dither = (flags & ditheredTexture) != 0},
                                           image);

    if (!record->texture)
        writeRenderLog("texture " + std::to_string(slot) + " of " + std::to_string(width) + " x " +
                       std::to_string(height) + " cannot be made and stays white");

    auto& slots = device.textureTable.slots;
    if (slot >= static_cast<int>(slots.size())) slots.resize(slot + 1);
    slots[slot] = std::move(record);
}

int createTextureFromImage(RenderDevice& device, int flags, int width, int height,
                           const TextureImage& image) {
    int slot = textureSlots::firstFree;
    while (getGpuTexture(device.textureTable, slot)) ++slot;
    if (slot >= textureSlots::count) return -1;
    createTextureFromPixels(device, flags, slot, width, height, image);
    return slot;
}

bool replaceTextureRect(RenderDevice& device, int slot, int width, int height, TexelRect part,
                        PixelView partPixels) {
    GpuTexture* found = getGpuTexture(device.textureTable, slot);
    DeviceTexture* texture = found ? found->texture.get() : nullptr;
    if (!texture || texture->width() != width || texture->height() != height) return false;
    found->isClear = false;
    copyImageToTextureRGBA(*texture, part.left, part.top, part.right - part.left,
                           part.bottom - part.top, partPixels);
    if (found->hasMipChain) renewSmallerLevels(*texture, part);
    return true;
}

std::shared_ptr<DeviceTexture> findTexture(const RenderDevice& device, int texture) {
    return isTarget(texture) ? device.renderTargets[-texture - 1].texture
                             : getSlotD3DTexture(device.textureTable, texture);
}

std::shared_ptr<DeviceTexture> findLightmapPage(const RenderDevice& device, int page) {
    const auto& pages = device.lightmapAtlas.lightmapTable;
    return page >= 0 && page < static_cast<int>(pages.size()) ? pages[page].texture : nullptr;
}

std::optional<TextureSampling> findSampling(const RenderDevice& device, int texture) {
    if (isTarget(texture)) return TextureSampling{.clamp = true, .mipFilter = false};
    const GpuTexture* found = getGpuTexture(device.textureTable, texture);
    if (!found) return std::nullopt;
    return TextureSampling{.clamp = found->clamp,
                           .mipFilter = found->hasMipChain && device.settings.mipFiltering != 0};
}

void setTextureStage0(RenderDevice& device, int texture) {
    bindTexture(device, 0, texture);
    device.stage0Texture = texture;
}

void setTextureStage1(RenderDevice& device, int texture) {
    bindTexture(device, 1, texture);
    device.stage1Texture = texture;
}

TextureMaterial* getTextureMaterial(RenderDevice& device, int slot) {
    GpuTexture* found = getGpuTexture(device.textureTable, slot);
    if (!found) return nullptr;
    if (!found->material) found->material.emplace();
    return &*found->material;
}

void releaseAllTextureSlots(TextureTable& table) {
    for (auto& slot : table.slots)
        if (slot && (table.nameTag.empty() || slot->nameTag == table.nameTag)) slot = nullptr;
}

} // namespace korvane
