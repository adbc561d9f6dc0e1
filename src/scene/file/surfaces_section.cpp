// What the object sections have no room for: the transparent faces of added objects, normals that
// do not follow from the faces, such as those over the seams of a texture, and in backups which
// objects mirror an environment. Older programs stop before it, as before the solids.
#include <algorithm>
#include <cmath>

#include "core/normals.h"
#include "core/selection.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

// Bits of the first byte of a record.
enum SurfaceFlags : uint8_t { hasBlending = 1, hasNormals = 2, mirrorsEnvironment = 4 };

constexpr float normalSteps = 32767;

// Of the shape that is shown, then of each frame.
std::vector<Vec3> normalsOf(const Object& object) {
    std::vector<Vec3> normals;
    for (const Vertex& vertex : object.vertices) normals.push_back(vertex.normal);
    for (const MorphFrame& frame : object.morphFrames)
        for (const MorphVertex& vertex : frame.vertices) normals.push_back(vertex.normal);
    return normals;
}

// Empty when the reader of the mesh finds them too.
std::vector<Vec3> normalsToStore(const Object& object) {
    constexpr float visible = 0.01f;
    Object opened = duplicateObject(object);
    computeFrameNormals(opened);
    const std::vector<Vec3> found = normalsOf(opened);
    std::vector<Vec3> normals = normalsOf(object);
    // An object with frames is opened in the shape of the first.
    if (!object.morphFrames.empty())
        std::copy_n(normals.begin() + object.vertexCount(), object.vertexCount(), normals.begin());
    bool differ = false;
    for (size_t i = 0; i < normals.size(); ++i) {
        if (!(lengthVec3(normals[i]) > 0.5f)) normals[i] = found[i]; // frames may lack theirs
        differ |= lengthVec3(normals[i] - found[i]) > visible;
    }
    if (!differ) normals.clear();
    return normals;
}

// Frames of world objects are smoothed by their reader, and its meshes know their blending.
struct Surface {
    std::vector<Vec3> normals;
    uint8_t flags = 0;
};

Surface surfaceOf(const SceneObject& object, bool ofWorld, bool inBackup) {
    Surface surface;
    if (!ofWorld || object.morphFrames.empty()) surface.normals = normalsToStore(object);
    if (!surface.normals.empty()) surface.flags |= hasNormals;
    if (!ofWorld && std::ranges::any_of(object.faces, isTransparent)) surface.flags |= hasBlending;
    if (inBackup && object.envMapping) surface.flags |= mirrorsEnvironment;
    return surface;
}

void writeSurface(BlockStream& out, const SceneObject& object, const Surface& surface) {
    writeBlockStreamU8(out, surface.flags);
    if (surface.flags & hasBlending)
        for (const Face& face : object.faces) writeBlockStreamU8(out, face.selectMark);
    for (const Vec3 normal : surface.normals)
        for (const float value : {normal.x, normal.y, normal.z}) {
            const float steps = std::clamp(value, -1.0f, 1.0f) * normalSteps;
            writeBlockStreamU16(out, uint16_t(std::lround(steps)));
        }
}

Vec3 readNormal(BlockStreamReader& in) {
    Vec3 normal;
    for (float* value : {&normal.x, &normal.y, &normal.z})
        *value = float(int16_t(readBlockStreamU16(in))) / normalSteps;
    return normal;
}

void readSurface(BlockStreamReader& in, Object& object) {
    const uint8_t flags = readBlockStreamU8(in);
    if (flags & mirrorsEnvironment) object.envMapping = 1;
    if (flags & hasBlending)
        for (Face& face : object.faces) face.selectMark = readBlockStreamU8(in);
    if (!(flags & hasNormals)) return;
    for (Vertex& vertex : object.vertices) vertex.normal = readNormal(in);
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) vertex.normal = readNormal(in);
    measureLoadedObject(object);
}

} // namespace

Result<void> writeSurfaces(SceneWriting& writing) {
    BlockStream block;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        std::vector<Surface> surfaces(list->size());
        const bool ofWorld = list == &writing.scene.worldObjects;
        const bool inBackup = writing.options.form == SceneForm::backup;
        writing.work.forEach(list->size(), [&](size_t i) {
            surfaces[i] = surfaceOf(*(*list)[i], ofWorld, inBackup);
        });
        for (uint32_t number = 0; number < list->size(); ++number) {
            if (surfaces[number].flags == 0) continue;
            writeBlockStreamU32(block, number);
            writeSurface(block, *(*list)[number], surfaces[number]);
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readSurfaces(SceneReading& reading) {
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        for (const ObjectList* list : {&reading.file.worldObjects, &reading.file.addedObjects})
            for (uint32_t number;
                 (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
                SceneObject* object = findObject(*list, static_cast<int>(number));
                if (!object) return refused("they name an object that is not there");
                readSurface(in, *object);
            }
        return {};
    });
}

} // namespace korvane
