#include "scene/scene.h"

#include <algorithm>
#include <cmath>

#include "core/light.h"
#include "core/mesh_limits.h"

namespace korvane {

// Here, where a `Light` is known: only who works on lamps is to be built anew with it.
Scene::Scene() = default;
Scene::~Scene() = default;
Scene::Scene(Scene&&) noexcept = default;
Scene& Scene::operator=(Scene&&) noexcept = default;
int Scene::lightCount() const { return static_cast<int>(lights.size()); }

SceneObject copyWholeObject(const SceneObject& source) {
    SceneObject copy(copyWholeObject(static_cast<const Object&>(source)));
    static_cast<SceneObjectValues&>(copy) = source;
    copy.changed = 1;
    return copy;
}

Result<void> checkRoomForObject(const ObjectList& list, size_t count) {
    if (list.size() + count <= maxSceneObjects) return {};
    const std::string most = std::to_string(maxSceneObjects);
    return transformRefused("A scene can have " + most + " world objects and " + most +
                            " added objects.");
}

Result<void> checkReach(const Object& object) {
    const auto isKept = [](const Vertex& vertex) {
        const Vec3 p = vertex.localPosition;
        return std::abs(p.x) <= largestCoordinate && std::abs(p.y) <= largestCoordinate &&
               std::abs(p.z) <= largestCoordinate;
    };
    if (std::ranges::all_of(object.vertices, isKept)) return {};
    return transformRefused("A corner can lie 1000000000 from the origin of its object, and no "
                            "farther.");
}

Result<int> appendObject(ObjectList& list, Object object) {
    if (const auto room = checkRoomForObject(list); !room) return room.refusal();
    if (const auto fits = checkReach(object); !fits) return fits.refusal();
    list.push_back(std::make_unique<SceneObject>(std::move(object)));
    return static_cast<int>(list.size()) - 1;
}

void clearObjects(Scene& scene, ObjectList& list) {
    list.clear();
    scene.renderDevice->currentContainer = nullptr;
    if (&list == &scene.worldObjects)
        for (auto& added : scene.addedObjects) added->cellIndex = -1;
}

void flagAllObjectsChanged(Scene& scene) {
    for (const ObjectList* list : {&scene.worldObjects, &scene.addedObjects})
        for (const auto& object : *list) object->changed = 1;
}

} // namespace korvane
