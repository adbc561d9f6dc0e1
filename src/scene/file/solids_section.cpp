// The solids of world objects that were joined to others. The section stands behind all others, and
// its word in the header is one that older programs never read: they stop before it.
#include <algorithm>

#include "core/mesh_limits.h"
#include "core/object_kinds.h"
#include "core/point3.h"
#include "core/position_quantiser.h"
#include "core/vector_stream.h"
#include "modelling/object_solids.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

constexpr size_t faceSize = 3 * sizeof(uint32_t);

// Bits of the first byte of a record.
enum SolidFlags : uint8_t { cutsInEveryBoolean = 1, isGuessed = 2, isTheMeshItself = 4 };

// The packed forms round the corners of meshes. Those of rooms that are still whole go back to
// their places too, or no floor would lie in one plane with that of another room; but a mesh of
// many faces would take more room than the rounding saves.
constexpr size_t mostFacesTwice = 100, mostPlanes = 200;

bool isStoredTwice(const SceneObject& object, const SceneFileHeader& header) {
    return header.geometryPacking != unquantised && object.attribute == kindInterior &&
           object.morphFrames.empty() && !object.faces.empty() &&
           object.faces.size() <= mostFacesTwice;
}

struct Plane {
    Point3 normal;
    double distance;
    double heightOf(Point3 p) const { return dotPoint3(normal, p) - distance; }
};

std::vector<Plane> planesOf(const Object& solid) {
    std::vector<Plane> planes;
    for (const Face& face : solid.faces) {
        const auto corner = [&](int k) { return toPoint3(solid.corner(face, k).localPosition); };
        const Point3 normal =
            normalizePoint3(crossPoint3(corner(1) - corner(0), corner(2) - corner(0)));
        const Plane plane{normal, dotPoint3(normal, corner(0))};
        const auto isSame = [&](const Plane& other) {
            return dotPoint3(other.normal, normal) > 1 - 1e-9 &&
                   std::abs(other.heightOf(corner(0))) < 1e-6;
        };
        if (dotPoint3(normal, normal) > 0 && std::ranges::none_of(planes, isSame))
            planes.push_back(plane);
        if (planes.size() > mostPlanes) return {}; // no room, but a landscape or a ball
    }
    return planes;
}

// What lay in a plane of the solid goes back there.
void returnToPlanes(Object& object, const Object& solid) {
    const auto box = PositionQuantiser::around(object.vertices, &Vertex::localPosition);
    const Vec3 step = (box.high - box.low) * (1.01f / PositionQuantiser::steps);
    const std::vector<Plane> planes = planesOf(solid);
    std::vector<const Plane*> near;
    for (Vertex& vertex : object.vertices) {
        Point3 place = toPoint3(vertex.localPosition);
        near.clear();
        for (const Plane& plane : planes) {
            double reach = 1e-6;
            for (int axis = 0; axis < 3; ++axis)
                reach += std::abs(plane.normal[axis]) * double(step[axis]);
            if (std::abs(plane.heightOf(place)) <= reach) near.push_back(&plane);
        }
        constexpr int rounds = 8; // one is enough for planes at right angles
        for (int round = 0; round < rounds; ++round)
            for (const Plane* plane : near) place = place - plane->normal * plane->heightOf(place);
        vertex.localPosition = toVec3(place);
    }
    measureLoadedObject(object);
}

void writeSolid(BlockStream& out, const Object& solid) {
    writeBlockStreamU32(out, solid.vertexCount());
    for (const Vertex& vertex : solid.vertices) writeFiniteVec3(out, vertex.localPosition);
    writeBlockStreamU32(out, solid.faceCount());
    for (const Face& face : solid.faces)
        for (const uint32_t index : face.indices) writeBlockStreamU32(out, index);
}

Result<Object> readSolid(BlockStreamReader& in) {
    Object solid;
    solid.vertices.resize(readBlockStreamCount(in, sizeof(Vec3), maxMeshVertices));
    for (Vertex& vertex : solid.vertices) vertex.localPosition = readFiniteVec3(in);
    solid.faces.resize(readBlockStreamCount(in, faceSize, maxMeshFaces));
    for (Face& face : solid.faces)
        for (uint32_t& index : face.indices) {
            index = readBlockStreamU32(in);
            if (index >= solid.vertices.size())
                return refused("a face names a corner that is not there");
        }
    if (solid.faces.empty()) return refused("one has no faces");
    return solid;
}

} // namespace

Result<void> writeSolids(SceneWriting& writing) {
    BlockStream block;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        for (uint32_t number = 0; number < list->size(); ++number) {
            const SceneObject& object = *(*list)[number];
            int flags = isTheMeshItself;
            if (object.solid)
                flags = (object.cutsAsSolid ? cutsInEveryBoolean : 0) |
                        (isGuess(*object.solid) ? isGuessed : 0);
            else if (list != &writing.scene.worldObjects || !isStoredTwice(object, writing.header))
                continue;
            writeBlockStreamU32(block, number);
            writeBlockStreamU8(block, static_cast<uint8_t>(flags));
            writeSolid(block, object.solid ? *object.solid : object);
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readSolids(SceneReading& reading) {
    const auto readList = [&](BlockStreamReader& in, const ObjectList& list) -> Result<void> {
        for (uint32_t number; (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
            SceneObject* object = findObject(list, static_cast<int>(number));
            if (!object) return refused("they name an object that is not there");
            const uint8_t flags = readBlockStreamU8(in);
            Result<Object> solid = readSolid(in);
            if (!solid) return solid.refusal();
            if (reading.header.geometryPacking != unquantised) returnToPlanes(*object, *solid);
            if (flags & isTheMeshItself) continue;
            if (flags & isGuessed) markAsGuess(*solid);
            object->cutsAsSolid = flags & cutsInEveryBoolean;
            object->solid = std::make_shared<const Object>(*std::move(solid));
        }
        return {};
    };
    return reading.inPackedBlock([&](BlockStreamReader& in) {
        const auto world = readList(in, reading.file.worldObjects);
        return world ? readList(in, reading.file.addedObjects) : world;
    });
}

void guessSolids(SceneReading& reading) {
    const ObjectList& rooms = reading.file.worldObjects;
    reading.work.forEach(rooms.size(), [&](size_t i) { rooms[i]->solid = guessSolid(*rooms[i]); });
}

} // namespace korvane
