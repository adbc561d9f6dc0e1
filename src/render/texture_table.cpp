#include "render/texture_table.h"

namespace korvane {

void releaseTextureSlot(TextureTable& table, int slot) {
    if (getGpuTexture(table, slot)) table.slots[slot].reset();
}

void releaseAllTextureSlots(TextureTable& table) {
    for (auto& slot : table.slots)
        if (slot && (table.nameTag.empty() || slot->nameTag == table.nameTag)) slot.reset();
}

} // namespace korvane
