// A scene made ready for rays. It reads the meshes and textures of that scene, which must stay as
// they are meanwhile; then all threads may ask it.
//
//     const RayCastScene prepared = prepareRayCastScene(scene);
//     if (const auto hit = intersectRayWithScene(prepared, eye, far, RayKind::camera)) ...
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/box.h"
#include "core/ray_tree.h"
#include "ray_caster/posed_objects.h"

namespace korvane {

// The faces of several objects, wound so that the side that is seen is the front.
struct ObjectTree {
    RayTree tree;
    std::vector<uint32_t> objects;
    std::vector<uint32_t> firstTriangles; // of each of these
};

// A level of a plant. Their list is a tree of halves: the one in the middle of a range has the box
// around that range.
struct PlantNode {
    uint32_t object = 0;
    RayTree tree; // about its foot
    Box box, rangeBox;
};

struct RayCastScene {
    const Scene* scene = nullptr;
    std::vector<PosedObject> objects;
    ObjectTree resting, moving; // in a still, all rests
    std::vector<PlantNode> plants;
};

// For a still, which also shows what a script has hidden.
RayCastScene prepareRayCastScene(const Scene& scene);

// For a frame of a movie. What has not moved since the frame before keeps its tree.
RayCastScene prepareRayCastFrame(const Scene& scene, const RayCastScene& before = {});

struct SceneHit {
    uint32_t object = 0; // in the list of the RayCastScene, whose `mesh->source` is the scene's
    uint32_t face = 0;
    Vec3 point;
    float parameter = 0; // 0 at the start of the segment, 1 at its end
};

enum class RayKind { camera, mirror };

// Faces count only from the side that is seen.
std::optional<SceneHit> intersectRayWithScene(const RayCastScene& scene, Vec3 from, Vec3 to,
                                              RayKind kind);

// By any face but the one that the segment starts on, of all that throws a shadow.
bool isSegmentOccluded(const RayCastScene& scene, Vec3 from, Vec3 to, const SceneHit& start);

} // namespace korvane
