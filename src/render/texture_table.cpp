#include "render/texture_table.h"

namespace korvane {

void releaseTextureSlot(TextureTable& table, int slot) {
    if (getGpuTexture(table, slot)) table.slots[slot].reset();
}

} // namespace korvane
