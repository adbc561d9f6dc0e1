#include "formats/export/erl.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>
#include <utility>

#include "core/box.h"
#include "core/object_geometry.h"
#include "core/ray_tree.h"
#include "formats/compression/block_stream.h"
#include "platform/files.h"
#include "platform/formatted.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr std::string_view magic = "ERLv1.0(c)QMW";
constexpr float emptyBoxSide = 100000, halfLineLength = 1000000;
constexpr uint16_t white565 = 0xffff;
constexpr size_t mostCrossings = 0xffff;
constexpr int columnsAtOnce = 64;

struct ErlFace {
    std::array<Vec2, 3> uvs;
    const TextureSlot* texture;
    bool facesUp;
};

struct ErlScene {
    std::vector<TriangleCorners> corners;
    std::vector<ErlFace> faces;
    Box box{Vec3{1, 1, 1} * emptyBoxSide, Vec3{1, 1, 1} * -emptyBoxSide};
    RayTree tree;
};

ErlScene gatherFaces(const ExportedScene& scene) {
    ErlScene all;
    for (const auto* list : {&scene.worldObjects, &scene.addedObjects})
        for (const Object* object : *list) {
            const Placement placement = currentPlacement(*object);
            const auto placeOf = [&](const Vertex& vertex) {
                return transformPointMatrix4(vertex.localPosition, placement.positions);
            };
            for (const Vertex& vertex : object->vertices) all.box.include(placeOf(vertex));
            for (const Face& face : object->faces) {
                const Vertex &a = object->corner(face, 0), &b = object->corner(face, 1),
                             &c = object->corner(face, 2);
                all.corners.push_back({placeOf(a), placeOf(b), placeOf(c)});
                all.faces.push_back(
                    {{a.uv, b.uv, c.uv},
                     scene.findTexture(face.texture),
                     transformDirectionMatrix4(face.normal, placement.normals).z >= 0});
            }
        }
    all.tree = RayTree(all.corners);
    return all;
}

size_t texelOf(float coordinate, uint32_t size) {
    const float part = std::isfinite(coordinate) ? coordinate - std::floor(coordinate) : 0;
    return std::min(uint32_t(part * float(size)), size - 1);
}

uint16_t sampleFaceTextureRgb565(const ErlScene& scene, const RayHit& hit) {
    const ErlFace& face = scene.faces[hit.triangle];
    if (!face.texture) return white565;
    const TextureSlot& texture = *face.texture;
    const Vec2 uv = mixCorners(weightsInTriangle(scene.corners[hit.triangle], hit.point), face.uvs);
    const size_t place =
        texelOf(uv.y, texture.height) * texture.width + texelOf(uv.x, texture.width);
    const uint8_t* texel = &texture.pixels[place * 4];
    return uint16_t((texel[0] >> 3) << 11 | (texel[1] >> 2) << 5 | texel[2] >> 3);
}

// The order in which this leaves equal heights decides which face counts as the lowest.
void sortByHeight(std::vector<RayHit>& hits) {
    std::sort(hits.begin(), hits.end(),
              [](const RayHit& a, const RayHit& b) { return a.triangle < b.triangle; });
    for (size_t a = 0; a < hits.size(); ++a)
        for (size_t b = a + 1; b < hits.size(); ++b)
            if (hits[a].point.z > hits[b].point.z) std::swap(hits[a], hits[b]);
}

// The cells of one x. Nothing when a cell has more crossings than its count can tell.
std::optional<Bytes> encodeColumn(const ErlScene& scene, int column, int resolution) {
    const Vec3 low = scene.box.low, size = scene.box.high - low;
    const float steps = float(resolution);
    const auto levelOf = [&](float z) {
        const float level = size.z > 0 ? float(double(z - low.z) * resolution / size.z) : 0;
        return uint16_t(std::max(0.0f, std::min(steps, level)));
    };
    std::vector<RayHit> hits;
    const RayFilter collect = [&hits](const RayHit& hit) {
        hits.push_back(hit);
        return false;
    };

    BlockStream out;
    const float x = size.x * float(column) / steps + low.x;
    for (int row = 0; row < resolution; ++row) {
        const float y = size.y * float(row) / steps + low.y;
        hits.clear();
        scene.tree.isBlocked({x, y, -halfLineLength}, {x, y, halfLineLength}, RaySides::both,
                             collect);
        if (hits.size() > mostCrossings) return {};
        sortByHeight(hits);
        writeBlockStreamU16(out, uint16_t(hits.size()));
        for (const RayHit& hit : hits) {
            writeBlockStreamU16(out, levelOf(hit.point.z));
            writeBlockStreamU16(out, sampleFaceTextureRgb565(scene, hit));
            if (&hit == &hits[0]) writeBlockStreamU8(out, scene.faces[hit.triangle].facesUp);
        }
    }
    return std::move(out.bytes);
}

} // namespace

Result<void> writeErlFile(const std::string& path, const ExportedScene& scene, int resolution,
                          const std::function<void(float)>& progress) {
    if (resolution < 0 || resolution > finestErlResolution)
        return refused(
            formatted("The ERL resolution must be between 0 and %d.", finestErlResolution));
    Result<FileWriter> file = FileWriter::create(path);
    if (!file) return file.refusal();
    const ErlScene all = gatherFaces(scene);

    BlockStream header;
    writeBlockStreamField(header, magic, magic.size());
    writeBlockStreamU32(header, uint32_t(resolution));
    for (const Vec3 corner : {all.box.low, all.box.high})
        for (int axis = 0; axis < 3; ++axis) writeBlockStreamF32(header, corner[axis]);
    if (const auto written = file->append(header.bytes); !written) return written;

    for (int first = 0; first < resolution; first += columnsAtOnce) {
        if (progress) progress(float(first) / float(resolution));
        std::vector<std::optional<Bytes>> columns(std::min(columnsAtOnce, resolution - first));
        parallelFor(columns.size(),
                    [&](size_t k) { columns[k] = encodeColumn(all, first + int(k), resolution); });
        for (const auto& column : columns) {
            if (!column) return refused(path + ": too many faces lie behind each other.");
            if (const auto written = file->append(*column); !written) return written;
        }
    }
    return file->commit();
}

} // namespace korvane
