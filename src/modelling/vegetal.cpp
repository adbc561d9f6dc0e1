#include "modelling/vegetal.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "core/matrix_builders.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/random_table.h"
#include "core/vertex_face_pool.h"
#include "modelling/primitives.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

enum class Form { full, sparse };

int64_t wholePart(double value) {
    return std::isnan(value) ? 0 : int64_t(std::clamp(value, -1e9, 1e9));
}

class Growth {
public:
    Growth(const VegetalParams& params, Form form, size_t startIndex)
        : params_(params), isSparse_(form == Form::sparse), distort_(wholePart(params.distort)),
          children_(wholePart(double(params.leaf) * 5) + 1),
          next_(startIndex % randomTable().size()) {}

    // All branches of a level are alike, so one mesh is made for each and set in place again and
    // again.
    Result<void> prepare() {
        if (params_.depth < 0 || params_.depth > maxVegetalDepth)
            return refused("The depth of a plant is 0 to 9.");
        if (!std::isfinite(params_.size + params_.scale + params_.noding + params_.leafSize))
            return refused("The plant has sizes that are no numbers.");
        leaf_ = buildGroundQuadMesh(params_.leafSize);
        scaleVertexUVs(leaf_, 0.1f, 0.1f);

        float length = params_.size;
        for (int level = 0; level < params_.depth; ++level, length *= params_.scale) {
            const int64_t sides = isSparse_ ? 3 : (wholePart(params_.lod) - level) / 2;
            const float foot = length * params_.strength;
            const float tip = length * params_.scale * params_.strength;
            auto branch = level == 0 ? buildTrunkSegmentMesh(length, tip,
                                                             (isSparse_ ? 2.4f : 2) * foot, sides)
                                     : buildTaperedTubeMesh(length, tip, foot, sides);
            if (!branch) return branch.refusal();
            branches_.push_back(std::move(*branch));
        }
        return checkSize();
    }

    std::vector<VertexFacePool> grow() {
        pools_.resize(params_.depth + 1);
        // A little aside, for a straight direction would have no side of its own.
        growVegetalBranches(0, {}, {1e-5f, -1, 0}, params_.size);
        return std::move(pools_);
    }

private:
    bool hasLeaves() const { return params_.leafSize > 0; }

    // Of the children on the last branches, only some bear a leaf.
    bool bearsLeaf(int64_t child) const { return isSparse_ ? child % 6 == 0 : child % 4 != 0; }

    enum class Part { nothing, leaf, threeLeaves, branch };

    Part partAt(int level) const {
        if (level == params_.depth) return hasLeaves() ? Part::leaf : Part::nothing;
        const Part part = level < params_.leafLevel ? Part::branch : Part::threeLeaves;
        if (!isSparse_ || level < params_.depth - 1) return part;
        // From afar nobody misses the last twigs among the leaves. Of a small depth they are all
        // that holds these.
        constexpr int firstTwigs = 2;
        const bool areSeen = level < firstTwigs || !hasLeaves();
        return part == Part::branch && areSeen ? part : Part::nothing;
    }

    // Counts what would grow. The numbers soar with the depth, so the first excess ends it.
    Result<void> checkSize() const {
        double count = 1, vertices = 0, faces = 0;
        for (int level = 0; level <= params_.depth; ++level) {
            const Part part = partAt(level);
            if (part == Part::branch) {
                vertices += count * branches_[level].vertexCount();
                faces += count * branches_[level].faceCount();
            } else {
                const int leaves = part == Part::leaf ? 1 : part == Part::threeLeaves ? 3 : 0;
                vertices += count * leaves * 8;
                faces += count * leaves * 4;
            }
            if (count > maxMeshFaces || vertices > maxMeshVertices || faces > maxMeshFaces)
                return refused("The plant is too large: choose less depth or fewer leaves.");
            double next = double(std::max<int64_t>(children_, 0));
            if (level == params_.depth - 1)
                next = 1 + (isSparse_ ? std::ceil(next / 6) : next - std::ceil(next / 4));
            count *= next;
        }
        return {};
    }

    int draw(size_t step) {
        const auto& table = randomTable();
        const int value = table[next_];
        next_ = (next_ + step) % table.size();
        return value;
    }

    float drawAngle(int64_t range) {
        const int value = draw(10);
        return range == 0 ? 0 : float(value % (2 * range) - range);
    }

    Vec3 turnedAside(Vec3 direction, int64_t range) {
        const float z = drawAngle(range), y = drawAngle(range), x = drawAngle(range);
        Matrix4 turn;
        rotateMatrix4EulerDegrees(turn, {x, y, z});
        return transformDirectionMatrix4(direction, turn);
    }

    void growVegetalBranches(int level, Vec3 start, Vec3 towards, float length) {
        const Vec3 direction = normalizeVec3(towards);
        addPart(level, start + direction * (length * 0.5f), direction);
        if (level == params_.depth) return;

        const bool isLast = level == params_.depth - 1;
        const float childLength = length * params_.scale;
        for (int64_t child = 0; child < children_; ++child) {
            const float t = float(draw(1) % 100) / 100;
            const float along = t + (1 - t) * params_.noding;
            const Vec3 childDirection = turnedAside(direction, distort_);
            if (!isLast || (bearsLeaf(child) && hasLeaves()))
                growVegetalBranches(level + 1, start + direction * (along * length), childDirection,
                                    childLength);
        }
        const Vec3 tipDirection = turnedAside(direction, distort_ / 5);
        if (isLast && hasLeaves())
            growVegetalBranches(level + 1, start + direction * length, tipDirection, childLength);
    }

    void addPart(int level, Vec3 middle, Vec3 direction) {
        const auto [x, y, z] = direction;
        switch (partAt(level)) {
        case Part::nothing: break;
        case Part::branch:
            set(branches_[level], level, middle, direction, orientMatrix4ZToDirection);
            break;
        case Part::threeLeaves:
            addLeaf(level, middle, direction);
            addLeaf(level, middle, {y, z, x});
            addLeaf(level, middle, {z, x, y});
            break;
        case Part::leaf: addLeaf(level, middle, direction); break;
        }
    }

    // Seen from both sides.
    void addLeaf(int level, Vec3 middle, Vec3 direction) {
        set(leaf_, level, middle, direction, orientMatrix4YToDirection);
        set(leaf_, level, middle, -direction, orientMatrix4YToDirection);
    }

    void set(Object& mesh, int level, Vec3 position, Vec3 direction,
             void (*orient)(Matrix4&, Vec3, Vec3)) {
        Placement placement;
        orient(placement.positions, position, direction);
        orient(placement.normals, {}, direction);
        transformObjectByMatrices(mesh, placement);
        appendObjectToPoolWorld(pools_[level], mesh).ok(); // it fits: all has been counted
    }

    const VegetalParams& params_;
    const bool isSparse_;
    const int64_t distort_, children_;
    Object leaf_;
    std::vector<Object> branches_;
    std::vector<VertexFacePool> pools_;
    size_t next_; // in the random table
};

// The higher a vertex, the more it follows the wind.
void setSwayWeights(std::vector<Object>& levels) {
    float top = INFINITY, foot = -INFINITY;
    for (const Object& level : levels) {
        for (const Vertex& vertex : level.vertices) {
            top = std::min(top, vertex.localPosition.y);
            foot = std::max(foot, vertex.localPosition.y);
        }
    }
    for (Object& level : levels) {
        for (Vertex& vertex : level.vertices) {
            const float depth = foot > top ? (vertex.localPosition.y - top) / (foot - top) : 1;
            const float still = std::pow(depth, 0.333f);
            vertex.boneWeights = {still, 1 - still};
        }
    }
}

Result<std::shared_ptr<const VegetalGeometry>> grow(const VegetalParams& params, Form form,
                                                    bool isSwaying, size_t startIndex) {
    Growth growth(params, form, startIndex);
    if (auto ready = growth.prepare(); !ready) return ready.refusal();
    auto geometry = std::make_shared<VegetalGeometry>();
    for (VertexFacePool& pool : growth.grow()) {
        Object& level = geometry->levels.emplace_back();
        level.vertices = std::move(pool.vertices);
        level.faces = std::move(pool.faces);
    }
    for (const Vertex& vertex : geometry->levels.back().vertices) {
        for (int axis = 0; axis < 3; ++axis) {
            const float place = vertex.localPosition[axis];
            geometry->boundsMin[axis] = std::min(geometry->boundsMin[axis], place);
            geometry->boundsMax[axis] = std::max(geometry->boundsMax[axis], place);
        }
    }
    geometry->isSwaying = isSwaying;
    if (isSwaying) setSwayWeights(geometry->levels);
    return std::shared_ptr<const VegetalGeometry>(std::move(geometry));
}

} // namespace

Result<void> buildVegetal(Vegetal& vegetal, bool isSwaying, size_t startIndex) {
    auto full = grow(vegetal.params, Form::full, isSwaying, startIndex);
    if (!full) return full.refusal();
    auto sparse = grow(vegetal.params, Form::sparse, isSwaying, startIndex);
    if (!sparse) return sparse.refusal();
    vegetal.full = std::move(*full);
    vegetal.sparse = std::move(*sparse);
    return {};
}

bool vegetalParamsEqual(const VegetalParams& a, const VegetalParams& b) {
    const auto shape = [](const VegetalParams& p) {
        return std::tuple(p.depth, p.leafLevel, wholePart(p.lod), wholePart(p.distort), p.height,
                          p.scale, p.strength, p.leaf, p.leafSize, p.noding, p.size);
    };
    return shape(a) == shape(b);
}

} // namespace korvane
