// The lit parts, the world objects and the added objects of a scene file. A record is a head, which
// tells the counts, and a mesh. Heads are read in turn, meshes on all cores.
#include <algorithm>
#include <cmath>

#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_planes.h"
#include "core/point3.h"
#include "core/vector_stream.h"
#include "platform/parallel.h"
#include "scene/file/mesh_records.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

using enum FaceValue;

constexpr uint32_t withDrawnFlag = 2; // a `worldObjectsVersion`
constexpr size_t directPadding = 32;  // after the planes

// How the header wants all three sections.
struct RecordForm {
    explicit RecordForm(const SceneFileHeader& header)
        : quantised(header.geometryPacking != unquantised),
          direct(!quantised && header.packMode == unpacked),
          indexWidth(quantised && header.geometryPacking != packedIndex32 ? 2 : 4),
          wordWidth(quantised ? 2 : 4), flagWidth(quantised ? 1 : 4),
          nameSize(quantised ? longestPackedName : 128) {}

    bool quantised;
    bool direct;    // not in a packed block
    int indexWidth; // also of the counts of a mesh
    int wordWidth, flagWidth;
    size_t nameSize;
};

void writeValue(BlockStream& out, uint32_t value, int width) {
    for (int i = 0; i < width; ++i) writeBlockStreamU8(out, static_cast<uint8_t>(value >> 8 * i));
}

uint32_t readSceneFileValue(BlockStreamReader& in, int width) {
    return width == 1   ? readBlockStreamU8(in)
           : width == 2 ? readBlockStreamU16(in)
                        : readBlockStreamU32(in);
}

FaceTable operator+(FaceTable first, const FaceTable& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

FaceTable corners(const RecordForm& form) {
    return {{cornerA, form.indexWidth}, {cornerB, form.indexWidth}, {cornerC, form.indexWidth}};
}

FaceTable textures(const RecordForm& form) {
    if (form.direct) return {{texture, 2}, {texture2, 2}};
    return {{texture, form.wordWidth}};
}

FaceTable marks(const RecordForm& form) {
    if (form.quantised) return {{selectMark, 1}, {edgeMark, 1}, {tag, 2}};
    return {{selectMark, 1}, {edgeMark, 1}, {unused, 2}, {tag, 4}};
}

MeshLayout partLayout(const SceneFileHeader& header) {
    const RecordForm form(header);
    const FaceTable start =
        corners(form) + textures(form) + FaceTable{{lightmap, 4}, {lightmapCell, 4}};
    switch (header.geometryPacking) {
    case packedWithShortLightmapUvs:
        return {true,
                LightmapUvs::fractions,
                {start + FaceTable{{selectMark, 1}, {edgeMark, 1}, {unused, 1}}}};
    case packedIndex16:
    case packedIndex32:
        return {true,
                LightmapUvs::floats,
                {corners(form), FaceTable{{faceCode, 3}}, FaceTable{{lightmap, 3}},
                 FaceTable{{lightmapCell, 3}}}};
    default: return {form.quantised, LightmapUvs::floats, {start + marks(form)}};
    }
}

MeshLayout worldLayout(const RecordForm& form) {
    return {form.quantised, LightmapUvs::none, {corners(form) + textures(form) + marks(form)}};
}

MeshLayout addedLayout(const RecordForm& form, bool envMapping) {
    FaceTable faces = corners(form) + textures(form);
    if (envMapping && !form.direct) faces.push_back({texture2, form.wordWidth});
    return {form.quantised, LightmapUvs::none, {faces}};
}

// A name fills a short field to its end, and leaves a zero in a long one.
constexpr size_t longestName = 127;

void writeName(BlockStream& out, const Object& object, const RecordForm& form) {
    writeBlockStreamField(out, std::string_view(object.name).substr(0, longestName), form.nameSize);
}

MeshCounts writeCountsAndPlacement(BlockStream& out, const Object& object, const RecordForm& form) {
    writeValue(out, object.vertexCount(), form.indexWidth);
    writeValue(out, object.faceCount(), form.indexWidth);
    writeFiniteVec3(out, object.position);
    writeFiniteVec3(out, object.rotation);
    return {object.vertexCount(), object.faceCount()};
}

MeshCounts readCountsAndPlacement(BlockStreamReader& in, Object& object, const RecordForm& form) {
    const MeshCounts counts{readSceneFileValue(in, form.indexWidth),
                            readSceneFileValue(in, form.indexWidth)};
    object.position = readFiniteVec3(in);
    object.rotation = readFiniteVec3(in);
    return counts;
}

// writeRecord(stream, object) runs on all cores.
template <class WriteRecord>
Result<void> writeRecords(SceneWriting& writing, const ObjectList& objects,
                          const WriteRecord& writeRecord) {
    std::vector<BlockStream> records(objects.size());
    constexpr float packingBegins = 0.2f;
    writing.work.forEach(
        objects.size(), [&](size_t i) { writeRecord(records[i], *objects[i]); }, 0, packingBegins);
    size_t size = sizeof(uint32_t);
    for (const BlockStream& record : records) size += record.bytes.size();
    if (size > UINT32_MAX) return refused("The objects are too large for one file.");

    const RecordForm form(writing.header);
    BlockStream block;
    BlockStream& out = form.direct ? writing.out : block;
    constexpr size_t roomForSmallSections = 1 << 16;
    const size_t roomForNormals = form.direct ? size / 2 : 0;
    out.bytes.reserve(out.bytes.size() + size + roomForNormals + roomForSmallSections);
    writeValue(out, static_cast<uint32_t>(objects.size()), form.wordWidth);
    for (BlockStream& record : records) writeBlockStreamBytes(out, std::exchange(record.bytes, {}));
    if (!form.direct) writing.writePacked(block.bytes, packingBegins);
    return {};
}

// What a head says of the mesh that follows it.
struct MeshHead {
    MeshLayout layout;
    MeshCounts counts;
};

// readHead(reader, object) gives a Result<MeshHead>; finish(object) runs on all cores.
template <class ReadHead, class Finish>
Result<void> readRecords(SceneReading& reading, ObjectList& objects, const ReadHead& readHead,
                         const Finish& finish) {
    struct Mesh {
        MeshHead head;
        BlockStreamReader in;
        Result<void> result{};
    };
    const RecordForm form(reading.header);
    const auto read = [&](BlockStreamReader& in) -> Result<void> {
        const uint32_t count = readSceneFileValue(in, form.wordWidth);
        if (count > maxSceneObjects) return refused("there are more objects than a scene can hold");
        std::vector<Mesh> meshes;
        while (meshes.size() < count && !in.failed) {
            objects.push_back(std::make_unique<SceneObject>(Object()));
            Result<MeshHead> head = readHead(in, *objects.back());
            if (!head) return head.refusal();
            if (!checkMeshSize(head->counts.vertices, head->counts.faces) ||
                head->counts.frames > maxMorphFrames)
                return refused("a mesh is larger than a mesh can be");
            const ByteView bytes =
                readBlockStreamBytes(in, meshRecordsSize(head->layout, head->counts));
            meshes.push_back({*std::move(head), {bytes}});
        }
        if (in.failed) return refused("a mesh is cut off");

        reading.work.forEach(count, [&](size_t i) {
            Mesh& mesh = meshes[i];
            mesh.result = readMeshRecords(mesh.in, *objects[i], mesh.head.layout, mesh.head.counts);
            if (mesh.result) finish(*objects[i]);
        });
        for (const Mesh& mesh : meshes) {
            if (!mesh.result) return mesh.result;
            in.repaired |= mesh.in.repaired;
        }
        return {};
    };
    return form.direct ? read(reading.in) : reading.inPackedBlock(read);
}

void writeStoredPositions(BlockStream& out, const SceneObject& object) {
    for (uint32_t slot = 0; slot < object.storedPositions.size(); ++slot)
        if (const auto& stored = object.storedPositions[slot]) {
            writeBlockStreamU32(out, slot);
            for (const Vec3 v : {stored->position, stored->rotation, stored->scale})
                writeFiniteVec3(out, v);
        }
    writeBlockStreamU32(out, endOfRecords);
}

Result<void> readStoredPositions(BlockStreamReader& in, SceneObject& object) {
    for (uint32_t slot; (slot = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
        if (slot >= object.storedPositions.size()) return refused("a stored position has no place");
        object.storedPositions[slot] = {readFiniteVec3(in), readFiniteVec3(in), readFiniteVec3(in)};
    }
    return {};
}

// The numbers of a part's lightmaps as the atlas has them. One that it has not shows as unlit.
void settleLightmaps(SceneReading& reading, const SceneObject& object, Object& part) {
    const SceneFileHeader& header = reading.header;
    const bool shifted =
        header.worldPartsVersion == oldLightmapNumbering && header.geometryPacking < packedIndex16;
    const bool underwater = header.geometryPacking != unquantised &&
                            object.name.find("UNDERWATER") != std::string::npos;
    const size_t entries = reading.file.lightmapAtlas.lightmapEntries.size();
    for (Face& face : part.faces) {
        for (uint32_t* number : {&face.lightmap, &face.lightmapCell})
            if (shifted && *number != 0) *number += missingBaseEntries;
        if (underwater && face.lightmap == 0) face.lightmap = 1;
        for (uint32_t* number : {&face.lightmap, &face.lightmapCell})
            if (object.skeleton || *number >= entries) *number = 0;
    }
}

} // namespace

const Object& storedPart(const Scene& scene, const SceneObject& object) {
    if (scene.displacementMapping && object.groupedPart) return *object.groupedPart;
    return object.part ? *object.part : static_cast<const Object&>(object);
}

Result<void> writeParts(SceneWriting& writing) {
    const RecordForm form(writing.header);
    const MeshLayout layout = partLayout(writing.header);
    return writeRecords(
        writing, writing.scene.worldObjects, [&](BlockStream& out, const SceneObject& object) {
            const Object& part = storedPart(writing.scene, object);
            writeMeshRecords(out, part, layout, writeCountsAndPlacement(out, part, form));
        });
}

Result<void> readParts(SceneReading& reading) {
    const RecordForm form(reading.header);
    const MeshLayout layout = partLayout(reading.header);
    return readRecords(
        reading, reading.parts,
        [&](BlockStreamReader& in, Object& part) -> Result<MeshHead> {
            return MeshHead{layout, readCountsAndPlacement(in, part, form)};
        },
        [](Object& part) { computeObjectNormals(part); });
}

Result<void> attachParts(SceneReading& reading) {
    SceneFile& file = reading.file;
    if (reading.header.worldPartsVersion == 0 || reading.adding()) return {};
    if (reading.parts.size() != file.worldObjects.size())
        return refused("they are not as many as the world objects");

    // Lightmaps that are computed anew need not get the numbers that the parts know them by.
    file.loaded.lit = !file.lightmapAtlas.lightmapEntries.empty();
    if (file.loaded.lit || reading.header.lightmapEncoding == noLightmaps)
        file.lightingShown = true;
    if (!file.loaded.lit) return {};

    for (size_t i = 0; i < reading.parts.size(); ++i) {
        SceneObject& object = *file.worldObjects[i];
        Object part = std::move(*reading.parts[i]);
        // A part stays where it was lit, also when its object has moved since.
        const Vec3 position = part.position, rotation = part.rotation;
        copyObjectState(object, part);
        part.position = position;
        part.rotation = rotation;
        settleLightmaps(reading, object, part);
        object.part = std::make_shared<const Object>(std::move(part));
    }
    return {};
}

// The plane in the world, rounded so that opening and saving again gives the same file. That turns
// it a little, about a point beside the mesh, so that a mirror stays on its faces.
static Vec4 steadyPlane(const Object& object, Vec4 plane) {
    constexpr double turns = 1 << 18, shifts = 1 << 12;
    const auto rounded = [](double value, double steps) {
        return float(std::round(value * steps) / steps) + 0.0f; // no negative zero
    };
    const Vec4 inWorld = planeInWorld(object, plane);
    Vec4 steady{rounded(inWorld.x, turns), rounded(inWorld.y, turns), rounded(inWorld.z, turns), 0};

    const Vec3 before = normalOf(plane), after = normalOf(planeOnObject(object, steady));
    const Vec3 corner = object.vertices.empty() ? Vec3() : object.vertices[0].localPosition;
    const Vec3 beside = corner - before * (dotVec3(before, corner) + plane.w);
    steady.w = rounded(plane.w + dotVec3(before - after, beside) -
                           dotPoint3(toPoint3(normalOf(steady)), toPoint3(object.position)),
                       shifts);
    return steady;
}

Result<void> writeWorldObjects(SceneWriting& writing) {
    const RecordForm form(writing.header);
    const MeshLayout layout = worldLayout(form);
    return writeRecords(
        writing, writing.scene.worldObjects, [&](BlockStream& out, const Object& object) {
            writeName(out, object, form);
            const MeshCounts counts = writeCountsAndPlacement(out, object, form);
            writeValue(out, object.reflectionFlag, form.flagWidth);
            for (size_t i = 0; i < object.planes.size(); ++i) {
                const Vec4 plane = i < object.planeCount ? steadyPlane(object, object.planes[i])
                                                         : object.planes[i];
                for (const float value : {plane.x, plane.y, plane.z, plane.w})
                    writeBlockStreamFinite(out, value);
            }
            if (form.direct) writeBlockStreamField(out, "", directPadding);
            writeValue(out, object.planeCount, form.wordWidth);
            writeValue(out, object.attribute, form.wordWidth);
            writeValue(out, 0, form.wordWidth); // whether it was drawn, which no reader keeps
            writeMeshRecords(out, object, layout, counts);
        });
}

Result<void> readWorldObjects(SceneReading& reading) {
    const RecordForm form(reading.header);
    const MeshLayout layout = worldLayout(form);
    const auto readHead = [&](BlockStreamReader& in, Object& object) -> Result<MeshHead> {
        object.name = readBlockStreamField(in, form.nameSize).substr(0, longestName);
        const MeshCounts counts = readCountsAndPlacement(in, object, form);
        object.reflectionFlag = readSceneFileValue(in, form.flagWidth);
        for (Vec4& plane : object.planes)
            for (float* value : {&plane.x, &plane.y, &plane.z, &plane.w})
                *value = readBlockStreamFinite(in);
        if (form.direct) readBlockStreamBytes(in, directPadding);
        const uint32_t planes = readSceneFileValue(in, form.wordWidth);
        const auto mostPlanes = static_cast<uint32_t>(object.planes.size());
        object.planeCount = reading.repairedUnless(planes <= mostPlanes, planes, mostPlanes);
        for (uint32_t i = 0; i < object.planeCount; ++i)
            object.planes[i] = planeOnObject(object, object.planes[i]);
        object.attribute = readSceneFileValue(in, form.wordWidth);
        if (reading.header.worldObjectsVersion >= withDrawnFlag)
            readSceneFileValue(in, form.wordWidth);
        return MeshHead{layout, counts};
    };
    return readRecords(reading, reading.file.worldObjects, readHead, [&](Object& object) {
        // A backup is made in the middle of the work, whose marks mean nothing later.
        if (form.direct)
            for (Face& face : object.faces) {
                face.tag = 0;
                if (face.selectMark > 1) face.selectMark = 0;
            }
        computeObjectNormals(object);
        measureLoadedObject(object);
    });
}

void measureLoadedObject(Object& object) {
    object.boundingRadius = computeBoundingRadius(object);
    computeObjectWorldGeometry(object);
    measureWorldBox(object);
}

Result<void> writeAddedObjects(SceneWriting& writing) {
    const RecordForm form(writing.header);
    return writeRecords(
        writing, writing.scene.addedObjects, [&](BlockStream& out, const SceneObject& object) {
            writeName(out, object, form);
            MeshCounts counts = writeCountsAndPlacement(out, object, form);
            counts.frames = object.frameCount();
            writeValue(out, object.attribute, form.wordWidth);
            writeValue(out, counts.frames, form.wordWidth);
            if (!form.direct) writeBlockStreamU8(out, object.envMapping != 0);
            if (writing.header.addedObjectTexts) {
                writeBlockStreamString(out, object.text.c_str());
                writeStoredPositions(out, object);
            }
            writeMeshRecords(out, object, addedLayout(form, object.envMapping), counts);
        });
}

Result<void> readAddedObjects(SceneReading& reading) {
    const RecordForm form(reading.header);
    const auto readHead = [&](BlockStreamReader& in, SceneObject& object) -> Result<MeshHead> {
        object.name = readBlockStreamField(in, form.nameSize).substr(0, longestName);
        MeshCounts counts = readCountsAndPlacement(in, object, form);
        object.attribute = readSceneFileValue(in, form.wordWidth);
        counts.frames = readSceneFileValue(in, form.wordWidth);
        if (reading.header.addedObjectsOption && !form.direct)
            object.envMapping = readBlockStreamU8(in) != 0;
        if (reading.header.addedObjectTexts) {
            object.text = readBlockStreamString(in);
            if (const auto read = readStoredPositions(in, object); !read) return read.refusal();
        }
        return MeshHead{addedLayout(form, object.envMapping), counts};
    };
    return readRecords(reading, reading.file.addedObjects, readHead, [](Object& object) {
        computeFrameNormals(object);
        measureLoadedObject(object);
        parseObjectPropertyString(object);
    });
}

} // namespace korvane
