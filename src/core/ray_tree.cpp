#include "core/ray_tree.h"

#include <bit>
#include <cmath>
#include <utility>

#include "core/ray_tree_layout.h"

namespace korvane {
namespace {

// The tests in single precision only sort out: they pass all that rounding leaves in doubt.
constexpr float doubt = 2e-6f;

// One bit for each lane that is true.
unsigned lanesOf(Mask4 mask) {
#ifdef __SSE__
    return unsigned(__builtin_ia32_movmskps(Floats4(mask)));
#else
    return (mask[0] & 1) | (mask[1] & 2) | (mask[2] & 4) | (mask[3] & 8);
#endif
}

// A segment in the form in which four boxes or four triangles are tested at once.
class Probe {
public:
    Probe(Vec3 p0, Vec3 p1) {
        constexpr float least = 1e-30f; // its reciprocal is a number
        for (int axis = 0; axis < 3; ++axis) {
            const float way = p1[axis] - p0[axis];
            const float reciprocal = 1 / (std::abs(way) < least ? least : way);
            start_[axis] = spread4(p0[axis]);
            way_[axis] = spread4(way);
            reciprocal_[axis] = spread4(reciprocal);
            nearSide_[axis] = 2 * axis + (reciprocal < 0);
            length_ += std::abs(way);
        }
    }

    bool isFinite() const { return std::isfinite(length_); }

    // The boxes that it enters up to the parameter `reach`, and where.
    unsigned enters(const RayTreeLayout::Node& node, float reach, Floats4& entry) const {
        Floats4 exit = spread4(reach);
        entry = Floats4{};
        for (int axis = 0; axis < 3; ++axis) {
            const int side = nearSide_[axis];
            entry = max4(entry, (node.sides[side] - start_[axis]) * reciprocal_[axis]);
            exit = min4(exit, (node.sides[side ^ 1] - start_[axis]) * reciprocal_[axis]);
        }
        entry *= 1 - doubt;
        return lanesOf(entry <= exit);
    }

    // The triangles that its line may run through from one of these sides.
    unsigned mayCross(const RayTreeLayout::Leaf& leaf, RaySides sides) const {
        Floats4 toB[3], toC[3], toStart[3], size{}, distance{};
        for (int axis = 0; axis < 3; ++axis) {
            toB[axis] = leaf.corners[1][axis] - leaf.corners[0][axis];
            toC[axis] = leaf.corners[2][axis] - leaf.corners[0][axis];
            toStart[axis] = start_[axis] - leaf.corners[0][axis];
            size += abs4(toB[axis]) + abs4(toC[axis]);
            distance += abs4(toStart[axis]);
        }
        // The weights of B and C where the line meets the plane, times `whole`.
        Floats4 b{}, c{}, whole{};
        for (int axis = 0; axis < 3; ++axis) {
            const int next = (axis + 1) % 3, last = (axis + 2) % 3;
            const Floats4 moment = toStart[next] * way_[last] - toStart[last] * way_[next];
            b -= moment * toC[axis];
            c += moment * toB[axis];
            whole += (toB[next] * toC[last] - toB[last] * toC[next]) * way_[axis];
        }
        const Mask4 sign = Mask4(whole) & INT32_MIN;
        b = Floats4(Mask4(b) ^ sign);
        c = Floats4(Mask4(c) ^ sign);
        const Floats4 slack = (distance + size) * size * (length_ * doubt);
        Mask4 may = (min4(b, c) >= -slack) & (b + c <= abs4(whole) + slack);
        if (sides != RaySides::both) may &= (sides == RaySides::front ? whole : -whole) >= -slack;
        return lanesOf(may);
    }

private:
    Floats4 start_[3], way_[3], reciprocal_[3];
    int nearSide_[3];
    float length_ = 0;
};

// Rare beside the search, whose registers it would take.
[[gnu::noinline]] std::optional<RayHit> crossInLeaf(const RayTreeLayout::Leaf& leaf, int place,
                                                    Vec3 p0, Vec3 p1, RaySides sides) {
    TriangleCorners corners;
    for (int k = 0; k < 3; ++k)
        corners[k] = {leaf.corners[k][0][place], leaf.corners[k][1][place],
                      leaf.corners[k][2][place]};
    const auto crossing = segmentCrossesTriangle(corners, p0, p1);
    if (!crossing || sides == (crossing->fromFront ? RaySides::back : RaySides::front)) return {};
    return RayHit{*crossing, leaf.triangles[place]};
}

bool comesBefore(const RayHit& a, const RayHit& b) {
    return a.parameter < b.parameter || (a.parameter == b.parameter && a.triangle < b.triangle);
}

enum class Wanted { nearest, any };

template <Wanted wanted>
std::optional<RayHit> search(const RayTreeLayout* tree, Vec3 p0, Vec3 p1, RaySides sides,
                             const RayFilter& counts) {
    const Probe probe(p0, p1);
    if (!tree || tree->nodes.empty() || !probe.isFinite()) return {};

    struct Waiting {
        uint32_t child;
        float entry;
    };
    Waiting waiting[RayTreeLayout::maxDepth * RayTreeLayout::width];
    Waiting* end = waiting;

    std::optional<RayHit> best;
    float reach = 1;
    uint32_t child = 0;
    for (;;) {
        if (child & RayTreeLayout::leafBit) {
            const RayTreeLayout::Leaf& leaf = tree->leaves[child & ~RayTreeLayout::leafBit];
            for (unsigned lanes = probe.mayCross(leaf, sides); lanes; lanes &= lanes - 1) {
                const auto hit = crossInLeaf(leaf, std::countr_zero(lanes), p0, p1, sides);
                if (!hit || (best && !comesBefore(*hit, *best)) || (counts && !counts(*hit)))
                    continue;
                if constexpr (wanted == Wanted::any) return hit;
                best = hit;
                reach = hit->parameter;
            }
        } else {
            const RayTreeLayout::Node& node = tree->nodes[child];
            Floats4 entry;
            if (unsigned lanes = probe.enters(node, reach, entry)) {
                // The nearest child is next, since a hit in it spares the others.
                int next = std::countr_zero(lanes);
                Waiting* const first = end;
                while (lanes &= lanes - 1) {
                    int later = std::countr_zero(lanes);
                    Waiting* slot = end++;
                    if constexpr (wanted == Wanted::nearest) {
                        if (entry[later] < entry[next]) std::swap(later, next);
                        for (; slot != first && slot[-1].entry < entry[later]; --slot)
                            *slot = slot[-1];
                    }
                    *slot = {node.children[later], entry[later]};
                }
                child = node.children[next];
                continue;
            }
        }
        do {
            if (end == waiting) return best;
        } while ((--end)->entry > reach);
        child = end->child;
    }
}

} // namespace

RayTree::RayTree(std::span<const TriangleCorners> triangles)
    : layout_(std::make_shared<RayTreeLayout>(layOutRayTree(triangles))) {}

std::optional<RayHit> RayTree::nearest(Vec3 p0, Vec3 p1, RaySides sides,
                                       const RayFilter& counts) const {
    return search<Wanted::nearest>(layout_.get(), p0, p1, sides, counts);
}

bool RayTree::isBlocked(Vec3 p0, Vec3 p1, RaySides sides, const RayFilter& counts) const {
    return search<Wanted::any>(layout_.get(), p0, p1, sides, counts).has_value();
}

std::vector<TriangleCorners> trianglesOf(const Object& object, Vec3 Vertex::*position) {
    std::vector<TriangleCorners> triangles;
    triangles.reserve(object.faces.size());
    for (const Face& face : object.faces)
        triangles.push_back(cornersOfFace(object, face, position));
    return triangles;
}

} // namespace korvane
