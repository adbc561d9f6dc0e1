#include "core/close_vertices.h"

#include <optional>
#include <queue>
#include <unordered_map>

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/precision.h"
#include "core/weld.h"
#include "core/weld_map.h"

namespace korvane {
namespace {

// Finds vertices within `distanceEpsilon` of a place, while some of them move.
class MovingVertices {
public:
    explicit MovingVertices(std::vector<Vec3> positions)
        : positions_(std::move(positions)), unmoved_(positions_, reach_) {}

    Vec3 operator[](uint32_t vertex) const { return positions_[vertex]; }

    void move(uint32_t vertex, Vec3 to) {
        positions_[vertex] = to;
        moved_.emplace(cellOf(to, {}), vertex);
    }

    // In index order.
    std::vector<uint32_t> near(Vec3 place) const {
        std::vector<uint32_t> found;
        unmoved_.all(place, found);
        // Cells are wider than twice the reach: the corners of its box lie in all that it touches.
        const double r = 1.0001 * reach_;
        for (const double x : {-r, r})
            for (const double y : {-r, r})
                for (const double z : {-r, r}) {
                    const auto [first, last] = moved_.equal_range(cellOf(place, {x, y, z}));
                    for (auto entry = first; entry != last; ++entry) found.push_back(entry->second);
                }
        std::sort(found.begin(), found.end());
        found.erase(std::unique(found.begin(), found.end()), found.end());
        std::erase_if(found, [&](uint32_t i) { return !isCloser(place, positions_[i], reach_); });
        return found;
    }

private:
    uint64_t cellOf(Vec3 p, std::array<double, 3> offset) const {
        uint64_t cell = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const double place = std::floor((p[axis] + offset[axis]) / (4.0 * reach_));
            cell = (cell ^ std::bit_cast<uint64_t>(place + 0.0)) * 0x9E3779B97F4A7C15u;
        }
        return cell;
    }

    float reach_ = precision.distanceEpsilon;
    std::vector<Vec3> positions_;
    PointGrid unmoved_;
    std::unordered_multimap<uint64_t, uint32_t> moved_; // by cell, also cells left since
};

// The faces of a mesh without doubled vertices, kept up to date from one collapse to the next, and
// a queue of those that may collapse. A vertex that has swallowed many others has many faces, so
// only what a collapse changes is looked at again.
class CollapsingMesh {
public:
    // Starts with the vertices merged as `weld` says.
    CollapsingMesh(Object& mesh, WeldMap weld, float distance)
        : mesh_(mesh), distance_(distance), triangles_(trianglesOf(mesh)),
          positions_(positionsOf(mesh)), weld_(std::move(weld)), facesAround_(mesh.vertices.size()),
          openFacesAround_(mesh.vertices.size()), isOpen_(triangles_.size()),
          isQueued_(triangles_.size()) {
        for (uint32_t face = 0; face < triangles_.size(); ++face) relabel(face);
        for (uint32_t face = 0; face < triangles_.size(); ++face) {
            if (triangles_[face] == gone) continue;
            setOpen(face, hasOpenEdge(face));
            enqueue(face);
        }
    }

    // The first small face that may collapse.
    std::optional<uint32_t> next() {
        while (!queue_.empty()) {
            const uint32_t face = queue_.top();
            if (triangles_[face] != gone && isSmall(face) && isFaceInClosedSurface(face))
                return face;
            queue_.pop();
            isQueued_[face] = false;
        }
        return {};
    }

    // Moves the corners to their middle, also in the morph frames.
    void moveCornersTogether(uint32_t face) {
        const Triangle corners = sortedCorners(face);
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

        std::vector<uint32_t> changed;
        for (const uint32_t vertex : merged) {
            weld_[vertex] = stays;
            changed.insert(changed.end(), facesAround_[vertex].begin(), facesAround_[vertex].end());
        }
        makeUnique(changed);
        std::vector<uint32_t> touched = changed; // whose edges may open or close
        for (const uint32_t other : changed) addFacesBeside(other, touched);
        for (const uint32_t other : changed) {
            setOpen(other, false);
            for (const uint32_t vertex : triangles_[other]) std::erase(facesAround_[vertex], other);
            relabel(other);
        }
        for (const uint32_t other : changed) addFacesBeside(other, touched);
        makeUnique(touched);
        for (const uint32_t other : touched)
            if (triangles_[other] != gone) setOpen(other, hasOpenEdge(other));
        for (const uint32_t other : facesAround_[stays]) enqueue(other);
    }

    // Which vertex each vertex has become.
    WeldMap weld() const {
        WeldMap whole = weld_;
        for (uint32_t& vertex : whole) vertex = whole[vertex];
        return whole;
    }

private:
    static constexpr Triangle gone{~0u, ~0u, ~0u};

    static void makeUnique(std::vector<uint32_t>& numbers) {
        std::sort(numbers.begin(), numbers.end());
        numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
    }

    Triangle sortedCorners(uint32_t face) const {
        Triangle corners = triangles_[face];
        std::sort(corners.begin(), corners.end());
        return corners;
    }

    bool isSmall(uint32_t face) const {
        const auto [a, b, c] = triangles_[face];
        const Vec3 p = positions_[a], q = positions_[b], r = positions_[c];
        return isCloser(p, q, distance_) + isCloser(q, r, distance_) + isCloser(r, p, distance_) >=
               2;
    }

    // Together with all faces that touch it.
    bool isFaceInClosedSurface(uint32_t face) const {
        const auto [a, b, c] = triangles_[face];
        return openFacesAround_[a] + openFacesAround_[b] + openFacesAround_[c] == 0;
    }

    // The faces of which some hold the edge from a to b.
    const std::vector<uint32_t>& facesNear(uint32_t a, uint32_t b) const {
        return facesAround_[facesAround_[a].size() < facesAround_[b].size() ? a : b];
    }

    bool holds(uint32_t face, uint32_t a, uint32_t b) const {
        const auto [p, q, r] = triangles_[face];
        return (p == a && q == b) || (q == a && r == b) || (r == a && p == b);
    }

    bool hasOpenEdge(uint32_t face) const {
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = triangles_[face][(k + 1) % 3], b = triangles_[face][k];
            const std::vector<uint32_t>& near = facesNear(a, b);
            if (std::none_of(near.begin(), near.end(),
                             [&](uint32_t other) { return holds(other, a, b); }))
                return true;
        }
        return false;
    }

    void addFacesBeside(uint32_t face, std::vector<uint32_t>& faces) const {
        if (triangles_[face] == gone) return;
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = triangles_[face][(k + 1) % 3], b = triangles_[face][k];
            for (const uint32_t other : facesNear(a, b))
                if (holds(other, a, b)) faces.push_back(other);
        }
    }

    void setOpen(uint32_t face, bool open) {
        if (isOpen_[face] == open) return;
        isOpen_[face] = open;
        for (const uint32_t vertex : triangles_[face]) {
            openFacesAround_[vertex] += open ? 1 : -1;
            if (openFacesAround_[vertex] == 0)
                for (const uint32_t other : facesAround_[vertex]) enqueue(other);
        }
    }

    // Gives a face its corners after a merge. It goes when two of them are the same.
    void relabel(uint32_t face) {
        for (uint32_t& vertex : triangles_[face]) vertex = weld_[vertex];
        const auto [a, b, c] = triangles_[face];
        if (a == b || b == c || c == a)
            triangles_[face] = gone;
        else
            for (const uint32_t vertex : triangles_[face]) facesAround_[vertex].push_back(face);
    }

    void enqueue(uint32_t face) {
        if (isQueued_[face] || !isSmall(face)) return;
        isQueued_[face] = true;
        queue_.push(face);
    }

    Object& mesh_;
    float distance_;
    std::vector<Triangle> triangles_;
    MovingVertices positions_;
    WeldMap weld_;
    std::vector<std::vector<uint32_t>> facesAround_; // of each vertex
    std::vector<uint32_t> openFacesAround_;          // their number
    std::vector<bool> isOpen_, isQueued_;
    // Lowest first. All small faces in a closed surface are here, others may be.
    std::priority_queue<uint32_t, std::vector<uint32_t>, std::greater<>> queue_;
};

} // namespace

uint32_t mergeCloseVertices(Object& object, float distance) {
    Object mesh = weldObjectVerticesDefault(object);
    WeldMap apart(mesh.vertices.size());
    std::iota(apart.begin(), apart.end(), 0u);
    CollapsingMesh seamed(mesh, std::move(apart), distance);
    const auto first = seamed.next();
    if (!first) return 0;
    // The first collapse also closes the seams of the texture.
    seamed.moveCornersTogether(*first);
    CollapsingMesh closed(
        mesh, findWeld(positionsOf(mesh), precision.distanceEpsilon, WeldRule::followLast),
        distance);

    uint32_t collapsed = 1;
    for (auto face = closed.next(); face; face = closed.next()) {
        closed.collapse(*face);
        ++collapsed;
    }
    object = mergeVertices(mesh, closed.weld(), CollapsedFaces::withTwoEqualCorners);
    computeAllNormals(object);
    return collapsed;
}

} // namespace korvane
