#include "core/close_vertices.h"

#include <optional>
#include <set>
#include <unordered_map>

#include "core/mesh_arrays.h"
#include "core/precision.h"
#include "core/weld.h"

namespace korvane {
namespace {

// Living vertices near a place, while some of them move.
class MovingVertices {
public:
    explicit MovingVertices(std::vector<Vec3> positions)
        : positions_(std::move(positions)), grid_(positions_, reach_) {}

    Vec3 operator[](uint32_t vertex) const { return positions_[vertex]; }

    void move(uint32_t vertex, Vec3 to) {
        positions_[vertex] = to;
        moved_.push_back(vertex);
        if (moved_.size() < 1000) return;
        grid_ = PointGrid(positions_, reach_);
        moved_.clear();
    }

    // In index order.
    std::vector<uint32_t> near(Vec3 place) const {
        std::vector<uint32_t> found;
        grid_.all(place, found);
        found.insert(found.end(), moved_.begin(), moved_.end());
        std::sort(found.begin(), found.end());
        found.erase(std::unique(found.begin(), found.end()), found.end());
        std::erase_if(found, [&](uint32_t i) { return !isCloser(place, positions_[i], reach_); });
        return found;
    }

private:
    float reach_ = precision.distanceEpsilon;
    std::vector<Vec3> positions_;
    PointGrid grid_;
    std::vector<uint32_t> moved_; // since the grid was built
};

// The faces and edges of a mesh without doubled vertices, kept up to date from one collapse to the
// next, and the small faces that may collapse.
class CollapsingMesh {
public:
    CollapsingMesh(Object& mesh, float distance)
        : mesh_(mesh), distance_(distance), triangles_(trianglesOf(mesh)),
          positions_(positionsOf(mesh)), weld_(mesh.vertices.size()),
          facesAround_(mesh.vertices.size()) {
        std::iota(weld_.begin(), weld_.end(), 0u);
        for (uint32_t face = 0; face < triangles_.size(); ++face) {
            countEdges(face, 1);
            for (const uint32_t vertex : triangles_[face]) facesAround_[vertex].push_back(face);
            if (isSmall(face)) candidates_.insert(candidates_.end(), face);
        }
    }

    // The first small face that may collapse.
    std::optional<uint32_t> next() {
        while (!candidates_.empty()) {
            const uint32_t face = *candidates_.begin();
            if (isFaceInClosedSurface(face)) return face;
            candidates_.erase(candidates_.begin());
        }
        return {};
    }

    // Moves the corners to their middle, also in the morph frames.
    void moveCornersTogether(uint32_t face) {
        const std::array<uint32_t, 3> corners = sortedCorners(face);
        const auto middle = [&](auto positionOf) {
            return (positionOf(corners[0]) + positionOf(corners[1]) + positionOf(corners[2])) / 3;
        };
        const Vec3 place = middle([&](uint32_t i) { return positions_[i]; });
        for (const uint32_t vertex : corners) {
            positions_.move(vertex, place);
            mesh_.vertices[vertex].localPosition = place;
        }
        for (MorphFrame& frame : mesh_.morphFrames) {
            const Vec3 framePlace = middle([&](uint32_t i) { return frame.vertices[i].position; });
            for (const uint32_t vertex : corners) frame.vertices[vertex].position = framePlace;
        }
    }

    // Makes one vertex of the corners and of what lies within `distanceEpsilon` of their middle,
    // with the same choice as the weld of the whole mesh.
    void collapse(uint32_t face) {
        moveCornersTogether(face);
        const uint32_t first = sortedCorners(face)[0];
        uint32_t stays = first;
        std::vector<uint32_t> merged;
        for (const uint32_t vertex : positions_.near(positions_[first])) {
            if (weld_[vertex] != vertex) continue;
            if (vertex < first)
                stays = vertex;
            else if (vertex != stays)
                merged.push_back(vertex);
        }
        for (const uint32_t vertex : merged) weld_[vertex] = stays;
        merged.push_back(stays);
        const std::vector<uint32_t> changed = facesTouching(merged);
        for (const uint32_t vertex : merged) facesAround_[vertex].clear();

        std::vector<uint32_t> touched{stays};
        for (const uint32_t other : changed) {
            Triangle& corners = triangles_[other];
            countEdges(other, -1);
            for (uint32_t& vertex : corners) vertex = weld_[vertex];
            touched.insert(touched.end(), corners.begin(), corners.end());
            const auto [a, b, c] = corners;
            if (a == b || b == c || c == a) {
                corners = gone;
                candidates_.erase(other);
                continue;
            }
            countEdges(other, 1);
            facesAround_[stays].push_back(other);
        }
        // An edge that opens or closes counts for all faces that touch one of its faces.
        makeUnique(touched);
        for (const uint32_t other : facesTouching(verticesOf(facesTouching(touched))))
            if (isSmall(other))
                candidates_.insert(other);
            else
                candidates_.erase(other);
    }

    // Which vertex each vertex has become.
    WeldMap weld() const {
        WeldMap whole = weld_;
        for (uint32_t& vertex : whole) vertex = whole[vertex];
        return whole;
    }

private:
    static constexpr Triangle gone{~0u, ~0u, ~0u};

    static uint64_t keyOf(uint32_t a, uint32_t b) { return uint64_t(a) << 32 | b; }

    static void makeUnique(std::vector<uint32_t>& numbers) {
        std::sort(numbers.begin(), numbers.end());
        numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
    }

    std::array<uint32_t, 3> sortedCorners(uint32_t face) const {
        std::array<uint32_t, 3> corners = triangles_[face];
        std::sort(corners.begin(), corners.end());
        return corners;
    }

    void countEdges(uint32_t face, int by) {
        const Triangle& corners = triangles_[face];
        for (int k = 0; k < 3; ++k) facesWithEdge_[keyOf(corners[k], corners[(k + 1) % 3])] += by;
    }

    bool isClosed(uint32_t face) const {
        const Triangle& corners = triangles_[face];
        for (int k = 0; k < 3; ++k) {
            const auto found = facesWithEdge_.find(keyOf(corners[(k + 1) % 3], corners[k]));
            if (found == facesWithEdge_.end() || found->second == 0) return false;
        }
        return true;
    }

    // With all faces that touch it.
    bool isFaceInClosedSurface(uint32_t face) const {
        for (const uint32_t vertex : triangles_[face])
            for (const uint32_t other : facesAround_[vertex])
                if (triangles_[other] != gone && !isClosed(other)) return false;
        return true;
    }

    bool isSmall(uint32_t face) const {
        const auto [a, b, c] = triangles_[face];
        const Vec3 p = positions_[a], q = positions_[b], r = positions_[c];
        return isCloser(p, q, distance_) + isCloser(q, r, distance_) + isCloser(r, p, distance_) >=
               2;
    }

    std::vector<uint32_t> facesTouching(const std::vector<uint32_t>& vertices) const {
        std::vector<uint32_t> faces;
        for (const uint32_t vertex : vertices)
            for (const uint32_t face : facesAround_[vertex])
                if (triangles_[face] != gone) faces.push_back(face);
        makeUnique(faces);
        return faces;
    }

    std::vector<uint32_t> verticesOf(const std::vector<uint32_t>& faces) const {
        std::vector<uint32_t> vertices;
        for (const uint32_t face : faces)
            vertices.insert(vertices.end(), triangles_[face].begin(), triangles_[face].end());
        makeUnique(vertices);
        return vertices;
    }

    Object& mesh_;
    float distance_;
    std::vector<Triangle> triangles_;
    MovingVertices positions_;
    WeldMap weld_;
    std::vector<std::vector<uint32_t>> facesAround_; // of each vertex; some faces may be gone
    std::unordered_map<uint64_t, int> facesWithEdge_;
    std::set<uint32_t> candidates_; // all other faces are large or near a border
};

} // namespace

uint32_t mergeCloseVertices(Object& object, float distance) {
    Object mesh = weldObjectVerticesDefault(object);
    CollapsingMesh seamed(mesh, distance);
    const auto first = seamed.next();
    if (!first) return 0;
    // The first collapse also closes the seams of the texture.
    seamed.moveCornersTogether(*first);
    mesh = mergeVertices(
        mesh, findWeld(positionsOf(mesh), precision.distanceEpsilon, WeldRule::followLast),
        CollapsedFaces::withTwoEqualCorners);

    CollapsingMesh closed(mesh, distance);
    uint32_t collapsed = 1;
    for (auto face = closed.next(); face; face = closed.next()) {
        closed.collapse(*face);
        ++collapsed;
    }
    object = weldObjectVerticesDefault(
        mergeVertices(mesh, closed.weld(), CollapsedFaces::withTwoEqualCorners));
    return collapsed;
}

} // namespace korvane
