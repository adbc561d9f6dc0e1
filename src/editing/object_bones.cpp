#include "editing/object_bones.h"

#include <utility>

#include "animation/bone_tree.h"
#include "animation/skin.h"
#include "editing/edit_objects.h"
#include "editing/object_kind_commands.h"
#include "editor/editor_state.h"

namespace korvane {

SceneObject* currentWorldObject() { return editor.addedObjectMode ? nullptr : currentObject(); }

SceneObject* currentFigure() {
    SceneObject* object = currentWorldObject();
    return object && object->skeleton ? object : nullptr;
}

SceneObject& changeBones(SceneObject& object) {
    const uint8_t changed = object.changed;
    changeObject(object).changed = changed;
    return object;
}

SceneObject& changeMeshAndBones(SceneObject& object) {
    return object.hasBones() ? changeObject(object) : changeMesh(object);
}

void transformMeshAndBones(SceneObject& object, const Placement& change) {
    applyMatrixToObject(object, change);
    transformObjectBones(object, change.positions);
}

void transformObjectBones(SceneObject& object, const Matrix4& change) {
    transformBones(object.boneNodes, change);
    if (object.skeleton) transformBones(object.skeleton->bones, change);
}

// Only the difference of the positions goes in, which keeps its digits far from the origin.
Matrix4 matrixBetween(const Object& from, const Object& to) {
    if (from.position == to.position && from.rotation == to.rotation) return {};
    Matrix4 matrix = composePlacement(from).normals;
    translateMatrix4(matrix, from.position - to.position);
    return matrix * setMatrix4Transposed(composePlacement(to).normals);
}

void carryBonesOver(SceneObject& object, Object& mesh) {
    if (!object.hasBones()) return;
    takeNearestSkin(mesh, matrixBetween(mesh, object), object, SkinTakers::thoseWithoutWeights);
    if (const Matrix4 change = matrixBetween(object, mesh); change != Matrix4{})
        transformObjectBones(changeObject(object), change);
}

void attachSkeleton(SceneObject& object, Skeleton skeleton) {
    changeObject(object).skeleton = std::move(skeleton);
    if (setKindKeepingLook(object, kindExterior)) tellOfKind(object);
    editor.pickedBoneId = editor.boneLinkCursor = -1;
}

} // namespace korvane
