// Small levels to be lit.
#pragma once

#include "../modelling/shadow_scenes.h"
#include "core/light.h"
#include "core/object_kinds.h"
#include "scene/scene.h"

namespace korvane {

inline SceneObject& addWorldObject(Scene& scene, Object object) {
    return *scene.worldObjects[*appendObject(scene.worldObjects, std::move(object))];
}

// Its position is the middle of its box.
inline SceneObject& addBox(Scene& scene, WorldKind kind, Vec3 centre, Vec3 size) {
    Object box = boxBetween(size * -0.5f, size * 0.5f);
    box.attribute = kind;
    box.position = centre;
    return addWorldObject(scene, std::move(box));
}

inline void addLamp(Scene& scene, Vec3 position, Vec3 colour = {1, 1, 1}, float attenuation = 0.4f,
                    float range = 50) {
    scene.lights.push_back({position, colour, attenuation, range});
}

// Rooms of 8 × 4 × 8, wall to wall, each with a pillar; every fourth has a lamp.
inline void addRooms(Scene& scene, int columns, int rows) {
    for (int i = 0; i < columns * rows; ++i) {
        const Vec3 centre{8.0f * float(i % columns), -2, 8.0f * float(i / columns)};
        addBox(scene, kindInterior, centre, {8, 4, 8});
        addWorldObject(scene,
                       exteriorAt(*buildCylinderMesh(3, 0.5f, 12), centre + Vec3{1, 0.5f, 2}))
            .attribute = kindPlain;
        if (i % 4 == 0) addLamp(scene, centre + Vec3{-1, -1, -0.5f});
    }
}

} // namespace korvane
