// The working tables of an environment. They keep their memory from step to step.
#pragma once

#include "modelling/face_kd_tree.h"
#include "physics/physic_body.h"
#include "physics/physic_contact.h"

namespace korvane {

// Numbers of two bodies that may touch in this step.
struct NearPair {
    uint32_t a = 0, b = 0;
};

struct BodyReach {
    Box reach;
    uint32_t body = 0;
};

// A body while the impulses of its contacts are sought. What does not yield has all zero.
struct SolverBody {
    Vec3 velocity, angularVelocity;
    float inverseMass = 0;
    InverseInertia inverseInertia;
    bool meetsUnlike = false; // touches a much heavier or much lighter one
};

// A contact at that time, along its normal and two directions across it.
struct SolverContact {
    struct Direction {
        Vec3 along;
        Vec3 leverA, leverB; // the torque of a unit force
        Vec3 spinA, spinB;   // the change of angular velocity by a unit impulse
    };

    uint32_t a = 0, b = 0;
    std::array<Direction, 3> directions;
    std::array<Vec3, 3> response; // row k: the change of speed by a unit impulse along direction k
    float normalMass = 0, slidingMass = 0;
    std::array<float, 3> stickingMass{}; // a symmetric 2 × 2: both diagonals, then the other
    float wantedSpeed = 0, friction = 0;
    bool bounces = false;
    Vec3 impulse;
};

struct StepWork {
    uint32_t subSteps = 0; // of the last step that moved anything

    std::vector<BodyReach> sweep;
    std::vector<NearPair> nearPairs;
    PhysicContacts contacts; // of all bodies in the present sub-step
    PhysicContacts trial;    // of a test that only asks whether shapes touch
    std::vector<SolverBody> solverBodies;
    std::vector<SolverContact> solverContacts;

    FoundNumbers foundFaces;
    std::vector<uint32_t> sortedFaces;
    std::vector<Vec3> positions; // of the mesh body being tested, in the world
};

} // namespace korvane
