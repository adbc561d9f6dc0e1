#include "editing/morph_commands.h"

#include <algorithm>
#include <string>

#include "animation/morph.h"
#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr float distanceToMorphObject = 10; // of the camera

Result<Object> morphObjectOf(const ObjectList& frames, int base) {
    if (frames.size() > maxMorphFrames)
        return refused(formatted("A morph object has at most %u frames.", maxMorphFrames));
    Object morph = duplicateObject(*frames[base]);
    morph.morphFrames.clear();
    for (const auto& object : frames) {
        const int number = int(morph.frameCount());
        if (!isFrameOf(morph, *object))
            return refused(formatted("Object %d has %u vertices and %u faces, not %u and %u.",
                                     number, object->vertexCount(), object->faceCount(),
                                     morph.vertexCount(), morph.faceCount()));
        MorphFrame& frame = morph.morphFrames.emplace_back();
        frame.name = "KEY" + std::to_string(number);
        for (const Vertex& vertex : object->vertices)
            frame.vertices.push_back({vertex.localPosition, vertex.normal});
    }
    if (morph.attribute != kindInterior) flipObjectFaces(morph, true); // it was drawn from the back
    morph.attribute = kindInterior;
    morph.currentFrame = base;
    morph.position = morph.rotation = {};
    resetObjectTagsAndTextures(morph);
    return morph;
}

} // namespace

bool isFrameOf(const Object& object, const Object& other) {
    return object.vertexCount() == other.vertexCount() && object.faceCount() == other.faceCount();
}

Result<void> checkMorphFrames() {
    if (editor.addedObjectMode || !currentObject() || theScene.worldObjectCount() < 2)
        return nothingToDo();
    const auto morph = morphObjectOf(theScene.worldObjects, editor.currentObjectIndex);
    return morph ? Result<void>() : morph.refusal();
}

Result<void> compileToMorphObject() {
    if (editor.addedObjectMode || !currentObject() || theScene.worldObjectCount() < 2)
        return nothingToDo();
    Result<Object> morph = morphObjectOf(theScene.worldObjects, editor.currentObjectIndex);
    if (!morph) return morph.refusal();

    emptyOpenScene();
    discardAnimationKeys();
    resetEditModes();
    editor.poseVegetalIndex = -1;
    const Result<int> number = appendObject(theScene.worldObjects, *std::move(morph));
    freeUndoSlots();
    replaceJournal("");
    if (!number) return number.refusal();
    editor.currentObjectIndex = *number;
    editor.cameraDistance = distanceToMorphObject;
    noteLastAction();
    return {};
}

Result<void> showMorphFrame(int frame) {
    SceneObject* object = currentObject();
    if (!object || object->morphFrames.empty()) return notDone();
    if (frame < 0 || frame >= int(object->frameCount()))
        return refused(formatted("The keys of this object are 0 to %u.", object->frameCount() - 1));
    applyObjectFrame(changeMesh(*object), frame);
    return {};
}

Result<void> stepMorphFrame(int step) {
    SceneObject* object = currentObject();
    if (!object || object->morphFrames.empty()) return notDone();
    const int frame = std::clamp(object->currentFrame + step, 0, int(object->frameCount()) - 1);
    if (frame == object->currentFrame) return notDone();
    changeMesh(*object).currentFrame = frame;
    return showMorphFrame(frame);
}

} // namespace korvane
