// Takes objects out of their list and puts them back, in one pass however many they are.
#pragma once

#include <vector>

#include "scene/scene.h"

namespace korvane {

// Both by the numbers that the objects had.
struct ObjectRemoval {
    ObjectList removed;          // null for those that stay
    std::vector<int> newNumbers; // -1 for those that went

    // Also -1 for a number that named none.
    int numberAfter(int number) const {
        return size_t(number) < newNumbers.size() ? newNumbers[number] : -1;
    }
};

// As if they went one after the other, and each time the last object took the free number. What
// names world objects by number follows; the selection is up to the caller.
ObjectRemoval removeObjects(Scene& scene, ObjectList& list,
                            const std::vector<SceneObject*>& objects);

// To the list as the removal left it. The links that it has cut do not come back.
void returnObjects(Scene& scene, ObjectList& list, ObjectRemoval removal);

// The one that joined last, without a way back.
void dropLastObject(Scene& scene, ObjectList& list);

} // namespace korvane
