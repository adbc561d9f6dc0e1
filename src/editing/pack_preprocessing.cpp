#include "editing/pack_preprocessing.h"

#include "core/position_quantiser.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {

void snapSceneForPacking() {
    for (const auto& object : theScene.worldObjects) snapVerticesToSteps(*object);
    for (const auto& object : theScene.addedObjects)
        object->morphFrames.empty() ? snapVerticesToSteps(*object) : snapFramesToSteps(*object);
    flagAllObjectsChanged(theScene);
    noteLastAction();
}

} // namespace korvane
