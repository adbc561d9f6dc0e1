// Finds what lies under the pointer in the 3D view.
#pragma once

#include <optional>

namespace korvane {

struct PickedObject {
    int number;
    bool added; // of the added objects, else of the world objects
};

// The nearest object as the last picture shows it.
std::optional<PickedObject> pickAnyObjectUnderCursor();

} // namespace korvane
