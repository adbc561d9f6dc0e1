// PCB files: a zlib stream of chunks that have no lengths and are found by their names. They have
// z up, faces that are seen counter-clockwise, and v from the bottom. Records name each other by
// ids, and hold much that we have no use for.
#include <zlib.h>

#include <algorithm>
#include <map>
#include <new>

#include "core/file_names.h"
#include "formats/compression/deflate.h"
#include "formats/models/model_formats.h"
#include "formats/models/pcb_skeleton.h"
#include "formats/models/records.h"

namespace korvane {
namespace {

constexpr std::string_view mainChunk = "MAINCHUNK", textureChunk = "TEXMCHUNK",
                           materialChunk = "MATLCHUNK", objectChunk = "TOPOCHUNK",
                           nodeChunk = "MESHCHUNK", keyChunk = "APRSCHUNK";

struct Counts {
    uint32_t before[4]{};
    uint32_t textures = 0, materials = 0, objects = 0, keys = 0;
    uint32_t between[7]{};
    uint32_t nodes = 0;
};

struct Reference {
    int32_t before[4]{-1, -1, -1, -1};
    int32_t id = 0;
    int32_t behind = -1;
};

// Of a face. Its list of texture coordinates follows.
struct Corner {
    uint32_t vertex = 0;
    Vec3 normal{};
    Vec4 colour{1, 1, 1, 1};
};

struct NodePlacement {
    Vec3 position{}, rotation{}, scale{1, 1, 1};
    Matrix4 matrix{}; // for the vertices
};

constexpr size_t nodeFlagsSize = 2, nodeTailSize = 3;
constexpr uint32_t longestShortList = 15; // a longer one has no entries in the file

Reference referenceTo(int32_t id) { return {.id = id}; }

// --- Reading ------------------------------------------------------------------------------------

struct PcbObject {
    ModelMesh mesh; // its `bones` are places in `topology`
    PcbTopology topology;
};

struct Reading {
    BlockStreamReader in;
    LoadedModel model{};
    std::map<int32_t, int32_t> placeOfTexture{}, placeOfMaterial{}, parentOfNode{};
    std::vector<Matrix4> uvMatrices{}; // one for each texture
    std::map<int32_t, PcbObject> objects{};
    std::vector<const PcbObject*> objectOfGroup{};
    std::map<std::string, size_t> groupOfName{};
    std::multimap<int32_t, BoneNode*> bonesOfNode{};
    size_t elements = 0; // of all groups
};

int32_t readId(BlockStreamReader& in) { return readRecord<Reference>(in).id; }

int32_t placeOf(const std::map<int32_t, int32_t>& places, int32_t id) {
    const auto found = places.find(id);
    return found == places.end() ? noModelEntry : found->second;
}

uint32_t readShortCount(BlockStreamReader& in) {
    const uint32_t count = readBlockStreamU32(in);
    return count <= longestShortList ? count : 0;
}

void skipPcbNameLists(BlockStreamReader& in) {
    for (uint32_t lists = readBlockStreamU32(in); lists > 0 && !in.failed; --lists)
        for (uint32_t names = readBlockStreamU32(in); names > 0 && !in.failed; --names) {
            skipBytes(in, 4);
            readBlockStreamString(in);
        }
}

// The last one from here on. Without one, the next search begins anew.
bool findPcbChunk(BlockStreamReader& in, std::string_view name) {
    const size_t at = textOfBytes(in.data).rfind(name);
    const bool found = at != name.npos && at >= in.position;
    in.position = found ? at + name.size() : 0;
    return found;
}

void readChunk(Reading& file, std::string_view name, uint32_t count, void (*readOne)(Reading&)) {
    if (!findPcbChunk(file.in, name)) return;
    for (uint32_t i = 0; i < count && !file.in.failed; ++i) readOne(file);
}

void readTexture(Reading& file) {
    BlockStreamReader& in = file.in;
    std::string name = readBlockStreamString(in);
    const int32_t id = readId(in);
    skipPcbNameLists(in);
    const auto [width, height, unused1, unused2] = readRecord<std::array<uint32_t, 4>>(in);
    const auto rows = readRecord<std::array<Vec3, 4>>(in);
    if (readBlockStreamU8(in)) skipBytes(in, std::min(size_t(width) * height, in.data.size()) * 4);

    if (name.find('.') == name.npos || getFileExtensionUpper(name) != "PNG")
        name = name.substr(0, name.rfind('.')) + ".PNG";
    file.placeOfTexture[id] = int32_t(file.model.textures.size());
    file.model.textures.push_back({uint32_t(id), name, {.width = width, .height = height}});
    Matrix4& matrix = file.uvMatrices.emplace_back();
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < 2; ++column) matrix(row, column) = rows[row][column];
}

void readMaterial(Reading& file) {
    constexpr size_t mapCount = 12, firstMap = 1, secondMap = 2;
    constexpr size_t beforeColours = 12 + 24 * 4, behindColours = sizeof(Vec3) + 63 + sizeof(Vec3);
    BlockStreamReader& in = file.in;
    readBlockStreamString(in);
    const int32_t id = readId(in);
    skipPcbNameLists(in);
    const auto maps = readRecord<std::array<Reference, mapCount>>(in);
    skipBytes(in, beforeColours);
    const auto colours = readRecord<std::array<Vec3, 3>>(in);
    skipBytes(in, behindColours);
    const auto [words, bytes] = readRecord<std::array<uint32_t, 2>>(in);
    skipBytes(in, size_t(words) * 4 + bytes);

    file.placeOfMaterial[id] = int32_t(file.model.materials.size());
    file.model.materials.push_back({uint32_t(id), placeOf(file.placeOfTexture, maps[firstMap].id),
                                    placeOf(file.placeOfTexture, maps[secondMap].id), colours});
}

void readVertex(BlockStreamReader& in, ModelMesh& mesh) {
    mesh.positions.push_back(readRecord<Vec3>(in));
    const uint32_t weights = readShortCount(in);
    skipBytes(in, weights * sizeof(float));
    const uint32_t bones = readShortCount(in);
    const auto entries = readRecords<uint32_t>(in, weights > 0 ? bones : 0);
    mesh.bones.push_back(entries.empty() ? 0 : uint8_t(entries[0]));
}

void readFace(Reading& file, ModelMesh& mesh) {
    BlockStreamReader& in = file.in;
    const int32_t materialId = readId(in);
    ModelFace face;
    if (!file.model.materials.empty()) face.material = placeOf(file.placeOfMaterial, materialId);
    const ModelMaterial* material = file.model.materialOf(face);
    const bool textured = material && material->texture != noModelEntry;
    const Matrix4 uvMatrix = textured ? file.uvMatrices[material->texture] : Matrix4();
    readBlockStreamU32(in); // a tag

    std::array<Vec2, 3> uvs;
    for (const int k : {0, 2, 1}) {
        face.indices[k] = readRecord<Corner>(in).vertex;
        BlockStreamReader pairs{readBlockStreamBytes(in, readShortCount(in) * sizeof(Vec2))};
        const auto stored = readRecord<Vec2>(pairs);
        const Vec3 uv = transformDirectionMatrix4({stored.x, stored.y, 0}, uvMatrix);
        uvs[k] = flipV({uv.x, uv.y});
    }
    if (std::ranges::max(face.indices) >= mesh.positions.size()) return;
    for (int k = 0; k < 3; ++k) mesh.uvs[face.indices[k]] = uvs[k];
    mesh.faces.push_back(face);
    mesh.cornerUvs.push_back(uvs);
}

void readObject(Reading& file) {
    BlockStreamReader& in = file.in;
    readBlockStreamString(in);
    const int32_t id = readId(in);
    const bool skinned = readBlockStreamU8(in);
    const auto [vertices, faces, nodes, words] = readRecord<std::array<uint32_t, 4>>(in);
    skipBytes(in, size_t(words) * 4);

    PcbObject object;
    for (uint32_t i = 0; i < vertices && !in.failed; ++i) readVertex(in, object.mesh);
    object.mesh.uvs.resize(object.mesh.positions.size());
    for (uint32_t i = 0; i < faces && !in.failed; ++i) readFace(file, object.mesh);
    for (uint32_t i = 0; i < nodes && !in.failed; ++i) {
        const int32_t node = readId(in);
        const Vec3 position = transformPointMatrix4({}, readRecord<Matrix4>(in));
        if (skinned)
            object.topology.push_back({node, swapSceneAndModelAxes(modelFromZUp(position))});
    }
    file.objects[id] = std::move(object);
}

void readNode(Reading& file) {
    BlockStreamReader& in = file.in;
    ModelGroup group;
    group.name = readBlockStreamString(in);
    group.id = readId(in);
    group.parentId = readId(in);
    skipBytes(in, sizeof(Reference) + nodeFlagsSize);
    const auto placement = readRecord<NodePlacement>(in);
    skipPcbNameLists(in);
    skipBytes(in, nodeTailSize);
    const auto found = file.objects.find(readId(in));
    file.parentOfNode[group.id] = group.parentId; // a bone needs no mesh
    if (found == file.objects.end()) return;

    const PcbObject& object = found->second;
    file.elements += object.mesh.positions.size() + object.mesh.faces.size();
    if (!object.topology.empty())
        file.elements += object.topology.size() + maxBoneNodes * boneKeyCount;
    if (file.elements > maxModelElements) in.failed = true;
    group.mesh = object.mesh;
    for (Vec3& p : group.mesh.positions)
        p = modelFromZUp(transformPointMatrix4(p, placement.matrix));
    group.restTransform = {modelFromZUp(placement.position),
                           eulerDegreesToQuaternion(placement.rotation)};
    file.groupOfName[group.name] = file.model.groups.size();
    file.objectOfGroup.push_back(&object);
    file.model.groups.push_back(std::move(group));
}

void buildSkeletons(Reading& file) {
    for (size_t i = 0; i < file.model.groups.size(); ++i) {
        ModelGroup& group = file.model.groups[i];
        auto made = buildSkeletonFromPcbNodes(file.objectOfGroup[i]->topology, file.parentOfNode);
        if (!made) {
            group.mesh.bones.clear();
            continue;
        }
        for (uint8_t& bone : group.mesh.bones)
            bone = bone < made->boneOfRecord.size() ? made->boneOfRecord[bone] : 0;
        group.skeleton = std::move(made->skeleton);
        for (size_t bone = 0; bone < made->nodeOfBone.size(); ++bone)
            file.bonesOfNode.emplace(made->nodeOfBone[bone], &group.skeleton->bones[bone]);
    }
}

void readKeys(Reading& file) {
    struct PositionKey {
        uint32_t time;
        Vec3 position;
        uint8_t unused[44];
    };
    struct RotationKey {
        uint32_t time;
        Quaternion rotation;
        uint8_t unused[20];
    };
    constexpr size_t scaleKeySize = 76;
    BlockStreamReader& in = file.in;
    const auto named = file.groupOfName.find(readBlockStreamString(in));
    readId(in);
    const int32_t node = readId(in);
    skipBytes(in, 12);
    const auto [moves, turns, scalings] = readRecord<std::array<uint32_t, 3>>(in);
    const auto positions = readRecords<PositionKey>(in, moves);
    const auto rotations = readRecords<RotationKey>(in, turns);
    skipBytes(in, scalings * scaleKeySize);
    if (in.failed || moves != turns || moves == 0) return;

    if (named != file.groupOfName.end()) {
        std::vector<ModelKey>& keys = file.model.groups[named->second].keys;
        keys.resize(moves);
        for (uint32_t i = 0; i < moves; ++i)
            keys[i] = {normalized(rotations[i].rotation), modelFromZUp(positions[i].position),
                       int32_t(i)};
    }
    for (auto [bone, end] = file.bonesOfNode.equal_range(node); bone != end; ++bone)
        for (uint32_t i = 0; i < std::min<uint32_t>(turns, boneKeyCount); ++i)
            bone->second->rotationKeys[i] = rotations[i].rotation;
}

Result<Bytes> loadPcbData(ByteView file) {
    BlockStreamReader in{file};
    const auto [size, packedSize] = readRecord<std::array<uint32_t, 2>>(in);
    const ByteView packed = readBlockStreamBytes(in, packedSize);
    const Refusal foreign = refused("this is no PCB file, or it is cut short or damaged");
    if (in.failed || size == 0 || size > packed.size() * maxInflateRatio) return foreign;
    Bytes data(size);
    uLongf unpackedSize = size;
    if (uncompress(data.data(), &unpackedSize, packed.data(), packed.size()) != Z_OK)
        return foreign;
    data.resize(unpackedSize);
    return data;
}

// --- Writing ------------------------------------------------------------------------------------

void writeObject(BlockStream& out, const ModelGroup& group) {
    const ModelMesh& mesh = group.mesh;
    writeBlockStreamString(out, group.name);
    writeRecord(out, referenceTo(group.id));
    writeBlockStreamU8(out, 0); // not skinned
    writeRecord(out,
                std::array{uint32_t(mesh.positions.size()), uint32_t(mesh.faces.size()), 0u, 0u});
    for (const Vec3 position : mesh.positions) {
        writeRecord(out, modelToZUp(position));
        writeRecord(out, std::array{0u, 0u}); // no weights, no bones
    }
    for (const ModelFace& face : mesh.faces) {
        writeRecord(out, referenceTo(0)); // the material
        writeBlockStreamU32(out, 0);      // the tag
        for (const int k : {0, 2, 1}) {
            writeRecord(out, Corner{face.indices[k]});
            writeBlockStreamU32(out, 1);
            writeRecord(out, mesh.uvs[face.indices[k]]);
        }
    }
}

void writeNode(BlockStream& out, const ModelGroup& group) {
    writeBlockStreamString(out, group.name);
    for (const int32_t id : {group.id, 0, 0}) writeRecord(out, referenceTo(id));
    writeBlockStreamField(out, "", nodeFlagsSize);
    writeRecord(out, NodePlacement{modelToZUp(group.restTransform.translation)});
    writeBlockStreamU32(out, 0); // no name lists
    writeBlockStreamField(out, "", nodeTailSize);
    writeRecord(out, referenceTo(group.id));
}

} // namespace

Result<LoadedModel> readPcbFile(ByteView bytes) {
    const auto data = loadPcbData(bytes);
    if (!data) return data.refusal();
    Reading file{{*data}};
    if (!findPcbChunk(file.in, mainChunk)) return refused("this is no PCB file");
    const auto counts = readRecord<Counts>(file.in);
    readChunk(file, textureChunk, counts.textures, readTexture);
    readChunk(file, materialChunk, counts.materials, readMaterial);
    readChunk(file, objectChunk, counts.objects, readObject);
    readChunk(file, nodeChunk, counts.nodes, readNode);
    buildSkeletons(file);
    file.in.position = 0; // the keys may stand anywhere
    readChunk(file, keyChunk, counts.keys, readKeys);
    if (file.in.failed) return modelIsCut();
    return finishModel(std::move(file.model));
}

Bytes writePcbFile(const LoadedModel& model) {
    const auto count = uint32_t(model.groups.size());
    BlockStream data;
    writeTag(data, mainChunk);
    writeRecord(data, Counts{.objects = count, .nodes = count});
    writeTag(data, objectChunk);
    for (const ModelGroup& group : model.groups) writeObject(data, group);
    writeTag(data, nodeChunk);
    for (const ModelGroup& group : model.groups) writeNode(data, group);

    uLongf packedSize = compressBound(data.size());
    Bytes packed(packedSize);
    // With that much room, only memory can be lacking.
    if (compress(packed.data(), &packedSize, data.bytes.data(), data.size()) != Z_OK)
        throw std::bad_alloc();
    BlockStream out;
    writeRecord(out, std::array{data.size(), uint32_t(packedSize)});
    writeBlockStreamBytes(out, ByteView(packed).first(packedSize));
    return std::move(out.bytes);
}

} // namespace korvane
