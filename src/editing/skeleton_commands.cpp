#include "editing/skeleton_commands.h"

#include "animation/morph_to_bones.h"
#include "animation/skeleton_templates.h"
#include "animation/skin_binding.h"
#include "dialogs/messages.h"
#include "editing/edit_objects.h"
#include "editing/object_bones.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

Result<void> fitSkeleton(Skeleton (*create)(const Object&)) {
    if (editor.addedObjectMode) return nothingToDo();
    SceneObject* object = currentWorldObject();
    if (!object || object->skeleton || object->vertices.empty()) return notDone();
    attachSkeleton(*object, create(*object));
    return {};
}

} // namespace

Result<void> createSkeletonForSelectedObject() { return fitSkeleton(createBipedSkeleton); }

Result<void> createQuadrupedSkeletonForSelectedObject() {
    return fitSkeleton(createQuadrupedSkeleton);
}

Result<void> bindSkinToSkeleton() {
    if (editor.addedObjectMode) return nothingToDo();
    SceneObject* figure = currentFigure();
    if (!figure) return notDone();
    poseSkeletonOnObject(*changeObject(*figure).skeleton, *figure);
    return {};
}

Result<void> convertCurrentMorphToBones() {
    SceneObject* object = currentWorldObject();
    if (!object || object->morphFrames.empty() || object->vertices.empty()) return notDone();
    attachSkeleton(*object, convertMorphToBones(changeObject(*object)));
    object->skinned = true;
    return {};
}

void giveSkinnedObjectASkeleton(SceneObject& object) {
    if (object.skinned && !object.hasBones() && !object.vertices.empty())
        changeObject(object).skeleton = createDefaultSkeleton(object);
}

Result<void> deleteSkeleton() {
    SceneObject* figure = currentFigure();
    if (!figure) return notDone();
    changeObject(*figure).skeleton.reset();
    editor.pickedBoneId = -1;
    editor.bonesEditMode = false;
    return {};
}

} // namespace korvane
