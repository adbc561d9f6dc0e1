#include "formats/models/3ds_keyframer.h"

#include <algorithm>
#include <bit>

#include "formats/models/3ds_chunks.h"

namespace korvane {
namespace {

// --- Reading ------------------------------------------------------------------------------------

void readObject(BlockStreamReader& in, Import3dsTables& tables) {
    const std::string name = readBlockStreamString(in);
    walk3dsChunks(in, meshChunk, [&](BlockStreamReader& mesh) {
        Import3dsObject& object = tables.objects.emplace_back();
        object.name = name;
        walk3dsChunks(mesh, localSystemChunk, [&](BlockStreamReader& system) {
            object.localSystem = readRecord<std::array<Vec3, 4>>(system);
            for (int axis = 0; axis < 3; ++axis)
                object.axisLengths[axis] = lengthVec3(object.localSystem[axis]);
        });
    });
}

void readMaterial(BlockStreamReader& in, Import3dsTables& tables) {
    Import3dsMaterial& material = tables.materials.emplace_back();
    walk3dsChunks(in, [&](uint16_t id, BlockStreamReader& body) {
        if (id == materialNameChunk) material.name = readBlockStreamString(body);
        if (id != materialTextureChunk) return;
        walk3dsChunks(body, [&](uint16_t part, BlockStreamReader& value) {
            if (part == fileNameChunk) material.fileName = readBlockStreamString(value);
            if (part == uScaleChunk) material.uScale = readBlockStreamF32(value);
            if (part == vScaleChunk) material.vScale = readBlockStreamF32(value);
        });
    });
}

std::vector<Import3dsKey> readKeys(BlockStreamReader& in, bool areRotations) {
    constexpr size_t trackHeaderSize = 10;
    constexpr uint16_t splineFlags = 0x1F; // each of them brings one more number
    skipBytes(in, trackHeaderSize);
    std::vector<Import3dsKey> keys;
    for (uint32_t left = readBlockStreamU32(in); left > 0 && !in.failed; --left) {
        Import3dsKey& key = keys.emplace_back();
        key.frame = readBlockStreamU32(in);
        const unsigned flags = readBlockStreamU16(in) & splineFlags;
        skipBytes(in, size_t(std::popcount(flags)) * sizeof(float));
        if (areRotations) key.angle = readBlockStreamF32(in);
        key.value = readRecord<Vec3>(in);
    }
    return keys;
}

// `number` is by which others name it as their father.
void readNode(BlockStreamReader& in, Import3dsNode& node, int32_t& number) {
    walk3dsChunks(in, [&](uint16_t id, BlockStreamReader& body) {
        switch (id) {
        case nodeNameChunk:
            node.name = readBlockStreamString(body);
            skipBytes(body, 4); // flags
            node.father = int16_t(readBlockStreamU16(body));
            break;
        case nodeNumberChunk: number = readBlockStreamU16(body); break;
        case pivotChunk: node.pivot = readRecord<Vec3>(body); break;
        case positionKeysChunk: node.positionKeys = readKeys(body, false); break;
        case rotationKeysChunk: node.rotationKeys = readKeys(body, true); break;
        case scaleKeysChunk: node.scaleKeys = readKeys(body, false); break;
        default: break;
        }
    });
}

// Cameras and lamps have their numbers in the same row.
void readKeyframer(BlockStreamReader& in, Import3dsTables& tables) {
    std::vector<int32_t> numbers;
    int32_t next = 0;
    walk3dsChunks(in, [&](uint16_t kind, BlockStreamReader& entry) {
        if (kind == nodeChunk)
            readNode(entry, tables.nodes.emplace_back(), numbers.emplace_back(next));
        if (kind > keyframerChunk && kind < frameRangeChunk) ++next;
        if (kind != frameRangeChunk) return;
        tables.firstFrame = int32_t(readBlockStreamU32(entry));
        tables.lastFrame = int32_t(readBlockStreamU32(entry));
    });
    for (Import3dsNode& node : tables.nodes) {
        if (node.father < 0) continue;
        const auto father = std::ranges::find(numbers, node.father);
        node.hangsOnOther = father == numbers.end();
        node.father = node.hangsOnOther ? -1 : int32_t(father - numbers.begin());
    }
}

// --- Posing -------------------------------------------------------------------------------------

// How far a frame lies on the way to the first key behind it; 0 before all keys.
float shareOfNextKey(const std::vector<Import3dsKey>& keys, size_t next, float frame) {
    if (next == 0) return 0;
    const auto from = float(keys[next - 1].frame), to = float(keys[next].frame);
    return to > from ? (frame - from) / (to - from) : 0;
}

size_t findNextKey(const std::vector<Import3dsKey>& keys, float frame) {
    return size_t(
        std::ranges::find_if(keys, [frame](const auto& key) { return float(key.frame) > frame; }) -
        keys.begin());
}

Vec3 valueAt(const std::vector<Import3dsKey>& keys, float frame, Vec3 withoutKeys) {
    if (keys.empty()) return withoutKeys;
    const size_t next = findNextKey(keys, frame);
    if (next == keys.size()) return keys.back().value;
    const Vec3 from = keys[next == 0 ? 0 : next - 1].value;
    return from + (keys[next].value - from) * shareOfNextKey(keys, next, frame);
}

Matrix4 placementAt(const Import3dsNode& node, float frame) {
    Matrix4 placement;
    scaleMatrix4(placement, valueAt(node.scaleKeys, frame, {1, 1, 1}));
    const std::vector<Import3dsKey>& turns = node.rotationKeys;
    const size_t next = findNextKey(turns, frame);
    for (size_t k = 0; k < std::min(next + 1, turns.size()); ++k) {
        const float share = k < next ? 1 : shareOfNextKey(turns, next, frame);
        applyQuaternionToMatrix4(placement,
                                 quaternionFromAxisAngle(turns[k].value, -turns[k].angle * share));
    }
    translateMatrix4(placement, valueAt(node.positionKeys, frame, {}));
    return placement;
}

std::optional<Matrix4> worldPlacementAt(const std::vector<Import3dsNode>& nodes, size_t place,
                                        float frame) {
    constexpr int deepestLevel = 64; // fathers may form a loop
    Matrix4 placement;
    for (int level = 0; level < deepestLevel; ++level) {
        if (place >= nodes.size()) return placement;
        if (nodes[place].hangsOnOther) return {};
        placement = placement * placementAt(nodes[place], frame);
        place = size_t(nodes[place].father);
    }
    return {};
}

// The numbers that a point has on the axes of its object.
Vec3 intoLocalSystem(const std::array<Vec3, 4>& system, Vec3 point) {
    const auto& [x, y, z, origin] = system;
    const Vec3 way = point - origin;
    const float volume = dotVec3(x, crossVec3(y, z));
    if (volume == 0) return way;
    return Vec3{dotVec3(way, crossVec3(y, z)), dotVec3(way, crossVec3(z, x)),
                dotVec3(way, crossVec3(x, y))} /
           volume;
}

} // namespace

Result<Import3dsTables> read3dsTables(ByteView file) {
    BlockStreamReader in{file};
    if (readBlockStreamU16(in) != mainChunk) return refused("this is no 3DS file");
    const size_t length = readBlockStreamU32(in);
    BlockStreamReader body{readBlockStreamBytes(in, length - chunkHeaderSize)};
    Import3dsTables tables;
    walk3dsChunks(body, [&](uint16_t id, BlockStreamReader& part) {
        if (id == editorChunk)
            walk3dsChunks(part, [&](uint16_t kind, BlockStreamReader& entry) {
                if (kind == objectChunk) readObject(entry, tables);
                if (kind == materialChunk) readMaterial(entry, tables);
            });
        if (id == keyframerChunk) readKeyframer(part, tables);
    });
    if (in.failed || body.failed) return modelIsCut();
    return tables;
}

int count3dsObjects(ByteView file) {
    const auto tables = read3dsTables(file);
    return tables ? int(tables->objects.size()) : 0;
}

void pose3dsObjects(LoadedModel& model, const Import3dsTables& tables, float frame) {
    if (frame < 0 || tables.lastFrame < 0) return;
    for (ModelGroup& group : model.groups) {
        if (size_t(group.id) >= tables.objects.size()) continue;
        const Import3dsObject& object = tables.objects[size_t(group.id)];
        const auto node = std::ranges::find(tables.nodes, object.name, &Import3dsNode::name);
        if (node == tables.nodes.end()) continue;
        const auto placement =
            worldPlacementAt(tables.nodes, size_t(node - tables.nodes.begin()), frame);
        if (!placement) continue;
        for (Vec3& position : group.mesh.positions) {
            const Vec3 stored = modelToZUp(position) / import3dsScale;
            const Vec3 own = intoLocalSystem(object.localSystem, stored) - node->pivot;
            position = modelFromZUp(transformPointMatrix4(own, *placement)) * import3dsScale;
        }
    }
}

} // namespace korvane
