#include "core/object_stream.h"

#include <algorithm>
#include <cmath>

#include "core/normals.h"
#include "core/vector_stream.h"

namespace korvane {
namespace {

constexpr uint32_t version = 1001;
constexpr uint32_t noText = 0xFFFFFFFF;
constexpr size_t nameSize = 128;

struct RecordSizes {
    size_t vertex, face, morphVertex;
};
constexpr RecordSizes sizesOf(ObjectStreamForm form) {
    return form == ObjectStreamForm::full ? RecordSizes{32, 26, 24} : RecordSizes{20, 6, 12};
}

std::string readName(BlockStreamReader& reader) {
    return readBlockStreamField(reader, nameSize).substr(0, nameSize - 1);
}

void writeName(BlockStream& stream, std::string name) {
    name.resize(nameSize - 1);
    writeBlockStreamString(stream, name);
}

// An object with morph frames stores their names in place of its property text.
std::string storedText(const Object& object) {
    if (object.morphFrames.empty()) return object.text;
    std::string names;
    for (const MorphFrame& frame : object.morphFrames) names += frame.name + '\0';
    names.pop_back();
    return names;
}

void setStoredText(Object& object, std::string text) {
    if (object.morphFrames.empty()) {
        object.text = text.substr(0, text.find('\0'));
        return;
    }
    size_t start = 0;
    for (MorphFrame& frame : object.morphFrames) {
        const size_t end = std::min(text.find('\0', start), text.size());
        frame.name = text.substr(start, end - start);
        start = std::min(end + 1, text.size());
    }
}

void writeVertex(BlockStream& stream, const Vertex& vertex, ObjectStreamForm form) {
    writeBlockStreamVec3(stream, vertex.localPosition);
    writeBlockStreamF32(stream, vertex.uv.x);
    writeBlockStreamF32(stream, vertex.uv.y);
    if (form == ObjectStreamForm::small) return;
    writeBlockStreamF32(stream, vertex.lightmapUv.x);
    writeBlockStreamF32(stream, vertex.lightmapUv.y);
    writeBlockStreamU16(stream, vertex.mark);
    writeBlockStreamU16(stream, vertex.selectMark);
}

Vertex readVertex(BlockStreamReader& reader, ObjectStreamForm form) {
    Vertex vertex;
    vertex.localPosition = readBlockStreamVec3(reader);
    vertex.uv.x = readBlockStreamF32(reader);
    vertex.uv.y = readBlockStreamF32(reader);
    if (form == ObjectStreamForm::small) return vertex;
    vertex.lightmapUv.x = readBlockStreamF32(reader);
    vertex.lightmapUv.y = readBlockStreamF32(reader);
    vertex.mark = readBlockStreamU16(reader);
    vertex.selectMark = readBlockStreamU16(reader);
    return vertex;
}

void writeFace(BlockStream& stream, const Face& face, ObjectStreamForm form) {
    for (const uint32_t index : face.indices)
        writeBlockStreamU16(stream, static_cast<uint16_t>(index));
    if (form == ObjectStreamForm::small) return;
    writeBlockStreamU16(stream, static_cast<uint16_t>(face.tag));
    writeBlockStreamU16(stream, face.group);
    writeBlockStreamU16(stream, static_cast<uint16_t>(face.texture));
    writeBlockStreamU16(stream, static_cast<uint16_t>(face.texture2));
    writeBlockStreamU32(stream, face.lightmap);
    writeBlockStreamU32(stream, face.lightmapCell);
    writeBlockStreamU16(stream, face.selectMark);
    writeBlockStreamU16(stream, face.edgeMark);
}

Face readFace(BlockStreamReader& reader, ObjectStreamForm form) {
    Face face;
    for (uint32_t& index : face.indices) index = readBlockStreamU16(reader);
    if (form == ObjectStreamForm::small) return face;
    face.tag = readBlockStreamU16(reader);
    face.group = readBlockStreamU16(reader);
    face.texture = static_cast<int16_t>(readBlockStreamU16(reader));
    face.texture2 = static_cast<int16_t>(readBlockStreamU16(reader));
    face.lightmap = readBlockStreamU32(reader);
    face.lightmapCell = readBlockStreamU32(reader);
    face.selectMark = static_cast<uint8_t>(readBlockStreamU16(reader));
    face.edgeMark = static_cast<uint8_t>(readBlockStreamU16(reader));
    return face;
}

bool isFinite(Vec3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

} // namespace

Result<void> writeObjectStream(const Object& object, BlockStream& stream, ObjectStreamForm form) {
    if (object.vertexCount() > 65536)
        return refused("the object has more vertices than its stream can name");

    writeBlockStreamU32(stream, version);
    writeBlockStreamU32(stream, object.vertexCount());
    writeBlockStreamU32(stream, object.faceCount());
    writeBlockStreamU32(stream, object.frameCount());
    writeBlockStreamU32(stream, !object.deformVectorsA.empty());
    writeBlockStreamU32(stream, !object.deformVectorsB.empty());
    writeBlockStreamVec3(stream, object.position);
    writeBlockStreamVec3(stream, object.rotation);
    writeBlockStreamU32(stream, object.envMapping != 0);
    writeName(stream, object.name);
    writeBlockStreamU32(stream, object.planeCount);
    for (const Vec4& plane : object.planes) {
        writeBlockStreamVec3(stream, {plane.x, plane.y, plane.z});
        writeBlockStreamF32(stream, plane.w);
    }
    for (const int32_t light : object.lightIndices)
        writeBlockStreamU32(stream, static_cast<uint32_t>(light));
    writeBlockStreamU32(stream, object.attribute);
    writeBlockStreamU32(stream, object.reflectionFlag);
    writeBlockStreamU32(stream, static_cast<uint32_t>(object.cellIndex));

    const std::string text = storedText(object);
    writeBlockStreamU32(stream, text.empty() ? noText : static_cast<uint32_t>(text.size()));
    for (const char character : text) writeBlockStreamU8(stream, static_cast<uint8_t>(character));

    for (const Vertex& vertex : object.vertices) writeVertex(stream, vertex, form);
    for (const Face& face : object.faces) writeFace(stream, face, form);
    for (const MorphFrame& frame : object.morphFrames) {
        for (const MorphVertex& vertex : frame.vertices) {
            writeBlockStreamVec3(stream, vertex.position);
            if (form == ObjectStreamForm::full) writeBlockStreamVec3(stream, vertex.normal);
        }
    }
    return {};
}

Result<Object> readObjectStream(BlockStreamReader& reader, ObjectStreamForm form) {
    if (readBlockStreamU32(reader) != version) return refused("not an object of a known version");
    const uint64_t vertexCount = readBlockStreamU32(reader);
    const uint64_t faceCount = readBlockStreamU32(reader);
    const uint64_t frameCount = readBlockStreamU32(reader);
    const bool deformA = readBlockStreamU32(reader) != 0;
    const bool deformB = readBlockStreamU32(reader) != 0;

    Object object;
    object.position = readBlockStreamVec3(reader);
    object.rotation = readBlockStreamVec3(reader);
    object.envMapping = readBlockStreamU32(reader) != 0;
    object.name = readName(reader);
    object.planeCount = readBlockStreamU32(reader);
    for (Vec4& plane : object.planes) {
        const Vec3 normal = readBlockStreamVec3(reader);
        plane = {normal.x, normal.y, normal.z, readBlockStreamF32(reader)};
    }
    readBlockStreamBytes(reader, object.lightIndices.size() * 4);
    object.attribute = readBlockStreamU32(reader);
    object.reflectionFlag = readBlockStreamU32(reader);
    readBlockStreamU32(reader); // the cell
    const uint32_t textSize = readBlockStreamU32(reader);
    const ByteView text = readBlockStreamBytes(reader, textSize == noText ? 0 : textSize);

    if (object.planeCount > object.planes.size() || frameCount > maxMorphFrames)
        return refused("the object has more planes or frames than there can be");
    const RecordSizes sizes = sizesOf(form);
    // Both factors are small enough for 64 bits once the vertices themselves fit.
    if (reader.failed || vertexCount * sizes.vertex > reader.left() ||
        vertexCount * sizes.vertex + faceCount * sizes.face +
                frameCount * vertexCount * sizes.morphVertex >
            reader.left())
        return refused("the object is cut off");
    if (!isFinite(object.position) || !isFinite(object.rotation))
        return refused("the object lies nowhere");

    object.vertices.reserve(vertexCount);
    for (uint64_t i = 0; i < vertexCount; ++i) {
        object.vertices.push_back(readVertex(reader, form));
        if (!isFinite(object.vertices.back().localPosition))
            return refused("a vertex of the object lies nowhere");
    }
    object.faces.reserve(faceCount);
    for (uint64_t i = 0; i < faceCount; ++i) {
        object.faces.push_back(readFace(reader, form));
        for (const uint32_t index : object.faces.back().indices)
            if (index >= vertexCount) return refused("a face of the object has no such vertex");
    }
    object.morphFrames.resize(frameCount);
    for (MorphFrame& frame : object.morphFrames) {
        frame.vertices.resize(vertexCount);
        for (MorphVertex& vertex : frame.vertices) {
            vertex.position = readBlockStreamVec3(reader);
            if (form == ObjectStreamForm::full) vertex.normal = readBlockStreamVec3(reader);
            if (!isFinite(vertex.position) || !isFinite(vertex.normal))
                return refused("a frame of the object has a vertex that lies nowhere");
        }
    }
    setStoredText(object, {text.begin(), text.end()});
    if (deformA) object.deformVectorsA.resize(vertexCount);
    if (deformB) object.deformVectorsB.resize(vertexCount);
    computeObjectNormals(object);
    return object;
}

Result<Object> readPackedObject(BlockStreamReader& reader) {
    const auto content = unpackObjectBlock(reader);
    if (!content) return content.refusal();
    BlockStreamReader inside{*content};
    readBlockStreamBytes(inside, 8);
    return readObjectStream(inside);
}

} // namespace korvane
