#include "platform/heap.h"

#include <malloc.h>

namespace korvane {

void keepFreedMemory() {
    constexpr int megabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 256 * megabyte);
    mallopt(M_TRIM_THRESHOLD, 512 * megabyte);
}

} // namespace korvane
