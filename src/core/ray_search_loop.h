// The loop of a search in a ray tree, for the files that compile it with as many lanes as a kind of
// processor has. It calls no inline function of others: the linker could take that copy for all.
#pragma once

#include "core/ray_search.h"

namespace korvane {

// The tests in single precision only sort out: they pass all that rounding leaves in doubt.
template <class Lanes>
class RayProbe {
public:
    using Floats = typename Lanes::Floats;
    using Mask = typename Lanes::Mask;
    static constexpr int width = sizeof(Floats) / sizeof(float);
    static constexpr float doubt = 2e-6f;

    explicit RayProbe(const RaySearch& search) : length_(search.length), sides_(search.sides) {
        for (int axis = 0; axis < 3; ++axis) {
            start_[axis] = Floats{} + search.start[axis];
            way_[axis] = Floats{} + search.way[axis];
            reciprocal_[axis] = Floats{} + search.reciprocal[axis];
            early_[axis] = reciprocal_[axis] * (1 - doubt);
            nearSide_[axis] = search.nearSide[axis];
        }
    }

    // The boxes that it enters up to the parameter `reach`, and where.
    unsigned enters(const RayNode<width>& node, float reach, Floats& entry) const {
        Floats exit = Floats{} + reach;
        entry = Floats{};
        for (int axis = 0; axis < 3; ++axis) {
            const int side = nearSide_[axis];
            const Floats in = (lanesAt(node.sides[side]) - start_[axis]) * early_[axis];
            const Floats out = (lanesAt(node.sides[side ^ 1]) - start_[axis]) * reciprocal_[axis];
            entry = entry < in ? in : entry;
            exit = out < exit ? out : exit;
        }
        return Lanes::bitsOf(entry <= exit);
    }

    // The triangles that it may run through up to the parameter `reach`, from a side that counts.
    unsigned mayCross(const RayLeaf<width>& leaf, float reach) const {
        Floats toB[3], toC[3], toStart[3];
        for (int axis = 0; axis < 3; ++axis) {
            const Floats a = lanesAt(leaf.corners[0][axis]);
            toB[axis] = lanesAt(leaf.corners[1][axis]) - a;
            toC[axis] = lanesAt(leaf.corners[2][axis]) - a;
            toStart[axis] = start_[axis] - a;
        }
        const Floats size = amountOf(toB) + amountOf(toC), distance = amountOf(toStart);
        // The weights of B and C where the line meets the plane, and the parameter there, all times
        // `whole`.
        Floats moment[3], normal[3];
        for (int axis = 0; axis < 3; ++axis) {
            const int next = (axis + 1) % 3, last = (axis + 2) % 3;
            moment[axis] = toStart[next] * way_[last] - toStart[last] * way_[next];
            normal[axis] = toB[next] * toC[last] - toB[last] * toC[next];
        }
        Floats b = -dot(moment, toC), c = dot(moment, toB);
        Floats parameter = -dot(normal, toStart);
        const Floats whole = dot(normal, way_);
        const Mask sign = Mask(whole) & INT32_MIN;
        b = Floats(Mask(b) ^ sign);
        c = Floats(Mask(c) ^ sign);
        parameter = Floats(Mask(parameter) ^ sign);
        const Floats share = (distance + size) * size * doubt;
        const Floats slack = share * length_, depthSlack = share * size;
        const Floats amount = amountOf(whole);
        Mask may = (b >= -slack) & (c >= -slack) & (b + c <= amount + slack) &
                   (parameter >= -depthSlack) & (parameter <= amount * reach + slack + depthSlack);
        if (sides_ != RaySides::both) may &= (sides_ == RaySides::front ? whole : -whole) >= -slack;
        return Lanes::bitsOf(may);
    }

private:
    static const Floats& lanesAt(const float (&values)[width]) {
        return *reinterpret_cast<const Floats*>(values);
    }

    static Floats amountOf(Floats a) { return Floats(Mask(a) & INT32_MAX); }
    static Floats amountOf(const Floats (&a)[3]) {
        return amountOf(a[0]) + amountOf(a[1]) + amountOf(a[2]);
    }
    static Floats dot(const Floats (&a)[3], const Floats (&b)[3]) {
        return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
    }

    Floats start_[3], way_[3], reciprocal_[3];
    Floats early_[3]; // the reciprocals for where it enters, less the doubt
    int nearSide_[3];
    float length_;
    RaySides sides_;
};

template <class Lanes, bool isAnyEnough>
void searchRayTreeBy(uintptr_t root, RaySearch& search) {
    using Probe = RayProbe<Lanes>;
    constexpr int width = Probe::width;
    using Node = RayNode<width>;
    const Probe probe(search);

    struct Waiting {
        uintptr_t child;
        float entry;
    };
    Waiting waiting[maxRayTreeDepth * width];
    Waiting* end = waiting;

    uintptr_t child = root;
    for (;;) {
        if (child & Node::leafBit) {
            const auto& leaf = *reinterpret_cast<const RayLeaf<width>*>(child - Node::leafBit);
            for (unsigned lanes = probe.mayCross(leaf, search.reach); lanes; lanes &= lanes - 1) {
                const int place = __builtin_ctz(lanes);
                search.tryTriangle(&leaf.corners[0][0][place], width, leaf.triangles[place]);
                if (isAnyEnough && search.reach < 0) return;
            }
        } else {
            const Node& node = *reinterpret_cast<const Node*>(child);
            typename Probe::Floats entry;
            if (unsigned lanes = probe.enters(node, search.reach, entry)) {
                // The nearest child is next, since a hit in it spares the others.
                int next = __builtin_ctz(lanes);
                Waiting* const first = end;
                while (lanes &= lanes - 1) {
                    int later = __builtin_ctz(lanes);
                    Waiting* slot = end++;
                    if constexpr (!isAnyEnough) {
                        if (entry[later] < entry[next]) {
                            const int nearer = later;
                            later = next;
                            next = nearer;
                        }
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
            if (end == waiting) return;
        } while ((--end)->entry > search.reach);
        child = end->child;
    }
}

} // namespace korvane
