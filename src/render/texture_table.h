// The device textures of a render device, by slot number.
#pragma once

#include <memory>
#include <vector>

#include "platform/device3d/texture.h"

namespace korvane {

struct GpuTexture {
    std::shared_ptr<DeviceTexture> texture; // null when the device refused it
    bool clamp = false;                     // ends at its edge instead of repeating
    bool hasMipChain = false;
};

// Records stay in place until their slot is released or filled again.
struct TextureTable {
    std::vector<std::unique_ptr<GpuTexture>> slots;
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
