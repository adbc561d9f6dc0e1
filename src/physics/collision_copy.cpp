#include "physics/collision_copy.h"

#include "core/flip.h"
#include "core/object_kinds.h"

namespace korvane {

Object copyForCollision(const Object& worldObject) {
    return worldObject.attribute == kindInterior ? duplicateObject(worldObject)
                                                 : duplicateObjectFlipped(worldObject);
}

} // namespace korvane
