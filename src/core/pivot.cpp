#include "core/pivot.h"

#include "core/object_geometry.h"

namespace korvane {

void movePivotTo(Object& object, Vec3 place) {
    const Matrix4 axes = composePlacement(object).normals;
    const Vec3 before = object.position;
    object.position += transformDirectionMatrix4(place, axes);
    Placement shift;
    translateMatrix4(shift.positions, transformDirectionMatrix4(before - object.position,
                                                                setMatrix4Transposed(axes)));
    applyMatrixToObject(object, shift);
}

} // namespace korvane
