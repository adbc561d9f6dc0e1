// Where a segment crosses the faces of an object. The tests go by the world positions, which must
// be up to date, and write nothing: several threads may test one object.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

struct FaceHit {
    uint32_t face = 0;
    Vec3 point;
    float parameter = 0; // 0 at the start of the segment, 1 at its end
    Vec3 normal;         // the stored world normal of the face
};

// The ends must lie on different sides of the face. Crossings a little outside count, too, by
// `distanceEpsilon` divided by the length of the edge.
std::optional<FaceHit> segmentCrossesFaceTolerant(const Object& object, uint32_t face, Vec3 p0,
                                                  Vec3 p1);

// The lowest face, not the nearest, whose crossing lies farther from p0 than q does. With q = p0
// any crossing will do.
std::optional<FaceHit> findFirstFaceHit(const Object& object, Vec3 p0, Vec3 p1, Vec3 q);

// --- For programs on the engine. The modeller calls none of these. ---

// Only within the face and on its edges.
std::optional<FaceHit> segmentCrossesFace(const Object& object, uint32_t face, Vec3 p0, Vec3 p1);

// As findFirstFaceHit, with crossings a little outside the faces.
std::optional<FaceHit> findFirstFaceHitTolerant(const Object& object, Vec3 p0, Vec3 p1, Vec3 q);

} // namespace korvane
