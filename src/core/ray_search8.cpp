// On x86 this file is compiled for AVX2, see CMakeLists.txt. Elsewhere only its test calls it.
#include "core/ray_search_loop.h"

namespace korvane {
namespace {

struct EightLanes {
    using Floats = float __attribute__((vector_size(32)));
    using Mask = int32_t __attribute__((vector_size(32)));

    // One for each lane that is true.
    static unsigned bitsOf(Mask mask) {
#ifdef __AVX2__
        return unsigned(__builtin_ia32_movmskps256(Floats(mask)));
#else
        unsigned bits = 0;
        for (int lane = 0; lane < 8; ++lane) bits |= unsigned(mask[lane] & 1) << lane;
        return bits;
#endif
    }
};

} // namespace

template <>
void searchRayTree<8>(uintptr_t root, RaySearch& search) {
    if (search.isAnyEnough)
        searchRayTreeBy<EightLanes, true>(root, search);
    else
        searchRayTreeBy<EightLanes, false>(root, search);
}

} // namespace korvane
