// Everything that a ray can meet, each where it stands and in its pose. The scene is only read: an
// object that clones repeat appears once for each.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "core/triangle.h"
#include "scene/scene.h"

namespace korvane {

struct PosedMesh {
    const Object* source = nullptr;       // has the faces and the texture coordinates
    std::vector<TriangleCorners> corners; // for each face
    std::vector<Vec3> normals;            // for each vertex; none when the faces are flat
};

struct PlantLevel {
    Vec3 position;
    int texture = 0, bump = 0;
    bool hasLeaves = false; // then the clear parts of the texture are holes
};

struct PosedObject {
    // In the space of the scene. That of a plant lies about its foot, and equal plants share it.
    std::shared_ptr<const PosedMesh> mesh{};
    std::optional<PlantLevel> plant{};

    bool isSeenFromBack = false;
    bool isHidden = false; // from the camera; it still throws shadows and shows in mirrors
    bool castsShadow = true;
    bool hasMirrors = false;
    bool mapsEnvironment = false;

    // Its lights are those of this world object, or of the one around this place. Plants have none.
    std::optional<int> cell{};
    std::optional<Vec3> placeInCell{};
};

// World objects, added objects, branches, leaves, clones: of two faces at one place, that of a room
// is seen, and else the one that comes first here.
std::vector<PosedObject> poseSceneObjects(const Scene& scene);

} // namespace korvane
