// What a boolean of two objects makes anew in the level: their own joins, and those that hold no
// longer among all that are reached over such joins, one by way of the other. All else stays as it
// is until somebody joins it.
#pragma once

#include <vector>

#include "core/box.h"
#include "editing/joins.h"

namespace korvane {

// Two that are joined, or an object and a tool that is cut out of it.
struct Combined {
    bool has(const SceneObject* one) const { return object == one || partner == one; }
    SceneObject* otherThan(const SceneObject* one) const {
        return object == one ? partner : object;
    }
    bool operator==(const Combined& other) const {
        return object == other.object && partner == other.partner && isCut == other.isCut;
    }

    SceneObject *object, *partner;
    bool isCut, holds = false; // their join
};

struct StayingOpening {
    Combined pair;
    Box place; // in the world
};

struct BooleanPlan {
    bool isNew(const Combined& pair) const { return pair == wish && !isKnown; }
    bool isToBeMade(const Combined& pair) const;
    void addChanged(SceneObject& object); // one without a solid is whole
    void addOldOpening(const Opening& opening);

    Combined wish{}; // of two known ones, who is cut out of whom stays as it was
    bool isKnown = false;
    SceneObject* turned = nullptr; // to look as the one that it is joined with

    std::vector<SceneObject*> lost; // no closed shape fits them any more: forget that, plan again
    std::vector<SceneObject*> changed; // to become whole, before they are combined again
    bool hasChanges = false;     // or else all other joins hold, and none of them may get lost
    std::vector<Combined> pairs; // of the whole level, as they are to be afterwards
    std::vector<StayingOpening> staying; // of bevelled ones
    std::vector<Combined> parted;        // in favour of the cut
    std::vector<Opening> oldOpenings;    // which may close
};

// Changes nothing.
BooleanPlan planBoolean(const Combined& wish);

} // namespace korvane
