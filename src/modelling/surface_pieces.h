// Cuts two surfaces along the lines in which they cross, and keeps one side of each.
#pragma once

#include "modelling/joined_mesh.h"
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
    uint32_t tag; // for the faces that remain
};

// What remains of p and q, as one mesh: faces of p have the tag 0, those of q the tag 1. Corners
// that a cut makes take texture and lightmap coordinates from their face. Vertices stand where the
// mesh of p has them; `posedPosition` is their place in the mesh of their own object.
struct CutSurfaces {
    Object whole;
    JoinedMesh mesh;
};

// A mesh that is not closed has no inside of its own: it cuts as the half-spaces behind its faces.
// `touch` says what becomes of p where faces of both lie in one plane.
Result<CutSurfaces> cutSurfaces(const CutOperand& p, const CutOperand& q,
                                SurfaceCrossing::Touch touch, double tolerance);

} // namespace korvane
