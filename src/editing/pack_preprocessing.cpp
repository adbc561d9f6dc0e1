#include "editing/pack_preprocessing.h"

#include "core/position_quantiser.h"
#include "editor/editor_state.h"
#include "modelling/following_solids.h"
#include "scene/scene.h"

namespace korvane {

void snapSceneForPacking() {
    for (const auto& object : theScene.worldObjects) {
        auto before = shapeBeforeMove(*object);
        snapVerticesToSteps(*object);
        letSolidFollow(*object, std::move(before));
    }
    for (const auto& object : theScene.addedObjects)
        object->morphFrames.empty() ? snapVerticesToSteps(*object) : snapFramesToSteps(*object);
    flagAllObjectsChanged(theScene);
    noteLastAction();
}

} // namespace korvane
