#include "modelling/bank_details.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/box.h"
#include "core/edge_map.h"
#include "core/face_hits.h"
#include "core/mesh_arrays.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

constexpr size_t maxSourceFaces = 2000;
constexpr int64_t maxLines = 1000; // that cross one edge or one row

// The height of a bank object over its ground, found by a grid of its faces.
class Relief {
public:
    explicit Relief(const Object& bank) : bank_(duplicateObject(bank)) {
        bank_.position = bank_.rotation = {};
        computeObjectWorldGeometry(bank_);
        box_ = boundingBox(bank_);
        side_ = 1 + int(std::sqrt(float(bank_.faces.size())));
        cells_.resize(size_t(side_) * side_);
        for (uint32_t f = 0; f < bank_.faceCount(); ++f) {
            const Vec3 first = bank_.corner(bank_.faces[f], 0).localPosition;
            Box box{first, first};
            for (int k = 1; k < 3; ++k) box.include(bank_.corner(bank_.faces[f], k).localPosition);
            const float margin = precision.distanceEpsilon;
            for (int x = cellAt(0, box.low.x - margin); x <= cellAt(0, box.high.x + margin); ++x)
                for (int z = cellAt(2, box.low.z - margin); z <= cellAt(2, box.high.z + margin);
                     ++z)
                    cells_[size_t(x) * side_ + z].push_back(f);
        }
    }

    // Grid lines in each unit of the texture coordinates.
    double lines() const {
        const Vec3 size = box_.high - box_.low;
        return std::sqrt(double(size.x) * size.z) / 1.5;
    }

    // 0 on the ground, 1 at the highest place. The border is flat, so that repetitions meet.
    float bankReliefDepth(Vec2 uv) const {
        const auto& [low, high] = box_;
        const float u = uv.x - std::floor(uv.x), v = uv.y - std::floor(uv.y);
        const bool isInside = u >= 0.025f && u <= 0.975f && v >= 0.025f && v <= 0.975f;
        if (!isInside || !(high.y > low.y)) return 0;
        const float x = low.x + (high.x - low.x) * u, z = low.z + (high.z - low.z) * v;
        float top = high.y;
        for (const uint32_t face : cells_[size_t(cellAt(0, x)) * side_ + cellAt(2, z)]) {
            const auto hit =
                segmentCrossesFaceTolerant(bank_, face, {x, low.y - 1, z}, {x, high.y + 1, z});
            if (hit) top = std::min(top, hit->point.y);
        }
        return (high.y - top) / (high.y - low.y);
    }

private:
    int cellAt(int axis, float place) const {
        const float size = box_.high[axis] - box_.low[axis];
        const float cell = size > 0 ? (place - box_.low[axis]) / size * float(side_) : 0;
        return int(std::clamp(cell, 0.0f, float(side_ - 1)));
    }

    Object bank_;
    Box box_;
    int side_ = 1;
    std::vector<std::vector<uint32_t>> cells_;
};

// Cuts the faces along the grid lines of their texture: first the edges, which neighbours share,
// then each face from its lowest corner upwards, row by row.
class ReliefMesh {
public:
    ReliefMesh(const Object& source, const Relief& relief, float scale)
        : source_(source), relief_(relief), scale_(scale), lines_(relief.lines()),
          edges_(trianglesOf(source)), splits_(edges_.edges().size()) {
        for (const Vertex& vertex : source.vertices) {
            add(vertex.localPosition, vertex.uv);
            levels_.push_back(levelOf(vertex.uv.y));
        }
    }

    Result<Object> build() {
        for (uint32_t face = 0; face < source_.faceCount(); ++face)
            for (int k = 0; k < 3; ++k)
                if (!splitEdge(face, k)) return tooFine();
        for (uint32_t face = 0; face < source_.faceCount(); ++face) {
            if (!fillBankDetailStrips(face)) return tooFine();
            if (auto fits = checkMeshSize(result_.vertices.size(), result_.faces.size()); !fits)
                return fits.refusal();
        }
        return std::move(result_);
    }

private:
    using Line = std::vector<uint32_t>; // from the long edge of a face to its two short ones

    struct Split {
        bool isDone = false;
        int64_t firstLine = 0;
        uint32_t firstVertex = 0;
    };

    static Refusal tooFine() {
        return refused("The relief is too fine for the texture coordinates of the object.");
    }

    // In grid lines. What is very near a line lies on it.
    double levelOf(float coordinate) const {
        const double level = coordinate * lines_, line = std::round(level);
        return std::abs(level - line) < 1e-3 ? line : level;
    }

    // The grid lines strictly between two levels; nothing when there are too many.
    struct Lines {
        int64_t first = 0, end = 0;
    };
    static std::optional<Lines> linesBetween(double low, double high) {
        if (!(high - low <= maxLines && std::abs(low) < 1e9)) return {};
        return Lines{int64_t(std::floor(low)) + 1, int64_t(std::ceil(high))};
    }

    // Rows are drawn between the places where their ends would be without the relief.
    uint32_t add(Vec3 flatPosition, Vec2 uv, Vec3 normal = {}) {
        Vertex& vertex = result_.vertices.emplace_back();
        vertex.localPosition = flatPosition;
        vertex.uv = uv;
        if (normal != Vec3{})
            vertex.localPosition += normal * (relief_.bankReliefDepth(uv) * scale_);
        flatPositions_.push_back(flatPosition);
        return result_.vertexCount() - 1;
    }

    uint32_t addBetween(uint32_t p, uint32_t q, double t, Vec3 normal) {
        const Vec2 from = result_.vertices[p].uv, to = result_.vertices[q].uv;
        return add(flatPositions_[p] + (flatPositions_[q] - flatPositions_[p]) * float(t),
                   from + (to - from) * float(t), normal);
    }

    // Between two faces the relief goes on, in the direction of both. Open borders stay in place.
    bool splitEdge(uint32_t face, int k) {
        Split& split = splits_[edges_.edgeOf(face, k)];
        if (split.isDone) return true;
        uint32_t p = source_.faces[face].indices[k], q = source_.faces[face].indices[(k + 1) % 3];
        Vec3 normal;
        if (edges_.facesWith(p, q).size() == 1 && edges_.facesWith(q, p).size() == 1)
            normal = normalizeVec3(source_.faces[face].normal +
                                   source_.faces[edges_.facesWith(q, p)[0]].normal);
        if (levels_[p] > levels_[q]) std::swap(p, q);
        const double low = levels_[p], high = levels_[q];
        const auto lines = linesBetween(low, high);
        if (!lines) return false;
        split = {true, lines->first, result_.vertexCount()};
        for (int64_t line = lines->first; line < lines->end; ++line)
            addBetween(p, q, (double(line) - low) / (high - low), normal);
        return true;
    }

    uint32_t splitAt(uint32_t face, int k, int64_t line) const {
        const Split& split = splits_[edges_.edgeOf(face, k)];
        return split.firstVertex + uint32_t(line - split.firstLine);
    }

    bool fillBankDetailStrips(uint32_t f) {
        const Face& face = source_.faces[f];
        const auto level = [&](int k) { return levels_[face.indices[k % 3]]; };
        int a = 0;
        for (int k = 1; k < 3; ++k)
            if (level(k) < level(a)) a = k;
        const bool isSecondTop = level(a + 1) > level(a + 2);
        const int top = (a + (isSecondTop ? 1 : 2)) % 3, middle = 3 - a - top;
        const int longEdge = isSecondTop ? a : top; // an edge has the number of its first corner
        const int lowEdge = isSecondTop ? middle : a, highEdge = isSecondTop ? top : middle;
        const uint32_t middleVertex = face.indices[middle];

        const size_t firstFace = result_.faces.size();
        Line last{face.indices[a]};
        bool isMiddlePassed = false;
        const auto passMiddle = [&] {
            if (!isMiddlePassed) last.push_back(middleVertex);
            isMiddlePassed = true;
        };
        const auto lines = linesBetween(level(a), level(top));
        if (!lines) return false;
        for (int64_t line = lines->first; line < lines->end; ++line) {
            uint32_t end = middleVertex;
            if (double(line) < level(middle)) {
                end = splitAt(f, lowEdge, line);
            } else if (double(line) > level(middle)) {
                passMiddle();
                end = splitAt(f, highEdge, line);
            } else {
                isMiddlePassed = true;
            }
            const auto next = makeRow(face, splitAt(f, longEdge, line), end);
            if (!next) return false;
            join(last, *next, isSecondTop);
            last = *next;
        }
        passMiddle();
        join(last, {face.indices[top]}, isSecondTop);
        for (size_t i = firstFace; i < result_.faces.size(); ++i) {
            result_.faces[i].texture = face.texture;
            result_.faces[i].texture2 = face.texture2;
        }
        return true;
    }

    // Split along the columns of the grid.
    std::optional<Line> makeRow(const Face& face, uint32_t from, uint32_t to) {
        const double start = levelOf(result_.vertices[from].uv.x);
        const double end = levelOf(result_.vertices[to].uv.x);
        const auto columns = linesBetween(std::min(start, end), std::max(start, end));
        if (!columns || result_.vertices.size() > maxMeshVertices) return {};
        Line row{from};
        for (int64_t i = columns->first; i < columns->end; ++i) {
            const int64_t column = start < end ? i : columns->first + columns->end - 1 - i;
            row.push_back(
                addBetween(from, to, (double(column) - start) / (end - start), face.normal));
        }
        row.push_back(to);
        return row;
    }

    // Fills the strip between two lines, going on at the one that lags behind.
    void join(const Line& low, const Line& high, bool isMirrored) {
        const auto u = [&](uint32_t vertex) { return result_.vertices[vertex].uv.x; };
        const Line& longer = low.size() > high.size() ? low : high;
        const float direction = u(longer.back()) < u(longer.front()) ? -1 : 1;
        size_t i = 0, j = 0;
        while (i + 1 < low.size() || j + 1 < high.size()) {
            const bool goesLow =
                j + 1 == high.size() ||
                (i + 1 < low.size() && u(low[i + 1]) * direction <= u(high[j + 1]) * direction);
            std::array<uint32_t, 3> corners{low[i], goesLow ? low[i + 1] : high[j + 1], high[j]};
            if (isMirrored) std::swap(corners[1], corners[2]);
            result_.faces.emplace_back().indices = corners;
            ++(goesLow ? i : j);
        }
    }

    const Object& source_;
    const Relief& relief_;
    const float scale_;
    const double lines_;
    const EdgeMap edges_;
    Object result_;
    std::vector<Vec3> flatPositions_;
    std::vector<double> levels_; // of the source's vertices
    std::vector<Split> splits_;  // of its edges
};

} // namespace

Result<Object> addBankDetailsToObject(const Object& object, const Object& bank,
                                      int32_t bankScalingPosition, bool bankKeepMapping) {
    if (object.faces.size() > maxSourceFaces)
        return refused("The object has more than 2000 faces.");
    if (!object.morphFrames.empty())
        return refused("The animation of the object cannot follow a relief.");
    Object source = duplicateObject(object);
    if (!bankKeepMapping) {
        applyPlanarMapping(source);
        for (Face& face : source.faces) face.texture = face.texture2 = 0; // they would not fit
    }
    computeObjectNormals(source);

    const float scale =
        std::cbrt(computeBoundingBoxVolume(source)) / 4 * (float(bankScalingPosition) - 500) / 50;
    const Relief relief(bank);
    auto result = ReliefMesh(source, relief, scale).build();
    if (!result) return result;
    copyObjectState(object, *result);
    computeObjectNormals(*result);
    return result;
}

} // namespace korvane
