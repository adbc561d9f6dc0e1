#pragma once

#include "../modelling/solids.h"
#include "core/object_kinds.h"
#include "scene/scene.h"

namespace korvane {

// Of all that is seen; its volume is below 0 when it is seen from within.
inline Measures measureScene() {
    Object whole;
    for (const auto& object : theScene.worldObjects) {
        Object part = duplicateObject(*object);
        if (part.attribute != kindInterior) flipObjectFaces(part, true);
        whole = wholeOf({std::move(whole), std::move(part)});
    }
    return joinedMeasures(whole, 15);
}

} // namespace korvane
