#include "modelling/shadow_split.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <variant>

#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "modelling/face_pieces.h"
#include "modelling/rebuild.h"

namespace korvane {
namespace {

// A face that lies no deeper than this behind a cap touches it, and stays lit: so does a wall with
// the wall of the next room directly behind it.
constexpr double contactGap = 1e-3;

bool reachesBeyond(const CsgPolygon& polygon, const SolidBspNode& plane, double height) {
    return std::any_of(polygon.begin(), polygon.end(), [&](const CsgCorner& corner) {
        return plane.heightOf(corner.position) > height;
    });
}

bool mayBeShadowed(const CsgPolygon& polygon, ShadowTree tree) {
    for (const SolidBspNode& side : tree.first(tree.size() - 1))
        if (!reachesBeyond(polygon, side, planeTolerance)) return false;
    return reachesBeyond(polygon, tree.back(), contactGap);
}

std::array<Point3, 3> placeFace(const Object& object, const Face& face, const Matrix4& placement) {
    std::array<Point3, 3> corners;
    for (int k = 0; k < 3; ++k)
        corners[k] = transformPoint3(toPoint3(object.corner(face, k).localPosition), placement);
    return corners;
}

// Plane after plane cuts a lit piece off what is left of the polygon.
struct ShadowCut {
    struct Slice {
        CsgPolygon before, lit;
    };
    std::vector<Slice> slices;
    CsgPolygon unlit;
};

// Nothing when the shadow misses the polygon.
std::optional<ShadowCut> findShadowedFacePiece(const CsgPolygon& polygon, ShadowTree tree) {
    ShadowCut cut{{}, polygon};
    for (const SolidBspNode& node : tree) {
        if (&node == &tree.back() && !reachesBeyond(cut.unlit, node, contactGap)) return {};
        auto [front, back] = splitPolygon(cut.unlit, node);
        if (back.empty()) continue;
        if (front.empty()) return {};
        cut.slices.push_back({std::exchange(cut.unlit, std::move(front)), std::move(back)});
    }
    return cut;
}

class FaceCutter {
public:
    FaceCutter(const Object& receiver, const ShadowBspSet& set, uint32_t bit, SplitWatch watch)
        : receiver_(receiver), set_(set), bit_(bit), watch_(watch),
          placement_(composePlacement(receiver).positions) {}

    Result<std::vector<FacePiece>> cutAll() {
        for (uint32_t face = 0; face < receiver_.faceCount(); ++face) {
            if (auto done = cutFace(face); !done) return done.refusal();
            if (watch_.facesDone) watch_.facesDone->fetch_add(1, std::memory_order_relaxed);
        }
        return std::move(pieces_);
    }

private:
    struct LitPiece {
        CsgPolygon polygon;
        std::vector<uint32_t> trees; // that may still shadow it
    };

    // Comes when all pieces of the polygon are known, from `firstPiece` on.
    struct Reunion {
        CsgPolygon polygon;
        size_t firstPiece;
    };

    void addPiece(uint32_t face, CsgPolygon polygon, bool isLit) {
        const uint32_t tag = receiver_.faces[face].tag & ~bit_;
        pieces_.push_back({face, isLit ? tag | bit_ : tag, std::move(polygon)});
    }

    LitPiece withTreesAmong(CsgPolygon polygon, const std::vector<uint32_t>& trees) const {
        LitPiece piece{std::move(polygon), {}};
        for (const uint32_t tree : trees)
            if (mayBeShadowed(piece.polygon, set_.tree(tree))) piece.trees.push_back(tree);
        return piece;
    }

    Result<void> cutFace(uint32_t face) {
        const auto p = placeFace(receiver_, receiver_.faces[face], placement_);
        CsgPolygon whole{{p[0], 0, 0}, {p[1], 1, 0}, {p[2], 0, 1}};
        if (!towardsSeenSide(receiver_, p, set_.light())) {
            addPiece(face, std::move(whole), false);
            return {};
        }

        open_.push_back(withTreesAmong(std::move(whole), set_.findTreesNear(p)));
        while (!open_.empty()) {
            if (watch_.stop && *watch_.stop) return refused("Aborted.");
            if (pieces_.size() > maxMeshVertices) return checkMeshSize(pieces_.size(), 0);
            auto step = std::move(open_.back());
            open_.pop_back();
            if (auto* piece = std::get_if<LitPiece>(&step))
                cutOnce(face, std::move(*piece));
            else
                reunite(std::get<Reunion>(std::move(step)));
        }
        return {};
    }

    void cutOnce(uint32_t face, LitPiece piece) {
        std::vector<uint32_t>& trees = piece.trees;
        while (!trees.empty()) {
            // Trees lie in the order of the objects: the middle one tends to part the rest evenly.
            const auto middle = trees.begin() + trees.size() / 2;
            std::optional<ShadowCut> cut = findShadowedFacePiece(piece.polygon, set_.tree(*middle));
            trees.erase(middle);
            if (!cut) continue;
            for (auto& [before, lit] : cut->slices) {
                open_.push_back(Reunion{std::move(before), pieces_.size()});
                open_.push_back(withTreesAmong(std::move(lit), trees));
            }
            return addPiece(face, std::move(cut->unlit), false);
        }
        addPiece(face, std::move(piece.polygon), true);
    }

    // A cut that has other shadows on its lit side is taken back. So the inside of a shadow stays
    // in a few pieces, however many faces throw it.
    void reunite(Reunion reunion) {
        if (pieces_.size() != reunion.firstPiece + 2 || pieces_.back().tag & bit_) return;
        pieces_.pop_back();
        pieces_.back().polygon = std::move(reunion.polygon);
    }

    const Object& receiver_;
    const ShadowBspSet& set_;
    uint32_t bit_;
    SplitWatch watch_;
    Matrix4 placement_;
    std::vector<std::variant<LitPiece, Reunion>> open_; // the last comes first
    std::vector<FacePiece> pieces_;                     // face after face
};

} // namespace

Result<Object> splitObjectByLightShadows(const Object& receiver, const ShadowBspSet& set,
                                         uint32_t lightBit, const SplitWatch& watch) {
    const auto pieces = FaceCutter(receiver, set, lightBit, watch).cutAll();
    if (!pieces) return pieces.refusal();
    if (pieces->size() == receiver.faces.size()) {
        Object tagged = duplicateObject(receiver);
        for (const FacePiece& piece : *pieces) tagged.faces[piece.face].tag = piece.tag;
        return tagged;
    }
    const auto countRegion = [&] {
        if (watch.regionsFilled) ++*watch.regionsFilled;
    };
    auto [result, hasFailed] =
        rebuildObjectMeshPerTag(joinFacePieces(receiver, *pieces), allTags, countRegion);
    if (hasFailed && watch.shadowSplitFailed) *watch.shadowSplitFailed = true;
    if (auto fits = checkMeshSize(result.vertices.size(), result.faces.size()); !fits)
        return fits.refusal();
    return std::move(result);
}

std::optional<Point3> towardsSeenSide(const Object& receiver, const std::array<Point3, 3>& face,
                                      const ShadowLight& light) {
    const Point3 normal = normalizePoint3(crossPoint3(face[2] - face[0], face[1] - face[0]));
    const Point3 seen = normal * (receiver.attribute == kindInterior ? 1 : -1);
    if (!(dotPoint3(seen, light.rayAt(face[0])) < -planeTolerance)) return {};
    return seen * contactGap;
}

} // namespace korvane
