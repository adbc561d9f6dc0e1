// World objects remember with whom they were combined, and how the two stood then (`Join`). Where
// that has changed, the old openings close with the next boolean, and new ones are made.
#pragma once

#include "editing/edit_objects.h"

namespace korvane {

struct RemadeJoins {
    bool isAnyRemade = false;
    bool isCut = false;                    // by the new cut
    std::vector<SceneObject*> usedUp = {}; // still in the scene
};

// Before a boolean: makes all joins anew that hold no longer. A tool that was cut out of others
// before is cut out of this object with them, as it has to be whole for that.
struct NewCut {
    SceneObject *object = nullptr, *tool = nullptr;
};
Result<RemadeJoins> remakeJoins(const NewCut& cut = {});

// After two were joined: the tools of one of them that stand in the other one are cut out of it,
// too.
Result<void> cutToolsOutOf(SceneObject& object, SceneObject& partner);

// Those in which the tool stands, too, and that are joined with the object there.
std::vector<SceneObject*> joinedAround(SceneObject& object, const SceneObject& tool);

// Before the first join of an object of which nobody knows what has opened it: all stays open.
void settleOpenings(SceneObject& object);

// Before objects go: what they have opened stays open. There may be one object that is to take
// their place.
void keepOpeningsOf(const std::vector<const Object*>& gone, const Object* successor = nullptr);

} // namespace korvane
