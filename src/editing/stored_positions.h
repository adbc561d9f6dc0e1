// The four placements that an added object remembers.
#pragma once

#include "core/matrix4.h"
#include "platform/result.h"
#include "scene/scene.h"

namespace korvane {

// Of the added objects that are edited. `place` is 0 to 3.
Result<void> storePosition(int place);
Result<void> readPosition(int place);

// After an edit that has given the object another pivot or other axes: each stored position goes on
// showing the shape where it did. The arguments would place the old mesh where the new one is.
void letStoredPositionsFollowPivot(SceneObject& object, Vec3 oldPosition, const Matrix4& oldAxes);

} // namespace korvane
