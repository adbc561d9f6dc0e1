#include "modelling/polygon_reduction.h"

#include <algorithm>

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/weld_map.h"

namespace korvane {
namespace {

using FaceList = std::vector<uint32_t>;

// Chooses the collapses. The ends of each are locked, and so is every face that holds one of them.
class Reduction {
public:
    std::vector<bool> isRemoved, isBesideCollapse; // of each face
    WeldMap weld;                                  // the second end of an edge follows the first

    explicit Reduction(const Object& source)
        : isRemoved(source.faces.size()), isBesideCollapse(source.faces.size()),
          weld(source.vertices.size()), original_(positionsOf(source)), positions_(original_),
          faces_(trianglesOf(source)), neighbours_(findFaceNeighbours(faces_)),
          facesAround_(source.vertices.size()), isLocked_(source.vertices.size()),
          isOnBorder_(source.vertices.size()) {
        std::iota(weld.begin(), weld.end(), 0u);
        for (uint32_t f = 0; f < faces_.size(); ++f)
            for (const uint32_t vertex : faces_[f]) facesAround_[vertex].push_back(f);
        const EdgeMap edges(faces_);
        for (const auto& [a, b, mark] : edges.edges())
            if (edges.facesWith(a, b).size() != 1 || edges.facesWith(b, a).size() != 1)
                isOnBorder_[a] = isOnBorder_[b] = true;

        for (uint32_t f = 0; f < faces_.size(); ++f)
            for (int edge = 0; edge < 3; ++edge)
                if (isFree(f) && canCollapse(f, edge)) collapse(f, edge);
    }

private:
    // Surrounded by other faces, and without a locked corner.
    bool isFree(uint32_t face) const {
        const auto& around = neighbours_[face];
        return std::none_of(around.begin(), around.end(), [](int32_t f) { return f < 0; }) &&
               hasNoLockedCorner(face);
    }

    bool hasNoLockedCorner(uint32_t face) const {
        return std::none_of(faces_[face].begin(), faces_[face].end(),
                            [&](uint32_t vertex) { return isLocked_[vertex]; });
    }

    // The other neighbours of the two faces at an edge.
    std::array<uint32_t, 4> facesBeside(uint32_t f, int edge) const {
        std::array<uint32_t, 4> beside{};
        const uint32_t g = uint32_t(neighbours_[f][edge]);
        size_t count = 0;
        for (const auto& [face, opposite] : {std::pair(f, g), std::pair(g, f)})
            for (const int32_t other : neighbours_[face])
                if (other != int32_t(opposite) && count < beside.size())
                    beside[count++] = uint32_t(other);
        return beside;
    }

    bool canCollapse(uint32_t f, int edge) {
        const uint32_t g = uint32_t(neighbours_[f][edge]);
        const auto& aroundG = neighbours_[g];
        if (std::count(aroundG.begin(), aroundG.end(), int32_t(f)) != 1 || !isFree(g)) return false;
        for (const uint32_t other : facesBeside(f, edge))
            if (!hasNoLockedCorner(other)) return false;

        const uint32_t p = faces_[f][edge], q = faces_[f][(edge + 1) % 3];
        if (isOnBorder_[p] || isOnBorder_[q]) return false;
        const std::vector<uint32_t> aroundP = verticesAround(p), aroundQ = verticesAround(q);
        std::vector<uint32_t> common;
        std::set_intersection(aroundP.begin(), aroundP.end(), aroundQ.begin(), aroundQ.end(),
                              std::back_inserter(common));
        return common.size() == 2 && remainingFaces(common[0]).size() > 3 &&
               remainingFaces(common[1]).size() > 3 && staysUpright(p, q);
    }

    FaceList remainingFaces(uint32_t vertex) const {
        FaceList faces = facesAround_[vertex];
        std::erase_if(faces, [&](uint32_t face) { return isRemoved[face]; });
        return faces;
    }

    std::vector<uint32_t> verticesAround(uint32_t vertex) const {
        std::vector<uint32_t> found;
        for (const uint32_t face : remainingFaces(vertex))
            for (const uint32_t other : faces_[face])
                if (other != vertex) found.push_back(weld[other]);
        std::sort(found.begin(), found.end());
        found.erase(std::unique(found.begin(), found.end()), found.end());
        return found;
    }

    Vec3 normalOf(uint32_t face, const std::vector<Vec3>& positions) const {
        const auto& [a, b, c] = faces_[face];
        return normalizeVec3(crossVec3(positions[c] - positions[a], positions[b] - positions[a]));
    }

    // No face may turn by a right angle or more when the vertices meet, nor by more than 60 degrees
    // away from what all faces around them look to: over several runs, small turns become folds.
    bool staysUpright(uint32_t p, uint32_t q) {
        const Vec3 oldP = positions_[p], oldQ = positions_[q];
        FaceList faces = remainingFaces(p);
        for (const uint32_t face : remainingFaces(q)) faces.push_back(face);
        Vec3 outwards;
        for (const uint32_t face : faces) outwards += normalOf(face, original_);
        outwards = normalizeVec3(outwards);
        positions_[p] = positions_[q] = (oldP + oldQ) * 0.5f;
        const bool isUpright = std::all_of(faces.begin(), faces.end(), [&](uint32_t face) {
            const Vec3 before = normalOf(face, original_), after = normalOf(face, positions_);
            const bool vanishes = std::count(faces.begin(), faces.end(), face) == 2;
            return vanishes || before == Vec3{} ||
                   (dotVec3(before, after) > 0 && dotVec3(outwards, after) > 0.5);
        });
        positions_[p] = oldP;
        positions_[q] = oldQ;
        return isUpright;
    }

    void collapse(uint32_t f, int edge) {
        for (const uint32_t face : facesBeside(f, edge)) isBesideCollapse[face] = true;
        isRemoved[f] = isRemoved[uint32_t(neighbours_[f][edge])] = true;
        const auto [p, q] = std::minmax(faces_[f][edge], faces_[f][(edge + 1) % 3]);
        weld[q] = p;
        isLocked_[p] = isLocked_[q] = true;
        positions_[p] = positions_[q] = (positions_[p] + positions_[q]) * 0.5f;
    }

    std::vector<Vec3> original_, positions_;
    std::vector<Triangle> faces_;
    FaceNeighbours neighbours_;
    std::vector<FaceList> facesAround_;
    std::vector<bool> isLocked_, isOnBorder_;
};

} // namespace

Result<Object> reduceObjectPolygons(const Object& source) {
    const Reduction reduction(source);
    Object result = duplicateObject(source);
    for (uint32_t q = 0; q < reduction.weld.size(); ++q) {
        const uint32_t p = reduction.weld[q];
        if (p == q) continue;
        const auto meet = [](auto& a, const auto& b) { a = (a + b) * 0.5f; };
        meet(result.vertices[p].localPosition, result.vertices[q].localPosition);
        meet(result.vertices[p].uv, result.vertices[q].uv);
        meet(result.vertices[p].lightmapUv, result.vertices[q].lightmapUv);
        for (MorphFrame& frame : result.morphFrames)
            meet(frame.vertices[p].position, frame.vertices[q].position);
    }
    result.faces.clear();
    for (uint32_t f = 0; f < source.faceCount(); ++f) {
        if (reduction.isRemoved[f]) continue;
        Face& face = result.faces.emplace_back(source.faces[f]);
        face.cornerUv = {};
        face.tag = reduction.isBesideCollapse[f];
        face.group = 1;
    }
    if (result.faces.size() == source.faces.size())
        return refused("No edge of the object can be removed.");
    result = mergeVertices(result, reduction.weld, CollapsedFaces::withTwoEqualCorners);
    computeAllNormals(result);
    return result;
}

int findSharedEdge(const Face& face, const Face& other) {
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k)
            if (face.indices[i] == other.indices[(k + 1) % 3] &&
                face.indices[(i + 1) % 3] == other.indices[k])
                return i;
    return -1;
}

} // namespace korvane
