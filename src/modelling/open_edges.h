// Where surfaces that belong together end in the open: the slits and holes of a level.
#pragma once

#include <vector>

#include "core/object.h"
#include "modelling/box_tree.h"

namespace korvane {

// A straight piece of an edge, in the frame in which `boxOf` gives its boxes.
struct OpenRun {
    Point3 from, to;
    bool isOfRoom; // or of a body

    Box3 box() const;
    bool touches(const Object& room) const; // the box around it and its solid, in its own axes
};

// The edges along which the objects are open, all together, as far as they touch the given box.
// What is narrower than the `distanceEpsilon` counts as closed, and so do what the user has opened
// and the rims of objects that keep their holes.
std::vector<OpenRun> findOpenRuns(const std::vector<const Object*>& objects, const Box3& within);

} // namespace korvane
