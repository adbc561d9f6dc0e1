#include "modelling/booleans.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/flip.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "modelling/object_solids.h"
#include "modelling/rebuild.h"
#include "modelling/region_filler.h"
#include "modelling/surface_pieces.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

// An object, and the shape with which it cuts the other one.
struct Operand {
    const Object& object;
    const Object& cutter;

    bool isWhole() const { return &object == &cutter; }
};

// Rounding moves the corners of large scenes by more than the usual tolerance.
double toleranceFor(const Operand& operandA, const Operand& operandB) {
    const Object &a = operandA.object, &b = operandB.object;
    double farthest = 0;
    const Vec3 apart = b.position - a.position;
    for (const Object* object : {&a, &b, &operandA.cutter, &operandB.cutter})
        for (const Vertex& vertex : object->vertices)
            for (int axis = 0; axis < 3; ++axis)
                farthest = std::max(farthest, double(std::abs(vertex.localPosition[axis])));
    for (int axis = 0; axis < 3; ++axis)
        farthest =
            std::max({farthest, double(std::abs(apart[axis])), double(std::abs(a.position[axis])),
                      double(std::abs(b.position[axis]))});
    return std::max(double(precisionEpsilons.weldEpsilon), 2.5e-7 * farthest);
}

std::string nameOf(const Object& object, const char* otherwise) {
    return object.name.empty() ? otherwise : "The object \"" + object.name + "\"";
}

Result<void> checkOperand(const Object& object, const std::string& name) {
    if (object.faces.empty()) return refused(name + " has no faces.");
    for (const Vertex& vertex : object.vertices)
        for (int axis = 0; axis < 3; ++axis)
            if (!std::isfinite(vertex.localPosition[axis]))
                return refused(name + " has a corner without a place.");
    return {};
}

// A shape in the place of an object: its own mesh, or the solid with which it cuts.
struct PlacedShape {
    PlacedShape(const Operand& operand, const Object& shape, Vec3 origin, double tolerance)
        : frame(operand.object, origin),
          mesh(shape, frame, tolerance, facingOf(operand, shape, tolerance)) {}

    // Bodies are made looking inwards like rooms, but a room that becomes one is turned. A piece
    // looks the way of the solid that it was.
    Facing facingOf(const Operand& operand, const Object& shape, double tolerance) const {
        const Facing byKind =
            operand.object.attribute == kindInterior ? Facing::likelyInwards : Facing::unknown;
        if (&shape == &operand.cutter) return byKind;
        const SolidMesh solid(operand.cutter, frame, tolerance, byKind);
        return solid.isFlipped ? Facing::inwards : Facing::outwards;
    }

    MeetingFrame frame;
    SolidMesh mesh;
};

// Faces count as touching within a tolerance, which gives walls that meet a clean joint. Where they
// lie just about that far apart, the answers contradict each other. Then the next way is tried.
struct Attempt {
    double widening = 1; // of the tolerance
    bool joinsPoints = true;

    // Parts of the tolerance by which one mesh really grows or shrinks, and moves. After that
    // nothing touches, and every question is answered exactly.
    double growth = 0, shift = 0;

    bool isExact() const { return shift > 0; }
};

// The last changes no shape, and so fails only for a mesh that does cross itself.
constexpr Attempt attempts[] = {{.widening = 1},
                                {.widening = 3},
                                {.growth = 0.1, .shift = 0.003},
                                {.joinsPoints = false, .shift = 0.01}};

void nudge(SolidMesh& mesh, const Box3& near, Touch touch, const Attempt& attempt,
           double tolerance) {
    constexpr Point3 anyWay{0.3719, -0.7523, 0.5438};
    const double growth = touch == Touch::grows ? attempt.growth : -attempt.growth;
    std::vector<Point3> steps = Growth(mesh, near).ways;
    for (Point3& step : steps)
        step = (normalizePoint3(step) * growth + anyWay * attempt.shift) * tolerance;
    mesh.movePoints(steps, tolerance);
}

struct Plan {
    KeptPart a = KeptPart::nothing, b = KeptPart::nothing;
    Touch touch = Touch::shrinks; // of a, or of b
    bool bMoves = false;
    bool canSwap = true;  // the two, when faces lie in one plane
    bool splitsA = false; // then both pieces are parts of a

    // Whether the piece of the cutting object ends up looking the same way as the other one, or the
    // cut would be invisible. Bodies are drawn from the back: a body and a room need no turn.
    bool turnsTool = true;

    bool isToolA() const { return a == KeptPart::inside; }
};

// Orders objects by size, and copies by their place. That stays through all cuts. A room whose
// solid is a guess has lost its size: it goes before all newer ones, for each part of the floors
// that such rooms had in common still lies in one of them.
std::array<float, 11> rankOf(const Operand& operand) {
    const auto& [object, solid] = operand;
    const Vec3 centre = computeBoundingBoxCentre(solid);
    std::array<float, 11> rank{float(isGuess(solid)), computeBoundingBoxVolume(solid)};
    for (int axis = 0; axis < 3; ++axis) {
        rank[2 + axis] = object.position[axis];
        rank[5 + axis] = object.rotation[axis];
        rank[8 + axis] = centre[axis];
    }
    return rank;
}

bool isRoom(const Object& object) { return object.attribute == kindInterior; }

Plan planFor(const Operand& a, const Operand& b, BooleanOperation operation) {
    const bool isRoomA = isRoom(a.object), isRoomB = isRoom(b.object);
    Plan plan;
    plan.turnsTool = isRoomA == isRoomB;
    const BooleanRoles roles = booleanRolesOf(a.object, b.object, operation);
    if (roles == BooleanRoles::joined) {
        plan.a = plan.b = KeptPart::outside;
        plan.touch = Touch::grows;
        // Whichever is a: if three objects share a floor, one of them keeps it through all cuts.
        plan.bMoves = rankOf(b) >= rankOf(a);
    } else if (operation == BooleanOperation::intersect) {
        plan.a = plan.b = KeptPart::inside;
    } else if (roles == BooleanRoles::aCutsB) {
        plan.a = KeptPart::inside;
        plan.b = KeptPart::outside;
        plan.bMoves = true;
    } else {
        plan.a = KeptPart::outside;
        plan.b = KeptPart::inside;
    }
    return plan;
}

// With the points of the mesh that was filled; a face with a corner that it lacked is left out.
void appendJoinedFaces(const FilledMesh& piece, const std::vector<uint32_t>& pointOf,
                       std::vector<Triangle>& faces) {
    for (const Face& face : piece.object.faces) {
        Triangle corners;
        for (int k = 0; k < 3; ++k) corners[k] = piece.sources[face.indices[k]];
        if (std::ranges::count(corners, FilledMesh::noSource)) continue;
        for (uint32_t& corner : corners) corner = pointOf[corner];
        faces.push_back(corners);
    }
}

void appendMesh(const Object& source, Object& target) {
    const uint32_t first = target.vertexCount();
    target.vertices.insert(target.vertices.end(), source.vertices.begin(), source.vertices.end());
    for (Face face : source.faces) {
        for (uint32_t& index : face.indices) index += first;
        target.faces.push_back(face);
    }
}

// Joins what two cuts have left of one object each to one mesh. What the second left had the given
// tag, and has the tag 1 now.
CutSurfaces joinCuts(CutSurfaces a, CutSurfaces b, uint32_t tagOfB, double tolerance) {
    setAllFaceTags(b.whole, 1);
    CutSurfaces both = std::move(a);
    const JoinedMesh meshOfA = std::move(both.mesh);
    const uint32_t firstOfB = both.whole.vertexCount();
    appendMesh(b.whole, both.whole);
    both.ownPlaces.insert(both.ownPlaces.end(), b.ownPlaces.begin(), b.ownPlaces.end());
    both.isNew.insert(both.isNew.end(), b.isNew.begin(), b.isNew.end());
    both.mesh = JoinedMesh(both.whole, float(tolerance));
    both.unreached[1] = std::move(b.unreached[tagOfB]);
    both.borders[1] = std::move(b.borders[tagOfB]);
    both.isCut[1] = b.isCut[tagOfB];
    for (DirectedEdge& edge : both.borders[0])
        for (uint32_t& point : edge) point = both.mesh.pointOf[meshOfA.vertexAt[point]];
    for (DirectedEdge& edge : both.borders[1])
        for (uint32_t& point : edge) point = both.mesh.pointOf[firstOfB + b.mesh.vertexAt[point]];
    return both;
}

class Combination {
public:
    Combination(const Operand& a, const Operand& b, const Attempt& attempt)
        : a_(a), b_(b), nameA_(nameOf(a.object, "The current object")),
          nameB_(nameOf(b.object, "The second object")), attempt_(attempt),
          tolerance_(attempt.widening * toleranceFor(a, b)) {}

    Result<BooleanPieces> run(BooleanOperation operation) const;

private:
    // What remains of a has the tag 0, what remains of b the tag 1.
    struct Cut {
        CutSurfaces surfaces;
        bool looksInA = false, looksInB = false;
        bool mustBeClosed = false;
    };

    Result<Cut> cut(const Object& shapeA, const Object& shapeB, const Plan& plan) const;
    Result<BooleanPieces> fill(Cut cut, const Plan& plan) const;

    Operand a_, b_;
    std::string nameA_, nameB_;
    Attempt attempt_;
    double tolerance_;
};

Result<Combination::Cut> Combination::cut(const Object& shapeA, const Object& shapeB,
                                          const Plan& plan) const {
    const Vec3 origin = a_.object.position;
    PlacedShape a(a_, shapeA, origin, tolerance_), b(b_, shapeB, origin, tolerance_);
    // A mesh that touches itself cannot shrink or grow evenly. Then the other one grows, which
    // gives the same shape; only where faces lie back to back it is now the other's that remains.
    bool bMoves = plan.bMoves;
    Touch touch = plan.touch;
    const SolidMesh &moved = bMoves ? b.mesh : a.mesh, &still = bMoves ? a.mesh : b.mesh;
    if (plan.canSwap && !Growth(moved, still.box).isEven && Growth(still, moved.box).isEven) {
        bMoves = !bMoves;
        touch = Touch::grows;
    }
    SolidMesh &p = bMoves ? b.mesh : a.mesh, &q = bMoves ? a.mesh : b.mesh;
    if (attempt_.joinsPoints) q.joinPointsTo(p, tolerance_);
    if (attempt_.isExact()) nudge(p, q.box, touch, attempt_, tolerance_);
    const CutRules rules{touch, attempt_.isExact() ? 0 : tolerance_, tolerance_};
    const CutOperand operandA{nameA_, shapeA, a.mesh, a.frame, plan.a, 0};
    const CutOperand operandB{nameB_, shapeB, b.mesh, b.frame, plan.b, 1};
    auto surfaces =
        bMoves ? cutSurfaces(operandB, operandA, rules) : cutSurfaces(operandA, operandB, rules);
    if (!surfaces) return surfaces.refusal();
    const bool keepsBoth = plan.a != KeptPart::nothing && plan.b != KeptPart::nothing;
    return Cut{std::move(*surfaces), a.mesh.isFlipped, b.mesh.isFlipped,
               keepsBoth && !p.hasLids() && !q.hasLids()};
}

// The regions of both pieces are filled as those of one mesh, so that neither loses a corner that
// the other one needs.
Result<BooleanPieces> Combination::fill(Cut cut, const Plan& plan) const {
    const Object &a = a_.object, &b = plan.splitsA ? a : b_.object;
    Object& whole = cut.surfaces.whole;
    std::array<Object, 2>& unreached = cut.surfaces.unreached;
    // For that, the faces of both must look the same way.
    const uint32_t tool = plan.isToolA() ? 0 : 1;
    const bool isInside = plan.a != plan.b && (tool == 0 ? plan.a : plan.b) == KeptPart::inside;
    const bool isTurned = isInside == (cut.looksInA == cut.looksInB);
    if (isTurned) {
        for (Face& face : whole.faces)
            if (face.tag == tool) std::swap(face.indices[1], face.indices[2]);
        for (size_t i = 0; i < cut.surfaces.mesh.faces.size(); ++i)
            if (whole.faces[cut.surfaces.mesh.sources[i]].tag == tool)
                std::swap(cut.surfaces.mesh.faces[i][1], cut.surfaces.mesh.faces[i][2]);
        flipObjectFaces(unreached[tool], true);
    }
    const std::vector<uint32_t> pointOf = cut.surfaces.mesh.pointOf;
    OpenBorders borders;
    borders.staysThere.resize(pointOf.size());
    for (uint32_t vertex = 0; vertex < pointOf.size(); ++vertex)
        if (!cut.surfaces.isNew[vertex]) borders.staysThere[pointOf[vertex]] = true;
    for (const uint32_t tag : {0u, 1u})
        for (const auto& [from, to] : cut.surfaces.borders[tag])
            borders.continued.push_back(isTurned && tag == tool ? DirectedEdge{to, from}
                                                                : DirectedEdge{from, to});
    // A cone closes each hole where the unreached faces go on.
    const uint32_t tip = uint32_t(pointOf.size());
    std::vector<Triangle> joinedFaces;
    for (const auto& [from, to] : borders.continued) joinedFaces.push_back({from, to, tip});
    const RegionFiller filler(whole, std::move(cut.surfaces.mesh),
                              {.byShapeAlone = false, .byTag = true, .keepsBorders = true},
                              borders);
    const MeetingFrame frameA(a, a.position), frameB(b, a.position);
    BooleanPieces pieces;
    pieces.isACut = cut.surfaces.isCut[0];
    pieces.isBCut = cut.surfaces.isCut[1];
    for (const bool isA : {true, false}) {
        FilledMesh filling = filler.result(isA ? 0 : 1);
        Object &filled = filling.object, piece = std::move(unreached[isA ? 0 : 1]);
        const size_t faceCount = filled.faces.size() + piece.faces.size();
        if (faceCount == 0) continue;
        const auto fits = checkMeshSize(filled.vertices.size() + piece.vertices.size(), faceCount);
        if (!fits) return fits.refusal();
        if (cut.mustBeClosed) appendJoinedFaces(filling, pointOf, joinedFaces);
        copyObjectState(isA ? a : b, piece);
        for (uint32_t i = 0; i < filled.vertexCount(); ++i) {
            Vec3& place = filled.vertices[i].localPosition;
            if (filling.sources[i] != FilledMesh::noSource)
                place = cut.surfaces.ownPlaces[filling.sources[i]];
            else if (!isA)
                place = frameB.toLocal(frameA.fromLocal(place));
        }
        setAllFaceTags(filled, 0);
        computeObjectNormals(filled);
        appendMesh(filled, piece);
        if (isTurned && !plan.turnsTool && tool == (isA ? 0 : 1)) flipObjectFaces(piece, true);
        (isA ? pieces.a : pieces.b) = std::move(piece);
    }
    if (cut.mustBeClosed && !findOpenEdges(joinedFaces, pointOf.size() + 1).empty())
        return refused("The pieces would not meet without a gap.");
    return pieces;
}

Result<BooleanPieces> Combination::run(BooleanOperation operation) const {
    for (const auto& [operand, name] : {std::pair(&a_, &nameA_), std::pair(&b_, &nameB_)})
        for (const Object* shape : {&operand->object, &operand->cutter})
            if (const auto checked = checkOperand(*shape, *name); !checked)
                return checked.refusal();

    if (operation == BooleanOperation::split) {
        Plan outer, inner;
        outer.a = KeptPart::outside;
        inner.a = KeptPart::inside;
        outer.canSwap = inner.canSwap = false;
        outer.splitsA = true;
        auto outside = cut(a_.object, b_.cutter, outer);
        if (!outside) return outside.refusal();
        auto inside = cut(a_.object, b_.cutter, inner);
        if (!inside) return inside.refusal();
        return fill(
            {joinCuts(std::move(outside->surfaces), std::move(inside->surfaces), 0, tolerance_),
             outside->looksInA, outside->looksInA},
            outer);
    }
    const Plan plan = planFor(a_, b_, operation);
    if (a_.isWhole() && b_.isWhole()) {
        auto both = cut(a_.object, b_.object, plan);
        if (!both) return both.refusal();
        return fill(std::move(*both), plan);
    }
    // Each object is cut by the solid that the other one was.
    Plan onlyA = plan, onlyB = plan;
    onlyA.b = onlyB.a = KeptPart::nothing;
    // Both cuts have to leave a shared floor to the same object.
    if (plan.a == plan.b) onlyA.canSwap = onlyB.canSwap = false;
    auto ofA = cut(a_.object, b_.cutter, onlyA);
    if (!ofA) return ofA.refusal();
    auto ofB = cut(a_.cutter, b_.object, onlyB);
    if (!ofB) return ofB.refusal();
    return fill({joinCuts(std::move(ofA->surfaces), std::move(ofB->surfaces), 1, tolerance_),
                 ofA->looksInA, ofB->looksInB},
                plan);
}

} // namespace

BooleanRoles booleanRolesOf(const Object& a, const Object& b, BooleanOperation operation) {
    const bool isAdded = operation == BooleanOperation::add;
    if (isAdded && isRoom(a) == isRoom(b)) return BooleanRoles::joined;
    const bool cuts =
        isAdded || (operation == BooleanOperation::subtract && !isRoom(a) && !isRoom(b));
    return cuts ? BooleanRoles::aCutsB : BooleanRoles::bCutsA;
}

Result<BooleanPieces> csgBooleanObjects(const Object& a, const Object& b,
                                        BooleanOperation operation) {
    const bool joins = booleanRolesOf(a, b, operation) == BooleanRoles::joined;
    const auto operand = [&](const Object& object) -> Operand {
        const Object* cutter = joins ? object.solid.get() : object.booleanSource();
        return {object, cutter ? *cutter : object};
    };
    Result<BooleanPieces> pieces = Combination(operand(a), operand(b), attempts[0]).run(operation);
    for (size_t i = 1; i < std::size(attempts) && !pieces; ++i)
        pieces = Combination(operand(a), operand(b), attempts[i]).run(operation);
    if (!pieces || joins) return pieces;
    for (auto* piece : {&pieces->a, &pieces->b})
        if (*piece) (*piece)->solid = nullptr;
    return pieces;
}

} // namespace korvane
