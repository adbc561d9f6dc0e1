#include "editing/pack_preprocessing.h"

#include "core/mesh_arrays.h"
#include "core/position_quantiser.h"
#include "editor/editor_state.h"
#include "modelling/object_solids.h"
#include "scene/scene.h"

namespace korvane {

void snapSceneForPacking() {
    for (const auto& object : theScene.worldObjects) {
        const std::vector<Vec3> before = positionsOf(*object);
        const SharedSolid solid = object->solid;
        snapVerticesToSteps(*object);
        if (!letSolidFollow(*object, before)) object->solid = solid; // a step is next to nothing
    }
    for (const auto& object : theScene.addedObjects)
        object->morphFrames.empty() ? snapVerticesToSteps(*object) : snapFramesToSteps(*object);
    flagAllObjectsChanged(theScene);
    noteLastAction();
}

} // namespace korvane
