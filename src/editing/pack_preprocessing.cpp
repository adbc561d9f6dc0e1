#include "editing/pack_preprocessing.h"

#include "core/position_quantiser.h"
#include "editor/editor_state.h"
#include "modelling/following_solids.h"
#include "scene/scene.h"

namespace korvane {

void snapSceneForPacking() {
    for (const auto& object : theScene.worldObjects) {
        const SharedSolid solid = object->solid;
        auto before = shapeBeforeMove(*object);
        snapVerticesToSteps(*object);
        letSolidFollow(*object, std::move(before));
        // A step is next to nothing: all joins hold as they did.
        if (solid) object->solid = withState(object->solid, *solid);
    }
    for (const auto& object : theScene.addedObjects)
        object->morphFrames.empty() ? snapVerticesToSteps(*object) : snapFramesToSteps(*object);
    flagAllObjectsChanged(theScene);
    noteLastAction();
}

} // namespace korvane
