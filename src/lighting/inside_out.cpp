#include "lighting/inside_out.h"

#include <algorithm>

#include "core/enclosure.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "modelling/object_solids.h"

namespace korvane {

std::vector<const SceneObject*> findInsideOut(const Scene& scene) {
    std::vector<const SceneObject*> found;
    const auto look = [&](const SceneObject& object, bool added) {
        const auto isHeld = [&](const auto& other) {
            return other.get() != &object && worldBoxOf(object).holds(worldBoxOf(*other));
        };
        if (showsItsInside(object, added) && isClosed(object) &&
            std::ranges::none_of(scene.worldObjects, isHeld) &&
            std::ranges::none_of(scene.addedObjects, isHeld))
            found.push_back(&object);
    };
    for (const auto& object : scene.worldObjects)
        if (object->attribute == kindPlain || object->attribute == kindExterior)
            look(*object, false);
    for (const auto& object : scene.addedObjects) look(*object, true);
    return found;
}

} // namespace korvane
