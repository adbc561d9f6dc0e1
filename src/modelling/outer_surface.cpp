#include "modelling/outer_surface.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "core/object_geometry.h"
#include "modelling/face_pieces.h"
#include "modelling/rebuild.h"
#include "modelling/solid_mesh.h"

namespace korvane {
namespace {

using Corners = std::array<Point3, 3>;

// Where a face meets a plane.
struct Stretch {
    Stretch(const Corners& corners, const SolidBspNode& plane, Point3 along, double tolerance) {
        const auto include = [&](Point3 p) {
            from = std::min(from, dotPoint3(along, p));
            to = std::max(to, dotPoint3(along, p));
        };
        for (int k = 0; k < 3; ++k) {
            const Point3 a = corners[k], b = corners[(k + 1) % 3];
            const double heightA = plane.heightOf(a), heightB = plane.heightOf(b);
            isInFront = isInFront || heightA > tolerance;
            isBehind = isBehind || heightA < -tolerance;
            if (std::abs(heightA) <= tolerance) include(a);
            if (std::min(heightA, heightB) < -tolerance && std::max(heightA, heightB) > tolerance)
                include(mixPoint3(a, b, heightA / (heightA - heightB)));
        }
    }

    double from = HUGE_VAL, to = -HUGE_VAL;
    bool isInFront = false, isBehind = false;
};

class CrossedMesh {
public:
    explicit CrossedMesh(const Object& object)
        : object_(object), tolerance_(roundingOf(object)), frame_(object, object.position),
          mesh_(object, frame_, tolerance_, Facing::unknown), cuts_(mesh_.ownFaceCount()) {
        std::vector<uint32_t> faces(mesh_.ownFaceCount());
        std::iota(faces.begin(), faces.end(), 0u);
        tree_ = BoxTree(mesh_.boxes, std::move(faces));
        tree_.visitPairs(tree_, [&](uint32_t face, uint32_t other) {
            if (face != other) addCuts(face, other);
        });
    }

    bool crossesItself() const {
        return std::ranges::any_of(cuts_, [](const auto& cuts) { return !cuts.empty(); });
    }
    bool fallsToPieces() const;
    bool holdsParts() const; // which cross nothing
    Object outerPart() const;

private:
    Corners cornersOf(uint32_t face) const {
        const auto [a, b, c] = mesh_.faces[face];
        return {mesh_.points[a], mesh_.points[b], mesh_.points[c]};
    }
    SolidBspNode planeOf(uint32_t face) const {
        const Point3 normal = mesh_.normals[face];
        return {normal, -dotPoint3(normal, mesh_.points[mesh_.faces[face][0]])};
    }

    void addCuts(uint32_t face, uint32_t other);
    bool isOuter(uint32_t face, const CsgPolygon& part) const;

    const Object& object_;
    double tolerance_;
    MeetingFrame frame_;
    SolidMesh mesh_;
    BoxTree tree_;
    std::vector<std::vector<SolidBspNode>> cuts_; // the planes along which others cut each face
};

void CrossedMesh::addCuts(uint32_t face, uint32_t other) {
    const Corners corners = cornersOf(face), others = cornersOf(other);
    const SolidBspNode own = planeOf(face), plane = planeOf(other);
    const Point3 line = crossPoint3(own.normal, plane.normal);
    constexpr double leastSine = 1e-4;
    if (lengthPoint3(line) >= leastSine) {
        const Point3 along = normalizePoint3(line);
        const Stretch here(corners, plane, along, tolerance_);
        if (!here.isInFront || !here.isBehind) return;
        const Stretch there(others, own, along, tolerance_);
        if (std::min(here.to, there.to) - std::max(here.from, there.from) > 2 * tolerance_)
            cuts_[face].push_back(plane);
        return;
    }
    const auto isBeside = [&](const Corners& points, const std::vector<SolidBspNode>& sides) {
        return std::ranges::any_of(sides, [&](const SolidBspNode& side) {
            return std::ranges::all_of(
                points, [&](Point3 p) { return side.heightOf(p) > -2 * tolerance_; });
        });
    };
    const auto isInPlane = [&](Point3 p) { return std::abs(plane.heightOf(p)) <= 2 * tolerance_; };
    const std::vector<SolidBspNode> sides = sidesOf(others, plane.normal);
    if (!std::ranges::all_of(corners, isInPlane) || isBeside(corners, sides) ||
        isBeside(others, sidesOf(corners, own.normal)))
        return;
    cuts_[face].insert(cuts_[face].end(), sides.begin(), sides.end());
}

// Whether a part of the face has the shape behind it and nothing in front: by all faces above it.
bool CrossedMesh::isOuter(uint32_t face, const CsgPolygon& part) const {
    Point3 place;
    for (const CsgCorner& corner : part)
        place = place + corner.position * (1 / double(part.size()));
    const Point3 normal = mesh_.normals[face];
    int depth = 0;
    // Of those that lie in one with it. What lies back to back encloses nothing.
    int layers = 1;
    bool isFirst = true;
    Box3 column;
    column.include(place, 2 * tolerance_);
    column.high[2] = Box3::far;
    tree_.visitTouching(column, [&](uint32_t other) {
        if (other == face) return;
        const Corners corners = cornersOf(other);
        int left = 0;
        for (int k = 0; k < 3; ++k) {
            const Point3 a = corners[k], b = corners[(k + 1) % 3];
            left += (b.x - a.x) * (place.y - a.y) > (b.y - a.y) * (place.x - a.x);
        }
        if (left != 0 && left != 3) return;
        const SolidBspNode plane = planeOf(other);
        const double height = plane.heightOf(place), cosine = dotPoint3(plane.normal, normal);
        constexpr double leastCosine = 1 - 1e-6;
        if (std::abs(height) <= 2 * tolerance_ && std::abs(cosine) > leastCosine) {
            layers += cosine > 0 ? 1 : -1;
            isFirst = isFirst && (cosine < 0 || face < other);
        } else if (height * plane.normal.z < 0) {
            depth += plane.normal.z > 0 ? 1 : -1;
        }
    });
    if (normal.z < 0) depth -= layers;
    return depth <= 0 && depth + layers > 0 && isFirst;
}

// Each face into about as many as the square of its cuts. Where a bevel is small beside its object,
// that is less than 150 on average.
bool CrossedMesh::fallsToPieces() const {
    constexpr double fewParts = 5e5, mostPerFace = 200;
    double parts = 0;
    for (const auto& cuts : cuts_) parts += double(cuts.size()) * double(cuts.size());
    return parts > std::max(fewParts, mostPerFace * double(cuts_.size()));
}

bool CrossedMesh::holdsParts() const {
    for (uint32_t face = 0; face < mesh_.ownFaceCount(); ++face) {
        CsgPolygon whole;
        for (const Point3& corner : cornersOf(face)) whole.push_back({corner, 0, 0});
        if (!isOuter(face, whole)) return true;
    }
    return false;
}

Object CrossedMesh::outerPart() const {
    std::vector<FacePiece> pieces;
    for (uint32_t face = 0; face < mesh_.ownFaceCount(); ++face) {
        const uint32_t source = mesh_.sources[face];
        const Face& whole = object_.faces[source];
        std::vector<CsgPolygon> parts(1);
        for (int k = 0; k < 3; ++k)
            parts[0].push_back({frame_.fromLocal(object_.corner(whole, k).localPosition),
                                double(k == 1), double(k == 2)});
        for (const SolidBspNode& plane : cuts_[face]) {
            std::vector<CsgPolygon> split;
            for (const CsgPolygon& part : parts) {
                auto [front, back] = splitPolygon(part, plane, tolerance_);
                if (!front.empty()) split.push_back(std::move(front));
                if (!back.empty()) split.push_back(std::move(back));
            }
            parts = std::move(split);
        }
        for (CsgPolygon& part : parts)
            if (isOuter(face, part)) pieces.push_back({source, whole.tag, std::move(part)});
    }
    return joinFacePieces(object_, pieces);
}

} // namespace

bool isTangled(const Object& mesh) {
    constexpr size_t mostBeside = 500; // each face, on average; of a round lid with 1000 sides 200
    if (mesh.faces.size() <= mostBeside) return false;
    std::vector<Box3> boxes(mesh.faces.size());
    std::vector<uint32_t> faces(boxes.size());
    std::iota(faces.begin(), faces.end(), 0u);
    for (const uint32_t face : faces)
        for (const uint32_t corner : mesh.faces[face].indices)
            boxes[face].include(toPoint3(mesh.vertices[corner].localPosition));
    const BoxTree tree(boxes, std::move(faces));
    size_t touching = 0;
    for (const Box3& box : boxes) {
        tree.visitTouching(box, [&](uint32_t) { ++touching; });
        if (touching > mostBeside * boxes.size()) return true;
    }
    return false;
}

std::optional<Object> outerSurfaceOf(const Object& closedMesh, bool mayHoldParts) {
    const CrossedMesh mesh(closedMesh);
    if (!mesh.crossesItself() && !(mayHoldParts && mesh.holdsParts())) return std::nullopt;
    if (mesh.fallsToPieces()) return Object();
    return optimizeObject(mesh.outerPart(), {.byTag = true});
}

} // namespace korvane
