#include "player/kept_scene.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "animation/key_blend.h"
#include "editor/edit_modes.h"
#include "editor/open_scene.h"
#include "editor/playback.h"
#include "lighting/render_data.h"

namespace korvane {

KeptScene::KeptScene() {
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            KeptObject kept{object->position,
                            object->rotation,
                            object->traits(),
                            object->currentFrame,
                            object->selected,
                            object->viewTint,
                            {}};
            if (object->skeleton)
                for (const BoneNode& bone : object->skeleton->bones)
                    kept.pose.emplace_back(bone.eulerRotation, bone.rotation);
            if (!object->morphFrames.empty()) keepMeshUntilPlayEnds(*object);
            objects_.emplace(object.get(), std::move(kept));
        }
}

void KeptScene::putBack(const KeptObject& kept, SceneObject& object) {
    // Its world geometry may have been computed anywhere on its way.
    if (object.matrixMode != 0 || object.position != kept.position ||
        object.rotation != kept.rotation ||
        !keysRestAt(object.animationKeys, kept.position, kept.rotation))
        object.changed = 1;
    object.position = kept.position;
    object.rotation = kept.rotation;
    object.matrixMode = 0;
    object.visible = object.animated = true;
    object.traits() = kept.traits;
    object.currentFrame = kept.currentFrame;
    object.selected = kept.selected;
    // While plants are edited, it keeps the colour that it has.
    if (std::exchange(object.viewTint, kept.viewTint) != kept.viewTint) object.changed = 1;
    if (object.skeleton) {
        std::vector<BoneNode>& bones = object.skeleton->bones;
        for (size_t i = 0; i < std::min(bones.size(), kept.pose.size()); ++i)
            std::tie(bones[i].eulerRotation, bones[i].rotation) = kept.pose[i];
    }
    if (const auto mesh = playback.keptMeshes.find(&object); mesh != playback.keptMeshes.end()) {
        std::tie(object.vertices, object.faces) = std::move(mesh->second);
        object.changed = 1;
        refreshAddedObjectRenderData(theScene, object);
    }
}

void KeptScene::putBack() const {
    theScene.scriptParameterWords = parameters_; // first: the user may have set others meanwhile
    for (; !playback.atEnd.empty(); playback.atEnd.pop_back()) playback.atEnd.back()();
    for (ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects}) {
        std::vector<SceneObject*> newcomers;
        for (int i = int(list->size()) - 1; i >= 0; --i) {
            SceneObject& object = *(*list)[i];
            if (const auto kept = objects_.find(&object); kept != objects_.end())
                putBack(kept->second, object);
            else
                newcomers.push_back(&object);
        }
        if (!newcomers.empty()) removeFromOpenScene(*list, newcomers);
    }
    theScene.lights = lights_;
    // Focus has left the plants, and the user may have begun what they shut out.
    if (selection_.vegetalEditMode && !canToggle(EditMode::vegetals)) resetEditModes();
    static_cast<SelectionState&>(editor) = selection_;
    static_cast<ViewCamera&>(editor) = camera_;
    theScene.animation.currentKey = currentKey_;
    theScene.animation.loopCount = loopCount_;
}

} // namespace korvane
