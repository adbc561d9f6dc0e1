#include "core/ray_search_loop.h"

namespace korvane {
namespace {

struct FourLanes {
    using Floats = float __attribute__((vector_size(16)));
    using Mask = int32_t __attribute__((vector_size(16)));

    // One for each lane that is true.
    static unsigned bitsOf(Mask mask) {
#ifdef __SSE__
        return unsigned(__builtin_ia32_movmskps(Floats(mask)));
#else
        return (mask[0] & 1) | (mask[1] & 2) | (mask[2] & 4) | (mask[3] & 8);
#endif
    }
};

} // namespace

template <>
void searchRayTree<4>(uintptr_t root, RaySearch& search) {
    if (search.isAnyEnough)
        searchRayTreeBy<FourLanes, true>(root, search);
    else
        searchRayTreeBy<FourLanes, false>(root, search);
}

} // namespace korvane
