// MD2 and MD3 files: figures that hold every frame of their animation, with z up. Their parts are
// found by offsets. Skins, tags and the stored normals are not read.
#include <algorithm>

#include "formats/models/model_formats.h"
#include "formats/models/records.h"

namespace korvane {
namespace {

constexpr float sceneScale = 0.05f;

using FrameName = std::array<char, 16>; // without a NUL when it is that long

// A failed reader when the offset lies outside.
BlockStreamReader readerAt(ByteView data, size_t offset) {
    BlockStreamReader in{data};
    skipBytes(in, offset);
    return in;
}

template <class Record>
std::vector<Record> readRecordsAt(BlockStreamReader& file, size_t offset, size_t count) {
    BlockStreamReader in = readerAt(file.data, offset);
    auto records = readRecords<Record>(in, count);
    if (in.failed) file.failed = true;
    return records;
}

std::string textOf(const FrameName& name) { return {name.begin(), std::ranges::find(name, '\0')}; }

Refusal tooLarge() { return refused("the figure has too many vertices in all its frames"); }

Result<LoadedModel> finishFigure(ModelMesh mesh, uint32_t storedFrames) {
    if (mesh.morphFrames.empty()) return refused("the figure has no frame");
    LoadedModel model;
    model.isFrameModel = true;
    if (storedFrames > maxMorphFrames)
        model.remark = "Only the first " + std::to_string(maxMorphFrames) + " of its " +
                       std::to_string(storedFrames) + " frames are kept.";
    mesh.positions = mesh.morphFrames.front().positions;
    model.groups.emplace_back().mesh = std::move(mesh);
    return finishModel(std::move(model));
}

// --- MD2 ----------------------------------------------------------------------------------------

constexpr uint32_t md2Version = 8;

struct Md2Header {
    uint32_t magic, version;
    int32_t skinWidth, skinHeight;
    uint32_t frameSize, skinCount, vertexCount, uvCount, triangleCount, commandCount, frameCount;
    uint32_t skinsAt, uvsAt, trianglesAt, framesAt, commandsAt, end;
};

struct Md2Triangle {
    std::array<uint16_t, 3> vertices, uvs;
};

struct Md2Frame {
    Vec3 scale, offset;
    FrameName name;
};

struct Md2Vertex {
    uint8_t x, y, z, normal;
};

struct Md2TableEntry {
    uint32_t source = 0;
    int32_t uv = noModelEntry;
};

// A vertex has one place in the picture, so each use with another place gets a copy. The copies
// are not shared: macros name vertices by these numbers.
std::vector<Md2TableEntry> buildMd2VertexTable(const std::vector<Md2Triangle>& triangles,
                                               uint32_t vertexCount,
                                               std::vector<ModelFace>& faces) {
    std::vector<Md2TableEntry> table(vertexCount);
    for (uint32_t i = 0; i < vertexCount; ++i) table[i].source = i;
    for (const Md2Triangle& triangle : triangles) {
        ModelFace& face = faces.emplace_back();
        for (int k = 0; k < 3; ++k) {
            const uint32_t vertex = triangle.vertices[k];
            const int32_t uv = triangle.uvs[k];
            if (table[vertex].uv == noModelEntry) table[vertex].uv = uv;
            face.indices[k] = table[vertex].uv == uv ? vertex : uint32_t(table.size());
            if (table[vertex].uv != uv) table.push_back({vertex, uv});
        }
    }
    return table;
}

// --- MD3 ----------------------------------------------------------------------------------------

constexpr uint32_t md3Version = 15;
constexpr float md3Unit = 1.0f / 64;

struct Md3Header {
    uint32_t magic, version;
    char name[64];
    uint32_t flags, frameCount, tagCount, surfaceCount, skinCount;
    uint32_t framesAt, tagsAt, surfacesAt, end;
};

struct Md3Frame {
    Vec3 low, high, origin;
    float radius;
    FrameName name;
};

// Its offsets count from its own start.
struct Md3Surface {
    uint32_t magic;
    char name[64];
    uint32_t flags, frameCount, shaderCount, vertexCount, triangleCount;
    uint32_t trianglesAt, shadersAt, uvsAt, positionsAt, end;
};

struct Md3Vertex {
    int16_t x, y, z, normal;
};

// Gives the length of the surface.
Result<uint32_t> appendSurface(ByteView bytes, float scale, ModelMesh& mesh) {
    BlockStreamReader in{bytes};
    const auto surface = readRecord<Md3Surface>(in);
    const size_t count = surface.vertexCount, frames = mesh.morphFrames.size();
    const auto triangles =
        readRecordsAt<std::array<uint32_t, 3>>(in, surface.trianglesAt, surface.triangleCount);
    const auto uvs = readRecordsAt<Vec2>(in, surface.uvsAt, count);
    const auto stored = readRecordsAt<Md3Vertex>(in, surface.positionsAt, count * frames);
    if (in.failed || surface.end < sizeof surface) return modelIsCut();
    const auto base = uint32_t(mesh.uvs.size());
    if ((base + count) * (frames + 1) + mesh.faces.size() > maxModelElements) return tooLarge();

    for (const auto& [a, b, c] : triangles) {
        if (std::max({a, b, c}) >= count) return modelIsCut();
        mesh.faces.push_back({{base + a, base + b, base + c}});
    }
    mesh.uvs.insert(mesh.uvs.end(), uvs.begin(), uvs.end());
    for (size_t i = 0; i < stored.size(); ++i) {
        const Vec3 p{float(stored[i].x), float(stored[i].y), float(stored[i].z)};
        mesh.morphFrames[i / count].positions.push_back(modelFromZUp(p * md3Unit) * scale);
    }
    return surface.end;
}

} // namespace

Result<LoadedModel> readMd2File(ByteView file) { return readMd2FileAtScale(file, sceneScale); }
Result<LoadedModel> readMd3File(ByteView file) { return readMd3File(file, sceneScale); }

Result<LoadedModel> readMd2FileAtScale(ByteView file, float scale) {
    return readMd2File(file, scale, {});
}

Result<LoadedModel> readMd2File(ByteView file, float scale, std::span<const uint32_t> leftOut) {
    BlockStreamReader in{file};
    const auto header = readRecord<Md2Header>(in);
    if (!textOfBytes(file).starts_with("IDP2")) return refused("this is no MD2 file");
    if (in.failed) return modelIsCut();
    if (header.version != md2Version) return refused("this version of MD2 is not known");
    if (header.skinWidth <= 0 || header.skinHeight <= 0) return refused("the skin has no size");
    const auto uvs = readRecordsAt<std::array<int16_t, 2>>(in, header.uvsAt, header.uvCount);
    const auto triangles = readRecordsAt<Md2Triangle>(in, header.trianglesAt, header.triangleCount);
    if (in.failed || header.vertexCount > file.size() / sizeof(Md2Vertex)) return modelIsCut();
    for (const Md2Triangle& triangle : triangles)
        if (std::ranges::max(triangle.vertices) >= header.vertexCount ||
            std::ranges::max(triangle.uvs) >= uvs.size())
            return modelIsCut();

    ModelMesh mesh;
    const auto table = buildMd2VertexTable(triangles, header.vertexCount, mesh.faces);
    std::vector<ModelFace> kept;
    for (uint32_t face = 0; face < mesh.faces.size(); ++face)
        if (std::ranges::find(leftOut, face) == leftOut.end()) kept.push_back(mesh.faces[face]);
    mesh.faces = std::move(kept);
    for (const Md2TableEntry& entry : table) {
        const auto [s, t] = entry.uv == noModelEntry ? std::array<int16_t, 2>{} : uvs[entry.uv];
        mesh.uvs.push_back({s / float(header.skinWidth), t / float(header.skinHeight)});
    }

    const uint32_t frameCount = std::min(header.frameCount, maxMorphFrames);
    if (table.size() * frameCount > maxModelElements) return tooLarge();
    in = readerAt(file, header.framesAt);
    for (uint32_t i = 0; i < frameCount; ++i) {
        const auto [step, offset, name] = readRecord<Md2Frame>(in);
        const auto stored = readRecords<Md2Vertex>(in, header.vertexCount);
        if (in.failed) return modelIsCut();
        ModelFrame& frame = mesh.morphFrames.emplace_back(ModelFrame{textOf(name), {}});
        frame.positions.reserve(table.size());
        for (const Md2TableEntry& entry : table) {
            const Md2Vertex v = stored[entry.source];
            const Vec3 p = Vec3{step.x * v.x, step.y * v.y, step.z * v.z} + offset;
            frame.positions.push_back(modelFromZUp(p) * scale);
        }
    }
    return finishFigure(std::move(mesh), header.frameCount);
}

Result<LoadedModel> readMd3File(ByteView file, float scale) {
    BlockStreamReader in{file};
    const auto header = readRecord<Md3Header>(in);
    if (!textOfBytes(file).starts_with("IDP3")) return refused("this is no MD3 file");
    if (in.failed) return modelIsCut();
    if (header.version != md3Version) return refused("this version of MD3 is not known");

    ModelMesh mesh;
    for (const Md3Frame& frame :
         readRecordsAt<Md3Frame>(in, header.framesAt, std::min(header.frameCount, maxMorphFrames)))
        mesh.morphFrames.push_back({textOf(frame.name), {}});
    if (in.failed) return modelIsCut();

    in = readerAt(file, header.surfacesAt);
    for (uint32_t i = 0; i < header.surfaceCount; ++i) {
        if (in.failed) return modelIsCut();
        const auto length = appendSurface(file.subspan(in.position), scale, mesh);
        if (!length) return length.refusal();
        skipBytes(in, *length);
    }
    return finishFigure(std::move(mesh), header.frameCount);
}

} // namespace korvane
