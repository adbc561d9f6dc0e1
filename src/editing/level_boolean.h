// How a level stays closed. What a boolean makes anew (editing/boolean_plan.h) first becomes whole,
// so the old doorways close, and is then combined as it stands now. Who deletes an object leaves
// its doorways open: they are openings from then on.
#pragma once

#include <vector>

#include "editing/boolean_plan.h"
#include "editing/edit_objects.h"

namespace korvane {

struct CombinedInLevel {
    Combined pair;         // of two known ones, who is cut out of whom stays as it was
    bool areApart = false; // which two known ones may be now

    // Of these nothing is left. They are still in the scene, and are to go: the others have taken
    // their place.
    std::vector<SceneObject*> usedUp;
};

Result<CombinedInLevel> combineInLevel(const Combined& wish);

} // namespace korvane
