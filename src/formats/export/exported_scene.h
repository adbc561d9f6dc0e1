// What the writers of whole scenes read.
#pragma once

#include <span>
#include <vector>

#include "core/object.h"
#include "formats/images/texture_slot.h"

namespace korvane {

struct ExportedScene {
    std::vector<const Object*> worldObjects{}, addedObjects{};
    std::span<const TextureSlot> textureSlots{};

    // Null for a number without a picture; such a face is white.
    const TextureSlot* findTexture(int number) const {
        if (number < 0 || size_t(number) >= textureSlots.size()) return nullptr;
        const TextureSlot& slot = textureSlots[number];
        return slot.used && !slot.pixels.empty() ? &slot : nullptr;
    }
};

} // namespace korvane
