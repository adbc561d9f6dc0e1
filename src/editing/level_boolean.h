// How a level stays closed. A boolean first looks in the whole level which joins hold no longer:
// their objects become whole, so the old doorways close, and are combined anew as they stand now.
// Then it combines the two that it was called for, in the same way. Who deletes an object leaves
// its doorways open: they are openings from then on.
#pragma once

#include <vector>

#include "editing/edit_objects.h"

namespace korvane {

// Two that are joined, or an object and a tool that is cut out of it.
struct Combined {
    bool has(const SceneObject* one) const { return object == one || partner == one; }
    SceneObject* otherThan(const SceneObject* one) const {
        return object == one ? partner : object;
    }
    bool operator==(const Combined&) const = default;

    SceneObject *object, *partner;
    bool isCut;
};

struct CombinedInLevel {
    Combined pair;         // of two known ones, who is cut out of whom stays as it was
    bool areApart = false; // which two known ones may be now

    // Of these nothing is left. They are still in the scene, and are to go: the others have taken
    // their place.
    std::vector<SceneObject*> usedUp;
};

Result<CombinedInLevel> combineInLevel(const Combined& pair);

} // namespace korvane
