// How a level stays closed. Each object knows the closed shape that it was, and with whom it was
// combined. A boolean first makes its operands whole, and those that are joined with them where
// something has changed since (editing/boolean_plan.h): so the old doorways close. Then it combines
// all of these as they stand now. What was opened by an object that is gone stays open.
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
