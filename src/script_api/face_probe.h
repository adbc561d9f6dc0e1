// Boxes around, and segments against, the objects of a playing scene, wherever they stand by now.
#pragma once

#include <optional>

#include "core/box.h"
#include "core/face_hits.h"
#include "core/ray_tree.h"

namespace korvane {

// In the world. It is measured anew only when the object has moved.
const Box& presentBoxOf(const Object& object);

// Of one object at its present placement. The tree lies in the object's own frame and is kept for
// the play, so an object that moves costs no more than one that stands.
class FaceProbe {
public:
    explicit FaceProbe(const Object& object);

    // As `findFirstFaceHit`: the lowest face, not the nearest. Any thread may ask.
    std::optional<FaceHit> firstHit(Vec3 p0, Vec3 p1) const;

private:
    const Object& object_;
    const struct ProbedMesh& mesh_;
};

} // namespace korvane
