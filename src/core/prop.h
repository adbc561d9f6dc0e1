// The body of an object in the physics: its motion, mass and shape. Lengths are world units,
// angles radians. The fields without a comment of their own are the step's working values.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "core/matrix4.h"

namespace korvane {

struct Object;

// A box fitted to the object's mesh, in its local frame.
struct PropTreeNode {
    uint8_t nodeKind = 2; // 1 inner node, 2 leaf
    Vec3 centre;
    std::array<Vec3, 3> axes;
    std::array<float, 3> halfExtents{};
    std::array<std::unique_ptr<PropTreeNode>, 3> children;
};

struct PropCell {
    Vec3 centre;
    float radius = 0;
    uint8_t inGrid = 0; // the contact tests also mark cells here
};

// Spheres over the object's mesh, in its local frame; cell (i, j, k) is number i + 4j + 16k.
struct PropCellGrid {
    std::array<int32_t, 3> cellCounts{};
    std::array<PropCell, 64> cells;
};

enum class PropShapeType : uint32_t { none = 0, sphere = 2, box = 3, mesh = 6 };

struct Prop {
    uint32_t chainSlot = 0; // position in the list of its link chain
    uint8_t linked = 0;     // moved by the link solver
    uint8_t anchor = 0;     // the fixed end of a link

    Vec3 position;
    Vec3 predictedPosition;
    Vec3 savedPosition;
    Vec3 velocity;
    Vec3 savedVelocity;
    Vec3 integratedVelocity;
    uint8_t resting = 0;
    Vec3 subStepForce;
    Vec3 angularAcceleration;
    Quaternion orientation;
    Quaternion integratedOrientation;
    Quaternion savedOrientation;
    float linkFriction = 0;
    Vec3 subStepTorque;
    Vec3 force;      // given by the scripts
    Vec3 forcePoint; // where it acts, in the world
    Vec3 integratedAngularVelocity;
    Vec3 angularVelocity; // about the axes of the world
    Vec3 savedAngularVelocity;
    Vec3 spinAxis;

    Matrix4 inertia; // in the body's frame, on the diagonal
    Matrix4 inverseInertia;
    Matrix4 worldInverseInertia;
    Matrix4 worldInertia;
    Matrix4 worldMatrix;
    Matrix4 rotationMatrix;

    Vec3 displacementCorrection;
    Vec3 subStepDisplacement;
    float motionMargin = 0;
    float restitution = 0.25f;
    float friction = 0.3f;
    uint32_t contactFlags = 0; // 1 touched the environment, 2 another body
    Prop* support = nullptr;   // the body this one rests on
    float mass = 0;

    PropShapeType shapeType = PropShapeType::none;
    float radius = 0;
    std::unique_ptr<PropTreeNode> boundingTree;
    std::unique_ptr<PropCellGrid> cellGrid;
    Object* meshObject = nullptr; // whose faces give the shape; not owned
    int32_t restCountdown = 0;
    uint8_t wake = 0;
    uint8_t fullMesh = 0; // collides triangle against triangle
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
