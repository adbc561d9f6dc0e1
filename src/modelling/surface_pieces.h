// Cuts two surfaces along the lines in which they cross, and keeps one side of each.
#pragma once

#include <functional>

#include "core/box.h"
#include "modelling/directed_edges.h"
#include "modelling/surface_crossing.h"
#include "modelling/welded_mesh.h"
#include "platform/result.h"

namespace korvane {

enum class KeptPart { nothing, outside, inside }; // seen from the other mesh

struct CutOperand {
    std::string name; // for the user
    const Object& object;
    const SolidMesh& mesh;
    const MeetingFrame& frame;
    KeptPart kept;
    uint32_t tag; // 0 or 1, one of each: for the faces that remain, and its place in all lists
};

// What remains of both operands, as one mesh. Corners that a cut makes take texture and lightmap
// coordinates from their face.
struct CutSurfaces {
    Object whole;                // with all vertices in the space of the object with the tag 0
    std::vector<Vec3> ownPlaces; // of each vertex, in the space of its own object
    std::vector<bool> isNew;     // whether the cut has made it
    WeldedMesh mesh;

    // What the other mesh does not reach stays out of it, as a finished piece of each tag: a small
    // cut into a large mesh takes little more than one copy.
    std::array<Object, 2> unreached;
    // Their edges that faces of `mesh` have the other way.
    std::array<std::vector<DirectedEdge>, 2> borders;

    std::array<bool, 2> isCut{}; // whether each tag has lost a part of its surface, or all of it
};

struct CutRules {
    SurfaceCrossing::Touch touch; // what becomes of p where faces of both lie in one plane
    double touching = 0;          // how near faces must be for that
    double tolerance = 0;         // corners of the result lie farther apart
};

// Takes from each surface what lies under its cover: in one plane with faces of that which look the
// same way. Operands and covers go by their tags.
Result<CutSurfaces> uncoverSurfaces(const std::array<CutOperand, 2>& operands,
                                    const std::array<const Object*, 2>& covers, double tolerance);

// The faces of a mesh that touch a box: the rest of large ones takes time.
Object facesWithin(
    const Box& box, const Object& mesh,
    const std::function<Vec3(Vec3 corner)>& placeOf = [](Vec3 corner) { return corner; });

void appendMesh(const Object& source, Object& target);

// The same for one mesh, and a cover in its axes; the rest stands where the mesh does. Nothing when
// the faces do not fit together.
std::optional<Object> surfaceWithout(const Object& mesh, const Object& cover, double tolerance);
std::optional<Object> surfaceWithout(const Object& mesh, const Object& cover); // but for rounding

// A refusal that no other rules mend.
inline constexpr auto crossTooOften = "The surfaces of the two objects cross in too many places.";

// A mesh with holes cuts as a solid as long as the other one stays clear of them; otherwise as the
// half-spaces behind its faces. Refused when the answers about inside and outside do not fit
// together, which other rules may mend.
Result<CutSurfaces> cutSurfaces(const CutOperand& p, const CutOperand& q, const CutRules& rules);

} // namespace korvane
