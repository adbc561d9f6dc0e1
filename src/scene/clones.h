// A script shows an object many times without copying it. All clones are free outside a play.
#pragma once

#include <array>

#include "scene/scene.h"

namespace korvane {

constexpr int maxClones = 1024;

enum class CloneMode {
    skeleton, // a world object, posed between two keys of its bones
    morph,    // a world object, between two of its frames
    added     // an added object as it is
};

struct Clone {
    Vec3 position, rotation;
    int worldObject = -1; // the number of an added object in that mode; -1 free
    CloneMode mode = CloneMode::skeleton;
    int key1 = 0, key2 = 0;
    float t = 0; // 0 at key1, 1 at key2
    bool castsShadows = true;
};

inline std::array<Clone, maxClones> cloneSettings;

// What the clone shows. Null when it is free, and when the object, its skeleton or one of the two
// frames is missing.
SceneObject* findClonedObject(const Scene& scene, const Clone& clone);

Matrix4 placementOfClone(const Clone& clone);

} // namespace korvane
