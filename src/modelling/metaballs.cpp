#include "modelling/metaballs.h"

#include <algorithm>
#include <unordered_map>

#include "core/edge_map.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"

namespace korvane {
namespace {

// A point of the lattice on which the field is sampled, or the cell that begins there.
struct Place {
    int x = 0, y = 0, z = 0;

    friend Place operator+(Place a, Place b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Place operator*(Place a, int s) { return {a.x * s, a.y * s, a.z * s}; }
};

constexpr int farthestPlace = 1 << 18;

// Sorts by x, then y, then z. The lowest four bits are free.
uint64_t keyOf(Place place) {
    const auto part = [](int i) { return uint64_t(i + 2 * farthestPlace); };
    return part(place.x) << 44 | part(place.y) << 24 | part(place.z) << 4;
}

// Only the parts of the lattice that may touch the surface are sampled, brick by brick.
constexpr int brickSide = 4;
constexpr int brickSize = brickSide * brickSide * brickSide;
constexpr size_t maxBricks = (size_t(1) << 23) / brickSize;

struct Brick {
    Place place; // counted in bricks
    std::array<float, brickSize> values;
};

constexpr int sampleAt(int x, int y, int z) { return (x * brickSide + y) * brickSide + z; }

// A point in a ball's centre would divide by zero.
constexpr float leastSquare = 1e-12f;

float signedStrength(const Metaball& ball) {
    return ball.negative ? -ball.strength : ball.strength;
}

// The balls side by side, for many sums in a short time.
class Field {
public:
    explicit Field(const MetaballSet& set) : groups_((set.balls.size() + lanes - 1) / lanes) {
        for (size_t i = 0; i < set.balls.size(); ++i) {
            const Metaball& ball = set.balls[i];
            Group& group = groups_[i / lanes];
            group.x[i % lanes] = ball.centre.x;
            group.y[i % lanes] = ball.centre.y;
            group.z[i % lanes] = ball.centre.z;
            group.strength[i % lanes] = signedStrength(ball);
        }
    }

    float evaluateMetaballField(Vec3 point) const {
        Lanes sums{};
        for (const Group& group : groups_) {
            for (int i = 0; i < lanes; ++i) {
                const float dx = point.x - group.x[i], dy = point.y - group.y[i],
                            dz = point.z - group.z[i];
                const float square = dx * dx + dy * dy + dz * dz;
                sums[i] += group.strength[i] / std::max(square, leastSquare);
            }
        }
        return ((sums[0] + sums[1]) + (sums[2] + sums[3])) +
               ((sums[4] + sums[5]) + (sums[6] + sums[7]));
    }

private:
    static constexpr int lanes = 8;
    using Lanes = std::array<float, lanes>;
    struct Group {
        Lanes x{}, y{}, z{}, strength{};
    };
    std::vector<Group> groups_;
};

class Sampling {
public:
    explicit Sampling(const MetaballSet& set) : set_(set) {}

    // False when the lattice is too fine or a ball too far away.
    bool run() {
        for (const Metaball& ball : set_.balls)
            if (!addAround(ball)) return false;
        for (size_t i = 0; i < bricks_.size(); ++i) {
            if (bricks_.size() > maxBricks) return false;
            fill(bricks_[i]);
            if (!followShape(Brick(bricks_[i]))) return false;
        }
        return true;
    }

    const std::vector<Brick>& bricks() const { return bricks_; }

    // Null where nothing of the shape can be.
    const Brick* find(Place place) const {
        const auto found = numbers_.find(keyOf(place));
        return found == numbers_.end() ? nullptr : &bricks_[found->second];
    }

private:
    void add(Place place) {
        if (numbers_.try_emplace(keyOf(place), uint32_t(bricks_.size())).second)
            bricks_.push_back({place, {}});
    }

    // Far enough to find the pockets that negative balls cut off from the centre.
    bool addAround(const Metaball& ball) {
        const float reach = std::max(2 * std::sqrt(ball.strength / set_.isoLevel), set_.cellSize);
        std::array<int, 3> low, high;
        for (int axis = 0; axis < 3; ++axis) {
            const float from = (ball.centre[axis] - reach) / set_.cellSize;
            const float to = (ball.centre[axis] + reach) / set_.cellSize;
            if (!(from > -farthestPlace && to < farthestPlace)) return false;
            low[axis] = int(std::floor(from / brickSide));
            high[axis] = int(std::floor(to / brickSide));
        }
        for (int x = low[0]; x <= high[0]; ++x)
            for (int y = low[1]; y <= high[1]; ++y)
                for (int z = low[2]; z <= high[2]; ++z) {
                    add({x, y, z});
                    if (bricks_.size() > maxBricks) return false;
                }
        return true;
    }

    // The side of the level on which all of a brick surely lies: 1 above, -1 below, 0 unknown.
    int sideOf(const Brick& brick) const {
        constexpr float margin = 1e-3f;
        const float toCorner = 0.8661f * set_.cellSize * (brickSide - 1);
        const Place first = brick.place * brickSide;
        const float half = 0.5f * (brickSide - 1);
        const Vec3 middle =
            Vec3{float(first.x) + half, float(first.y) + half, float(first.z) + half} *
            set_.cellSize;
        float least = 0, most = 0;
        for (const Metaball& ball : set_.balls) {
            const float distance = lengthVec3(middle - ball.centre);
            const float near = std::max(distance - toCorner, 0.0f), far = distance + toCorner;
            const float high = ball.strength / std::max(near * near, leastSquare);
            const float low = ball.strength / (far * far);
            least += ball.negative ? -high : low;
            most += ball.negative ? -low : high;
        }
        return least > set_.isoLevel * (1 + margin)  ? 1
               : most < set_.isoLevel * (1 - margin) ? -1
                                                     : 0;
    }

    void fill(Brick& brick) const {
        const int side = sideOf(brick);
        brick.values.fill(side > 0 ? 2 * set_.isoLevel : 0);
        if (side != 0) return;
        const Place first = brick.place * brickSide;
        std::array<float, brickSide> x, y, z;
        for (int i = 0; i < brickSide; ++i) {
            x[i] = float(first.x + i) * set_.cellSize;
            y[i] = float(first.y + i) * set_.cellSize;
            z[i] = float(first.z + i) * set_.cellSize;
        }
        for (const Metaball& ball : set_.balls) {
            const float strength = signedStrength(ball);
            float* value = brick.values.data();
            for (int i = 0; i < brickSide; ++i) {
                const float dx = x[i] - ball.centre.x;
                for (int j = 0; j < brickSide; ++j) {
                    const float dy = y[j] - ball.centre.y;
                    for (int k = 0; k < brickSide; ++k) {
                        const float dz = z[k] - ball.centre.z;
                        *value++ += strength / std::max(dx * dx + dy * dy + dz * dz, leastSquare);
                    }
                }
            }
        }
    }

    // Where the shape reaches the border of a brick, it may go on beyond.
    bool followShape(const Brick& brick) {
        const auto beyond = [](int i) { return i == 0 ? -1 : i == brickSide - 1 ? 1 : 0; };
        for (int x = 0; x < brickSide; ++x)
            for (int y = 0; y < brickSide; ++y)
                for (int z = 0; z < brickSide; ++z) {
                    if (!(brick.values[sampleAt(x, y, z)] > set_.isoLevel)) continue;
                    for (int corner = 1; corner < 8; ++corner)
                        add(brick.place + Place{corner & 4 ? beyond(x) : 0,
                                                corner & 2 ? beyond(y) : 0,
                                                corner & 1 ? beyond(z) : 0});
                }
        const auto [x, y, z] = brick.place * brickSide;
        return std::max({std::abs(x), std::abs(y), std::abs(z)}) < farthestPlace;
    }

    const MetaballSet& set_;
    std::vector<Brick> bricks_;
    std::unordered_map<uint64_t, uint32_t> numbers_;
};

// A cell that the surface passes through. Corner n lies at the bits of n: 4 for x, 2 for y, 1 for
// z.
struct CrossedCell {
    uint64_t key;
    Place place;
    std::array<float, 8> values;
};

std::vector<CrossedCell> findCrossedCells(const Sampling& sampling, float isoLevel) {
    std::vector<CrossedCell> cells;
    for (const Brick& brick : sampling.bricks()) {
        std::array<const Brick*, 8> beside;
        for (int n = 0; n < 8; ++n)
            beside[n] =
                n == 0 ? &brick : sampling.find(brick.place + Place{n >> 2, n >> 1 & 1, n & 1});
        for (int x = 0; x < brickSide; ++x)
            for (int y = 0; y < brickSide; ++y)
                for (int z = 0; z < brickSide; ++z) {
                    CrossedCell cell{0, brick.place * brickSide + Place{x, y, z}, {}};
                    int above = 0;
                    for (int n = 0; n < 8; ++n) {
                        const int cx = x + (n >> 2), cy = y + (n >> 1 & 1), cz = z + (n & 1);
                        const Brick* holder =
                            beside[(cx / brickSide) << 2 | (cy / brickSide) << 1 | cz / brickSide];
                        const int sample = sampleAt(cx % brickSide, cy % brickSide, cz % brickSide);
                        cell.values[n] = holder ? holder->values[sample] : 0;
                        above += cell.values[n] > isoLevel;
                    }
                    if (above == 0 || above == 8) continue;
                    cell.key = keyOf(cell.place);
                    cells.push_back(cell);
                }
    }
    std::sort(cells.begin(), cells.end(),
              [](const CrossedCell& a, const CrossedCell& b) { return a.key < b.key; });
    return cells;
}

// Between two points with the level between their fields. It closes in from both sides, guided by a
// measure that is nearly straight between them: the field itself soars towards a centre. The last
// step of one side weighs less while only the other moves.
Vec3 closeIn(const MetaballSet& set, const Field& field, Vec3 start, Vec3 along, float fieldAtStart,
             float fieldAtEnd) {
    const float iso = set.isoLevel;
    const auto height = [&](float value) { return value > 0 ? (value - iso) / (value + iso) : -1; };
    if (fieldAtStart == iso) return start;
    if (fieldAtEnd == iso) return start + along;
    float from = 0, to = 1, heightFrom = height(fieldAtStart), heightTo = height(fieldAtEnd);
    int lastMoved = 0;
    Vec3 point;
    for (int step = 0; step < 50; ++step) {
        const float t = (from * heightTo - to * heightFrom) / (heightTo - heightFrom);
        point = start + along * t;
        const float value = field.evaluateMetaballField(point);
        if (std::abs(value - iso) <= set.epsilon) break;
        const float h = height(value);
        if ((h > 0) == (heightTo > 0)) {
            to = t;
            heightTo = h;
            if (lastMoved == 1) heightFrom /= 2;
            lastMoved = 1;
        } else {
            from = t;
            heightFrom = h;
            if (lastMoved == -1) heightTo /= 2;
            lastMoved = -1;
        }
    }
    return point;
}

class Surface {
public:
    std::vector<Vec3> points;
    std::vector<Triangle> triangles;

    Surface(const MetaballSet& set, size_t cells) : set_(set), field_(set) {
        crossings_.reserve(2 * cells);
    }

    // Neighbouring cells are mirror images, so that the diagonals on their common side agree.
    void addCell(const CrossedCell& cell) {
        constexpr std::array<std::array<int, 4>, 5> tetrahedra{
            {{4, 1, 7, 2}, {0, 1, 4, 2}, {5, 7, 4, 1}, {3, 1, 2, 7}, {6, 2, 4, 7}}};
        const auto [x, y, z] = cell.place;
        const int mirror = (x & 1) << 2 | (y & 1) << 1 | (z & 1);
        isMirrored_ = (x ^ y ^ z) & 1;
        slab_ = x;
        for (const auto& tetrahedron : tetrahedra) {
            std::array<Corner, 4> corners;
            for (int i = 0; i < 4; ++i) {
                const int n = tetrahedron[i] ^ mirror;
                corners[i] = {cell.place + Place{n >> 2, n >> 1 & 1, n & 1}, cell.values[n]};
            }
            polygonizeMetaballTetrahedron(corners);
        }
    }

private:
    struct Corner {
        Place place;
        float value;
    };

    struct Crossing {
        uint32_t vertex;
        int slab; // where the vertex was made
    };

    bool isAbove(const Corner& corner) const { return corner.value > set_.isoLevel; }

    void polygonizeMetaballTetrahedron(const std::array<Corner, 4>& t) {
        // Even permutations, which keep the winding.
        constexpr std::array<std::array<int, 4>, 4> seenFrom{
            {{0, 1, 2, 3}, {1, 2, 0, 3}, {2, 3, 0, 1}, {3, 0, 2, 1}}};
        const int above = isAbove(t[0]) + isAbove(t[1]) + isAbove(t[2]) + isAbove(t[3]);
        if (above == 1 || above == 3) {
            for (const auto& [a, b, c, d] : seenFrom)
                if (isAbove(t[a]) == (above == 1))
                    addFaces(t[a],
                             {vertexAt(t[a], t[b]), vertexAt(t[a], t[c]), vertexAt(t[a], t[d])});
        } else if (above == 2) {
            // Corner 0, the one on its side, and the other two in their order.
            int s = 1;
            while (isAbove(t[s]) != isAbove(t[0])) ++s;
            const int p = s == 1 ? 2 : s == 2 ? 3 : 1, q = s == 1 ? 3 : s == 2 ? 1 : 2;
            addFaces(t[0], {vertexAt(t[0], t[p]), vertexAt(t[0], t[q]), vertexAt(t[s], t[q]),
                            vertexAt(t[s], t[p])});
        }
    }

    // A fan that looks away from the shape; `corner` lies on the side of its first point.
    void addFaces(const Corner& corner, std::initializer_list<uint32_t> fan) {
        const uint32_t* p = fan.begin();
        for (size_t i = 1; i + 1 < fan.size(); ++i) {
            uint32_t b = p[i], c = p[i + 1];
            if (isAbove(corner) != isMirrored_) std::swap(b, c);
            if (p[0] == b || b == c || c == p[0]) continue; // at a corner that lies on the surface
            triangles.push_back({p[0], b, c});
        }
    }

    // Cells share the vertices on their common edges, but not with those of the next x.
    uint32_t vertexAt(Corner a, Corner b) {
        if (keyOf(b.place) < keyOf(a.place)) std::swap(a, b);
        uint64_t key = keyOf(a.place);
        if (b.value == set_.isoLevel)
            key = keyOf(b.place);
        else if (a.value != set_.isoLevel)
            key += uint64_t(9 * (b.place.x - a.place.x) + 3 * (b.place.y - a.place.y) + b.place.z -
                            a.place.z);
        const auto [found, isNew] = crossings_.try_emplace(key);
        Crossing& crossing = found->second;
        if (!isNew && crossing.slab == slab_) return crossing.vertex;
        points.push_back(isNew ? findMetaballSurfacePoint(a, b) : points[crossing.vertex]);
        crossing = {uint32_t(points.size() - 1), slab_};
        return crossing.vertex;
    }

    Vec3 pointOf(const Corner& corner) const {
        const auto [x, y, z] = corner.place;
        return Vec3{float(x), float(y), float(z)} * set_.cellSize;
    }

    Vec3 findMetaballSurfacePoint(const Corner& a, const Corner& b) const {
        const Vec3 start = pointOf(a);
        return closeIn(set_, field_, start, pointOf(b) - start, a.value, b.value);
    }

    const MetaballSet& set_;
    const Field field_;
    int slab_ = 0;
    bool isMirrored_ = false;
    std::unordered_map<uint64_t, Crossing> crossings_;
};

// With some room around the balls.
int64_t countGridCells(const MetaballSet& set) {
    constexpr float room = 2;
    constexpr int64_t cellsAround = 5;
    int64_t count = set.balls.empty() ? 0 : 1;
    for (int axis = 0; axis < 3; ++axis) {
        float low = INFINITY, high = -INFINITY;
        for (const Metaball& ball : set.balls) {
            const float reach = 2 * std::sqrt(ball.strength / set.isoLevel);
            low = std::min(low, ball.centre[axis] - reach);
            high = std::max(high, ball.centre[axis] + reach);
        }
        if (low <= high)
            count *= int64_t((high + room) / set.cellSize) - int64_t((low - room) / set.cellSize) +
                     2 * cellsAround;
    }
    return count;
}

} // namespace

Result<int64_t> polygonizeMetaballs(MetaballSet& set) {
    if (!(set.cellSize > 0 && set.isoLevel > 0))
        return refused("Metaballs need a cell size and a level above 0.");
    Sampling sampling(set);
    if (!sampling.run())
        return refused("The metaballs are too large or too far away for cells of this size.");

    const std::vector<CrossedCell> cells = findCrossedCells(sampling, set.isoLevel);
    Surface surface(set, cells.size());
    for (const CrossedCell& cell : cells) {
        surface.addCell(cell);
        if (auto fits = checkMeshSize(surface.points.size(), surface.triangles.size()); !fits)
            return fits.refusal();
    }

    // Nothing can fail from here on. The memory of the old surface serves again: the view builds a
    // new one with every change.
    Object& mesh = set.output;
    mesh.boundingRadius = -1;
    mesh.changed = 1;
    mesh.vertices.clear();
    for (const Vec3 point : surface.points) {
        Vertex& vertex = mesh.vertices.emplace_back();
        vertex.localPosition = point;
        vertex.normal = computeMetaballNormal(set, point);
        vertex.uv = {vertex.normal.x / 2 + 0.5f, vertex.normal.y / 2};
    }
    mesh.position = computeVertexCentroid(mesh);
    for (Vertex& vertex : mesh.vertices) vertex.localPosition -= mesh.position;
    mesh.faces.clear();
    for (const Triangle& corners : surface.triangles) {
        const Vec3 a = surface.points[corners[0]];
        Face& face = mesh.faces.emplace_back();
        face.indices = corners;
        face.normal = normalizeVec3(
            crossVec3(surface.points[corners[2]] - a, surface.points[corners[1]] - a));
    }
    return countGridCells(set);
}

Vec3 computeMetaballNormal(const MetaballSet& set, Vec3 point) {
    Vec3 downhill;
    for (const Metaball& ball : set.balls) {
        const Vec3 away = point - ball.centre;
        const float square = std::max(dotVec3(away, away), leastSquare);
        downhill += away * (signedStrength(ball) / (square * square));
    }
    return normalizeVec3(downhill);
}

float evaluateMetaballField(const MetaballSet& set, Vec3 point) {
    return Field(set).evaluateMetaballField(point);
}

Vec3 findMetaballSurfacePoint(const MetaballSet& set, Vec3 from, Vec3 to, float fieldFrom,
                              float fieldTo) {
    const Field field(set);
    const float a = fieldFrom < 0 ? field.evaluateMetaballField(from) : fieldFrom;
    const float b = fieldTo < 0 ? field.evaluateMetaballField(to) : fieldTo;
    if ((a < set.isoLevel) == (b < set.isoLevel)) return a < set.isoLevel ? to : from;
    return closeIn(set, field, from, to - from, a, b);
}

} // namespace korvane
