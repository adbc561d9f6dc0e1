// Our own ".3d" files. VEK3D is a packed stream of chunks without lengths, in the axes of a model
// but for the morph frames, which stand in those of the scene. Two older forms hold one mesh.
#include <algorithm>
#include <map>

#include "core/box.h"
#include "formats/models/model_formats.h"
#include "formats/models/records.h"

namespace korvane {
namespace {

constexpr std::string_view vek3dMagic = "VEK3Dv1.1", floatMagic = "3Dv1.0", compactMagic = "B!";
constexpr size_t tagSize = 4;

struct FileHeader {
    uint32_t groupCount = 0;
    uint32_t unused[3]{};
    uint32_t materialCount = 0, textureCount = 0;
};

struct StoredTransform {
    Vec3 translation;
    float x = 0, y = 0, z = 0, w = 1;
    Vec3 scale{1, 1, 1};
};

struct StoredVertex {
    Vec3 position;
    Vec2 uv;
};

struct StoredFace {
    std::array<uint32_t, 3> indices{};
    uint32_t tag = 0;
    int32_t material = 0; // only its low half counts
};

struct StoredMaterial {
    uint32_t id = 0;
    int32_t texture = noModelEntry, texture2 = noModelEntry, unused = noModelEntry;
    std::array<Vec3, 3> colours{{{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}};
};

struct FrameHeader {
    int32_t groupId = 0;
    uint32_t count = 0, unused = 0, flags = 0;
};

constexpr uint32_t keysTurn = 1, keysMove = 2, hasMorphFrames = 0x40; // FrameHeader::flags
constexpr uint32_t nodeHasNoMesh = 8, lightHasExtraWord = 0x40;       // ModelGroup::kind
constexpr uint32_t maxInfluences = 32;

// A packed position has x in its highest field.
constexpr uint32_t packedBits = 10, packedSteps = (1 << packedBits) - 1;

void takeVertices(const std::vector<StoredVertex>& vertices, ModelMesh& mesh) {
    for (const StoredVertex& vertex : vertices) {
        mesh.positions.push_back(vertex.position);
        mesh.uvs.push_back(vertex.uv);
    }
}

// --- The older forms ----------------------------------------------------------------------------

ModelMesh readFloatForm(BlockStreamReader& in) {
    const auto [unused, vertexCount, faceCount] = readRecord<std::array<uint32_t, 3>>(in);
    ModelMesh mesh;
    takeVertices(readRecords<StoredVertex>(in, vertexCount), mesh);
    for (const auto& corners : readRecords<std::array<uint32_t, 3>>(in, faceCount))
        mesh.faces.push_back({corners});
    return mesh;
}

ModelMesh readCompactForm(BlockStreamReader& in) {
    struct CompactVertex {
        int16_t x, y, z, unused[3];
        uint8_t u, v, padding[2];
    };
    struct CompactFace {
        uint16_t unused, a, b, c, padding[4];
    };
    const auto [unused, vertexCount, faceCount] = readRecord<std::array<uint16_t, 3>>(in);
    ModelMesh mesh;
    for (const CompactVertex& vertex : readRecords<CompactVertex>(in, vertexCount)) {
        mesh.positions.push_back({float(vertex.x), -float(vertex.y), float(vertex.z)});
        mesh.uvs.push_back({vertex.u / 255.0f, vertex.v / 255.0f});
    }
    for (const CompactFace& face : readRecords<CompactFace>(in, faceCount))
        mesh.faces.push_back({{face.a, face.b, face.c}});
    return mesh;
}

Result<LoadedModel> readOldForm(ByteView body, ModelMesh (*readMesh)(BlockStreamReader&)) {
    BlockStreamReader in{body};
    LoadedModel model;
    ModelGroup& group = model.groups.emplace_back();
    group.name = "OBJECT";
    group.mesh = readMesh(in);
    if (in.failed) return modelIsCut();
    return finishModel(std::move(model));
}

// --- Reading VEK3D ------------------------------------------------------------------------------

struct Reading {
    BlockStreamReader in;
    LoadedModel model{};
    std::map<int32_t, size_t> placeOfGroup{};
    std::map<std::pair<int32_t, int32_t>, size_t> placeOfKey{}; // by group and frame
    std::vector<Matrix4> uvMatrices{};                          // one for each texture
};

// A group exists from its first mention on.
ModelGroup& findModelGroupById(Reading& file, int32_t id) {
    const auto [entry, isNew] = file.placeOfGroup.emplace(id, file.model.groups.size());
    if (isNew) file.model.groups.emplace_back().id = id;
    return file.model.groups[entry->second];
}

Quaternion readRotation(BlockStreamReader& in) {
    const auto [x, y, z, w] = readRecord<std::array<float, 4>>(in);
    return normalized({w, x, y, z});
}

ModelGroup& readModelNodeHeader(Reading& file, uint32_t kind) {
    ModelGroup& group = findModelGroupById(file, readRecord<int32_t>(file.in));
    group.kind = kind;
    group.name = readBlockStreamString(file.in);
    group.parentId = readRecord<int32_t>(file.in);
    const auto [rest, bind] = readRecord<std::array<StoredTransform, 2>>(file.in);
    group.restTransform = {rest.translation, normalized({rest.w, rest.x, rest.y, rest.z})};
    group.bindTransform = {bind.translation, normalized({bind.w, bind.x, bind.y, bind.z})};
    return group;
}

// The scene takes a skinned mesh as it is stored; its skin is for those who pose it.
std::vector<ModelVertexSkin> readSkin(BlockStreamReader& in, size_t vertexCount) {
    struct StoredBone {
        uint32_t bone, second; // only their low halves count
        float weight;
    };
    constexpr size_t extraSize = 8;
    std::vector<ModelVertexSkin> skin;
    if (readRecord<int32_t>(in) < 0) return skin;
    for (size_t i = 0; i < vertexCount && !in.failed; ++i) {
        const auto count = uint16_t(readBlockStreamU32(in));
        if (count > maxInfluences) in.failed = true;
        const auto offsets = readRecords<Vec3>(in, count);
        const auto bones = readRecords<StoredBone>(in, count);
        if (in.failed) break;
        ModelVertexSkin& vertex = skin.emplace_back();
        for (size_t k = 0; k < count; ++k)
            vertex.influences.push_back(
                {uint16_t(bones[k].bone), uint16_t(bones[k].second), bones[k].weight, offsets[k]});
    }
    skipBytes(in, size_t(std::max(readRecord<int32_t>(in), 0)) * extraSize);
    return skin;
}

void readMesh(Reading& file) {
    BlockStreamReader& in = file.in;
    ModelGroup& group = readModelNodeHeader(file, readBlockStreamU32(in));
    if (group.kind & nodeHasNoMesh) return;
    const auto vertexCount = readRecord<int32_t>(in);
    if (vertexCount < 0) return;
    const uint32_t faceCount = readBlockStreamU32(in);
    group.mesh = {};
    takeVertices(readRecords<StoredVertex>(in, size_t(vertexCount)), group.mesh);
    for (const StoredFace& face : readRecords<StoredFace>(in, faceCount))
        group.mesh.faces.push_back({face.indices, int16_t(face.material), face.tag});
    if (group.kind & groupIsSkinned) group.mesh.skin = readSkin(in, group.mesh.positions.size());
}

void readCamera(Reading& file) {
    const uint32_t kind = readBlockStreamU32(file.in);
    skipBytes(file.in, 8);
    readModelNodeHeader(file, kind);
    skipBytes(file.in, 12);
}

void readLight(Reading& file) {
    const ModelGroup& group = readModelNodeHeader(file, readBlockStreamU32(file.in));
    skipBytes(file.in, group.kind & lightHasExtraWord ? 24 : 20);
}

void readInfo(Reading& file) { file.model.info = readRecord<std::array<uint32_t, 3>>(file.in); }

void readMaterial(Reading& file) {
    const auto stored = readRecord<StoredMaterial>(file.in);
    file.model.materials.push_back({stored.id, stored.texture, stored.texture2, stored.colours});
}

void readTexture(Reading& file) {
    file.model.textures.push_back({readBlockStreamU32(file.in), readBlockStreamString(file.in)});
    file.uvMatrices.emplace_back();
}

void readTextureWithMatrix(Reading& file) {
    readTexture(file);
    file.model.textures.back().textureParams = readRecord<ModelTextureParams>(file.in);
    file.uvMatrices.back() = readRecord<Matrix4>(file.in);
}

// Turns and moves may come in separate chunks; those of one frame make one key.
void readKeys(Reading& file, const FrameHeader& header) {
    BlockStreamReader& in = file.in;
    const bool turns = (header.flags & keysTurn) || !(header.flags & keysMove);
    const bool moves = !(header.flags & keysTurn);
    std::vector<ModelKey>& keys = findModelGroupById(file, header.groupId).keys;
    for (uint32_t i = 0; i < header.count && !in.failed; ++i) {
        const auto frame = readRecord<int32_t>(in);
        const auto [entry, isNew] =
            file.placeOfKey.emplace(std::pair(header.groupId, frame), keys.size());
        ModelKey& key = isNew ? pushModelKey(keys, frame) : keys[entry->second];
        key.hasPosition = moves || (key.hasPosition && !isNew);
        key.hasRotation = turns || (key.hasRotation && !isNew);
        if (moves) key.position = readRecord<Vec3>(in);
        if (turns) key.rotation = readRotation(in);
    }
}

// An axis without extent gives 0.
uint32_t packCoordinate(float value, float low, float high) {
    const float step = packedSteps * (value - low) / (high - low);
    return step > 0 ? uint32_t(std::min<float>(step, packedSteps)) : 0;
}

// Packing cuts off. Where the vertex of the mesh would be packed alike, its own place is the exact
// one; so the mesh still fits the frame that it shows.
Vec3 unpackPosition(uint32_t packed, const Box& box, Vec3 inMesh) {
    Vec3 p;
    for (int axis = 2; axis >= 0; --axis, packed >>= packedBits) {
        const float low = box.low[axis], high = box.high[axis], exact = inMesh[axis];
        const uint32_t steps = packed & packedSteps;
        const bool isAlike =
            low <= exact && exact <= high && packCoordinate(exact, low, high) == steps;
        p[axis] = isAlike ? exact : float(steps) * (high - low) / packedSteps + low;
    }
    return p;
}

enum class FrameForm { unnamedOrKeys, packed, full };

template <FrameForm form>
void readFrames(Reading& file) {
    BlockStreamReader& in = file.in;
    const auto header = readRecord<FrameHeader>(in);
    if (!(header.flags & hasMorphFrames)) {
        if (form == FrameForm::unnamedOrKeys) readKeys(file, header);
        return;
    }
    ModelMesh& mesh = findModelGroupById(file, header.groupId).mesh;
    const auto [namesSize, vertexCount] = readRecord<std::array<uint32_t, 2>>(in);
    std::string_view names =
        textOfBytes(readBlockStreamBytes(in, form == FrameForm::unnamedOrKeys ? 0 : namesSize));
    const Box box = form == FrameForm::packed ? readRecord<Box>(in) : Box();
    if (vertexCount == 0 || vertexCount != mesh.positions.size() || header.count > maxMorphFrames)
        in.failed = true;
    if (in.failed) return;

    mesh.morphFrames.assign(header.count, {});
    for (ModelFrame& frame : mesh.morphFrames) {
        frame.name = names.substr(0, names.find('\0'));
        names.remove_prefix(std::min(names.size(), frame.name.size() + 1));
        if (form == FrameForm::packed)
            for (const uint32_t packed : readRecords<uint32_t>(in, vertexCount))
                frame.positions.push_back(unpackPosition(
                    packed, box, swapSceneAndModelAxes(mesh.positions[frame.positions.size()])));
        else
            frame.positions = readRecords<Vec3>(in, vertexCount);
        for (Vec3& position : frame.positions) position = swapSceneAndModelAxes(position);
    }
}

template <size_t size>
void skipChunk(Reading& file) {
    skipBytes(file.in, size);
}

constexpr std::pair<std::string_view, void (*)(Reading&)> chunkReaders[] = {
    {"HDR_", skipChunk<sizeof(FileHeader)>},
    {"INFO", readInfo},
    {"MAT_", readMaterial},
    {"TEX_", readTexture},
    {"TE2_", readTextureWithMatrix},
    {"ANIM", readFrames<FrameForm::unnamedOrKeys>},
    {"ANI2", readFrames<FrameForm::packed>},
    {"ANI3", readFrames<FrameForm::full>},
    {"CAM_", readCamera},
    {"LIGH", readLight},
    {"MESH", readMesh},
};

// Only vertices under a picture count v from the bottom. The last face decides which picture.
void applyTextureMatrices(const Reading& file, ModelMesh& mesh) {
    std::vector<int32_t> textureOf(mesh.uvs.size(), noModelEntry);
    for (const ModelFace& face : mesh.faces)
        if (const ModelMaterial* material = file.model.materialOf(face))
            for (const uint32_t vertex : face.indices)
                if (vertex < textureOf.size()) textureOf[vertex] = material->texture;
    for (size_t i = 0; i < mesh.uvs.size(); ++i) {
        if (size_t(textureOf[i]) >= file.uvMatrices.size()) continue;
        const Vec3 uv = transformDirectionMatrix4({mesh.uvs[i].x, mesh.uvs[i].y, 0},
                                                  file.uvMatrices[textureOf[i]]);
        mesh.uvs[i] = flipV({uv.x, uv.y});
    }
}

Result<LoadedModel> readVek3dModel(ByteView body) {
    BlockStreamReader blocks{body};
    skipBytes(blocks, tagSize + sizeof(FileHeader));
    auto chunks = unpackObjectBlock(blocks);
    if (!chunks) return chunks.refusal();
    const auto more = unpackObjectBlock(blocks);
    if (!more) return more.refusal();
    chunks->insert(chunks->end(), more->begin(), more->end());

    Reading file{{*chunks}};
    while (!file.in.failed && file.in.left() >= tagSize) {
        const std::string_view tag = textOfBytes(readBlockStreamBytes(file.in, tagSize));
        if (tag == "ENDF") break;
        for (const auto& [known, read] : chunkReaders)
            if (tag == known) read(file);
    }
    if (file.in.failed) return modelIsCut();
    for (ModelGroup& group : file.model.groups) applyTextureMatrices(file, group.mesh);
    return finishModel(std::move(file.model));
}

// --- Writing VEK3D ------------------------------------------------------------------------------

void writeMesh(BlockStream& out, const ModelGroup& group) {
    const ModelMesh& mesh = group.mesh;
    writeTag(out, "MESH");
    writeRecord(out, group.kind);
    writeRecord(out, group.id);
    writeBlockStreamString(out, group.name);
    writeRecord(out, group.parentId);
    for (const NodeTransform& transform : {group.restTransform, group.bindTransform}) {
        const auto [w, x, y, z] = transform.rotation;
        writeRecord(out, StoredTransform{transform.translation, x, y, z, w});
    }
    writeBlockStreamU32(out, uint32_t(mesh.positions.size()));
    writeBlockStreamU32(out, uint32_t(mesh.faces.size()));
    for (size_t i = 0; i < mesh.positions.size(); ++i)
        writeRecord(out, StoredVertex{mesh.positions[i], mesh.uvs[i]});
    for (const ModelFace& face : mesh.faces)
        writeRecord(out, StoredFace{.indices = face.indices, .material = face.material});
}

uint32_t packPosition(Vec3 p, const Box& box) {
    uint32_t packed = 0;
    for (int axis = 0; axis < 3; ++axis)
        packed = packed << packedBits | packCoordinate(p[axis], box.low[axis], box.high[axis]);
    return packed;
}

void writeFrames(BlockStream& out, const ModelGroup& group) {
    const std::vector<ModelFrame>& frames = group.mesh.morphFrames;
    const Vec3 first = swapSceneAndModelAxes(frames[0].positions[0]);
    Box box{first, first};
    BlockStream names;
    for (const ModelFrame& frame : frames) {
        writeBlockStreamString(names, frame.name);
        for (const Vec3 position : frame.positions) box.include(swapSceneAndModelAxes(position));
    }
    const Vec3 margin = (box.high - box.low) * 0.005f;
    box = {box.low - margin, box.high + margin};

    writeTag(out, "ANI2");
    writeRecord(out, FrameHeader{group.id, uint32_t(frames.size()), 0, hasMorphFrames});
    writeBlockStreamU32(out, names.size());
    writeBlockStreamU32(out, uint32_t(group.mesh.positions.size()));
    writeBlockStreamBytes(out, names.bytes);
    writeRecord(out, box);
    for (const ModelFrame& frame : frames)
        for (const Vec3 position : frame.positions)
            writeBlockStreamU32(out, packPosition(swapSceneAndModelAxes(position), box));
}

} // namespace

Result<LoadedModel> readModelFile(ByteView file) {
    const std::string_view text = textOfBytes(file);
    if (text.starts_with(vek3dMagic)) return readVek3dModel(file.subspan(vek3dMagic.size()));
    if (text.starts_with(floatMagic))
        return readOldForm(file.subspan(floatMagic.size()), readFloatForm);
    if (text.starts_with(compactMagic))
        return readOldForm(file.subspan(compactMagic.size()), readCompactForm);
    return refused("this is none of our .3d files; other programs use that ending too");
}

Bytes writeVek3dModel(const LoadedModel& model) { return writeVek3dModel(model, 0); }

Bytes writeVek3dModel(const LoadedModel& model, uint32_t flags) {
    BlockStream chunks;
    if (!(flags & vek3dFramesAlone))
        for (const ModelGroup& group : model.groups) writeMesh(chunks, group);
    if (!(flags & vek3dWithoutFrames))
        for (const ModelGroup& group : model.groups)
            if (!group.mesh.morphFrames.empty()) writeFrames(chunks, group);
    if (!(flags & vek3dFramesAlone)) {
        for (const ModelTexture& texture : model.textures) {
            writeTag(chunks, "TEX_");
            writeRecord(chunks, texture.id);
            writeBlockStreamString(chunks, texture.fileName);
        }
        for (const ModelMaterial& material : model.materials) {
            writeTag(chunks, "MAT_");
            writeRecord(chunks, StoredMaterial{material.id, material.texture, material.texture2,
                                               noModelEntry, material.colours});
        }
    }

    BlockStream out;
    writeTag(out, vek3dMagic);
    writeTag(out, "HDR_");
    writeRecord(out, FileHeader{.groupCount = uint32_t(model.groups.size()),
                                .materialCount = uint32_t(model.materials.size()),
                                .textureCount = uint32_t(model.textures.size())});
    (flags & vek3dFastCompression ? writePackedBlockFast : writePackedBlock)(out, chunks.bytes);
    writeRecord(out, std::array<uint32_t, 2>{}); // the two sizes of an empty second block
    return std::move(out.bytes);
}

} // namespace korvane
