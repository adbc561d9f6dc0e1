#include "lighting/lighting_tasks.h"

#include <algorithm>
#include <random>
#include <set>
#include <tuple>

#include "core/box.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "lighting/light_slots.h"
#include "lighting/lit_parts.h"
#include "lighting/split_tasks.h"
#include "modelling/shadow_split.h"

namespace korvane {
namespace {

constexpr uint32_t rawEnvelope = 0xFFFFFFFF;
constexpr uint32_t maxUnpackedResult = 4 << 20;
constexpr size_t maxTaskVertices = 65'536; // corners travel in 16 bits
constexpr size_t vertexRecordSize = 28, faceRecordSize = 22;
constexpr uint32_t pointLightRecord = 1;
constexpr int spotCount = 1000;
constexpr int forgivenSpots = 1; // may lie on the border of a shadow
constexpr double areaTolerance = 1e-3, leastShareOfArea = 1e-9;

std::optional<Bytes> whenItFits(BlockStream envelope) {
    if (envelope.bytes.size() > maxTaskBytes) return {};
    return std::move(envelope.bytes);
}

void writeFloats(BlockStream& out, std::initializer_list<float> values) {
    for (const float value : values) writeBlockStreamF32(out, value);
}

void writeLightSlot(BlockStream& out, int32_t light, const SceneShadows& shadows) {
    writeBlockStreamU32(out, light >= 0 ? pointLightRecord : uint32_t(light));
    if (light == noLight) return;
    writeBlockStreamU32(out, uint32_t(light));
    const auto [x, y, z] = toVec3(shadows.of(light).light().place);
    writeFloats(out, {x, y, z});
}

void writeMesh(BlockStream& out, const Object& object) {
    for (const Vertex& vertex : object.vertices) {
        const auto [x, y, z] = vertex.localPosition;
        writeFloats(out,
                    {x, y, z, vertex.uv.x, vertex.uv.y, vertex.lightmapUv.x, vertex.lightmapUv.y});
    }
    for (const Face& face : object.faces) {
        for (const uint32_t index : face.indices) writeBlockStreamU16(out, uint16_t(index));
        writeBlockStreamU16(out, uint16_t(face.texture));
        writeBlockStreamU32(out, face.lightmap);
        writeBlockStreamU32(out, face.lightmapCell);
        writeBlockStreamU8(out, face.selectMark);
        writeBlockStreamU8(out, face.edgeMark);
        writeBlockStreamU16(out, 0);
        writeBlockStreamU16(out, uint16_t(face.tag));
    }
}

Result<Bytes> openEnvelope(ByteView envelope) {
    BlockStreamReader in{envelope};
    const uint32_t form = readBlockStreamU32(in), size = readBlockStreamU32(in);
    if (envelope.size() > maxTaskBytes || size > maxUnpackedResult)
        return refused("The result is too large.");
    if (form != rawEnvelope) {
        BlockStreamReader packed{envelope};
        return unpackObjectBlock(packed);
    }
    const ByteView bytes = readBlockStreamBytes(in, size);
    return Bytes(bytes.begin(), bytes.end());
}

bool readVertices(BlockStreamReader& in, const Object& mapped, Object& lit) {
    const Box exact = boundingBox(mapped);
    const Box bounds =
        exact.grown(1e-3f + 1e-6f * std::max(lengthVec3(exact.low), lengthVec3(exact.high)));
    for (Vertex& vertex : lit.vertices) {
        Vec3& p = vertex.localPosition;
        for (float* value : {&p.x, &p.y, &p.z, &vertex.uv.x, &vertex.uv.y, &vertex.lightmapUv.x,
                             &vertex.lightmapUv.y}) {
            *value = readBlockStreamF32(in);
            if (!std::isfinite(*value)) return false;
        }
        if (!bounds.holds({p, p})) return false;
    }
    return true;
}

bool readFaces(BlockStreamReader& in, const Object& mapped, Object& lit) {
    const auto lookOf = [](const Face& face) {
        return std::tuple(face.texture, face.lightmap, face.selectMark);
    };
    std::set<decltype(lookOf({}))> looks;
    for (const Face& face : mapped.faces) looks.insert(lookOf(face));
    for (Face& face : lit.faces) {
        for (uint32_t& index : face.indices) {
            index = readBlockStreamU16(in);
            if (index >= lit.vertexCount()) return false;
        }
        face.texture = int16_t(readBlockStreamU16(in));
        face.lightmap = readBlockStreamU32(in);
        face.lightmapCell = readBlockStreamU32(in);
        face.selectMark = readBlockStreamU8(in);
        face.edgeMark = readBlockStreamU8(in);
        readBlockStreamU16(in);
        face.tag = readBlockStreamU16(in);
        if (face.tag > allLayers || !looks.contains(lookOf(face))) return false;
    }
    return true;
}

// A mesh in the world.
struct Surface {
    const Object& object;
    std::vector<Point3> places; // of the vertices
    std::vector<double> areas;  // of the faces
    double area = 0;

    explicit Surface(const Object& mesh) : object(mesh) {
        const Matrix4 placement = composePlacement(object).positions;
        places.reserve(object.vertices.size());
        for (const Vertex& vertex : object.vertices)
            places.push_back(transformPoint3(toPoint3(vertex.localPosition), placement));
        areas.reserve(object.faces.size());
        for (const Face& face : object.faces) {
            const auto [a, b, c] = cornersOf(face);
            areas.push_back(lengthPoint3(crossPoint3(b - a, c - a)) / 2);
            area += areas.back();
        }
    }

    std::array<Point3, 3> cornersOf(const Face& face) const {
        return {places[face.indices[0]], places[face.indices[1]], places[face.indices[2]]};
    }
};

// What a mesh shows at a spot.
struct Patch {
    size_t spot;
    const Face* face;
    Vec2 uv, lightmapUv;
};

Patch patchAt(size_t spot, const Object& object, const Face& face, float ofB, float ofC) {
    const auto at = [&](Vec2 Vertex::*uv) {
        return object.corner(face, 0).*uv * (1 - ofB - ofC) + object.corner(face, 1).*uv * ofB +
               object.corner(face, 2).*uv * ofC;
    };
    return {spot, &face, at(&Vertex::uv), at(&Vertex::lightmapUv)};
}

bool areNear(Vec2 a, Vec2 b) {
    constexpr float tolerance = 0.02f; // narrow faces are rebuilt along a shadow
    const float far = tolerance * (1 + std::abs(a.x) + std::abs(a.y));
    return std::abs(a.x - b.x) < far && std::abs(a.y - b.y) < far;
}

bool showTheSame(const Patch& a, const Patch& b) {
    return a.face->texture == b.face->texture && a.face->lightmap == b.face->lightmap &&
           areNear(a.uv, b.uv) && areNear(a.lightmapUv, b.lightmapUv);
}

// Where an answer is compared with what was asked.
struct Spot {
    Point3 point;
    const Face* face; // of the mesh that was sent
    float ofB, ofC;   // the weights of its second and third corner
    uint32_t tag;     // the lights that reach it
};

// At random, but each for an equal share of the area, and face after face.
std::vector<Spot> chooseSpots(const Surface& surface, const SceneShadows& shadows) {
    thread_local std::mt19937 random(std::random_device{}()); // slow to start
    std::uniform_real_distribution<float> share;
    std::vector<Spot> spots;
    spots.reserve(spotCount);
    const auto nextPlace = [&] {
        return (double(spots.size()) + share(random)) * surface.area / spotCount;
    };
    double place = nextPlace(), upTo = 0;
    for (size_t i = 0; i < surface.areas.size(); ++i) {
        upTo += surface.areas[i];
        if (place >= upTo) continue;
        const Face& face = surface.object.faces[i];
        const auto corners = surface.cornersOf(face);
        const auto& [a, b, c] = corners;
        std::array<std::optional<Point3>, layeredSlotCount> seenSides;
        const auto& lights = surface.object.lightIndices;
        for (int slot = 0; slot < layeredSlotCount; ++slot)
            if (lights[slot] != noLight)
                seenSides[slot] =
                    towardsSeenSide(surface.object, corners, shadows.of(lights[slot]).light());
        for (; place < upTo; place = nextPlace()) {
            float ofB = share(random), ofC = share(random);
            if (ofB + ofC > 1) ofB = 1 - ofB, ofC = 1 - ofC;
            const Point3 point = a + (b - a) * ofB + (c - a) * ofC;
            uint32_t tag = 0;
            for (int slot = 0; slot < layeredSlotCount; ++slot)
                if (seenSides[slot] &&
                    isPointLitByShadowBsp(shadows.of(lights[slot]), point + *seenSides[slot]))
                    tag |= 1u << slot;
            spots.push_back({point, &face, ofB, ofC, tag});
        }
    }
    return spots;
}

// The spots in cells across the two longer sides of the mesh: each face meets only those near it.
class SpotGrid {
public:
    SpotGrid(const Surface& surface, const std::vector<Spot>& chosen)
        : reach_(nearness * std::sqrt(surface.area)), spots_(chosen.size()) {
        Box box{toVec3(surface.places[0]), toVec3(surface.places[0])};
        for (const Spot& spot : chosen) box.include(toVec3(spot.point));
        const Vec3 size = box.high - box.low;
        std::ranges::sort(axes_, std::greater(), [&](int axis) { return size[axis]; });
        linesPerUnit_ = std::min(std::sqrt(double(surface.areas.size()) / surface.area),
                                 mostLines / size[axes_[0]]);
        for (int side = 0; side < 2; ++side) {
            low_[side] = box.low[axes_[side]];
            lastLine_[side] = std::max(int(size[axes_[side]] * linesPerUnit_), 1) - 1;
        }
        const auto cellOf = [&](const Spot& spot) {
            return cellAt(lineOf(0, spot.point[axes_[0]]), lineOf(1, spot.point[axes_[1]]));
        };
        std::vector<size_t> ends(cellAt(lastLine_[0], lastLine_[1]) + 2);
        for (const Spot& spot : chosen) ++ends[cellOf(spot) + 1];
        for (size_t i = 1; i < ends.size(); ++i) ends[i] += ends[i - 1];
        for (const Spot& spot : chosen) spots_[ends[cellOf(spot)]++] = spot;
        size_t k = 0;
        for (const size_t end : ends) {
            firstRuns_.push_back(runs_.size());
            for (const size_t begin = k; k < end; ++k) {
                if (k == begin || spots_[k].face != spots_[k - 1].face) {
                    const auto [a, b, c] = surface.cornersOf(*spots_[k].face);
                    const Point3 normal = normalizePoint3(crossPoint3(b - a, c - a));
                    runs_.push_back({normal, dotPoint3(normal, a), k, k});
                }
                ++runs_.back().end;
            }
        }
    }

    const std::vector<Spot>& spots() const { return spots_; }

    // What lies at the spots and looks the same way as their faces.
    std::vector<Patch> patchesOf(const Surface& surface) const {
        std::vector<Patch> patches;
        patches.reserve(spots_.size());
        for (size_t i = 0; i < surface.areas.size(); ++i) {
            const Face& face = surface.object.faces[i];
            const auto corners = surface.cornersOf(face);
            const Point3 a = corners[0], toB = corners[1] - a, toC = corners[2] - a;
            const Point3 normal = crossPoint3(toB, toC);
            const double slack =
                reach_ + mostTilted * std::max(lengthPoint3(toB), lengthPoint3(toC));
            const auto linesOf = [&](int side) {
                const int axis = axes_[side];
                const auto [low, high] =
                    std::minmax({corners[0][axis], corners[1][axis], corners[2][axis]});
                return std::pair(lineOf(side, low - slack), lineOf(side, high + slack));
            };
            const auto [firstRow, lastRow] = linesOf(0);
            const auto [firstColumn, lastColumn] = linesOf(1);
            for (int row = firstRow; row <= lastRow; ++row) {
                const size_t endOfRow = firstRuns_[cellAt(row, lastColumn) + 1];
                for (size_t r = firstRuns_[cellAt(row, firstColumn)]; r < endOfRow; ++r) {
                    const auto& [seen, height, begin, end] = runs_[r];
                    const double whole = dotPoint3(normal, seen);
                    // Without a branch between the two, as most runs fail one of them.
                    if (int(whole <= sameWay * 2 * surface.areas[i]) |
                        int(std::abs(dotPoint3(a, seen) - height) > reach_))
                        continue;
                    const Point3 towardsB = crossPoint3(toC, seen) * (1 / whole);
                    const Point3 towardsC = crossPoint3(seen, toB) * (1 / whole);
                    for (size_t k = begin; k < end; ++k) {
                        const double ofB = dotPoint3(spots_[k].point - a, towardsB);
                        const double ofC = dotPoint3(spots_[k].point - a, towardsC);
                        if (std::min({ofB, ofC, 1 - ofB - ofC}) >= 0)
                            patches.push_back(patchAt(k, surface.object, face, ofB, ofC));
                    }
                }
            }
        }
        return patches;
    }

private:
    static constexpr double nearness = 1e-5, sameWay = 0.999, mostTilted = 0.045;
    static constexpr double mostLines = 64;

    // The spots of one face in one cell.
    struct Run {
        Point3 normal;
        double height; // of the face above the origin, along the normal
        size_t begin, end;
    };

    int lineOf(int side, double place) const {
        return int(std::clamp((place - low_[side]) * linesPerUnit_, 0.0, double(lastLine_[side])));
    }
    size_t cellAt(int row, int column) const {
        return size_t(row) * (lastLine_[1] + 1) + size_t(column);
    }

    double reach_, linesPerUnit_;
    std::array<int, 3> axes_{0, 1, 2};
    std::array<double, 2> low_;
    std::array<int, 2> lastLine_;
    std::vector<Spot> spots_;
    std::vector<Run> runs_;
    std::vector<size_t> firstRuns_; // of each cell
};

} // namespace

std::optional<Bytes> createBspLightTask(int light, const SceneShadows& shadows) {
    BlockStream record, envelope;
    writeBlockStreamU32(record, uint32_t(light));
    if (!writeShadowBspSet(shadows.of(light), record)) return {};
    writePackedBlockFast(envelope, record.bytes);
    return whenItFits(std::move(envelope));
}

std::optional<Bytes> createWorldObjectTask(int index, const Object& mapped,
                                           const SceneShadows& shadows) {
    if (mapped.vertices.size() > maxTaskVertices) return {};
    BlockStream record, envelope;
    writeBlockStreamU32(record, uint32_t(index));
    for (int slot = 0; slot < layeredSlotCount; ++slot)
        writeLightSlot(record, mapped.lightIndices[slot], shadows);
    writeBlockStreamU32(record, mapped.vertexCount());
    writeBlockStreamU32(record, mapped.faceCount());
    for (const Vec3& v : {mapped.position, mapped.rotation}) writeFloats(record, {v.x, v.y, v.z});
    writeBlockStreamU32(record, mapped.reflectionFlag);
    writeBlockStreamU32(record, mapped.attribute);
    writeMesh(record, mapped);

    writeBlockStreamU32(envelope, rawEnvelope);
    writeBlockStreamU32(envelope, record.size());
    writeBlockStreamBytes(envelope, record.bytes);
    return whenItFits(std::move(envelope));
}

Result<Object> readAntTaskResult(ByteView response, int index, const Object& mapped) {
    const auto record = openEnvelope(response);
    if (!record) return record.refusal();
    BlockStreamReader in{*record};
    const uint32_t answered = readBlockStreamU32(in);
    const uint32_t vertices = readBlockStreamCount(in, vertexRecordSize, maxTaskVertices);
    const uint32_t faces = readBlockStreamCount(in, faceRecordSize, maxMeshFaces);
    readBlockStreamBytes(in, 2 * sizeof(Vec3)); // its place, which is that of the task
    if (in.failed || faces == 0 ||
        in.left() != vertices * vertexRecordSize + faces * faceRecordSize)
        return refused("The result is empty or damaged.");
    if (answered != uint32_t(index)) return refused("The result belongs to another object.");

    Object lit;
    copyObjectState(mapped, lit);
    lit.vertices.resize(vertices);
    lit.faces.resize(faces);
    if (!readVertices(in, mapped, lit) || !readFaces(in, mapped, lit))
        return refused("The result was not made from this object.");
    return lit;
}

bool passesSpotCheck(const Object& lit, const Object& mapped, const SceneShadows& shadows) {
    const Surface surface(lit), whole(mapped);
    if (!(std::abs(surface.area - whole.area) < areaTolerance * whole.area)) return false;
    // Shadows leave slivers, but not more of them than of other faces.
    const auto withoutWidth = std::ranges::count_if(
        surface.areas, [&](double area) { return 2 * area < leastShareOfArea * whole.area; });
    if (size_t(withoutWidth) > lit.faces.size() / 2) return false;

    const SpotGrid grid(whole, chooseSpots(whole, shadows));
    const std::vector<Spot>& spots = grid.spots();
    const std::vector<Patch> given = grid.patchesOf(surface);
    std::vector<int> found(spots.size()); // 1 is what was sent, and nothing else
    for (const Patch& patch : given) {
        const auto& [point, face, ofB, ofC, tag] = spots[patch.spot];
        const bool isRight = patch.face->tag == tag &&
                             showTheSame(patch, patchAt(patch.spot, mapped, *face, ofB, ofC));
        found[patch.spot] += isRight ? 1 : 2;
    }
    // The mesh that was sent may have several faces in one place.
    const std::vector<Patch> asked = grid.patchesOf(whole);
    if (asked.size() <= spots.size() + forgivenSpots &&
        std::ssize(found) - std::ranges::count(found, 1) <= forgivenSpots)
        return true;

    int wrongSpots = 0;
    for (size_t k = 0; k < spots.size() && wrongSpots <= forgivenSpots; ++k) {
        if (found[k] == 1 && asked.size() == spots.size()) continue;
        const auto isHere = [k](const Patch& patch) { return patch.spot == k; };
        const auto isRight = [&](const Patch& patch) {
            return patch.face->tag == spots[k].tag &&
                   std::ranges::any_of(asked, [&](const Patch& other) {
                       return isHere(other) && showTheSame(patch, other);
                   });
        };
        wrongSpots +=
            std::ranges::count_if(given, isHere) != std::ranges::count_if(asked, isHere) ||
            std::ranges::any_of(
                given, [&](const Patch& patch) { return isHere(patch) && !isRight(patch); });
    }
    return wrongSpots <= forgivenSpots;
}

} // namespace korvane
