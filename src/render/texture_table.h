// The device textures of a render device, by slot number.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/device3d/texture.h"

namespace korvane {

// Under the lights of the fixed pipeline.
struct TextureMaterial {
    std::array<float, 4> ambient{1, 1, 1, 1}, diffuse{1, 1, 1, 1}, specular{1, 1, 1, 1};
    int power = 20;
};

constexpr uint8_t solidAlpha = 230; // from here on, a texel hides what lies behind it

struct GpuTexture {
    std::shared_ptr<DeviceTexture> texture; // null when the device refused it
    bool clamp = false;                     // ends at its edge instead of repeating
    bool hasMipChain = false;
    bool isClear = false;                    // each texel lets something through
    std::optional<TextureMaterial> material; // made when a program first asks for it
    std::string nameTag;                     // of its owner
};

// Records stay in place until their slot is released or filled again.
struct TextureTable {
    std::vector<std::unique_ptr<GpuTexture>> slots;
    std::string nameTag; // of new textures, for releaseAllTextureSlots
};

// Null for an empty slot and for numbers outside the table.
inline GpuTexture* getGpuTexture(const TextureTable& table, int slot) {
    return slot >= 0 && slot < static_cast<int>(table.slots.size()) ? table.slots[slot].get()
                                                                    : nullptr;
}
inline std::shared_ptr<DeviceTexture> getSlotD3DTexture(const TextureTable& table, int slot) {
    const GpuTexture* found = getGpuTexture(table, slot);
    return found ? found->texture : nullptr;
}

void releaseTextureSlot(TextureTable& table, int slot);

} // namespace korvane
