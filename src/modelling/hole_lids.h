// Closes the holes of a mesh.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

// With flat lids: lost walls come back as they were, also where several met, and walls around a
// hole go on until they meet. Any other lid is a guess, and may have the given area. Nothing when a
// hole stays, for loose triangles, and for a sheet such as a landscape. Only places and faces.
std::optional<Object> withHolesClosed(const Object& mesh, double largestGuess);

} // namespace korvane
