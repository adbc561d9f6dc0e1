#include "modelling/combination.h"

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

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

std::string nameOf(const Object& object, const char* otherwise) {
    return object.name.empty() ? otherwise : "The object \"" + object.name + "\"";
}
std::string nameOfA(const Operand& a) { return nameOf(a.object, "The current object"); }
std::string nameOfB(const Operand& b) { return nameOf(b.object, "The second object"); }

// The largest coordinate: rounding moves the corners of large scenes by more than the usual
// tolerance.
Result<double> farthestOf(const Operand& operandA, const Operand& operandB) {
    float farthest = 0;
    const auto include = [&](Vec3 place) { // false when it is nowhere
        for (int axis = 0; axis < 3; ++axis) {
            const float distance = std::abs(place[axis]);
            if (distance <= farthest) continue;
            if (!std::isfinite(distance)) return false;
            farthest = distance;
        }
        return true;
    };
    for (const Operand* operand : {&operandA, &operandB}) {
        const std::string name = operand == &operandA ? nameOfA(operandA) : nameOfB(operandB);
        for (const Object* mesh : {&operand->mesh, &operand->shape}) {
            if (mesh->faces.empty()) return refused(name + " has no faces.");
            for (const Vertex& vertex : mesh->vertices)
                if (!include(vertex.localPosition))
                    return refused(name + " has a corner without a place.");
            if (operand->isWhole()) break;
        }
    }
    const Vec3 a = operandA.object.position, b = operandB.object.position;
    for (const Vec3 place : {a, b, b - a}) include(place);
    return farthest;
}

Facing facingAs(bool looksIn) { return looksIn ? Facing::inwards : Facing::outwards; }

Box3 boxOf(const Object& mesh, const MeetingFrame& frame, double margin) {
    Box3 box;
    for (const Vertex& vertex : mesh.vertices)
        box.include(frame.fromLocal(vertex.localPosition), margin);
    return box;
}

// Faces count as touching within a tolerance, which gives walls that meet a clean joint. Where they
// lie just about that far apart, the answers contradict each other. Then the next way is tried.
struct Attempt {
    double widening = 1; // of the tolerance

    // Parts of the tolerance by which one mesh really grows or shrinks, and moves. After that
    // nothing touches, and every question is answered exactly.
    double growth = 0, shift = 0;

    bool isExact() const { return shift > 0; }
};

// What touches lies on one plane to the last digit then: this part of the tolerance is enough.
constexpr double sharedPlanes = 1e-4;

// The last changes no shape, and so fails only for a mesh that does cross itself.
constexpr Attempt attempts[] = {
    {.widening = 1}, {.widening = 3}, {.growth = 0.1, .shift = 0.003}, {.shift = 0.01}};

void nudge(SolidMesh& mesh, const Box3& near, Touch touch, const Attempt& attempt,
           double tolerance) {
    constexpr Point3 anyWay{0.3719, -0.7523, 0.5438};
    const double growth = touch == Touch::grows ? attempt.growth : -attempt.growth;
    std::vector<Point3> steps = Growth(mesh, near).ways;
    for (Point3& step : steps)
        step = (normalizePoint3(step) * growth + anyWay * attempt.shift) * tolerance;
    mesh.movePoints(steps, tolerance);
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

// Joins what two cuts have left of one object each to one mesh. What the second left had the given
// tag, and has the tag 1 now.
CutSurfaces joinCuts(CutSurfaces a, CutSurfaces b, uint32_t tagOfB, double tolerance) {
    setAllFaceTags(b.whole, 1);
    CutSurfaces both = std::move(a);
    const WeldedMesh meshOfA = std::move(both.mesh);
    const uint32_t firstOfB = both.whole.vertexCount();
    appendMesh(b.whole, both.whole);
    both.ownPlaces.insert(both.ownPlaces.end(), b.ownPlaces.begin(), b.ownPlaces.end());
    both.isNew.insert(both.isNew.end(), b.isNew.begin(), b.isNew.end());
    both.mesh = WeldedMesh(both.whole, float(tolerance));
    both.unreached[1] = std::move(b.unreached[tagOfB]);
    both.borders[1] = std::move(b.borders[tagOfB]);
    both.isCut[1] = b.isCut[tagOfB];
    for (DirectedEdge& edge : both.borders[0])
        for (uint32_t& point : edge) point = both.mesh.pointOf[meshOfA.vertexAt[point]];
    for (DirectedEdge& edge : both.borders[1])
        for (uint32_t& point : edge) point = both.mesh.pointOf[firstOfB + b.mesh.vertexAt[point]];
    return both;
}

// Then nothing is left that one could see.
bool hasOnlySlivers(const Object& mesh, double tolerance) {
    return std::ranges::all_of(mesh.faces, [&](const Face& face) {
        const auto side = [&](int k) {
            return toPoint3(mesh.corner(face, (k + 1) % 3).localPosition) -
                   toPoint3(mesh.corner(face, k).localPosition);
        };
        const double longest =
            std::max({lengthPoint3(side(0)), lengthPoint3(side(1)), lengthPoint3(side(2))});
        return lengthPoint3(crossPoint3(side(0), side(1))) <= 16 * tolerance * longest;
    });
}

void turnPart(CutSurfaces& surfaces, uint32_t tag) {
    for (Face& face : surfaces.whole.faces)
        if (face.tag == tag) std::swap(face.indices[1], face.indices[2]);
    for (size_t i = 0; i < surfaces.mesh.faces.size(); ++i)
        if (surfaces.whole.faces[surfaces.mesh.sources[i]].tag == tag)
            std::swap(surfaces.mesh.faces[i][1], surfaces.mesh.faces[i][2]);
    flipObjectFaces(surfaces.unreached[tag], true);
    for (auto& [from, to] : surfaces.borders[tag]) std::swap(from, to);
}

OpenBorders openBordersOf(const CutSurfaces& surfaces) {
    OpenBorders borders;
    const std::vector<uint32_t>& pointOf = surfaces.mesh.pointOf;
    borders.staysThere.resize(pointOf.size());
    for (uint32_t vertex = 0; vertex < pointOf.size(); ++vertex)
        if (!surfaces.isNew[vertex]) borders.staysThere[pointOf[vertex]] = true;
    for (const auto& edges : surfaces.borders)
        borders.continued.insert(borders.continued.end(), edges.begin(), edges.end());
    return borders;
}

class Combination {
public:
    Combination(const Operand& a, const Operand& b, const Attempt& attempt, double farthest)
        : a_(a), b_(b), frameA_(a.object, a.object.position), frameB_(b.object, a.object.position),
          nameA_(nameOfA(a)), nameB_(nameOfB(b)), attempt_(attempt),
          tolerance_(attempt.widening * roundingAt(farthest)), farthest_(farthest) {}

    Result<BooleanPieces> run(const Plan& plan) const;

private:
    struct Cut {
        CutSurfaces surfaces;
        bool looksInA = false, looksInB = false;
        bool mustBeClosed = false;
    };

    Facing facingOf(const Operand& operand, const MeetingFrame& frame, const Object& mesh) const;
    Result<Cut> cut(const Object& meshA, const Object& meshB, const Plan& plan) const;
    Result<BooleanPieces> cutAndFill(const Object& meshA, const Object& meshB,
                                     const Plan& plan) const;
    Result<BooleanPieces> split(const Plan& plan) const;
    Result<Cut> uncover(const Plan& plan) const;
    Result<BooleanPieces> fill(Cut cut, const Plan& plan) const;

    Operand a_, b_;
    MeetingFrame frameA_, frameB_;
    std::string nameA_, nameB_;
    Attempt attempt_;
    double tolerance_, farthest_;
};

// A piece looks the way of the solid that it was.
Facing Combination::facingOf(const Operand& operand, const MeetingFrame& frame,
                             const Object& mesh) const {
    if (&mesh == &operand.shape) return Facing::unknown;
    return facingAs(SolidMesh(operand.shape, frame, tolerance_, Facing::unknown).isFlipped);
}

Result<Combination::Cut> Combination::cut(const Object& meshA, const Object& meshB,
                                          const Plan& plan) const {
    // Of two closed meshes, only what is kept outside goes on beyond the other one.
    const bool keepsInside = plan.a != KeptPart::outside || plan.b != KeptPart::outside;
    const bool areClosed = keepsInside && doEdgesCancel(meshA) && doEdgesCancel(meshB);
    const auto placed = [&](const Object& mesh, const MeetingFrame& frame, Facing facing,
                            KeptPart kept, const Object& other, const MeetingFrame& otherFrame) {
        if (!areClosed || kept == KeptPart::outside)
            return SolidMesh(mesh, frame, tolerance_, facing);
        return SolidMesh(mesh, frame, tolerance_, facing,
                         boxOf(other, otherFrame, 64 * tolerance_));
    };
    SolidMesh a = placed(meshA, frameA_, facingOf(a_, frameA_, meshA), plan.a, meshB, frameB_),
              b = placed(meshB, frameB_, facingOf(b_, frameB_, meshB), plan.b, meshA, frameA_);
    const bool isShared =
        &meshA == &a_.shape && &meshB == &b_.shape && sharePlanes(a, b, 8 * tolerance_);
    // A mesh that touches itself cannot shrink or grow evenly. Then the other one grows, which
    // gives the same shape; only where faces lie back to back it is now the other's that remains.
    bool bMoves = plan.bMoves;
    Touch touch = plan.touch;
    const SolidMesh &moved = bMoves ? b : a, &still = bMoves ? a : b;
    if (!Growth(moved, still.box).isEven && Growth(still, moved.box).isEven) {
        bMoves = !bMoves;
        touch = Touch::grows;
    }
    SolidMesh &p = bMoves ? b : a, &q = bMoves ? a : b;
    if (attempt_.isExact()) nudge(p, q.box, touch, attempt_, tolerance_);
    const double touching = isShared ? sharedPlanes * tolerance_ : tolerance_;
    const CutRules rules{touch, attempt_.isExact() ? 0 : touching, tolerance_};
    const CutOperand operandA{nameA_, meshA, a, frameA_, plan.a, 0};
    const CutOperand operandB{nameB_, meshB, b, frameB_, plan.b, 1};
    auto surfaces =
        bMoves ? cutSurfaces(operandB, operandA, rules) : cutSurfaces(operandA, operandB, rules);
    if (!surfaces) return surfaces.refusal();
    const bool keepsBoth = plan.a != KeptPart::nothing && plan.b != KeptPart::nothing;
    return Cut{std::move(*surfaces), a.isFlipped, b.isFlipped,
               keepsBoth && !p.hasLids() && !q.hasLids()};
}

Result<BooleanPieces> Combination::cutAndFill(const Object& meshA, const Object& meshB,
                                              const Plan& plan) const {
    auto both = cut(meshA, meshB, plan);
    if (!both) return both.refusal();
    return fill(std::move(*both), plan);
}

// Takes from both meshes what their shapes lose: the opposite of what is kept.
Result<Combination::Cut> Combination::uncover(const Plan& plan) const {
    Plan opposite = plan;
    for (KeptPart* part : {&opposite.a, &opposite.b})
        *part = *part == KeptPart::outside ? KeptPart::inside : KeptPart::outside;
    opposite.turnsTool = false;
    auto both = cut(a_.shape, b_.shape, opposite);
    if (!both) return both.refusal();
    const bool looksInA = both->looksInA, looksInB = both->looksInB;
    const auto lost = fill(std::move(*both), opposite);
    if (!lost) return lost.refusal();
    const SolidMesh a(a_.mesh, frameA_, tolerance_, facingAs(looksInA)),
        b(b_.mesh, frameB_, tolerance_, facingAs(looksInB));
    const Object nothing;
    auto surfaces = uncoverSurfaces(
        {CutOperand{nameA_, a_.mesh, a, frameA_, plan.a, 0},
         CutOperand{nameB_, b_.mesh, b, frameB_, plan.b, 1}},
        {lost->a ? &*lost->a : &nothing, lost->b ? &*lost->b : &nothing}, tolerance_);
    if (!surfaces) return surfaces.refusal();
    // An earlier cut may have taken all of it, and still the two rooms meet. What is subtracted
    // once more would only vanish.
    if (plan.a == plan.b) {
        surfaces->isCut[0] = surfaces->isCut[0] || lost->a;
        surfaces->isCut[1] = surfaces->isCut[1] || lost->b;
    }
    return Cut{.surfaces = std::move(*surfaces), .looksInA = looksInA, .looksInB = looksInB};
}

// The regions of both pieces are filled as those of one mesh, so that neither loses a corner that
// the other one needs.
Result<BooleanPieces> Combination::fill(Cut cut, const Plan& plan) const {
    const Object &a = a_.object, &b = plan.splitsA ? a : b_.object;
    // For that, the faces of both must look the same way.
    const uint32_t tool = plan.isToolA() ? 0 : 1;
    const bool isInside = plan.a != plan.b && (tool == 0 ? plan.a : plan.b) == KeptPart::inside;
    const bool isTurned = isInside == (cut.looksInA == cut.looksInB);
    if (isTurned) turnPart(cut.surfaces, tool);
    const OpenBorders borders = openBordersOf(cut.surfaces);
    const std::vector<uint32_t> pointOf = cut.surfaces.mesh.pointOf;
    // A cone closes each hole where the unreached faces go on.
    const uint32_t tip = uint32_t(pointOf.size());
    std::vector<Triangle> joinedFaces;
    for (const auto& [from, to] : borders.continued) joinedFaces.push_back({from, to, tip});
    const RegionFiller filler(cut.surfaces.whole, std::move(cut.surfaces.mesh),
                              {.byTag = true, .keepsBorders = true, .farthest = farthest_},
                              borders);
    const MeetingFrame frameA(a, a.position), frameB(b, a.position);
    BooleanPieces pieces;
    pieces.isACut = cut.surfaces.isCut[0];
    pieces.isBCut = cut.surfaces.isCut[1];
    for (const bool isA : {true, false}) {
        FilledMesh filling = filler.result(isA ? 0 : 1);
        Object &filled = filling.object, piece = std::move(cut.surfaces.unreached[isA ? 0 : 1]);
        const size_t faceCount = filled.faces.size() + piece.faces.size();
        if (faceCount == 0) continue;
        const auto fits = checkMeshSize(filled.vertices.size() + piece.vertices.size(), faceCount);
        if (!fits) return fits.refusal();
        if (cut.mustBeClosed) appendJoinedFaces(filling, pointOf, joinedFaces);
        copyObjectState(isA ? a : b, piece);
        piece.solid = nullptr;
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
    for (const bool isA : {true, false}) {
        std::optional<Object>&piece = isA ? pieces.a : pieces.b, &rest = isA ? pieces.b : pieces.a;
        if (!piece || !hasOnlySlivers(*piece, tolerance_)) continue;
        piece.reset();
        // A wider tolerance closes the gap that they leave.
        if (cut.mustBeClosed && !attempt_.isExact() && rest && !isClosed(*rest))
            return refused("The pieces would not meet without a gap.");
    }
    pieces.areClosed = cut.mustBeClosed;
    return pieces;
}

Result<BooleanPieces> Combination::split(const Plan& outer) const {
    Plan inner = outer;
    inner.a = KeptPart::inside;
    auto outside = cut(a_.mesh, b_.shape, outer);
    if (!outside) return outside.refusal();
    auto inside = cut(a_.mesh, b_.shape, inner);
    if (!inside) return inside.refusal();
    const bool areClosed = doEdgesCancel(a_.mesh) && doEdgesCancel(b_.shape);
    return fill({joinCuts(std::move(outside->surfaces), std::move(inside->surfaces), 0, tolerance_),
                 outside->looksInA, outside->looksInA, areClosed},
                outer);
}

Result<BooleanPieces> Combination::run(const Plan& plan) const {
    if (plan.splitsA) return split(plan);
    if (a_.isWhole() && b_.isWhole()) return cutAndFill(a_.mesh, b_.mesh, plan);
    auto both = uncover(plan);
    if (!both) return both.refusal();
    return fill(std::move(*both), plan);
}

} // namespace

Result<BooleanPieces> combine(const Operand& a, const Operand& b, const Plan& plan) {
    const auto farthest = farthestOf(a, b);
    if (!farthest) return farthest.refusal();
    Result<BooleanPieces> pieces = Combination(a, b, attempts[0], *farthest).run(plan);
    for (size_t i = 1; i < std::size(attempts) && !pieces && pieces.reason() != crossTooOften; ++i)
        pieces = Combination(a, b, attempts[i], *farthest).run(plan);
    return pieces;
}

} // namespace korvane
