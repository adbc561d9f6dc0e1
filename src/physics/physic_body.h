// A body as its environment holds it: the `Prop`, and what the step derives from it.
#pragma once

#include <vector>

#include "core/box.h"
#include "core/edge_set.h"
#include "core/triangle.h"
#include "core/turned_box.h"
#include "modelling/box_tree.h"

namespace korvane {

struct EnvPhysic;

// The body owns this and its environment watches it, so either may go first.
struct PropMembership {
    EnvPhysic* environment = nullptr;
    Vec3 earlierForce{}; // for scripts: what the pictures before this one gave since the last step
};

// A triangle that stops what comes from the side of its normal.
struct PhysicFace {
    TriangleCorners corners;
    Vec3 normal; // zero when it has no area
};

inline PhysicFace makePhysicFace(Vec3 a, Vec3 b, Vec3 c) {
    return {{a, b, c}, normalizeVec3(crossVec3(c - a, b - a))};
}

// In the object's frame, looking outwards.
struct PropMesh {
    std::vector<Vec3> positions;
    std::vector<EdgeEntry> edges;
    std::vector<PhysicFace> faces;
    BoxTree faceTree;
    float leastHalfExtent = 0; // the box of a flat mesh is thicker
};

// A face of an instance, in the world.
struct LevelFace : PhysicFace {
    Box bounds;
    uint32_t instance = 0;
};

// Turns a change of angular momentum into one of angular velocity, both about the world's axes.
struct InverseInertia {
    std::array<Vec3, 3> rows;

    Vec3 operator*(Vec3 v) const { return rows[0] * v.x + rows[1] * v.y + rows[2] * v.z; }
};

// Bits of `contactFlags`.
constexpr uint32_t touchedLevel = 1, touchedBody = 2, touchedSleeper = 4;

struct PhysicBody {
    Prop* prop = nullptr;
    std::weak_ptr<PropMembership> membership; // expired: `prop` is gone and must not be followed

    // Where it stands; renewed by `placeBody`.
    Box bounds; // with the collision margin
    PropTreeNode box;
    InverseInertia worldInverseInertia;
    Matrix4 worldMatrix;

    Box reach; // all bodies whose reach touches this one are in `nearPairs` with it

    // The faces of the instances within `faceReach`.
    std::vector<LevelFace> nearFaces;
    Box faceReach;
    bool knowsNearFaces = false;

    // Of the present sub-step.
    Vec3 savedPosition, predictedPosition; // before and after its free motion
    Quaternion savedOrientation;
    Vec3 subStepDisplacement;
    uint32_t contactFlags = 0;
    uint32_t bodyContactCount = 0;
    int32_t wake = 0; // the `restCountdown` with which it is to wake

    // The pose that it has hardly left for so many sub-steps.
    Vec3 heldPosition;
    Quaternion heldOrientation;
    uint32_t heldSubSteps = 0;

    // Of a ball: the velocity from which its own has hardly changed.
    Vec3 heldVelocity;

    bool isSettled = false; // it rests, and the level does not push it out any further
};

// After the body's position or orientation has changed.
void placeBody(PhysicBody& body, float margin);

InverseInertia worldInverseInertiaOf(const Prop& prop, const Matrix4& rotation);

// The orientation after a turn by a small `angle` about the axis that this points along.
Quaternion turnedBy(Quaternion orientation, Vec3 angle);

// False for a vector that holds no numbers, or is too long for its length to be one.
inline bool hasFiniteLength(Vec3 v) { return std::isfinite(dotVec3(v, v)); }

} // namespace korvane
