// What moves the vertices of world objects: skeletons, pivot nodes, morph frames and the skin. Each
// section is a list of records that begin with the number of their object.
#include <algorithm>

#include "animation/skeleton_record.h"
#include "animation/skin_binding.h"
#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/vector_stream.h"
#include "platform/parallel.h"
#include "scene/file/mesh_records.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

constexpr uint32_t skeletonsWithoutKeys = 1, skeletonsAtRest = 3; // values of `skeletonsVersion`
constexpr size_t shortestBoneNode = sizeof(Vec3) + sizeof(uint32_t);
constexpr size_t skinOfVertexSize = 4 * sizeof(uint32_t) + 4 * sizeof(float);

template <class WriteRecord>
void writeRecords(BlockStream& out, const Scene& scene, bool (*hasRecord)(const SceneObject&),
                  const WriteRecord& writeRecord) {
    for (int number = 0; number < scene.worldObjectCount(); ++number) {
        if (!hasRecord(*scene.worldObjects[number])) continue;
        writeBlockStreamU32(out, number);
        writeRecord(*scene.worldObjects[number]);
    }
    writeBlockStreamU32(out, endOfRecords);
}

template <class ReadRecord>
Result<void> readRecords(SceneReading& reading, const ReadRecord& readRecord) {
    BlockStreamReader& in = reading.in;
    for (uint32_t number; (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
        SceneObject* object = findObject(reading.file.worldObjects, static_cast<int>(number));
        if (!object) return refused("they name an object that is not there");
        if (const Result<void> read = readRecord(*object); !read) return read;
    }
    return {};
}

// Values for each vertex of an object, once or for each of its frames.
struct VertexRecord {
    SceneObject* object;
    uint32_t frames;
    BlockStreamReader in;
};

struct VertexRecordForm {
    size_t vertexSize;
    bool hasFrames;
};

// Nothing when the block is not made of such records, to its last byte.
std::optional<std::vector<VertexRecord>> findVertexRecords(BlockStreamReader in,
                                                           const ObjectList& objects,
                                                           VertexRecordForm form, bool counted) {
    std::vector<VertexRecord> records;
    int last = -1;
    for (uint32_t word; (word = readBlockStreamU32(in)) != endOfRecords;) {
        const auto number = static_cast<int>(word);
        SceneObject* object = findObject(objects, number);
        if (in.failed || !object || number <= std::exchange(last, number)) return {};
        if (counted && readBlockStreamU32(in) != object->vertexCount()) return {};
        const uint32_t frames = form.hasFrames ? readBlockStreamU32(in) : 1;
        if (frames > maxMorphFrames) return {};
        records.push_back(
            {object,
             frames,
             {readBlockStreamBytes(in, form.vertexSize * frames * object->vertexCount())}});
    }
    if (in.left() != 0) return {};
    return records;
}

// The header does not tell whether a record counts its vertices, and old files do not. The few
// blocks that can be read both ways are meant as we write them. `readRecord` runs on all cores.
template <class ReadRecord>
Result<void> readVertexRecords(SceneReading& reading, VertexRecordForm form,
                               const ReadRecord& readRecord) {
    return reading.inPackedBlock([&](BlockStreamReader& block) -> Result<void> {
        const ObjectList& objects = reading.file.worldObjects;
        if (objects.empty()) return {}; // old banks of textures have frames without objects
        auto records = findVertexRecords(block, objects, form, true);
        if (!records) records = findVertexRecords(block, objects, form, false);
        if (!records) return refused("they do not fit the world objects");
        reading.work.forEach(records->size(), [&](size_t i) { readRecord((*records)[i]); });
        for (const VertexRecord& record : *records) block.repaired |= record.in.repaired;
        return {};
    });
}

// Old files hold the bones of a bound skeleton in the world's space. Its pose stays a pose.
void bindOldSkeleton(SceneObject& object) {
    Skeleton& skeleton = *object.skeleton;
    Matrix4 toLocal;
    rotateMatrix4EulerDegrees(toLocal, skeleton.rotation);
    translateMatrix4(toLocal, skeleton.position - object.position);
    toLocal = toLocal * setMatrix4Transposed(composePlacement(object).normals);
    for (BoneNode& bone : skeleton.bones)
        bone.position = transformPointMatrix4(bone.position, toLocal);
    skeleton.position = skeleton.rotation = {};
    bindSkin(object, skeleton, BonePalette(skeleton.bones.size()));
}

} // namespace

bool hasSkeleton(const SceneObject& object) { return object.skeleton.has_value(); }
bool hasBoneNodes(const SceneObject& object) { return !object.boneNodes.empty(); }
bool hasMorphFrames(const SceneObject& object) { return !object.morphFrames.empty(); }
bool hasSkin(const SceneObject& object) { return hasSkeleton(object) || hasBoneNodes(object); }

Result<void> writeSkeletons(SceneWriting& writing) {
    writeRecords(writing.out, writing.scene, hasSkeleton,
                 [&](const SceneObject& object) { writeSkeleton(writing.out, *object.skeleton); });
    return {};
}

Result<void> readSkeletons(SceneReading& reading) {
    const bool keyless = reading.header.skeletonsVersion == skeletonsWithoutKeys;
    return readRecords(reading, [&](SceneObject& object) -> Result<void> {
        auto skeleton =
            readSkeleton(reading.in, keyless ? SkeletonForm::withoutKeys : SkeletonForm::withKeys);
        if (!skeleton) return skeleton.refusal();
        object.skeleton = *std::move(skeleton);
        return {};
    });
}

Result<void> writeBoneNodes(SceneWriting& writing) {
    BlockStream& out = writing.out;
    writeRecords(out, writing.scene, hasBoneNodes, [&](const SceneObject& object) {
        writeBlockStreamU32(out, static_cast<uint32_t>(object.boneNodes.size()));
        for (const BoneNode& node : object.boneNodes) {
            writeFiniteVec3(out, node.position);
            writeBlockStreamU32(out, static_cast<uint32_t>(node.children.size()));
            for (const int32_t child : node.children) writeBlockStreamU32(out, child);
        }
    });
    return {};
}

Result<void> readBoneNodes(SceneReading& reading) {
    BlockStreamReader& in = reading.in;
    return readRecords(reading, [&](SceneObject& object) -> Result<void> {
        object.boneNodes.assign(readBlockStreamCount(in, shortestBoneNode, maxBoneNodes), {});
        for (BoneNode& node : object.boneNodes) {
            node.position = readFiniteVec3(in);
            node.children.resize(readBlockStreamCount(in, sizeof(uint32_t), maxBoneChildren));
            for (int32_t& child : node.children) {
                const uint32_t number = readBlockStreamU32(in);
                if (number >= object.boneNodes.size())
                    return refused("one names a child that is not there");
                child = static_cast<int32_t>(number);
            }
        }
        return {};
    });
}

Result<void> writeMorphFrames(SceneWriting& writing) {
    BlockStream block;
    writeRecords(block, writing.scene, hasMorphFrames, [&](const Object& object) {
        writeBlockStreamU32(block, object.vertexCount());
        writeBlockStreamU32(block, object.frameCount());
        writeFrameRecords(block, object, false);
    });
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readMorphFrames(SceneReading& reading) {
    const Precision& epsilons =
        reading.file.settings.highPrecision ? highPrecisionEpsilons : precisionEpsilons;
    return readVertexRecords(reading, {sizeof(Vec3), true}, [&](VertexRecord& record) {
        SceneObject& object = *record.object;
        // Bones were fitted to the shape that was shown, which need not be the first frame.
        const bool keepsShape =
            object.skeleton && reading.header.skeletonsVersion == skeletonsAtRest;
        const std::vector<Vec3> restShape = keepsShape ? positionsOf(object) : std::vector<Vec3>();
        readFrameRecords(record.in, object, record.frames, false);
        const auto coincident = buildCoincidentVertexTable(object, epsilons.distanceEpsilon);
        smoothFrameNormals(object, coincident);
        if (keepsShape) {
            for (size_t i = 0; i < restShape.size(); ++i)
                object.vertices[i].localPosition = restShape[i];
            smoothObjectNormals(object, coincident);
        }
        measureLoadedObject(object);
    });
}

Result<void> writeSkin(SceneWriting& writing) {
    BlockStream block;
    writeRecords(block, writing.scene, hasSkin, [&](const Object& object) {
        writeBlockStreamU32(block, object.vertexCount());
        for (const Vertex& vertex : object.vertices) {
            for (const uint8_t index : vertex.boneIndices) writeBlockStreamU32(block, index);
            for (const float weight : vertex.boneWeights) writeBlockStreamFinite(block, weight);
        }
    });
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readSkin(SceneReading& reading) {
    return readVertexRecords(reading, {skinOfVertexSize, false}, [](VertexRecord& record) {
        for (Vertex& vertex : record.object->vertices) {
            for (uint8_t& index : vertex.boneIndices)
                index = static_cast<uint8_t>(readBlockStreamU32(record.in));
            for (float& weight : vertex.boneWeights) weight = readBlockStreamFinite(record.in);
        }
    });
}

// Their files hold the pose in which the mesh is at rest, and not its weights.
void bindOldSkeletons(SceneReading& reading) {
    if (reading.header.skeletonsVersion == skeletonsAtRest || reading.file.loaded.lit) return;
    for (const auto& object : reading.file.worldObjects)
        if (object->skeleton && object->skeleton->converted) bindOldSkeleton(*object);
}

} // namespace korvane
