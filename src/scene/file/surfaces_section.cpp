// What the object sections have no room for: the transparent faces of added objects, normals that
// do not follow from the faces, such as those over the seams of a texture, and in backups which
// objects mirror an environment. Older programs stop before it, as before the solids.
#include <algorithm>
#include <cmath>

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/selection.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

// Bits of the first byte of a record.
enum SurfaceFlags : uint8_t { hasBlending = 1, hasNormals = 2, mirrorsEnvironment = 4 };

constexpr float normalSteps = 32767;
constexpr size_t normalSize = 3 * sizeof(uint16_t);

// Of the shape in which the object will be opened, then of each frame.
std::vector<Vec3> normalsOf(const Object& object) {
    std::vector<Vec3> normals;
    normals.reserve(size_t(object.vertexCount()) * (1 + object.frameCount()));
    if (object.morphFrames.empty())
        for (const Vertex& vertex : object.vertices) normals.push_back(vertex.normal);
    else
        for (const MorphVertex& vertex : object.morphFrames.front().vertices)
            normals.push_back(vertex.normal);
    for (const MorphFrame& frame : object.morphFrames)
        for (const MorphVertex& vertex : frame.vertices) normals.push_back(vertex.normal);
    return normals;
}

// As the reader of the mesh finds them.
std::vector<Vec3> foundNormalsOf(const Object& object) {
    if (object.morphFrames.empty()) return vertexNormals(object.faces, positionsOf(object));
    std::vector<Vec3> normals(object.vertexCount());
    for (const MorphFrame& frame : object.morphFrames) {
        std::vector<Vec3> positions;
        for (const MorphVertex& vertex : frame.vertices) positions.push_back(vertex.position);
        const std::vector<Vec3> found = vertexNormals(object.faces, positions);
        normals.insert(normals.end(), found.begin(), found.end());
    }
    std::copy_n(normals.begin() + object.vertexCount(), object.vertexCount(), normals.begin());
    return normals;
}

bool looksDifferent(Vec3 a, Vec3 b) {
    constexpr float visible = 0.01f;
    return lengthVec3(a - b) > visible;
}

// A smoothed mesh shows at its first seam that the reader finds others, long before all are found.
bool differEarly(const Object& object) {
    if (!object.morphFrames.empty()) return false;
    const std::span<const Face> faces(object.faces);
    const size_t early = faces.size() / 16;
    std::vector<uint8_t> isUsedLater(object.vertexCount());
    for (const Face& face : faces.subspan(early))
        for (const uint32_t vertex : face.indices) isUsedLater[vertex] = 1;
    uint32_t end = 0;
    for (const Face& face : faces.first(early))
        end = std::max(end, std::ranges::max(face.indices) + 1);
    const std::vector<Vec3> positions = positionsOf(object);
    const std::vector<Vec3> found =
        vertexNormals(faces.first(early), std::span(positions).first(end));
    for (size_t i = 0; i < found.size(); ++i)
        if (!isUsedLater[i] && looksDifferent(object.vertices[i].normal, found[i])) return true;
    return false;
}

// Empty when the reader of the mesh finds them too. A backup has them all, since to compare them
// would keep the user waiting.
std::vector<Vec3> normalsToStore(const Object& object, bool inBackup) {
    const auto isThere = [](const Vec3& normal) { return dotVec3(normal, normal) > 0.25f; };
    std::vector<Vec3> normals = normalsOf(object);
    if (std::ranges::all_of(normals, isThere) && (inBackup || differEarly(object))) return normals;
    const std::vector<Vec3> found = foundNormalsOf(object);
    bool differ = inBackup;
    for (size_t i = 0; i < normals.size(); ++i) {
        if (!isThere(normals[i])) normals[i] = found[i]; // frames may lack theirs
        differ |= looksDifferent(normals[i], found[i]);
    }
    if (!differ) normals.clear();
    return normals;
}

// Empty when the sections before hold all of it. Frames of world objects are smoothed by their
// reader, and its meshes know their blending.
Bytes surfaceOf(const SceneObject& object, bool ofWorld, bool inBackup) {
    std::vector<Vec3> normals;
    if (!ofWorld || object.morphFrames.empty()) normals = normalsToStore(object, inBackup);
    uint8_t flags = normals.empty() ? 0 : hasNormals;
    if (!ofWorld && std::ranges::any_of(object.faces, isTransparent)) flags |= hasBlending;
    if (inBackup && object.envMapping) flags |= mirrorsEnvironment;
    if (flags == 0) return {};

    BlockStream out;
    out.bytes.reserve(1 + object.faces.size() + normals.size() * normalSize);
    writeBlockStreamU8(out, flags);
    if (flags & hasBlending)
        for (const Face& face : object.faces) writeBlockStreamU8(out, face.selectMark);
    const size_t start = out.bytes.size();
    out.bytes.resize(start + normals.size() * normalSize);
    uint8_t* to = out.bytes.data() + start;
    for (const Vec3& normal : normals)
        for (const float value : {normal.x, normal.y, normal.z}) {
            const double steps = std::clamp(value, -1.0f, 1.0f) * normalSteps;
            const int word = int(steps + std::copysign(0.5, steps)); // as lround, without a call
            *to++ = uint8_t(word);
            *to++ = uint8_t(word >> 8);
        }
    return std::move(out.bytes);
}

Vec3 readNormal(const uint8_t*& from) {
    const auto next = [&] {
        from += 2;
        return float(int16_t(from[-2] | from[-1] << 8)) / normalSteps;
    };
    const float x = next(), y = next();
    return {x, y, next()};
}

struct Record {
    SceneObject* object;
    ByteView normals; // of all vertices, or none
};

// All but the normals, which take longer.
Record readSurface(BlockStreamReader& in, SceneObject& object) {
    const uint8_t flags = readBlockStreamU8(in);
    if (flags & mirrorsEnvironment) object.envMapping = 1;
    if (flags & hasBlending)
        for (Face& face : object.faces) face.selectMark = readBlockStreamU8(in);
    const size_t normals =
        flags & hasNormals ? size_t(object.vertexCount()) * (1 + object.frameCount()) : 0;
    return {&object, readBlockStreamBytes(in, normals * normalSize)};
}

void readNormals(const Record& record) {
    SceneObject& object = *record.object;
    if (record.normals.empty()) return;
    const uint8_t* from = record.normals.data();
    const Matrix4 turn = composePlacement(object).normals;
    for (Vertex& vertex : object.vertices) {
        vertex.normal = readNormal(from);
        vertex.worldNormal = transformDirectionMatrix4(vertex.normal, turn);
    }
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) vertex.normal = readNormal(from);
}

} // namespace

Result<void> writeSurfaces(SceneWriting& writing) {
    BlockStream block;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        std::vector<Bytes> surfaces(list->size());
        const bool ofWorld = list == &writing.scene.worldObjects;
        const bool inBackup = writing.options.form == SceneForm::backup;
        writing.work.forEach(list->size(), [&](size_t i) {
            surfaces[i] = surfaceOf(*(*list)[i], ofWorld, inBackup);
        });
        size_t size = block.bytes.size() + 2 * sizeof(uint32_t);
        for (const Bytes& surface : surfaces) size += sizeof(uint32_t) + surface.size();
        block.bytes.reserve(size);
        for (uint32_t number = 0; number < list->size(); ++number) {
            if (surfaces[number].empty()) continue;
            writeBlockStreamU32(block, number);
            writeBlockStreamBytes(block, surfaces[number]);
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    if (writing.options.form == SceneForm::backup)
        writeStoredBlock(writing.out, block.bytes); // it must not keep the user waiting
    else
        writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readSurfaces(SceneReading& reading) {
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        std::vector<Record> records;
        for (const ObjectList* list : {&reading.file.worldObjects, &reading.file.addedObjects}) {
            int last = -1;
            for (uint32_t word; (word = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
                const auto number = static_cast<int>(word);
                SceneObject* object = findObject(*list, number);
                if (!object || number <= std::exchange(last, number))
                    return refused("they do not fit the objects");
                records.push_back(readSurface(in, *object));
            }
        }
        reading.work.forEach(records.size(), [&](size_t i) { readNormals(records[i]); });
        return {};
    });
}

} // namespace korvane
