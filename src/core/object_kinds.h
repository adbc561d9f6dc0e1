// What an object is. Scene files and scripts know these numbers, and may bring others.
#pragma once

#include <cstdint>

#include "core/object.h"

namespace korvane {

// The `attribute` of a world object.
enum WorldKind : uint32_t {
    kindInterior = 0, // a room, seen from within; "Empty" in the menus
    kindPlain = 1,    // a body inside a room
    kindExterior = 2, // a body in the day light
    kindDeformable = 3,
    kindProjector = 55,
    kindMetaball = 666,
    kindSubMetaball = 667, // takes away from the others
};

// The `attribute` of an added object.
enum AddedKind : uint32_t {
    kindDynamic = 0,
    kindUnbreakable = 1,
    kindFixed = 2,
    kindGlass = 4,
    kindAnimated = 5,
};

// What an added object collides as.
enum PropKind : uint8_t {
    propBox,
    propCylinderX,
    propCylinderY,
    propCylinderZ,
    propSphere,
    propMesh,
    propFullMesh, // triangle against triangle
};

// Which side of its faces the view shows. Those of world objects look inwards, so that only rooms
// show their fronts.
inline bool isSeenFromFront(const Object& object, bool added) {
    return added || object.attribute == kindInterior;
}

// An added object that only marks a place for scripts.
inline bool isTagObject(const Object& object) { return object.name == "TAG"; }

inline bool isMetaball(const Object& object) {
    return object.attribute == kindMetaball || object.attribute == kindSubMetaball;
}

} // namespace korvane
