// The body of an object in the physics: its motion, mass and shape. Lengths are world units,
// angles radians, and y points down.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "core/matrix4.h"

namespace korvane {

// Only the physics looks into these.
struct PropMesh;
struct PropMembership;

// A box around a body, turned any way. The axes have length 1.
struct PropTreeNode {
    Vec3 centre;
    std::array<Vec3, 3> axes;
    std::array<float, 3> halfExtents{};
};

enum class PropShapeType : uint32_t { none = 0, sphere = 2, box = 3, mesh = 6 };

struct Prop {
    Vec3 position; // of the object's origin, which is the centre of mass
    Quaternion orientation;
    Vec3 velocity;        // only an awake body moves: see wakeProp
    Vec3 angularVelocity; // about the axes of the world

    Vec3 force;      // one push, given at the start of the next step
    Vec3 forcePoint; // where it acts, in the world
    // Gathered in one sub-step, and applied in the next.
    Vec3 subStepForce, subStepTorque;

    uint8_t resting = 0;       // asleep or static: it stays where it is until something wakes it
    uint8_t linked = 0;        // moved with its chain
    int32_t restCountdown = 0; // calm sub-steps left before it rests
    Prop* support = nullptr;   // the body that it touched last

    float mass = 0;
    Vec3 inverseInertia; // about the axes of `boundingTree`
    // Of two awake bodies, those of the one that was added later count. A hit wakes a sleeper.
    float restitution = 0.25f, friction = 0.3f;
    float linkFriction = 0; // the share of its spin that a linked body loses in a usual sub-step

    PropShapeType shapeType = PropShapeType::none;
    uint8_t fullMesh = 0;                       // meets other full meshes triangle against triangle
    float radius = 0;                           // about `position`
    std::unique_ptr<PropTreeNode> boundingTree; // in the object's frame
    std::shared_ptr<const PropMesh> meshObject; // of a mesh body: a copy of the object's faces

    std::shared_ptr<PropMembership> membership; // while it is in an environment
};

// These choose the shape only; mesh object, radius, mass and inertia come after them.
void setPropShapeBox(Prop& prop);
void setPropShapeMesh(Prop& prop);
void setPropShapeFullMesh(Prop& prop);
void setPropShapeSphere(Prop& prop);

// Stops the body where it is.
void resetPropMotion(Prop& prop);

// Twice the change of `q` in a unit of time under the angular velocity `w`.
Quaternion spinQuaternion(Vec3 w, Quaternion q);

Matrix4 getPropWorldMatrix(const Prop& prop);
Matrix4 getPropRotationMatrix(const Prop& prop);

} // namespace korvane
