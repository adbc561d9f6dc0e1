#include "lighting/lighting_tasks.h"

#include <algorithm>
#include <random>
#include <set>
#include <span>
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

// Where an answer is compared with what was asked.
struct Spot {
    size_t face; // of the mesh that was sent
    Point3 point, normal;
};

auto placeAlong(int axis) {
    return [axis](const Spot& spot) { return spot.point[axis]; };
}

// The faces in the world, each with the area of all up to it.
struct Surface {
    const Object& object;
    std::vector<std::array<Point3, 3>> faces;
    std::vector<Point3> normals; // as long as twice the face's area
    std::vector<double> areaUpTo;
    double area = 0;

    explicit Surface(const Object& mesh) : object(mesh) {
        const Matrix4 placement = composePlacement(object).positions;
        for (const Face& face : object.faces) {
            const auto& p = faces.emplace_back(placeFace(object, face, placement));
            normals.push_back(crossPoint3(p[1] - p[0], p[2] - p[0]));
            area += lengthPoint3(normals.back()) / 2;
            areaUpTo.push_back(area);
        }
    }

    struct Patch {
        const Face* face;
        Vec2 uv, lightmapUv;
    };

    // What lies at each of the spots, which are in order along the axis, and looks the same way.
    std::vector<std::vector<Patch>> patchesAt(std::span<const Spot> spots, int axis) const {
        constexpr double nearness = 1e-5, sameWay = 0.999, mostTilted = 0.045;
        const double reach = nearness * std::sqrt(area);
        const auto place = placeAlong(axis);
        std::vector<std::vector<Patch>> patches(spots.size());
        for (size_t i = 0; i < faces.size(); ++i) {
            const auto& [a, b, c] = faces[i];
            const auto [low, high] = std::minmax({a[axis], b[axis], c[axis]});
            const double slack =
                reach + mostTilted * std::max(lengthPoint3(b - a), lengthPoint3(c - a));
            for (size_t k = std::ranges::lower_bound(spots, low - slack, {}, place) - spots.begin();
                 k < spots.size() && place(spots[k]) <= high + slack; ++k) {
                const auto& [_, point, normal] = spots[k];
                if (std::abs(dotPoint3(point - a, normal)) > reach) continue;
                const double whole = dotPoint3(normals[i], normal);
                if (whole <= sameWay * lengthPoint3(normals[i])) continue;
                const double ofB = dotPoint3(crossPoint3(c - point, a - point), normal) / whole;
                const double ofC = dotPoint3(crossPoint3(a - point, b - point), normal) / whole;
                const double ofA = 1 - ofB - ofC;
                if (std::min({ofA, ofB, ofC}) < 0) continue;
                const Face& face = object.faces[i];
                const auto at = [&](Vec2 Vertex::*uv) {
                    return object.corner(face, 0).*uv * float(ofA) +
                           object.corner(face, 1).*uv * float(ofB) +
                           object.corner(face, 2).*uv * float(ofC);
                };
                patches[k].push_back({&face, at(&Vertex::uv), at(&Vertex::lightmapUv)});
            }
        }
        return patches;
    }
};

bool areNear(Vec2 a, Vec2 b) {
    constexpr float tolerance = 0.02f; // narrow faces are rebuilt along a shadow
    const float far = tolerance * (1 + std::abs(a.x) + std::abs(a.y));
    return std::abs(a.x - b.x) < far && std::abs(a.y - b.y) < far;
}

bool showTheSame(const Surface::Patch& a, const Surface::Patch& b) {
    return a.face->texture == b.face->texture && a.face->lightmap == b.face->lightmap &&
           areNear(a.uv, b.uv) && areNear(a.lightmapUv, b.lightmapUv);
}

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
    const auto withoutWidth = std::ranges::count_if(surface.normals, [&](Point3 normal) {
        return lengthPoint3(normal) < leastShareOfArea * whole.area;
    });
    if (size_t(withoutWidth) > lit.faces.size() / 2) return false;

    std::mt19937 random(std::random_device{}());
    std::uniform_real_distribution<double> share;
    std::vector<Spot> spots;
    while (spots.size() < spotCount) {
        const size_t face = std::ranges::lower_bound(whole.areaUpTo, share(random) * whole.area) -
                            whole.areaUpTo.begin();
        const auto& p = whole.faces[face];
        double u = share(random), v = share(random);
        if (u + v > 1) u = 1 - u, v = 1 - v;
        spots.push_back({face, p[0] + (p[1] - p[0]) * u + (p[2] - p[0]) * v,
                         normalizePoint3(whole.normals[face])});
    }
    const int axis = std::ranges::max(std::array{0, 1, 2}, {}, [&](int each) {
        const auto [low, high] = std::ranges::minmax(spots, {}, placeAlong(each));
        return high.point[each] - low.point[each];
    });
    std::ranges::sort(spots, {}, placeAlong(axis));

    const auto asked = whole.patchesAt(spots, axis), given = surface.patchesAt(spots, axis);
    int wrongSpots = 0;
    for (size_t k = 0; k < spots.size() && wrongSpots <= forgivenSpots; ++k) {
        uint32_t tag = 0;
        for (int slot = 0; slot < layeredSlotCount; ++slot) {
            const int32_t light = mapped.lightIndices[slot];
            if (light != noLight &&
                isLitOnFace(mapped, whole.faces[spots[k].face], spots[k].point, shadows.of(light)))
                tag |= 1u << slot;
        }
        wrongSpots += given[k].size() != asked[k].size() ||
                      !std::ranges::all_of(given[k], [&](const Surface::Patch& patch) {
                          return patch.face->tag == tag &&
                                 std::ranges::any_of(asked[k], [&](const Surface::Patch& other) {
                                     return showTheSame(patch, other);
                                 });
                      });
    }
    return wrongSpots <= forgivenSpots;
}

} // namespace korvane
