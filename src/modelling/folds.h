// A wall that was pulled out and moved within its own plane leaves folds: faces that lie back to
// back and enclose nothing.
#pragma once

#include <optional>

#include "core/object.h"
#include "modelling/box_tree.h"

namespace korvane {

// Where two faces lie back to back, both go; of three, one stays. The mesh is as closed as before,
// and keeps its corners. Nothing when there are no folds.
std::optional<Object> withoutFolds(const Object& mesh);

// The same for what the user sees: a curtain that hangs free, with two sides, stays, and so does a
// wall between two rooms that are one object. Only faces that reach into the place count, a box in
// the axes of the mesh.
std::optional<Object> withoutFoldsIn(const Box3& place, const Object& mesh);

} // namespace korvane
