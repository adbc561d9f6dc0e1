// What the mapping editor does to the texture coordinates of the current object. Its points are the
// vertices; a point is selected when its vertex is. Nothing is done without a selection.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

struct UvBounds {
    Vec2 low, high;
};
std::optional<UvBounds> boundsOfSelectedPoints(const Object& object);

// For each vertex, whether a selected face has it.
std::vector<bool> verticesOfSelectedFaces(const Object& object);

enum class UvPoints { selected, ofSelectedFaces, selectedOfSelectedFaces };
Result<void> movePoints(UvPoints which, const std::function<Vec2(Vec2)>& move);

// From u towards v, in radians.
Vec2 turnAbout(Vec2 middle, float angle, Vec2 point);

// The selected points come together at their mean, or at the one that was stored.
Result<void> mergeSelectedPoints();
Result<void> storeSelectedPoint();
Result<void> readStoredPoint();

// Each selected face gets a small triangle about the stored point: it takes the colour there.
Result<void> gatherFacesAtStoredPoint();

// The selected faces fill the texture, as they are seen along the object's axis that is nearest to
// the direction of view, or wound about its y axis.
Result<void> projectSelectedFacesFlat();
Result<void> projectSelectedFacesRound();

// The selected faces get vertices of their own, and can be mapped without their neighbours.
Result<void> detachSelectedMapping();

// The part of the texture that the editor shows.
void showWholeTexture();
void showSelectedPoints();
void widenMappingRange();
void narrowMappingRange();

} // namespace korvane
