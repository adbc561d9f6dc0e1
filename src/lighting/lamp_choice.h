// Which lamps an object takes when more reach it than it has slots: one after the other, each where
// those before it leave the object dark. Rays tell what falls on its faces and what walls keep off.
#pragma once

#include <map>

#include "core/ray_tree.h"
#include "scene/scene.h"

namespace korvane {

class LampChoice {
public:
    // The scene must outlive it, with its world geometry up to date.
    explicit LampChoice(const Scene& scene);

    // Those of the lamps for which the object has no slot. Where the sun may come in, the last slot
    // is left to it rather than to a lamp that lights nothing.
    std::vector<int> leaveOutDimmest(int object, const std::vector<int>& lamps, size_t slots,
                                     bool isSunny) const;

private:
    struct Wall {
        int object;
        const Face* face;
    };
    using LitCubes = std::map<std::array<int, 3>, float>; // how brightly the object shines in each

    LitCubes lightOn(int object, int lamp, int rays) const;

    const Scene& scene_;
    std::vector<Wall> walls_; // the triangles of the tree
    RayTree tree_;
};

} // namespace korvane
