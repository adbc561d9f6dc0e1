// The solids of world objects that were joined to others. The section stands behind all others, and
// its word in the header is one that older programs never read: they stop before it.
#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <set>

#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/point3.h"
#include "core/position_quantiser.h"
#include "core/vector_stream.h"
#include "modelling/lost_walls.h"
#include "modelling/object_solids.h"
#include "platform/parallel.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

constexpr size_t faceSize = 3 * sizeof(uint32_t);

// Bits of the first byte of a record.
enum SolidFlags : uint8_t {
    cutsInEveryBoolean = 1,
    isGuessed = 2,
    isTheMeshItself = 4,
    isOfSeveral = 8,
    closesHoles = 32
};

// A guess has lost the size of its room: it goes before all newer ones, for each part of the floors
// that such rooms had in common still lies in one of them.
constexpr float sizeOfGuess = std::numeric_limits<float>::max();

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
    return solid;
}

struct NewSolid {
    SceneObject* object;
    Object mesh;
    SolidState state;
};

// Before files had ranks, solids went by size, and those of equal rooms by their places.
void rankByPlace(std::vector<NewSolid>& solids) {
    const auto placeOf = [](const NewSolid& solid) {
        const Vec3 p = solid.object->position, r = solid.object->rotation,
                   c = computeBoundingBoxCentre(solid.mesh);
        return std::array{
            computeBoundingBoxVolume(solid.mesh), p.x, p.y, p.z, r.x, r.y, r.z, c.x, c.y, c.z};
    };
    std::ranges::stable_sort(solids, {}, placeOf);
    for (size_t i = 0; i < solids.size(); ++i) solids[i].state.rank.number = int32_t(i);
}

// Ranks go by the same order, but above all that this run of the program has had. Walls of one
// solid go on sharing theirs.
void giveSolids(std::vector<NewSolid> solids) {
    // Files may hold one without faces, which would cut nothing.
    std::erase_if(solids, [](const NewSolid& solid) { return solid.mesh.faces.empty(); });
    std::ranges::stable_sort(solids, {}, [](const NewSolid& solid) { return solid.state.rank; });
    SolidRank last;
    int32_t number = 0;
    for (auto& [object, mesh, state] : solids) {
        if (number == 0 || state.rank != last) number = nextSolidNumber();
        last = state.rank;
        state.rank.number = number;
        object->solid = std::make_shared<const Solid>(std::move(mesh), state);
    }
}

std::vector<SolidRank> ranksInOrder(const Scene& scene) {
    std::vector<SolidRank> ranks;
    for (const ObjectList* list : {&scene.worldObjects, &scene.addedObjects})
        for (const auto& object : *list)
            if (object->solid) ranks.push_back(object->solid->rank);
    std::ranges::sort(ranks);
    ranks.erase(std::unique(ranks.begin(), ranks.end()), ranks.end());
    return ranks;
}

// Older files have only the places of the corners.
void takeTextures(const SceneFile& file) {
    for (const ObjectList* list : {&file.worldObjects, &file.addedObjects})
        for (const auto& object : *list) {
            if (!object->solid || object->faces.empty()) continue;
            Object mesh = copyWholeObject(object->solid->mesh());
            takeTexturesOf(*object, mesh);
            object->solid = std::make_shared<const Solid>(std::move(mesh), *object->solid,
                                                          object->solid->openings);
        }
}

} // namespace

Result<void> writeSolids(SceneWriting& writing) {
    const ObjectList& rooms = writing.scene.worldObjects;
    // After an edit of a whole level, many are still to be made.
    parallelFor(rooms.size(), [&](size_t i) {
        if (rooms[i]->solid) static_cast<void>(rooms[i]->solid->mesh());
    });
    const std::vector<SolidRank> inOrder = ranksInOrder(writing.scene);
    BlockStream block, ranks;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        for (uint32_t number = 0; number < list->size(); ++number) {
            const SceneObject& object = *(*list)[number];
            int flags = isTheMeshItself;
            const bool hasSolid = object.solid && !object.solid->mesh().faces.empty();
            if (hasSolid) {
                const Solid& solid = *object.solid;
                flags = (object.cutsAsSolid ? cutsInEveryBoolean : 0) |
                        (solid.rank.size == sizeOfGuess ? isGuessed : 0) |
                        (solid.isMixed ? isOfSeveral : 0) |
                        (solid.keepsHoles || solid.openings ? 0 : closesHoles);
                writeBlockStreamFinite(ranks, solid.rank.size);
                const auto place = std::ranges::lower_bound(inOrder, solid.rank);
                writeBlockStreamU32(ranks, uint32_t(place - inOrder.begin()));
            } else if (list != &writing.scene.worldObjects ||
                       !isStoredTwice(object, writing.header)) {
                continue;
            }
            writeBlockStreamU32(block, number);
            writeBlockStreamU8(block, static_cast<uint8_t>(flags));
            writeSolid(block, hasSolid ? object.solid->mesh() : object);
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    // Older programs stop before the ranks.
    block.bytes.insert(block.bytes.end(), ranks.bytes.begin(), ranks.bytes.end());
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readSolids(SceneReading& reading) {
    std::vector<NewSolid> solids;
    const auto readList = [&](BlockStreamReader& in, const ObjectList& list) -> Result<void> {
        for (uint32_t number; (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
            SceneObject* object = findObject(list, static_cast<int>(number));
            if (!object) return refused("they name an object that is not there");
            const uint8_t flags = readBlockStreamU8(in);
            Result<Object> solid = readSolid(in);
            if (!solid) return solid.refusal();
            if (reading.header.geometryPacking != unquantised) returnToPlanes(*object, *solid);
            if (flags & isTheMeshItself) continue;
            object->cutsAsSolid = flags & cutsInEveryBoolean;
            const float size = flags & isGuessed ? sizeOfGuess : computeBoundingBoxVolume(*solid);
            const SolidState state{.rank = {.size = size},
                                   .isMixed = (flags & isOfSeveral) != 0,
                                   .keepsHoles = true}; // unless its joins follow
            solids.push_back({object, *std::move(solid), state});
        }
        return {};
    };
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        auto read = readList(in, reading.file.worldObjects);
        if (read) read = readList(in, reading.file.addedObjects);
        if (!read) return read;
        if (in.left() == 0) {
            rankByPlace(solids);
        } else {
            for (NewSolid& solid : solids) {
                solid.state.rank.size = readBlockStreamFinite(in);
                solid.state.rank.number = int32_t(readBlockStreamU32(in));
            }
        }
        while (in.left() > 0 &&
               !in.failed) { // of older files: tools that were cut out of their kind
            const uint32_t number = readBlockStreamU32(in);
            Result<Object> tool = readSolid(in);
            if (!tool) return tool.refusal();
            if (number >= solids.size()) return refused("they name a solid that is not there");
            solids[number].mesh = *std::move(tool);
            solids[number].state.isTurned = true;
        }
        giveSolids(std::move(solids));
        if (reading.header.openingsVersion == 0) takeTextures(reading.file);
        return read;
    });
}

namespace {

enum StateFlags : uint8_t {
    isSolidMixed = 1,
    isSolidReshaped = 2,
    isSolidTurned = 4,
    keepsItsHoles = 8
};

// The numbers of a run of the program go into the file as their places in order.
using Numbers = std::map<int32_t, int32_t>;

template <class States, class Change>
void forEachRank(States& states, const Change& change) {
    for (auto& state : states) {
        change(state.rank);
        for (auto& join : state.joins) change(join.partner);
    }
}

Numbers numbersOf(std::vector<SolidState>& states) {
    Numbers numbers{{0, 0}};
    forEachRank(states, [&](const SolidRank& rank) { numbers[rank.number], numbers[rank.copy]; });
    return numbers;
}

void renumber(std::vector<SolidState>& states, Numbers& numbers) {
    forEachRank(states, [&](SolidRank& rank) {
        rank.number = numbers[rank.number], rank.copy = numbers[rank.copy];
    });
}

void writeRank(BlockStream& out, const SolidRank& rank) {
    writeBlockStreamFinite(out, rank.size);
    writeBlockStreamU32(out, uint32_t(rank.number));
    writeBlockStreamU32(out, uint32_t(rank.copy));
}

SolidRank readRank(BlockStreamReader& in) {
    const float size = readBlockStreamFinite(in);
    const int32_t number = int32_t(readBlockStreamU32(in));
    return {size, number, int32_t(readBlockStreamU32(in))};
}

// The textures of a solid, and its joins.
void writeJoins(BlockStream& out, const Object& mesh, const SolidState& solid) {
    for (const Vertex& vertex : mesh.vertices) {
        writeBlockStreamFinite(out, vertex.uv.x);
        writeBlockStreamFinite(out, vertex.uv.y);
    }
    for (const Face& face : mesh.faces) {
        writeBlockStreamU16(out, uint16_t(face.texture));
        writeBlockStreamU16(out, uint16_t(face.texture2));
    }
    writeRank(out, solid.rank);
    writeBlockStreamU8(
        out,
        uint8_t((solid.isMixed ? isSolidMixed : 0) | (solid.isReshaped ? isSolidReshaped : 0) |
                (solid.isTurned ? isSolidTurned : 0) | (solid.keepsHoles ? keepsItsHoles : 0)));
    writeBlockStreamU32(out, uint32_t(solid.joins.size()));
    for (const Join& join : solid.joins) {
        writeRank(out, join.partner);
        writeBlockStreamU8(out, uint8_t(join.role));
        for (const Vec3 place :
             {join.centre, join.rotation, join.partnerCentre, join.partnerRotation})
            writeFiniteVec3(out, place);
    }
}

Result<SolidState> readJoins(BlockStreamReader& in, Object& mesh) {
    for (Vertex& vertex : mesh.vertices) {
        vertex.uv.x = readBlockStreamFinite(in);
        vertex.uv.y = readBlockStreamFinite(in);
    }
    for (Face& face : mesh.faces) {
        face.texture = int16_t(readBlockStreamU16(in));
        face.texture2 = int16_t(readBlockStreamU16(in));
    }
    SolidState state{.rank = readRank(in)};
    const uint8_t flags = readBlockStreamU8(in);
    state.isMixed = flags & isSolidMixed;
    state.isReshaped = flags & isSolidReshaped;
    state.isTurned = flags & isSolidTurned;
    state.keepsHoles = flags & keepsItsHoles;
    constexpr size_t joinSize = 61;
    state.joins.resize(readBlockStreamCount(in, joinSize, maxMeshFaces));
    for (Join& join : state.joins) {
        join.partner = readRank(in);
        const uint8_t role = readBlockStreamU8(in);
        if (role > uint8_t(Join::Role::tool)) return refused("a join is of no known kind");
        join.role = Join::Role(role);
        for (Vec3* place :
             {&join.centre, &join.rotation, &join.partnerCentre, &join.partnerRotation})
            *place = readFiniteVec3(in);
    }
    return state;
}

} // namespace

bool hasOpenings(const SceneObject& object) {
    return object.solid && !object.solid->mesh().faces.empty();
}

Result<void> writeOpenings(SceneWriting& writing) {
    BlockStream block, joins;
    std::vector<const Object*> meshes;
    std::vector<SolidState> states;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        for (uint32_t number = 0; number < list->size(); ++number) {
            if (!hasOpenings(*(*list)[number])) continue;
            const Solid& solid = *(*list)[number]->solid;
            meshes.push_back(&solid.mesh());
            states.push_back(solid);
            if (!solid.openings) continue;
            writeBlockStreamU32(block, number);
            writeSolid(block, solid.openings->mesh());
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    // Of partners that are gone, nothing follows any more.
    std::set<int32_t> there;
    for (const SolidState& state : states) there.insert(state.rank.number);
    for (SolidState& state : states)
        std::erase_if(state.joins,
                      [&](const Join& join) { return !there.contains(join.partner.number); });
    Numbers numbers = numbersOf(states);
    int32_t place = 0;
    for (auto& [number, itsPlace] : numbers) itsPlace = number == 0 ? 0 : ++place;
    renumber(states, numbers);
    for (size_t i = 0; i < states.size(); ++i) writeJoins(joins, *meshes[i], states[i]);
    // Older programs stop before the joins.
    block.bytes.insert(block.bytes.end(), joins.bytes.begin(), joins.bytes.end());
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readOpenings(SceneReading& reading) {
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        const std::array lists{&reading.file.worldObjects, &reading.file.addedObjects};
        for (const ObjectList* list : lists) {
            for (uint32_t number;
                 (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
                SceneObject* object = findObject(*list, static_cast<int>(number));
                if (!object || !object->solid)
                    return refused("they name an object without a solid");
                Result<Object> walls = readSolid(in);
                if (!walls) return walls.refusal();
                object->solid = std::make_shared<const Solid>(
                    *object->solid, *object->solid,
                    std::make_shared<const Solid>(*std::move(walls), SolidState()));
            }
        }
        if (in.left() == 0) return takeTextures(reading.file), Result<void>();
        std::vector<SceneObject*> objects;
        std::vector<SolidState> states;
        for (const ObjectList* list : lists)
            for (const auto& object : *list) {
                if (!object->solid) continue;
                Object mesh = copyWholeObject(object->solid->mesh());
                auto state = readJoins(in, mesh);
                if (!state) return state.refusal();
                object->solid =
                    std::make_shared<const Solid>(std::move(mesh), *state, object->solid->openings);
                objects.push_back(object.get());
                states.push_back(*std::move(state));
            }
        Numbers numbers = numbersOf(states);
        for (auto& [place, number] : numbers) number = place == 0 ? 0 : nextSolidNumber();
        renumber(states, numbers);
        for (size_t i = 0; i < objects.size(); ++i)
            objects[i]->solid = std::make_shared<const Solid>(*objects[i]->solid, states[i],
                                                              objects[i]->solid->openings);
        return {};
    });
}

void guessSolids(SceneReading& reading) {
    const ObjectList& rooms = reading.file.worldObjects;
    std::vector<std::optional<Object>> guesses(rooms.size());
    reading.work.forEach(rooms.size(), [&](size_t i) {
        if (rooms[i]->attribute == kindInterior) guesses[i] = guessSolid(*rooms[i]);
    });
    std::vector<NewSolid> solids;
    for (size_t i = 0; i < rooms.size(); ++i)
        if (guesses[i])
            solids.push_back(
                {rooms[i].get(),
                 *std::move(guesses[i]),
                 {.rank = {.size = sizeOfGuess}, .keepsHoles = true}}); // some were deleted
    rankByPlace(solids);
    giveSolids(std::move(solids));
    takeTextures(reading.file);
}

} // namespace korvane
