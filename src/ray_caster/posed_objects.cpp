#include "ray_caster/posed_objects.h"

#include <algorithm>
#include <unordered_map>

#include "animation/morph.h"
#include "animation/skin.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "platform/parallel.h"
#include "scene/clones.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

// `shape` is the source, or has its vertices in another pose.
std::shared_ptr<const PosedMesh> placeMesh(const Object& source, const Object& shape,
                                           const Placement& placement, bool isSmooth) {
    auto mesh = std::make_shared<PosedMesh>();
    mesh->source = &source;
    std::vector<Vec3> places;
    places.reserve(shape.vertices.size());
    if (isSmooth) mesh->normals.reserve(shape.vertices.size());
    for (const Vertex& vertex : shape.vertices) {
        places.push_back(transformPointMatrix4(vertex.localPosition, placement.positions));
        if (isSmooth)
            mesh->normals.push_back(transformDirectionMatrix4(vertex.normal, placement.normals));
    }
    mesh->corners.reserve(source.faces.size());
    for (const Face& face : source.faces) {
        const auto [a, b, c] = face.indices;
        mesh->corners.push_back({places[a], places[b], places[c]});
    }
    return mesh;
}

Object verticesOf(const Object& source) {
    Object copy;
    copy.vertices = source.vertices;
    return copy;
}

PosedObject poseAsWorld(const SceneObject& object, const Object& shape,
                        const Placement& placement) {
    return {.mesh = placeMesh(object, shape, placement, object.skeleton.has_value()),
            .isSeenFromBack = object.attribute != kindInterior,
            .hasMirrors = object.planeCount > 0};
}

PosedObject poseAsAdded(const SceneObject& object, const Placement& placement) {
    return {.mesh = placeMesh(object, object, placement, true),
            .mapsEnvironment = object.envMapping != 0,
            .placeInCell = transformPointMatrix4({}, placement.positions)};
}

PosedObject poseWorldObject(const SceneObject& object, int number) {
    Object skinned;
    if (object.skeleton) {
        skinned = verticesOf(object);
        poseVertices(object, composeBoneMatrices(*object.skeleton), skinned);
    }
    const Object& shape = object.skeleton ? skinned : static_cast<const Object&>(object);
    PosedObject posed = poseAsWorld(object, shape, composePlacement(object));
    posed.cell = number;
    return posed;
}

PosedObject poseSkinnedClone(const SceneObject& object, const Clone& clone,
                             const Placement& placement) {
    Object shape = verticesOf(object);
    poseVertices(object, composeBoneMatrices(*object.skeleton, clone.key1, clone.key2, clone.t),
                 shape);
    return poseAsWorld(object, shape, placement);
}

PosedObject poseMorphClone(const SceneObject& object, const Clone& clone,
                           const Placement& placement) {
    Object shape = verticesOf(object);
    blendMorphFrames(object, clone.key1, clone.key2, clone.t, shape);
    return poseAsWorld(object, shape, placement);
}

PosedObject poseClone(const SceneObject& object, const Clone& clone) {
    const Placement placement{placementOfClone(clone), placementOfClone(clone)};
    if (clone.mode == CloneMode::added) return poseAsAdded(object, placement);
    PosedObject posed = clone.mode == CloneMode::skeleton
                            ? poseSkinnedClone(object, clone, placement)
                            : poseMorphClone(object, clone, placement);
    posed.placeInCell = clone.position;
    return posed;
}

void appendPlants(const Scene& scene, std::vector<PosedObject>& objects) {
    std::unordered_map<const Object*, std::shared_ptr<const PosedMesh>> meshes;
    for (const bool leaves : {false, true})
        for (const Vegetal& vegetal : scene.vegetals) {
            if (!vegetal.full) continue;
            const VegetalParams& params = vegetal.params;
            const int last = int(vegetal.full->levels.size()) - 1;
            for (int level = firstOwnLevel(vegetal); level <= last; ++level) {
                const Object& source = vegetal.full->levels[level];
                const bool hasLeaves = level >= firstLeafLevel(vegetal);
                if (hasLeaves != leaves || source.faces.empty()) continue;
                auto& mesh = meshes[&source];
                if (!mesh) mesh = placeMesh(source, source, {}, false);
                const size_t look = std::min<size_t>(level, params.textures.size() - 1);
                objects.push_back({mesh, PlantLevel{vegetal.position, params.textures[look],
                                                    params.bumps[look], hasLeaves}});
            }
        }
}

} // namespace

std::vector<PosedObject> poseSceneObjects(const Scene& scene) {
    const size_t worldCount = scene.worldObjects.size();
    std::vector<PosedObject> objects(worldCount + scene.addedObjects.size());
    parallelFor(objects.size(), [&](size_t i) {
        const SceneObject& object =
            i < worldCount ? *scene.worldObjects[i] : *scene.addedObjects[i - worldCount];
        objects[i] = i < worldCount ? poseWorldObject(object, int(i))
                                    : poseAsAdded(object, currentPlacement(object));
        if (i >= worldCount) objects[i].castsShadow = object.castsShadow != 0;
        if (i >= worldCount && isTagObject(object)) // a mark for scripts
            objects[i].mesh = std::make_shared<PosedMesh>();
        objects[i].isHidden = !object.visible;
    });

    appendPlants(scene, objects);

    std::vector<const Clone*> clones;
    for (const Clone& clone : cloneSettings)
        if (findClonedObject(scene, clone)) clones.push_back(&clone);
    const size_t firstClone = objects.size();
    objects.resize(firstClone + clones.size());
    parallelFor(clones.size(), [&](size_t i) {
        objects[firstClone + i] = poseClone(*findClonedObject(scene, *clones[i]), *clones[i]);
        objects[firstClone + i].castsShadow = clones[i]->castsShadows;
    });
    return objects;
}

} // namespace korvane
