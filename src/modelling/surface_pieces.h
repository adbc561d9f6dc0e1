// Cuts two surfaces along the lines in which they cross, and keeps one side of each.
#pragma once

#include <optional>

#include "modelling/surface_crossing.h"
#include "platform/result.h"

namespace korvane {

enum class KeptPart { nothing, outside, inside }; // seen from the other mesh

struct CutOperand {
    std::string name; // for the user
    const Object& object;
    const SolidMesh& mesh;
    const MeetingFrame& frame;
    KeptPart kept;
};

// The pieces of p and q; none where nothing is left. Each keeps its object's own faces where they
// are whole. Corners that a cut makes take texture and lightmap coordinates from their face.
// `worldPosition` is the place of a vertex as the mesh of p has it: where the pieces meet, it is
// the same number in both.
//
// A mesh that is not closed has no inside of its own: it cuts as the half-spaces behind its faces.
// `touch` says what becomes of p where faces of both lie in one plane.
Result<std::array<std::optional<Object>, 2>> cutSurfaces(const CutOperand& p, const CutOperand& q,
                                                         SurfaceCrossing::Touch touch,
                                                         double tolerance);

} // namespace korvane
