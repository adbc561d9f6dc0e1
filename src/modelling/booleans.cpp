#include "modelling/booleans.h"

#include <cmath>

#include "core/flip.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/precision.h"
#include "modelling/rebuild.h"
#include "modelling/region_filler.h"
#include "modelling/surface_pieces.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

const Object& cutterOf(const Object& object) {
    return object.booleanSource ? *object.booleanSource : object;
}

// Rounding moves the corners of large scenes by more than the usual tolerance.
double toleranceFor(const Object& a, const Object& b) {
    double farthest = 0;
    const Vec3 apart = b.position - a.position;
    for (const Object* object : {&a, &b, &cutterOf(a), &cutterOf(b)})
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
    PlacedShape(const Object& object, const Object& its, Vec3 origin, double tolerance)
        : shape(its), frame(object, origin),
          mesh(shape, frame, tolerance, signedVolume(cutterOf(object)) < 0) {
        // An open mesh has no volume that would tell its sides. Created shapes look inwards.
        if (!object.booleanSource && !mesh.isFlipped && !mesh.isClosed())
            mesh = SolidMesh(shape, frame, tolerance, true);
    }

    const Object& shape;
    MeetingFrame frame;
    SolidMesh mesh;
};

// The operand that does the cutting. Its piece must look the same way as the other one, or the cut
// would be invisible. Bodies are drawn from the back: a body and a room need nothing.
enum class Tool { none, a, b };

struct Plan {
    KeptPart a = KeptPart::nothing, b = KeptPart::nothing;
    Touch touch = Touch::shrinks; // of a, or of b
    bool bMoves = false;
    Tool tool = Tool::none;
    bool canSwap = true; // the two, when faces lie in one plane
};

Plan planFor(bool isRoomA, bool isRoomB, BooleanOperation operation) {
    const bool areAlike = isRoomA == isRoomB;
    if (operation == BooleanOperation::add && areAlike)
        return {KeptPart::outside, KeptPart::outside, Touch::grows, true, Tool::b};
    if (operation == BooleanOperation::add || (!isRoomA && !isRoomB))
        return {KeptPart::inside, KeptPart::outside, Touch::shrinks, true,
                areAlike ? Tool::a : Tool::none};
    return {KeptPart::outside, KeptPart::inside, Touch::shrinks, false,
            areAlike ? Tool::b : Tool::none};
}

class Combination {
public:
    Combination(const Object& a, const Object& b)
        : a_(a), b_(b), nameA_(nameOf(a, "The current object")),
          nameB_(nameOf(b, "The second object")), tolerance_(toleranceFor(a, b)) {}

    Result<BooleanPieces> run(BooleanOperation operation) const;

private:
    Result<BooleanPieces> cut(const Object& shapeA, const Object& shapeB, const Plan& plan) const;

    const Object &a_, &b_;
    std::string nameA_, nameB_;
    double tolerance_;
};

// The regions of both pieces are filled as those of one mesh, so that neither loses a corner that
// the other one needs.
Result<BooleanPieces> Combination::cut(const Object& shapeA, const Object& shapeB,
                                       const Plan& plan) const {
    PlacedShape a(a_, shapeA, a_.position, tolerance_), b(b_, shapeB, a_.position, tolerance_);
    // A mesh that touches itself cannot shrink or grow evenly. Then the other one grows, which
    // gives the same shape; only where faces lie back to back it is now the other's that remains.
    bool bMoves = plan.bMoves;
    Touch touch = plan.touch;
    const SolidMesh &moved = bMoves ? b.mesh : a.mesh, &still = bMoves ? a.mesh : b.mesh;
    if (plan.canSwap && !Growth(moved, still.box).isEven && Growth(still, moved.box).isEven) {
        bMoves = !bMoves;
        touch = Touch::grows;
    }
    (bMoves ? a : b).mesh.joinPointsTo((bMoves ? b : a).mesh, tolerance_);
    const CutOperand operandA{nameA_, shapeA, a.mesh, a.frame, plan.a};
    const CutOperand operandB{nameB_, shapeB, b.mesh, b.frame, plan.b};
    auto cut = bMoves ? cutSurfaces(operandB, operandA, touch, tolerance_)
                      : cutSurfaces(operandA, operandB, touch, tolerance_);
    if (!cut) return cut.refusal();

    const RegionFiller filler(cut->whole, std::move(cut->mesh),
                              {.byShapeAlone = false, .byTag = true});
    BooleanPieces pieces;
    for (const bool isA : {true, false}) {
        Object piece = filler.result(isA == bMoves);
        if (piece.faces.empty()) continue;
        const auto fits = checkMeshSize(piece.vertices.size(), piece.faces.size());
        if (!fits) return fits.refusal();
        copyObjectState(isA ? a_ : b_, piece);
        for (Vertex& vertex : piece.vertices)
            vertex.localPosition = cut->whole.vertices[vertex.remapIndex].posedPosition;
        setAllFaceTags(piece, 0);
        computeObjectNormals(piece);
        const bool isInside = (isA ? plan.a : plan.b) == KeptPart::inside;
        const bool lookAlike = a.mesh.isFlipped == b.mesh.isFlipped;
        if (plan.tool == (isA ? Tool::a : Tool::b) && isInside == lookAlike)
            flipObjectFaces(piece, true);
        (isA ? pieces.a : pieces.b) = std::move(piece);
    }
    return pieces;
}

Result<BooleanPieces> Combination::run(BooleanOperation operation) const {
    for (const auto& [object, name] : {std::pair(&a_, &nameA_), std::pair(&b_, &nameB_)})
        for (const Object* shape : {object, &cutterOf(*object)})
            if (const auto checked = checkOperand(*shape, *name); !checked)
                return checked.refusal();

    if (operation == BooleanOperation::split) {
        Plan plan;
        plan.canSwap = false;
        plan.a = KeptPart::outside;
        auto outside = cut(a_, cutterOf(b_), plan);
        if (!outside) return outside;
        plan.a = KeptPart::inside;
        auto inside = cut(a_, cutterOf(b_), plan);
        if (!inside) return inside;
        return BooleanPieces{std::move(outside->a), std::move(inside->a)};
    }
    const Plan plan = planFor(a_.attribute == 0, b_.attribute == 0, operation);
    if (!a_.booleanSource && !b_.booleanSource) return cut(a_, b_, plan);
    Plan onlyA = plan, onlyB = plan;
    onlyA.b = onlyB.a = KeptPart::nothing;
    auto pieceA = cut(a_, cutterOf(b_), onlyA);
    if (!pieceA) return pieceA;
    auto pieceB = cut(cutterOf(a_), b_, onlyB);
    if (!pieceB) return pieceB;
    return BooleanPieces{std::move(pieceA->a), std::move(pieceB->b)};
}

} // namespace

Result<BooleanPieces> csgBooleanObjects(const Object& a, const Object& b,
                                        BooleanOperation operation) {
    return Combination(a, b).run(operation);
}

Object booleanGhostOf(const Object& object) { return optimizeObject(cutterOf(object)); }

} // namespace korvane
