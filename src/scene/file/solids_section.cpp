// The solids of objects that were joined to others, and their joins. These sections stand behind
// all others, and what announces them in the header is never read by older programs: they stop
// before.
#include <algorithm>
#include <array>
#include <limits>
#include <map>
#include <numeric>
#include <set>

#include "core/mesh_arrays.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/point3.h"
#include "core/point_grid.h"
#include "core/position_quantiser.h"
#include "core/vector_stream.h"
#include "modelling/lost_walls.h"
#include "platform/parallel.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

// In the file.
constexpr size_t faceSize = 3 * sizeof(uint32_t), rankSize = 8, mappingSize = 8, texturesSize = 4,
                 joinSize = rankSize + 1 + 4 * sizeof(Vec3);

// Bits of the first byte of a record.
enum SolidFlags : uint8_t {
    cutsInEveryBoolean = 1,
    isTheMeshItself = 4,
    isOfSeveral = 8,
    isReshaped = 16,
    closesAgain = 32,
    isBevelled = 128
};

// The packed forms round the corners of meshes. Those of rooms that are still whole go back to
// their places too, or no floor would lie in one plane with that of another room; but a mesh of
// many faces would take more room than the rounding saves.
constexpr size_t mostFacesTwice = 100, mostWalls = 2000, mostCorners = 500;

bool isStoredTwice(const SceneObject& object, const SceneFileHeader& header) {
    return header.geometryPacking != unquantised && object.attribute == kindInterior &&
           object.morphFrames.empty() && !object.faces.empty() &&
           object.faces.size() <= mostFacesTwice;
}

Vec3 stepOfRounding(const Object& object) {
    const auto box = PositionQuantiser::around(object.vertices, &Vertex::localPosition);
    return (box.high - box.low) * (1.01f / PositionQuantiser::steps);
}

// Of solids, in their places.
class Walls {
public:
    explicit Walls(const std::vector<StoredSolid>& solids) {
        std::vector<Box3> boxes;
        size_t cornerCount = 1;
        for (const StoredSolid& solid : solids) {
            cornerCount += solid.object->vertices.size();
            if (solid.mesh.faces.size() > mostWalls) continue; // no room, but a landscape or a ball
            const MeetingFrame frame(*solid.object, {});
            for (const Face& face : solid.mesh.faces) {
                std::array<Point3, 3> corners;
                Box3& box = boxes.emplace_back();
                for (int k = 0; k < 3; ++k) {
                    corners[k] = frame.fromLocal(solid.mesh.corner(face, k).localPosition);
                    box.include(corners[k]);
                }
                const Point3 normal =
                    normalizePoint3(crossPoint3(corners[1] - corners[0], corners[2] - corners[0]));
                walls_.push_back({normal, corners[0]});
            }
        }
        std::vector<uint32_t> numbers(boxes.size());
        std::iota(numbers.begin(), numbers.end(), 0);
        tree_ = BoxTree(boxes, std::move(numbers));
        // A small file could hold thousands in one place, and a million corners there.
        constexpr size_t mostAtCorner = 1000, mostOfAll = 50'000'000;
        most_ = std::min(mostAtCorner, mostOfAll / cornerCount);
    }

    // Gives visit(wall) those that come as near as that.
    template <class Visit>
    void visitNear(Point3 place, double distance, Visit visit) const {
        size_t count = 0;
        Box3 box;
        box.include(place, distance);
        tree_.visitWhere([&](const Box3& other) { return count < most_ && other.touches(box); },
                         [&](uint32_t i) {
                             ++count;
                             if (std::abs(walls_[i].heightOf(place)) <= distance) visit(walls_[i]);
                         });
    }

private:
    std::vector<Plane> walls_;
    BoxTree tree_;
    size_t most_; // that a corner is brought back to
};

// What lay in the plane of a wall goes back there: the edge of a doorway lies in one of its room
// and one of the door.
void returnToWalls(Object& object, const Walls& walls) {
    const Vec3 step = stepOfRounding(object);
    const MeetingFrame frame(object, {});
    // A damaged placement is no number, or so far away that all corners would fall into one.
    if (!(lengthVec3(frame.toLocal(frame.fromLocal(step)) - step) <= lengthVec3(step) / 2)) return;
    const auto returned = [&](Point3 place) {
        std::vector<const Plane*> near;
        walls.visitNear(place, lengthVec3(step), [&](const Plane& wall) {
            const Vec3 normal = frame.directionToLocal(wall.normal);
            double reach = 1e-6;
            for (int axis = 0; axis < 3; ++axis)
                reach += std::abs(double(normal[axis])) * double(step[axis]);
            if (std::abs(wall.heightOf(place)) <= reach) near.push_back(&wall);
        });
        // One round is enough for planes at right angles, and no room has many more at one corner.
        constexpr size_t mostRounds = 8, mostSteps = 256;
        const size_t rounds = std::clamp<size_t>(mostSteps / (near.size() + 1), 1, mostRounds);
        for (size_t round = 0; round < rounds; ++round)
            for (const Plane* wall : near) place = place - wall->normal * wall->heightOf(place);
        return place;
    };
    parallelForRanges(object.vertices.size(), 1024, [&](size_t begin, size_t end) {
        std::map<std::array<float, 3>, Vec3> known; // a corner has a vertex for each of its walls
        for (size_t i = begin; i < end; ++i) {
            Vec3& place = object.vertices[i].localPosition;
            const auto [same, isNew] = known.try_emplace({place.x, place.y, place.z});
            if (isNew) same->second = frame.toLocal(returned(frame.fromLocal(place)));
            place = same->second;
        }
    });
}

// Or a hairline of wall would come back beside a doorway that stays open.
void returnToCorners(Object& object, const Object& openings) {
    const std::vector<Vec3> corners = positionsOf(openings);
    if (corners.empty() || corners.size() > mostCorners) return;
    const PointGrid grid(corners, lengthVec3(stepOfRounding(object)));
    for (Vertex& vertex : object.vertices) {
        const int32_t corner = grid.lowest(vertex.localPosition, uint32_t(corners.size()),
                                           [](uint32_t) { return true; });
        if (corner >= 0) vertex.localPosition = corners[corner];
    }
}

// Of the same mesh before it was rounded.
void takePlaces(Object& object, const Object& before) {
    if (object.vertexCount() != before.vertexCount()) return;
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        object.vertices[i].localPosition = before.vertices[i].localPosition;
    measureLoadedObject(object);
}

void undoRounding(const std::vector<StoredSolid>& solids, FileWork& work) {
    const Walls walls(solids);
    work.forEach(solids.size(), [&](size_t i) {
        returnToWalls(*solids[i].object, walls);
        returnToCorners(*solids[i].object, solids[i].openings);
        measureLoadedObject(*solids[i].object);
    });
}

void writeMesh(BlockStream& out, const Object& mesh) {
    writeBlockStreamU32(out, mesh.vertexCount());
    for (const Vertex& vertex : mesh.vertices) writeFiniteVec3(out, vertex.localPosition);
    writeBlockStreamU32(out, mesh.faceCount());
    for (const Face& face : mesh.faces)
        for (const uint32_t index : face.indices) writeBlockStreamU32(out, index);
}

Result<Object> readMesh(BlockStreamReader& in) {
    Object mesh;
    mesh.vertices.resize(readBlockStreamCount(in, sizeof(Vec3), maxMeshVertices));
    for (Vertex& vertex : mesh.vertices) vertex.localPosition = readFiniteVec3(in);
    mesh.faces.resize(readBlockStreamCount(in, faceSize, maxMeshFaces));
    for (Face& face : mesh.faces)
        for (uint32_t& index : face.indices) {
            index = readBlockStreamU32(in);
            if (index >= mesh.vertices.size())
                return refused("a face names a corner that is not there");
        }
    return mesh;
}

// read(object) for the records of both lists. The numbers only rise: an object that came again and
// again would be measured each time, and a small file could take days.
template <class Read>
Result<void> readRecords(BlockStreamReader& in, const SceneFile& file, const Read& read) {
    for (const ObjectList* list : {&file.worldObjects, &file.addedObjects}) {
        int last = -1;
        for (uint32_t word; (word = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
            const int number = static_cast<int>(word);
            SceneObject* object = findObject(*list, number);
            if (!object || number <= std::exchange(last, number))
                return refused("they name an object that is not there, or one twice");
            if (Result<void> done = read(*object); !done) return done;
        }
    }
    return {};
}

// --- Records in columns --------------------------------------------------------------------------

// Many are nearly alike, and pack to a tenth when their first bytes stand together, then all second
// ones.
void writeColumns(BlockStream& out, const BlockStream& records, size_t recordSize) {
    for (size_t column = 0; column < recordSize; ++column)
        for (size_t at = column; at < records.bytes.size(); at += recordSize)
            out.bytes.push_back(records.bytes[at]);
}

Bytes readColumns(BlockStreamReader& in, size_t count, size_t recordSize) {
    const ByteView columns = readBlockStreamBytes(in, count * recordSize);
    Bytes records;
    records.reserve(columns.size());
    for (size_t record = 0; record < columns.size() / recordSize; ++record)
        for (size_t column = 0; column < recordSize; ++column)
            records.push_back(columns[column * count + record]);
    return records;
}

// --- What a scene has ----------------------------------------------------------------------------

// One without faces would cut nothing.
const Solid* solidIn(const SceneObject& object) {
    return object.solid && !object.solid->mesh().faces.empty() ? object.solid.get() : nullptr;
}

const Object* openingsIn(const SceneObject& object) {
    const Solid* solid = solidIn(object);
    if (!solid || !solid->openings) return nullptr;
    const Object& walls = solid->openings->mesh();
    return walls.faces.empty() ? nullptr : &walls;
}

std::vector<const Solid*> solidsIn(const Scene& scene) {
    std::vector<const Solid*> solids;
    for (const ObjectList* list : {&scene.worldObjects, &scene.addedObjects})
        for (const auto& object : *list)
            if (const Solid* solid = solidIn(*object)) solids.push_back(solid);
    return solids;
}

// --- Ranks ---------------------------------------------------------------------------------------

// A file counts the numbers of its ranks from 1, as each run of the program gives others.
class RankNumbers {
public:
    explicit RankNumbers(const std::vector<const Solid*>& solids) {
        for (const Solid* solid : solids) {
            ranks_.insert(solid->rank);
            inFile_.insert({{solid->rank.number, 0}, {solid->rank.copy, 0}});
        }
        for (uint16_t next = 0; auto& [number, inFile] : inFile_) inFile = next++;
    }

    bool hold(const SolidRank& rank) const { return ranks_.contains(rank); }

    // Older programs read the two numbers as one, by which they sort.
    void write(BlockStream& out, const SolidRank& rank) const {
        writeBlockStreamFinite(out, rank.size);
        writeBlockStreamU16(out, inFile_.at(rank.copy));
        writeBlockStreamU16(out, inFile_.at(rank.number));
    }

private:
    std::set<SolidRank> ranks_;
    std::map<int32_t, uint16_t> inFile_{{0, 0}};
};

SolidRank readRank(BlockStreamReader& in) {
    SolidRank rank{.size = readBlockStreamFinite(in)};
    rank.copy = readBlockStreamU16(in);
    rank.number = readBlockStreamU16(in);
    return rank;
}

// --- What a file has -----------------------------------------------------------------------------

// Above all numbers that this run of the program has given, in the same order.
void renumber(std::vector<StoredSolid>& solids) {
    const auto forEachRank = [&](const auto& change) {
        for (StoredSolid& solid : solids) {
            change(solid.state.rank);
            for (Join& join : solid.state.joins) change(join.partner);
        }
    };
    std::vector<int32_t> numbers(UINT16_MAX + 2);
    forEachRank([&](SolidRank& rank) { numbers[rank.number] = numbers[rank.copy] = 1; });
    numbers[0] = 0;
    for (int32_t& number : numbers)
        if (number != 0) number = nextSolidNumber();
    forEachRank([&](SolidRank& rank) {
        rank.number = numbers[rank.number];
        rank.copy = numbers[rank.copy];
    });
}

} // namespace

Result<void> writeSolids(SceneWriting& writing) {
    const ObjectList& rooms = writing.scene.worldObjects;
    // After an edit of a whole level, many are still to be made.
    if (writing.header.joinsVersion != 0)
        writing.work.forEach(rooms.size(),
                             [&](size_t i) { static_cast<void>(openingsIn(*rooms[i])); });
    const RankNumbers numbers(solidsIn(writing.scene));
    BlockStream block, ranks;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        for (uint32_t number = 0; number < list->size(); ++number) {
            const SceneObject& object = *(*list)[number];
            int flags = isTheMeshItself;
            const Solid* solid = solidIn(object);
            if (solid) {
                flags = (object.cutsAsSolid ? cutsInEveryBoolean : 0) |
                        (solid->isMixed ? isOfSeveral : 0) | (solid->isReshaped ? isReshaped : 0) |
                        (solid->isBevelled ? isBevelled : 0) |
                        (openingsIn(object) ? 0 : closesAgain);
                numbers.write(ranks, solid->rank);
            } else if (list != &writing.scene.worldObjects ||
                       !isStoredTwice(object, writing.header)) {
                continue;
            }
            writeBlockStreamU32(block, number);
            writeBlockStreamU8(block, static_cast<uint8_t>(flags));
            writeMesh(block, solid ? solid->mesh() : object);
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    // The oldest programs stop before the ranks.
    writeBlockStreamBytes(block, ranks.bytes);
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readSolids(SceneReading& reading) {
    std::vector<StoredSolid>& solids = reading.solids;
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        const auto readSolid = [&](SceneObject& object) -> Result<void> {
            const uint8_t flags = readBlockStreamU8(in);
            Result<Object> mesh = readMesh(in);
            if (!mesh) return mesh.refusal();
            if (flags & isTheMeshItself) {
                takePlaces(object, *mesh);
                return {};
            }
            object.cutsAsSolid = flags & cutsInEveryBoolean;
            const float size = computeBoundingBoxVolume(*mesh);
            solids.push_back({.object = &object,
                              .mesh = *std::move(mesh),
                              .state = {.rank = {.size = size},
                                        .isMixed = (flags & isOfSeveral) != 0,
                                        .isReshaped = (flags & isReshaped) != 0,
                                        .isBevelled = (flags & isBevelled) != 0},
                              .staysOpen = (flags & closesAgain) == 0});
            return {};
        };
        if (auto read = readRecords(in, reading.file, readSolid); !read) return read;
        if (in.left() > 0)
            for (StoredSolid& solid : solids) solid.state.rank = readRank(in);
        return {};
    });
}

bool hasOpenings(const SceneObject& object) { return openingsIn(object) != nullptr; }

Result<void> writeOpenings(SceneWriting& writing) {
    BlockStream block;
    for (const ObjectList* list : {&writing.scene.worldObjects, &writing.scene.addedObjects}) {
        for (uint32_t number = 0; number < list->size(); ++number) {
            const Object* openings = openingsIn(*(*list)[number]);
            if (!openings) continue;
            writeBlockStreamU32(block, number);
            writeMesh(block, *openings);
        }
        writeBlockStreamU32(block, endOfRecords);
    }
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readOpenings(SceneReading& reading) {
    return reading.inPackedBlock([&](BlockStreamReader& in) {
        return readRecords(in, reading.file, [&](SceneObject& object) -> Result<void> {
            const auto solid = std::ranges::find(reading.solids, &object, &StoredSolid::object);
            if (solid == reading.solids.end())
                return refused("they name an object without a solid");
            Result<Object> openings = readMesh(in);
            if (!openings) return openings.refusal();
            solid->openings = *std::move(openings);
            return {};
        });
    });
}

bool hasSolid(const SceneObject& object) { return solidIn(object) != nullptr; }

Result<void> writeJoins(SceneWriting& writing) {
    const std::vector<const Solid*> solids = solidsIn(writing.scene);
    const RankNumbers numbers(solids);
    BlockStream block, mapping, textures, joins, anchors;
    for (const Solid* solid : solids) {
        for (const Vertex& vertex : solid->mesh().vertices) {
            writeBlockStreamFinite(mapping, vertex.uv.x);
            writeBlockStreamFinite(mapping, vertex.uv.y);
        }
        for (const Face& face : solid->mesh().faces) {
            writeBlockStreamU16(textures, static_cast<uint16_t>(face.texture));
            writeBlockStreamU16(textures, static_cast<uint16_t>(face.texture2));
        }
        std::set<SolidRank> partners; // who merges two rooms may have one twice
        for (const Join& join : solid->joins) {
            if (!numbers.hold(join.partner) || !partners.insert(join.partner).second) continue;
            numbers.write(joins, join.partner);
            writeBlockStreamU8(joins, static_cast<uint8_t>(join.role));
            for (const Vec3 place :
                 {join.anchor, join.rotation, join.partnerAnchor, join.partnerRotation})
                writeFiniteVec3(joins, place);
        }
        writeBlockStreamU32(block, static_cast<uint32_t>(partners.size()));
        writeFiniteVec3(anchors, solid->anchor);
    }
    writeColumns(block, mapping, mappingSize);
    writeColumns(block, textures, texturesSize);
    writeColumns(block, joins, joinSize);
    writeColumns(block, anchors, sizeof(Vec3));
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readJoins(SceneReading& reading) {
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        std::vector<uint32_t> counts;
        size_t cornerCount = 0, faceCount = 0, joinCount = 0;
        for (const StoredSolid& solid : reading.solids) {
            cornerCount += solid.mesh.vertices.size();
            faceCount += solid.mesh.faces.size();
            joinCount += counts.emplace_back(readBlockStreamU32(in));
            if (counts.back() > reading.solids.size()) return refused("one has too many");
        }
        // A full level may have 48 for each of its objects. With millions, each edit would take
        // minutes: it is opened as if it had none.
        constexpr size_t mostJoins = 100'000;
        if (joinCount > mostJoins) {
            in.repaired = true;
            reading.header.joinsVersion = 0;
            return {};
        }
        const Bytes mappingBytes = readColumns(in, cornerCount, mappingSize),
                    texturesBytes = readColumns(in, faceCount, texturesSize),
                    joinsBytes = readColumns(in, joinCount, joinSize);
        const bool haveAnchors = in.left() > 0; // older programs wrote none
        const Bytes anchorsBytes =
            haveAnchors ? readColumns(in, counts.size(), sizeof(Vec3)) : Bytes();
        if (in.failed) return {};
        BlockStreamReader mapping{mappingBytes}, textures{texturesBytes}, joins{joinsBytes},
            anchors{anchorsBytes};
        for (size_t i = 0; i < counts.size(); ++i) {
            auto& [object, mesh, openings, state, staysOpen] = reading.solids[i];
            for (Vertex& vertex : mesh.vertices) {
                vertex.uv.x = readBlockStreamFinite(mapping);
                vertex.uv.y = readBlockStreamFinite(mapping);
            }
            for (Face& face : mesh.faces) {
                face.texture = static_cast<int16_t>(readBlockStreamU16(textures));
                face.texture2 = static_cast<int16_t>(readBlockStreamU16(textures));
            }
            state.anchor = haveAnchors ? readFiniteVec3(anchors) : computeBoundingBoxCentre(mesh);
            state.joins.resize(counts[i]);
            for (Join& join : state.joins) {
                join.partner = readRank(joins);
                join.role = Join::Role(readBlockStreamU8(joins));
                if (join.role > Join::Role::tool) return refused("one is of no known kind");
                for (Vec3* place :
                     {&join.anchor, &join.rotation, &join.partnerAnchor, &join.partnerRotation})
                    *place = readFiniteVec3(joins);
            }
        }
        in.repaired |= mapping.repaired || joins.repaired || anchors.repaired;
        return {};
    });
}

void giveSolids(SceneReading& reading) {
    std::vector<StoredSolid>& solids = reading.solids;
    // A few unreleased versions wrote solids without joins. They do not count.
    if (reading.header.joinsVersion == 0) solids.clear();
    if (reading.header.geometryPacking != unquantised) undoRounding(solids, reading.work);
    std::erase_if(solids, [](const StoredSolid& solid) { return solid.mesh.faces.empty(); });
    renumber(solids);
    reading.work.forEach(solids.size(), [&](size_t i) {
        auto& [object, mesh, openings, state, staysOpen] = solids[i];
        std::shared_ptr<const Solid> walls;
        if (!openings.faces.empty())
            walls = std::make_shared<const Solid>(std::move(openings), SolidState());
        object->solid = std::make_shared<const Solid>(std::move(mesh), state, walls);
        if (staysOpen && !walls) object->solid = stayingOpen(*object);
    });
}

} // namespace korvane
