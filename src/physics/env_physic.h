// One physics world: the bodies that move in it, the fixed meshes that they meet, and the settings
// and working tables of its steps.
#pragma once

#include "physics/physic_instance.h"
#include "physics/prop_link.h"

namespace korvane {

constexpr uint32_t maxPhysicBodies = 64;

enum class ContactKind : uint32_t { body = 2, environment = 3 };

struct PhysicContact {
    float depth = 0;
    Vec3 normal, point; // in the world
    ContactKind kind = ContactKind::environment;
    uint32_t other = 0; // number of the other body, or the tag of the face
};

// The faces of instance k carry the tag k × this, by which a contact finds its surface.
constexpr uint32_t instanceTagStep = 16384;

struct EnvPhysic {
    std::vector<PhysicInstance> instances;
    std::vector<Prop*> bodies;                      // in the order in which they came; not owned
    std::vector<std::unique_ptr<LinkChain>> chains; // at fixed addresses: objects remember theirs

    float gravity = 9.81f;
    float stepLength = 1;
    uint32_t baseSubSteps = 10;    // a step starts with this many
    uint8_t adaptiveSubSteps = 1;  // and takes more while a body moves too far in one,
    uint32_t subStepGrowth = 16;   // up to this many times as many
    uint8_t approximation = 0;     // bodies are pushed apart once more after each step
    uint32_t wakeCount = 0;        // `restCountdown` of a body that wakes
    float collisionMargin = 0.01f; // by which the contact tests enlarge the shapes

    // The step's working tables.
    std::array<std::array<uint8_t, maxPhysicBodies>, maxPhysicBodies> nearPairs{};
    std::array<Vec3, maxPhysicBodies> velocitySnapshot;
    std::vector<PhysicContact> contacts; // of the body being handled

    // What the last test of a pair of bodies found.
    float pairDepth = 0;
    Vec3 pairDirection, pairNormalA, pairNormalB;
};

// Adds a prepared mesh where the object stands. The first step does not sweep it.
void addInstanceToEnvPhysic(EnvPhysic& env, Object& object, float restitution, float friction,
                            int depth);

} // namespace korvane
