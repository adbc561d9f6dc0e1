#include "scene/clones.h"

namespace korvane {

SceneObject* findClonedObject(const Scene& scene, const Clone& clone) {
    if (clone.mode == CloneMode::added) return findObject(scene.addedObjects, clone.worldObject);
    SceneObject* object = findObject(scene.worldObjects, clone.worldObject);
    if (!object) return nullptr;
    const auto isFrame = [&](int key) { return key >= 0 && key < int(object->frameCount()); };
    const bool canBePosed = clone.mode == CloneMode::skeleton
                                ? object->skeleton.has_value()
                                : isFrame(clone.key1) && isFrame(clone.key2);
    return canBePosed ? object : nullptr;
}

Matrix4 placementOfClone(const Clone& clone) {
    Matrix4 placement;
    rotateMatrix4EulerDegrees(placement, clone.rotation);
    translateMatrix4(placement, clone.position);
    return placement;
}

} // namespace korvane
