#include "modelling/booleans.h"

#include <cmath>

#include "core/flip.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/precision.h"
#include "modelling/rebuild.h"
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

struct Plan {
    KeptPart a, b;
    bool bMoves; // of faces in one plane; then those of b are moved out of it, else those of a
    Touch touch;
    int turned = -1; // the piece whose faces must look the other way, to be seen
};

Plan planFor(bool isRoomA, bool isRoomB, BooleanOperation operation) {
    const bool areAlike = isRoomA == isRoomB;
    if (operation == BooleanOperation::add && areAlike)
        return {KeptPart::outside, KeptPart::outside, true, Touch::grows};
    const bool cutsB = operation == BooleanOperation::add || (!isRoomA && !isRoomB);
    if (cutsB)
        return {KeptPart::inside, KeptPart::outside, true, Touch::shrinks, areAlike ? 0 : -1};
    return {KeptPart::outside, KeptPart::inside, false, Touch::shrinks, areAlike ? 1 : -1};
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

Result<BooleanPieces> Combination::cut(const Object& shapeA, const Object& shapeB,
                                       const Plan& plan) const {
    PlacedShape a(a_, shapeA, a_.position, tolerance_), b(b_, shapeB, a_.position, tolerance_);
    const CutOperand operandA{nameA_, shapeA, a.mesh, a.frame, plan.a};
    const CutOperand operandB{nameB_, shapeB, b.mesh, b.frame, plan.b};
    if (plan.bMoves) {
        a.mesh.joinPointsTo(b.mesh, tolerance_);
        auto pieces = cutSurfaces(operandB, operandA, plan.touch, tolerance_);
        if (!pieces) return pieces.refusal();
        return BooleanPieces{std::move((*pieces)[1]), std::move((*pieces)[0])};
    }
    b.mesh.joinPointsTo(a.mesh, tolerance_);
    auto pieces = cutSurfaces(operandA, operandB, plan.touch, tolerance_);
    if (!pieces) return pieces.refusal();
    return BooleanPieces{std::move((*pieces)[0]), std::move((*pieces)[1])};
}

Result<BooleanPieces> Combination::run(BooleanOperation operation) const {
    for (const auto& [object, name] : {std::pair(&a_, &nameA_), std::pair(&b_, &nameB_)})
        for (const Object* shape : {object, &cutterOf(*object)})
            if (const auto checked = checkOperand(*shape, *name); !checked)
                return checked.refusal();

    if (operation == BooleanOperation::split) {
        Plan plan{KeptPart::outside, KeptPart::nothing, false, Touch::shrinks};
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

// Rebuilds both pieces as one mesh, so that neither loses a corner that the other one needs.
void optimizeTogether(BooleanPieces& pieces) {
    const std::array<std::optional<Object>*, 2> both{&pieces.a, &pieces.b};
    Object whole;
    std::array<uint32_t, 2> firstVertices{};
    for (uint32_t i = 0; i < 2; ++i) {
        firstVertices[i] = whole.vertexCount();
        if (!*both[i]) continue;
        for (const Vertex& vertex : (*both[i])->vertices) {
            whole.vertices.push_back(vertex);
            whole.vertices.back().localPosition = vertex.worldPosition;
        }
        for (Face face : (*both[i])->faces) {
            for (uint32_t& index : face.indices) index += firstVertices[i];
            face.tag = i;
            whole.faces.push_back(face);
        }
    }
    whole = optimizeObject(whole, {.byShapeAlone = false, .byTag = true});

    std::vector<uint32_t> newIndex(whole.vertices.size());
    for (uint32_t i = 0; i < 2; ++i) {
        if (!*both[i]) continue;
        Object& piece = **both[i];
        const std::vector<Vertex> vertices = std::move(piece.vertices);
        piece.vertices.clear();
        piece.faces.clear();
        std::fill(newIndex.begin(), newIndex.end(), ~0u);
        for (Face face : whole.faces) {
            if (face.tag != i) continue;
            face.tag = 0;
            for (uint32_t& index : face.indices) {
                if (newIndex[index] == ~0u) {
                    newIndex[index] = piece.vertexCount();
                    piece.vertices.push_back(whole.vertices[index]);
                    Vertex& vertex = piece.vertices.back();
                    vertex.localPosition =
                        vertices[vertex.remapIndex - firstVertices[i]].localPosition;
                    vertex.remapIndex = 0;
                }
                index = newIndex[index];
            }
            piece.faces.push_back(face);
        }
        computeObjectNormals(piece);
        if (piece.faces.empty()) both[i]->reset();
    }
}

} // namespace

Result<BooleanPieces> csgBooleanObjects(const Object& a, const Object& b,
                                        BooleanOperation operation) {
    auto pieces = Combination(a, b).run(operation);
    if (!pieces) return pieces;
    const std::array<std::optional<Object>*, 2> both{&pieces->a, &pieces->b};
    if (operation != BooleanOperation::split) {
        optimizeTogether(*pieces);
        const int turned = planFor(a.attribute == 0, b.attribute == 0, operation).turned;
        if (turned >= 0 && *both[turned]) flipObjectFaces(**both[turned], true);
    }
    for (std::optional<Object>* piece : both) {
        if (!*piece) continue;
        if (operation == BooleanOperation::split) *piece = optimizeObject(**piece);
        const auto fits = checkMeshSize((*piece)->vertices.size(), (*piece)->faces.size());
        if (!fits) return fits.refusal();
    }
    return pieces;
}

Object booleanGhostOf(const Object& object) { return optimizeObject(cutterOf(object)); }

} // namespace korvane
