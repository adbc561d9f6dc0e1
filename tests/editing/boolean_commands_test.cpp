#include "editing/boolean_commands.h"

#include <algorithm>
#include <cmath>

#include "core/box.h"
#include "core/flip.h"
#include "core/mesh_arrays.h"
#include "core/object_kinds.h"
#include "core/pivot.h"
#include "core/solid.h"
#include "editing/bank_commands.h"
#include "editing/conversion_commands.h"
#include "editing/delete_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_meshes.h"
#include "editing/edit_objects.h"
#include "editing/face_commands.h"
#include "editing/fuse_commands.h"
#include "editing/macro_language.h"
#include "editing/mesh_commands.h"
#include "editing/object_attributes.h"
#include "editing/pack_preprocessing.h"
#include "editing/scene_scaling.h"
#include "editing/transform_commands.h"
#include "editing_test.h"
#include "editor/edit_modes.h"
#include "measured_level.h"
#include "modelling/primitives.h"
#include "scene/file/scene_file.h"

namespace korvane {
namespace {

struct Combining : EditingTest {
    static SceneObject& addBox(const char* name, Vec3 size, Vec3 position, Vec3 rotation = {}) {
        Object box = boxBetween(size * -0.5f, size * 0.5f);
        box.name = name;
        box.position = position;
        box.rotation = rotation;
        return *theScene.worldObjects[*appendObject(theScene.worldObjects, std::move(box))];
    }

    static void choose(const SceneObject& current, const SceneObject& second) {
        makeCurrent(second);
        makeCurrent(current);
    }

    static std::string names() {
        std::string all;
        for (const auto& object : theScene.worldObjects) all += object->name;
        return all;
    }

    static double floorArea() {
        double area = 0;
        for (const auto& object : theScene.worldObjects) {
            Object onFloor = duplicateObject(*object);
            bakeObjectTransform(onFloor);
            std::erase_if(onFloor.faces, [&](const Face& face) {
                const auto height = [&](int k) { return onFloor.corner(face, k).localPosition.y; };
                return std::max({height(0), height(1), height(2)}) > 0.01f;
            });
            area += measuresOf(onFloor).area;
        }
        return area;
    }
};

TEST_F(Combining, ADoorAndAWindowOpenAMovedAndTurnedRoom) {
    for (const char* line : {"BOOLEAN ADD", "BOOLEAN SUB"}) {
        for (const bool ghosts : {true, false}) {
            emptyOpenScene();
            editor.booleanGhosts = ghosts;
            const Vec3 place{40, -3, 25}, turn{0, 35, 0};
            SceneObject& room = addBox("R", {8, 4, 8}, place, turn);
            room.envMapping = 1;
            const auto inRoom = [&](Vec3 p) {
                return transformPointMatrix4(p, composePlacement(room).positions);
            };
            choose(room, addBox("D", {2, 3, 2}, inRoom({4, 0.5f, -2}), turn)); // on the floor
            static_cast<void>(executeMacroLine(line));
            choose(room, addBox("W", {2, 1, 2}, inRoom({4, -0.5f, 2}), turn));
            static_cast<void>(executeMacroLine(line));

            const bool joins = line == std::string("BOOLEAN ADD");
            const Measures scene = measureScene();
            EXPECT_EQ(scene.openEdges, 0u) << line << ghosts;
            EXPECT_NEAR(-scene.volume, joins ? 256 + 8 : 256 - 8, 0.02) << line << ghosts;
            EXPECT_EQ(names(), "RDW");
            EXPECT_EQ(room.envMapping, 1);
            EXPECT_EQ(room.booleanSource() != nullptr, joins && ghosts);
        }
    }
}

// Four objects share a floor: whichever is current at each cut, every part of it has to stay.
TEST_F(Combining, TheFloorStaysWholeWhereADoorIsWidened) {
    for (uint32_t order = 0; order < 32; ++order) {
        for (const bool merges : {true, false}) {
            emptyOpenScene();
            uint32_t cuts = 0;
            const auto join = [&](const SceneObject& one, const SceneObject& other) {
                const bool isSwapped = order >> cuts++ & 1;
                choose(isSwapped ? other : one, isSwapped ? one : other);
                EXPECT_TRUE(addBoolean());
            };
            const SceneObject& hall = addBox("H", {10, 6, 8}, {0, 3, 0});
            const SceneObject& store = addBox("S", {8, 6, 8}, {-10, 3, 0});
            const SceneObject& passage = addBox("P", {3, 4, 2}, {-5.5f, 2, 0});
            join(passage, hall);
            join(passage, store);
            const SceneObject& wider = addBox("W", {3, 4, 2}, {-5.5f, 2, 1});
            join(wider, passage);
            choose(wider, passage);
            EXPECT_TRUE(!merges || mergeWithSecondObject().ok());
            const SceneObject& tool = *currentObject();
            join(tool, store);
            join(tool, hall);

            EXPECT_NEAR(floorArea(), 80 + 64 + 1 * 3, 1e-3) << order << merges;
            if (!merges) continue; // the frame of the old door stands in the new one
            const Measures scene = measureScene();
            EXPECT_EQ(scene.openEdges, 0u) << order;
            EXPECT_NEAR(-scene.volume, 480 + 384 + 1 * 3 * 4, 0.02) << order;
        }
    }
}

// Whichever is current at each cut, one of them has to keep what all three share.
TEST_F(Combining, EquallyLargeRoomsKeepTheFloorThatTheyShare) {
    for (const bool isStar : {false, true}) {
        for (uint32_t order = 0; order < 8; ++order) {
            emptyOpenScene();
            const Vec3 size = isStar ? Vec3{8, 2, 2} : Vec3{3, 2, 3};
            std::array<const SceneObject*, 3> rooms;
            for (int i = 0; i < 3; ++i)
                rooms[i] = isStar ? &addBox("S", size, {0, 1, 0}, {0, 60.0f * float(i), 0})
                                  : &addBox("R", size, {float(i), 1, i == 1 ? 2.0f : 0.0f});
            for (int i = 0; i < 3; ++i) {
                const SceneObject &one = *rooms[i], &other = *rooms[(i + 1) % 3];
                const bool isSwapped = order >> i & 1;
                choose(isSwapped ? other : one, isSwapped ? one : other);
                EXPECT_TRUE(addBoolean());
            }
            EXPECT_NEAR(floorArea(), isStar ? 48 - 6 * std::sqrt(3.0) : 21, 1e-3)
                << isStar << order;
        }
    }
}

// Two rooms are joined, something happens to them, and on the next day a third one comes that lies
// over both. Nobody may look out of the level.
struct GrowingLevel : Combining {
    static void reopen(SceneForm form, bool isOld = false) {
        Bytes bytes =
            encodeSceneFile(theScene, {.form = form, .content = SceneContent::objectsOnly})->bytes;
        constexpr size_t lastSectionsInHeader[] = {284, 316, 331, 348}; // solids and all after them
        if (isOld)
            for (const size_t version : lastSectionsInHeader) bytes[version] = 0;
        open(bytes);
    }

    static void open(const Bytes& bytes) {
        auto file = decodeSceneFile(bytes, {.loadObjectsOnly = true});
        ASSERT_TRUE(file.ok()) << file.reason();
        freeUndoSlots();
        ASSERT_TRUE(installSceneFile(theScene, *std::move(file)));
    }

    static void onEach(const char* line) {
        for (size_t i = 0; i < theScene.worldObjects.size(); ++i) {
            makeCurrent(*theScene.worldObjects[i]);
            EXPECT_TRUE(executeMacroLine(line)) << line;
        }
    }

    static void join(int one, int other) {
        choose(*theScene.worldObjects[one], *theScene.worldObjects[other]);
        EXPECT_TRUE(addBoolean());
    }

    // The corners of the first room that are there.
    static void pull(bool (*isThere)(Vec3 corner), Vec3 step) {
        SceneObject& room = *theScene.worldObjects[0];
        for (Vertex& vertex : room.vertices) vertex.selectMark = isThere(vertex.localPosition);
        makeCurrent(room);
        editor.vertexSelectionMode = true;
        EXPECT_TRUE(transformSelection(Transform::move, 4 * step)); // goes a quarter
        editor.vertexSelectionMode = false;
    }

    static void pullWall() {
        pull([](Vec3 p) { return p.x > 2.9f; }, {2, 0, 0});
    }

    // Extrudes the faces of the first room of which all corners are there.
    static void extrude(bool (*isThere)(Vec3 corner), Vec3 step) {
        SceneObject& room = *theScene.worldObjects[0];
        makeCurrent(room);
        for (Face& face : room.faces) {
            const auto is = [&](int k) { return isThere(room.corner(face, k).localPosition); };
            face.group = is(0) && is(1) && is(2);
        }
        editor.faceSelectionMode = true;
        EXPECT_TRUE(extrudeFaces());
        EXPECT_TRUE(transformSelection(Transform::move, step * 4.0f)); // goes a quarter
        editor.faceSelectionMode = editor.vertexSelectionMode = false;
    }

    static bool hasOpenPlaces() { return measureScene().openEdges != 0; }

    static void joinFirstTwo() {
        emptyOpenScene();
        addBox("A", {6, 4, 6}, {0, 2, 0});
        addBox("B", {6, 4, 6}, {-5, 2, 0});
        join(0, 1);
    }
};

TEST_F(GrowingLevel, StaysClosedWhateverHappenedToItsRooms) {
    const std::pair<const char*, std::function<void()>> events[] = {
        {"nothing", [] {}},
        {"saved", [] { reopen(SceneForm::plain); }},
        {"saved as PACK!", [] { reopen(SceneForm::pack); }},
        {"saved as PACK32!", [] { reopen(SceneForm::pack32); }},
        {"backup", [] { reopen(SceneForm::backup); }},
        {"packed and saved again",
         [] {
             reopen(SceneForm::pack);
             reopen(SceneForm::plain);
         }},
        {"saved by an older program", [] { reopen(SceneForm::plain, true); }},
        {"optimized", [] { onEach("OPTIMIZE"); }},
        {"rebuilt", [] { onEach("REMESH"); }},
        {"welded", [] { onEach("LINEAR"); }},
        {"purified", [] { onEach("OEF 10"); }},
        {"tesselated", [] { onEach("TESSELATE"); }},
        {"cleaned", [] { EXPECT_TRUE(executeMacroLine("DEGEN")); }},
        {"scaled", [] { onEach("SCALE MUL 2"), onEach("SCALE MUL 0.5"); }},
        {"turned", [] { onEach("INVNORMALS"), onEach("INVNORMALS"); }},
        {"duplicated",
         [] {
             for (int i = 0; i < 2; ++i) {
                 makeCurrent(*theScene.worldObjects[0]);
                 EXPECT_TRUE(executeMacroLine("DUPLICATE"));
                 theScene.worldObjects.back()->position.y -= 1;
                 removeFromScene(*theScene.worldObjects[0]);
             }
             join(0, 1);
         }},
        {"taken back",
         [] {
             makeCurrent(*theScene.worldObjects[0]);
             EXPECT_TRUE(runUndoable("round", [] { return executeMacroLine("TESSELATEROUND 1"); }));
             EXPECT_TRUE(undoLastCommand());
         }},
    };
    for (const bool ghosts : {true, false}) {
        for (const auto& [what, happens] : events) {
            editor.booleanGhosts = ghosts;
            joinFirstTwo();
            happens();
            addBox("C", {6, 4, 6}, {-5, 2, 4});
            join(2, 1);
            join(2, 0);
            EXPECT_NEAR(floorArea(), 90, 0.01) << what << ghosts;
            EXPECT_NEAR(-measureScene().volume, 360, 0.05) << what << ghosts;
        }
    }
}

TEST_F(GrowingLevel, AWallOfARoomFromAnOldFileComesBackWithItsTexture) {
    emptyOpenScene();
    setAllFacesTexture(addBox("A", {8, 4, 8}, {0, 2, 0}), 5);
    addBox("W", {2, 1, 1}, {-4, 2, 0});
    join(0, 1);
    reopen(SceneForm::plain, true);
    SceneObject& next = addBox("N", {8, 4, 8}, {8, 2, 0}); // as large as the wall
    join(0, 2);
    changePlacement(next).position.x = 30;
    join(0, 2);
    const SceneObject& room = *theScene.worldObjects[0];
    EXPECT_NEAR(measuresOf(room).area, 2 * 64 + 4 * 32 - 1, 0.01);
    EXPECT_EQ(std::ranges::count(room.faces, 5, &Face::texture), ptrdiff_t(room.faces.size()));
}

// A larger room has taken two corners of the wall.
TEST_F(GrowingLevel, LostCornersFollowTheirWall) {
    joinFirstTwo();
    addBox("D", {8, 5, 8}, {5, 2.5f, 5});
    join(2, 0);
    pullWall();
    const SceneObject& room = *theScene.worldObjects[0];
    ASSERT_TRUE(room.solid);
    for (const Vertex& vertex : room.solid->mesh().vertices) {
        const Vec3 p = vertex.localPosition;
        EXPECT_LT(std::abs(std::abs(p.x - 1) - 4) + std::abs(std::abs(p.z) - 3), 1e-4)
            << p.x << p.z;
    }
}

// The corner that is left nearest to a lost one does not belong to the wall.
TEST_F(GrowingLevel, APulledWallIsWholeOnceTheRoomAtItsCornerIsMovedAway) {
    const SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
    SceneObject& next = addBox("B", {16, 5, 17}, {9, 2.5f, 8.5f});
    join(0, 1);
    pullWall();
    changePlacement(next).position.z += 20;
    join(0, 1);
    EXPECT_NEAR(measuresOf(room).area, 2 * (8 * 4 + 8 * 6 + 4 * 6), 0.01);
}

// Its box is gone, and the upper corners slide along the ceiling.
TEST_F(GrowingLevel, AHighDoorwayThatWasMadeWiderStaysAsWide) {
    const SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
    SceneObject& door = addBox("B", {2, 4, 2}, {0, 2, 3});
    join(0, 1);
    makeCurrent(door);
    EXPECT_TRUE(deleteSelection());
    pull([](Vec3 p) { return p.x == 1 && p.z == 3; }, {1, 0, 0});
    SceneObject& next = addBox("C", {2, 2, 2}, {-3, 2, 0});
    for (const float z : {0.0f, 1.0f}) {
        next.position.z = z;
        join(0, 1);
    }
    EXPECT_NEAR(measuresOf(room).area, 2 * 36 + 4 * 24 - 3 * 4 - 2 * 2, 0.01);
}

// What changes the shape of a joined room changes what the next one is cut by.
TEST_F(GrowingLevel, TheNextRoomMeetsTheNewShape) {
    const struct {
        const char* what;
        std::function<void()> happens;
        Vec3 low, high; // of the next room
        double volume;
    } cases[] = {
        {"merged",
         [] {
             choose(*theScene.worldObjects[0], *theScene.worldObjects[1]);
             EXPECT_TRUE(mergeWithSecondObject());
         },
         {-8, 0, 1},
         {-2, 4, 7},
         360},
        {"a wall pulled out", pullWall, {4, 0, -1}, {9, 4, 1}, 264 + 2 * 24 + 4 * 4 * 2},
        {"a floor extruded within its plane",
         [] {
             extrude([](Vec3 p) { return p.y < -1.9f; }, {0.5f, 0, 0});
         },
         {2, 0, -1},
         {6, 4, 1},
         264 + 3 * 4 * 2},
        {"and a wall of that",
         [] {
             extrude([](Vec3 p) { return p.y < -1.9f; }, {0.5f, 0, 0});
             extrude([](Vec3 p) { return p.z > 2.9f; }, {-1, 0, 0});
         },
         {2, 0, 2},
         {6, 4, 4},
         264 + 4 * 4 * 2 - 4},
        {"a pillar cut out",
         [] {
             addBox("P", {1, 4, 1}, {1.5f, 2, 1.5f}).attribute = kindPlain;
             choose(*theScene.worldObjects[0], *theScene.worldObjects[2]);
             EXPECT_TRUE(subBoolean());
         },
         {1.5f, 0, -5},
         {2.5f, 4, 5},
         264 - 4 + 4 * 4},
        {"merged with its Plain pillar",
         [] {
             addBox("P", {1, 4, 1}, {1.5f, 2, 1.5f}).attribute = kindPlain;
             choose(*theScene.worldObjects[0], *theScene.worldObjects[2]);
             EXPECT_TRUE(subBoolean());
             EXPECT_TRUE(mergeWithSecondObject());
         },
         {1.5f, 0, -5},
         {2.5f, 4, 5},
         264 - 4 + 4 * 4 + 0.5 * 4},
    };
    for (const auto& c : cases) {
        joinFirstTwo();
        c.happens();
        const int others = theScene.worldObjectCount();
        addBox("N", c.high - c.low, (c.low + c.high) * 0.5f);
        for (int i = 0; i < others; ++i) {
            choose(*theScene.worldObjects[others], *theScene.worldObjects[i]);
            static_cast<void>(addBoolean()); // some do not meet
        }
        EXPECT_NEAR(-measureScene().volume, c.volume, 0.05) << c.what;
        EXPECT_NEAR(floorArea(), c.volume / 4, 0.01) << c.what;
    }
}

// It lies on the neighbour's ceiling, back to back.
TEST_F(GrowingLevel, AFloorThatIsExtrudedOverTheNeighbourOpensWithTheNextJoin) {
    joinFirstTwo();
    extrude([](Vec3 p) { return p.y > 1.9f; }, {0, 1, 0});
    extrude([](Vec3 p) { return p.x < -1.9f && p.y > 1.9f; }, {-1, 0, 0});
    join(0, 1);
    EXPECT_FALSE(hasOpenPlaces());
    EXPECT_NEAR(-measureScene().volume, 264 + 30 + 6, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// Two joined rooms overlap. What one of them gives up there, the other one must not claim when the
// next room is joined with both.
TEST_F(GrowingLevel, APlaceThatARoomGivesUpBelongsToNoNeighbour) {
    const auto box = [](const char* name, Vec3 low, Vec3 high) {
        addBox(name, high - low, (low + high) * 0.5f);
    };
    const auto lowerCeiling = [] { extrude([](Vec3 p) { return p.y > 1.9f; }, {0, -1, 0}); };
    const struct {
        const char* what;
        std::function<void()> happens;
        double volume, tolerance;
    } cases[] = {
        {"nothing", [] {}, 297 + 1.5 * 36, 0.05},
        // All walls stand 0.1 nearer, but for those that one has taken from the other.
        {"bevelled", [] { onEach("BEVEL"); }, 297 + 50.5, 0.05},
        {"a lower ceiling", lowerCeiling, 297 + 1.5 * 35,
         0.05}, // the other one is as high as it was
        {"a pillar cut out",
         [] {
             SceneObject& pillar =
                 **appendToScene(theScene.worldObjects, boxBetween({4, 0, 4}, {5, 4, 5}));
             pillar.attribute = kindPlain;
             choose(*theScene.worldObjects[0], pillar);
             EXPECT_TRUE(subBoolean());
         },
         297 + 1.5 * 36 - 4, 0.05},
        {"a copy in its place bevelled, and deleted",
         [] {
             SceneObject& copy = **appendToScene(theScene.worldObjects,
                                                 duplicateWithTraits(*theScene.worldObjects[0]));
             makeCurrent(copy);
             EXPECT_TRUE(executeMacroLine("BEVEL"));
             removeFromScene(copy);
         },
         297 + 1.5 * 36, 0.05},
    };
    for (const auto& c : cases) {
        for (const bool isUndone : {false, true}) {
            emptyOpenScene();
            box("A", {0, 0, 0}, {6, 4, 6});
            box("B", {1, 0, 3}, {9, 4, 6});
            join(1, 0);
            EXPECT_TRUE(runUndoable("change", [&] { return c.happens(), Result<void>(); }));
            if (isUndone) static_cast<void>(undoLastCommand());
            const int others = theScene.worldObjectCount();
            box("C", {0, 0, -1}, {9, 6, 4.5f});
            for (int i = 0; i < others; ++i) {
                choose(*theScene.worldObjects[others], *theScene.worldObjects[i]);
                static_cast<void>(addBoolean()); // some do not meet
            }
            const Measures level = measureScene();
            EXPECT_EQ(level.openEdges, 0u) << c.what << isUndone;
            EXPECT_NEAR(-level.volume, isUndone ? cases[0].volume : c.volume, c.tolerance)
                << c.what << isUndone;
        }
    }
}

// Both have solids, of which only joined rooms share a place.
// Faces that lie back to back are a fold only where a wall was bent over.
TEST_F(GrowingLevel, ACurtainStaysInARoomThatIsJoined) {
    joinFirstTwo();
    SceneObject& room = *theScene.worldObjects[0];
    const uint32_t first = room.vertexCount();
    for (const Vec3 corner : {Vec3{1, -1, 0}, {2.5f, -1, 0}, {2.5f, 1, 0}})
        room.vertices.push_back({.localPosition = corner});
    for (const Triangle& corners : {Triangle{0, 1, 2}, {0, 2, 1}}) {
        Face& face = room.faces.emplace_back(room.faces[0]);
        for (int k = 0; k < 3; ++k) face.indices[k] = first + corners[k];
    }
    addBox("N", {4, 4, 2}, {4, 2, 0});
    join(2, 0);
    const auto isOfCurtain = [&](const Face& face) {
        return std::ranges::all_of(face.indices, [&](uint32_t corner) {
            return room.vertices[corner].localPosition.z == 0;
        });
    };
    EXPECT_EQ(std::ranges::count_if(room.faces, isOfCurtain), 2);
}

TEST_F(GrowingLevel, TheWallBetweenTwoRoomsThatAreOneObjectStays) {
    for (const bool haveNeighbours : {false, true}) {
        emptyOpenScene();
        SceneObject& rooms = addBox("A", {6, 4, 6}, {0, 0, 0});
        SceneObject& second = addBox("B", {6, 4, 6}, {6, 0, 0});
        if (haveNeighbours) {
            addBox("beside A", {2, 2, 2}, {-4, 0, 0});
            addBox("beside B", {2, 2, 2}, {10, 0, 0});
            join(0, 2);
            join(1, 3);
        }
        choose(rooms, second);
        EXPECT_TRUE(mergeWithSecondObject());
        const double area = measureScene().area;
        choose(rooms, addBox("door", {1, 2, 1}, {3, 1, 0}));
        EXPECT_TRUE(addBoolean());
        EXPECT_NEAR(measureScene().area, area - 2 * (1 * 2), 0.01) << haveNeighbours;
    }
}

TEST_F(GrowingLevel, ARoomWithinOneThatChangesKeepsItsPlaceUntilTheyAreJoined) {
    addBox("hall", {7, 5, 7}, {2.3f, -2.5f, 4.2f});
    addBox("beside it", {5, 3, 4}, {-0.4f, -1.5f, 1.7f});
    join(1, 0);
    addBox("within", {2, 5, 4}, {3.8f, -2.5f, 2.8f});
    addBox("behind that", {4, 5, 4}, {2.6f, -2.5f, -0.8f});
    join(3, 2);
    makeCurrent(*theScene.worldObjects[0]);
    EXPECT_TRUE(executeMacroLine("BEVEL"));
    for (const int first : {0, 1})
        for (const int second : {2, 3}) {
            choose(*theScene.worldObjects[first], *theScene.worldObjects[second]);
            static_cast<void>(runUndoable("join", addBoolean)); // some do not meet
        }
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// Of a wall that stands elsewhere now, the next room would cut nothing away.
TEST_F(Combining, ARoomOfFewerFacesOrWithAReliefIsOpenedByTheNext) {
    const std::pair<const char*, std::function<Result<void>()>> changes[] = {
        {"reduced", reduceMesh},
        {"merged", [] { return mergeCloserVertices(1.1f); }},
        {"with a relief", [] {
             editor.primitiveParams[0] = std::make_unique<Object>(*buildUvSphereMesh(8, 12));
             return addBankDetails(0, 503, false);
         }}};
    for (const auto& [what, change] : changes) {
        emptyOpenScene();
        const SceneObject& cave = **appendToScene(theScene.worldObjects, *buildUvSphereMesh(5, 16));
        choose(addBox("A", {6, 3, 4}, {6, 0, 0}), cave);
        ASSERT_TRUE(addBoolean()) << what;
        makeCurrent(cave);
        ASSERT_TRUE(change()) << what;
        choose(addBox("B", {3, 3, 6}, {0, 0, 6}), cave);
        ASSERT_TRUE(addBoolean()) << what;
        for (const Face& face : cave.faces) {
            Vec3 p = cave.position;
            for (int k = 0; k < 3; ++k) p += cave.corner(face, k).localPosition / 3;
            EXPECT_FALSE(std::abs(p.x) < 1.4f && std::abs(p.y) < 1.4f && p.z > 3.1f) << what;
        }
    }
}

// Two rooms wall to wall. The far wall of one shrinks to a line, and the next room stands where its
// corner was.
TEST_F(GrowingLevel, ARoundedRoomStaysJoined) {
    for (const float amount : {0.1f, -0.1f}) {
        joinFirstTwo();
        makeCurrent(*theScene.worldObjects[0]);
        ASSERT_TRUE(tesselateRound(amount));
        join(0, 1);
        EXPECT_FALSE(hasOpenPlaces()) << amount;
    }
}

// The corners that it has given away go along, and do not run off beyond its other walls.
TEST_F(GrowingLevel, ABentRoomIsClosedByTheNextJoin) {
    struct Case {
        const char* what;
        Vec3 size, place, sizeOfBent, placeOfBent;
        Result<void> (*bend)();
    };
    for (const Case& c : std::vector<Case>{
             {"over its doorway",
              {6, 3, 4},
              {3, -1.5f, 2},
              {3.5f, 3.5f, 5.5f},
              {3.75f, -1.75f, 0.75f},
              applyRadialScale},
             {"where it lies over the other",
              {3, 3.5f, 3},
              {1.5f, -1.75f, 1.5f},
              {3.5f, 3, 2},
              {-0.75f, -2, 2.5f},
              [] { return flattenOnSecondObject(0.5f); }},
         }) {
        emptyOpenScene();
        SceneObject& other = addBox("A", c.size, c.place);
        SceneObject& room = addBox("B", c.sizeOfBent, c.placeOfBent);
        join(0, 1);
        choose(room, other);
        ASSERT_TRUE(c.bend()) << c.what;
        ASSERT_TRUE(hasOpenPlaces()) << c.what;
        join(0, 1);
        EXPECT_FALSE(hasOpenPlaces()) << c.what;
    }
}

TEST_F(GrowingLevel, CornersThatBecomeOneTakeTheSolidAlong) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
    addBox("B", {6, 4, 6}, {-6, 2, 0});
    join(0, 1);
    makeCurrent(room);
    for (const float side : {-1.0f, 1.0f}) {
        for (Vertex& vertex : room.vertices)
            vertex.selectMark = vertex.localPosition.x > 2.9f && vertex.localPosition.y * side > 0;
        editor.vertexSelectionMode = true;
        ASSERT_TRUE(mergeVerticesToSingle());
        editor.vertexSelectionMode = false;
    }
    ASSERT_NEAR(-measureScene().volume, 144 + 72, 0.01);
    addBox("C", {5, 4, 6}, {2.5f, 2, 4});
    join(2, 0);
    EXPECT_NEAR(-measureScene().volume, 144 + 72 + 120 - 4 * 0.25, 0.05);
    EXPECT_NEAR(floorArea(), 36 + 18 + 30 - 0.25, 0.01);
}

TEST_F(Combining, ABevelledRoomIsJoined) {
    const SceneObject& hall = addBox("H", {8, 4, 8}, {0, 2, 0});
    makeCurrent(hall);
    ASSERT_TRUE(bevelMeshes());
    const SceneObject& door = addBox("D", {2, 3, 2}, {4.5f, 1.5f, 1});
    const SceneObject& next = addBox("N", {6, 4, 6}, {8, 2, 1});
    for (const SceneObject* room : {&hall, &next}) {
        choose(door, *room);
        const Result<void> done = addBoolean();
        EXPECT_TRUE(done) << done.reason();
    }
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// Where two of them stand, one has the floor of both.
TEST_F(Combining, JoinedRoomsInAHouseAndJoinedBodiesInARoomKeepOneFloor) {
    for (const uint32_t kind : {kindInterior, kindPlain}) {
        emptyOpenScene();
        SceneObject& first = addBox("A", {6, 4, 6}, {0, 0, 0});
        SceneObject& second = addBox("B", {4, 4, 4}, {3, 0, 3});
        SceneObject& house = addBox("H", {20, 8, 20}, {0, 0, 0});
        first.attribute = second.attribute = kind;
        house.attribute = kind == kindInterior ? kindExterior : kindInterior;
        choose(first, second);
        ASSERT_TRUE(addBoolean());
        const double area = measuresOf(second).area;
        choose(second, house);
        ASSERT_TRUE(addBoolean());
        EXPECT_NEAR(measuresOf(second).area, area, 0.01) << kind;
    }
}

// The shape that was cut out of the other kind joins others as the shape that it was.
TEST_F(Combining, ARoomInAHouseAndABodyInARoomStayWhatTheyWere) {
    for (const uint32_t kind : {kindInterior, kindPlain}) {
        emptyOpenScene();
        SceneObject& house = addBox("H", {12, 6, 12}, {0, 0, 0});
        SceneObject& room = addBox("R", {4, 3, 4}, {0, 0, 0});
        house.attribute = kind == kindInterior ? kindExterior : kindInterior;
        room.attribute = kind;
        choose(house, room);
        ASSERT_TRUE(subBoolean());
        SceneObject& next = addBox("N", {4, 3, 4}, {3, 0, 0});
        next.attribute = kind;
        choose(next, room);
        ASSERT_TRUE(addBoolean());
        const Measures both =
            joinedMeasures(wholeOf({duplicateObject(next), duplicateObject(room)}), 15);
        EXPECT_EQ(both.openEdges, 0u) << kind;
        EXPECT_NEAR(std::abs(both.volume), 7 * 3 * 4, 0.01) << kind;
    }
}

// The wall of a room is cut by that room, which would leave its solid without a face.
TEST_F(GrowingLevel, OpensAgainAfterRoomsWereCutByTurns) {
    SceneObject& body = addBox("B", {5, 2, 6}, {0, -1, 0.5f});
    body.attribute = kindPlain;
    const SceneObject& room = addBox("R", {12, 4, 10}, {2, -2, 4});
    const SceneObject& next = addBox("N", {10, 5, 5}, {4, -2, -3});
    choose(next, room);
    ASSERT_TRUE(subBoolean());
    choose(room, body);
    ASSERT_TRUE(addBoolean());
    choose(room, next);
    EXPECT_FALSE(subBoolean()); // the wall of a hole is not cut by what it is a wall of
    reopen(SceneForm::plain);
}

TEST_F(GrowingLevel, ARoomIsNotUsedUpByCuttingItFromOneThatItWasJoinedTo) {
    joinFirstTwo();
    choose(*theScene.worldObjects[0], *theScene.worldObjects[1]);
    EXPECT_TRUE(subBoolean());
    EXPECT_EQ(names(), "AB");
    EXPECT_EQ(measureScene().openEdges, 0u);

    emptyOpenScene(); // the same for a house
    SceneObject& house = addBox("H", {10, 6, 11}, {-2.5f, 3, 1.5f});
    house.attribute = kindPlain;
    const SceneObject& room = addBox("R", {9, 6, 12}, {-4, 3, -2});
    const SceneObject& next = addBox("N", {10, 2, 10}, {4, 1, -1});
    choose(room, house);
    ASSERT_TRUE(addBoolean());
    choose(next, room);
    ASSERT_TRUE(addBoolean());
    choose(room, next);
    EXPECT_TRUE(subBoolean());
    EXPECT_EQ(names(), "HRN");
}

// The end wall goes, for good or as an object of its own, and the next room takes its place.
TEST_F(GrowingLevel, ARoomWithoutAWallIsJoinedAsTheRoomThatItWas) {
    for (uint32_t choice = 0; choice < 4; ++choice) {
        const bool isJoined = choice & 1, isDetached = choice & 2;
        emptyOpenScene();
        SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
        addBox("B", {2, 2, 3}, {0, 1, -4});
        if (isJoined) join(0, 1);
        makeCurrent(room);
        for (Face& face : room.faces) {
            const auto isAtEnd = [&](int k) { return room.corner(face, k).localPosition.x > 2.9f; };
            face.group = isAtEnd(0) && isAtEnd(1) && isAtEnd(2);
        }
        editor.faceSelectionMode = true;
        ASSERT_TRUE(isDetached ? detachFaces() : deleteFaces());
        editor.faceSelectionMode = false;
        const double before = measuresOf(room).area;
        const SceneObject& next = addBox("C", {4, 3, 4}, {4, 1.5f, 0});
        join(int(theScene.worldObjects.size()) - 1, 0);
        if (isDetached) {
            join(3, 2);
            EXPECT_NEAR(measuresOf(*theScene.worldObjects[2]).area, 24 - 12, 0.01) << choice;
        }
        EXPECT_NEAR(measuresOf(room).area, before, 0.01) << choice;
        EXPECT_NEAR(measuresOf(next).area, 80 - 12 - 1 * (4 + 4 + 3 + 3), 0.01) << choice;
    }
}

TEST_F(GrowingLevel, ADetachedWallTakesNothingOfARoomThatStandsElsewhere) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
    makeCurrent(room);
    for (Face& face : room.faces)
        face.group = std::ranges::all_of(std::array{0, 1, 2}, [&](int k) {
            return room.corner(face, k).localPosition.z > 2.9f;
        });
    editor.faceSelectionMode = true;
    ASSERT_TRUE(detachFaces());
    editor.faceSelectionMode = false;
    const SceneObject& next = addBox("C", {4, 3, 3}, {4, 1.5f, 0});
    choose(next, *theScene.worldObjects[1]);
    static_cast<void>(addBoolean());
    join(2, 0);
    EXPECT_NEAR(measuresOf(next).area, 66 - 3 * 3 - (3 + 3 + 3 + 3) * 1, 0.01);
}

// What was open in a part before its first join is no doorway: it does not close with those.
TEST_F(GrowingLevel, APartOfARoomDoesNotGrowToTheWholeRoom) {
    const auto isAtEnd = [](const Object& room, const Face& face) {
        return std::ranges::all_of(face.indices, [&](uint32_t corner) {
            return room.vertices[corner].localPosition.z > 2.9f;
        });
    };
    const std::pair<const char*, std::function<void(SceneObject&)>> cases[] = {
        {"a detached wall",
         [&](SceneObject& room) {
             for (Face& face : room.faces) face.group = isAtEnd(room, face);
             editor.faceSelectionMode = true;
             ASSERT_TRUE(detachFaces());
             editor.faceSelectionMode = false;
             removeFromScene(room);
             changePlacement(*theScene.worldObjects[0]).position = {0, 2, 0};
         }},
        {"what was split off",
         [&](SceneObject& room) {
             SceneObject& tool = addBox("T", {8, 6, 4}, {0, 2, 3});
             choose(room, tool);
             ASSERT_TRUE(splitBoolean());
             removeFromScene(room);
             removeFromScene(tool);
         }},
        {"of a file without solids",
         [&](SceneObject& room) {
             std::erase_if(room.faces, [&](const Face& face) {
                 return !isAtEnd(room, face) && std::abs(face.normal.z) > 0.9f;
             });
             reopen(SceneForm::plain, true);
         }},
    };
    for (const auto& [what, happens] : cases) {
        emptyOpenScene();
        SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
        computeObjectNormals(room);
        makeCurrent(room);
        happens(room);
        ASSERT_EQ(theScene.worldObjectCount(), 1) << what;
        const double area = measuresOf(*theScene.worldObjects[0]).area;
        SceneObject& next = addBox("B", {2, 2, 2}, {0, 2, 3});
        join(1, 0);
        EXPECT_NEAR(measuresOf(*theScene.worldObjects[0]).area, area - 4, 0.01) << what;
        changePlacement(next).position.x += 1;
        join(1, 0);
        EXPECT_NEAR(measuresOf(*theScene.worldObjects[0]).area, area - 4, 0.01) << what;
    }
}

// Two rooms without the wall between them are cut out of a house, which gives it back to neither.
TEST_F(GrowingLevel, ADeletedWallDoesNotComeBackWithACut) {
    for (const bool isJoined : {false, true}) {
        emptyOpenScene();
        const SceneObject& house = addBox("H", {12, 6, 12}, {0, 3, 0});
        theScene.worldObjects[0]->attribute = kindExterior;
        for (const float side : {-1.0f, 1.0f}) {
            SceneObject& room = addBox("R", {4, 3, 4}, {2 * side, 3, 0});
            if (isJoined) {
                addBox("N", {2, 2, 3}, {3 * side, 3, 3});
                choose(room, *theScene.worldObjects.back());
                ASSERT_TRUE(addBoolean());
            }
            makeCurrent(room);
            for (Face& face : room.faces)
                face.group = std::ranges::all_of(face.indices, [&](uint32_t corner) {
                    return room.vertices[corner].localPosition.x * side < -1.9f;
                });
            editor.faceSelectionMode = true;
            ASSERT_TRUE(deleteFaces());
            editor.faceSelectionMode = false;
            const double before = measuresOf(room).area;
            choose(house, room);
            ASSERT_TRUE(subBoolean());
            EXPECT_NEAR(measuresOf(room).area, before, 0.01) << isJoined << side;
        }
    }
}

// A slope takes the place of four sides of a cube. Half as high a hole is left in the next room.
TEST_F(Combining, WhatWasClosedByHandInAnotherShapeJoinsAsThat) {
    SceneObject& slope = addBox("S", {4, 4, 4}, {0, 2, 0});
    makeCurrent(slope);
    for (Face& face : slope.faces) {
        const auto isAt = [&](int axis) {
            return std::ranges::all_of(face.indices, [&](uint32_t corner) {
                return slope.vertices[corner].localPosition[axis] < -1.9f;
            });
        };
        face.group = !isAt(0) && !isAt(1);
    }
    editor.faceSelectionMode = true;
    ASSERT_TRUE(deleteFaces());
    editor.faceSelectionMode = false;
    const auto cornerAt = [&](Vec3 place) {
        const auto distance = [&](const Vertex& v) { return lengthVec3(v.localPosition - place); };
        return int(std::ranges::min_element(slope.vertices, {}, distance) - slope.vertices.begin());
    };
    const int a = cornerAt({-2, 2, -2}), b = cornerAt({-2, 2, 2}), c = cornerAt({2, -2, 2}),
              d = cornerAt({2, -2, -2});
    for (const std::array<int, 3>& face : {std::array{a, b, c},
                                           {a, c, d},
                                           {a, d, cornerAt({-2, -2, -2})},
                                           {b, cornerAt({-2, -2, 2}), c}})
        ASSERT_TRUE(createFace(face));
    ASSERT_NEAR(std::abs(measureScene().volume), 32, 0.01);

    const SceneObject& room = addBox("R", {8, 6, 8}, {4, 3, 0});
    choose(room, slope);
    ASSERT_TRUE(addBoolean());
    EXPECT_NEAR(measuresOf(room).area, 2 * 64 + 4 * 48 - 4 * 2, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// The pillar stands in the wall that one of them had before. One cut is enough, whichever of the
// two is clicked, and rooms in two joined parts of a house are no different.
TEST_F(GrowingLevel, AToolIsCutOutOfAllThatIsJoinedInItsPlace) {
    for (uint32_t choice = 0; choice < 16; ++choice) {
        const bool isHouse = choice & 1, isRoom = choice & 2, isSecond = choice & 4;
        emptyOpenScene();
        editor.booleanGhosts = choice & 8;
        SceneObject& a = addBox("A", {6, 4, 6}, {0, 2, 0});
        SceneObject& b = addBox("B", {6, 4, 6}, {-5, 2, 0});
        SceneObject& tool = addBox("T", {0.5f, 6, 0.5f}, {-3, 2, 0});
        a.attribute = b.attribute = isHouse ? kindExterior : kindInterior;
        tool.attribute = isRoom ? kindInterior : kindPlain;
        join(0, 1);
        const auto cut = [&](const SceneObject& object) {
            choose(object, tool);
            if (isHouse && !isRoom) choose(tool, object);
            return runUndoable("cut", subBoolean);
        };
        EXPECT_TRUE(cut(isSecond ? b : a)) << choice;
        const double whole = 11 * 4 * 6, hole = 0.5 * 0.5 * 4;
        EXPECT_NEAR(std::abs(measureScene().volume), whole - hole, 0.01) << choice;
        EXPECT_NEAR(measuresOf(tool).area, 4 * 0.5 * 4, 0.01) << choice;
        EXPECT_FALSE(cut(isSecond ? a : b)) << choice;
        EXPECT_TRUE(undoLastCommand());
        EXPECT_NEAR(std::abs(measureScene().volume), whole + (isRoom == isHouse ? -1 : 1) * 1.5,
                    0.01)
            << choice;
    }
}

// It ended in the wall of the first room.
TEST_F(GrowingLevel, APillarReachesIntoTheRoomThatIsMovedAroundIt) {
    emptyOpenScene();
    SceneObject& hall = addBox("HALL", {6, 4, 6}, {0, 2, 0});
    SceneObject& store = addBox("STORE", {6, 4, 4}, {5.5f, 2, -2});
    SceneObject& pillar = addBox("PILLAR", {2, 6, 1}, {3, 2, 1.5f});
    pillar.attribute = kindPlain;
    join(0, 1);
    choose(pillar, hall);
    EXPECT_TRUE(addBoolean());
    changePlacement(store).position.z = 1;
    addBox("ANNEX", {2, 2, 2}, {-3, 2, 0});
    join(0, 3); // elsewhere
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(-measureScene().volume, 144 + 96 - 0.5f * 4 * 4 - 2 * 4 + 4, 0.01);
}

// The wall that both would have in one place is there once.
TEST_F(GrowingLevel, ARoomThatEndsAtAToolOfItsNeighbourLeavesTheWallToIt) {
    for (const bool isRoom : {true, false}) {
        for (const float length : {2.f, 12.f}) { // the smaller and the larger room
            emptyOpenScene();
            const SceneObject& hall = addBox("H", {6, 4, 6}, {0, 2, 0});
            SceneObject& tool = addBox("T", {1, 6, 1}, {0.5f, 2, 0});
            if (!isRoom) tool.attribute = kindPlain;
            choose(hall, tool);
            EXPECT_TRUE(subBoolean());
            addBox("N", {length, 4, 4}, {-length / 2, 2, 0}); // up to the side of the tool
            join(2, 0);
            EXPECT_EQ(measureScene().openEdges, 0u) << isRoom << ' ' << length;
        }
    }
}

// The larger room has used up the one in which the tool stood, which lacks what lay beyond that,
// and one that stood beside it.
TEST_F(GrowingLevel, AToolWhoseRoomIsGoneIsWholeInTheNextOne) {
    for (const bool hasSideRoom : {false, true}) {
        emptyOpenScene();
        const SceneObject& hall = addBox("H", {4, 3, 4}, {0, 2, 0});
        SceneObject& tool = addBox("T", {1, 6, 1}, {0.5f, 2, 0});
        tool.attribute = kindPlain;
        if (hasSideRoom) {
            addBox("S", {1.5f, 1.8f, 2}, {1.75f, 1.1f, 0});
            join(0, 2);
        }
        choose(hall, tool);
        EXPECT_TRUE(subBoolean());
        const SceneObject& next = addBox("N", {6, 4, 6}, {0, 2, 0});
        for (const char* used : {"H", "S"})
            for (const auto& room : theScene.worldObjects)
                if (room->name == used) {
                    choose(next, *room);
                    EXPECT_TRUE(addBoolean());
                    break;
                }
        EXPECT_EQ(theScene.worldObjectCount(), 2) << hasSideRoom;
        EXPECT_NEAR(measuresOf(tool).area, 4 * 4, 0.01) << hasSideRoom;
        EXPECT_EQ(measureScene().openEdges, 0u) << hasSideRoom;
    }
}

// It stands in the neighbour, and only touches the room that is clicked.
TEST_F(GrowingLevel, AToolBesideARoomIsNotCutOutOfThat) {
    for (const bool hasGhosts : {true, false}) {
        emptyOpenScene();
        editor.booleanGhosts = hasGhosts;
        const SceneObject& room = addBox("A", {4, 2.5f, 2.5f}, {2, -1.25f, 1.25f});
        const SceneObject& neighbour = addBox("B", {5.5f, 4, 2.5f}, {1.25f, -2, 1.75f});
        join(1, 0);
        SceneObject& tool = addBox("T", {1.5f, 2, 1.25f}, {2.5f, -3, 3.125f});
        tool.attribute = kindPlain;
        choose(room, tool);
        EXPECT_FALSE(subBoolean()) << hasGhosts;
        choose(neighbour, tool);
        EXPECT_TRUE(subBoolean()) << hasGhosts;
        EXPECT_EQ(measureScene().openEdges, 0u) << hasGhosts;
    }
}

TEST_F(GrowingLevel, ACrateThatHangsFreeMayBeMovedAway) {
    for (const uint32_t kind : {kindPlain, kindInterior}) {
        joinFirstTwo();
        const int rooms = theScene.worldObjectCount();
        SceneObject& crate = addBox("C", {0.5f, 0.5f, 0.5f}, {1, 2, 1});
        crate.attribute = kind;
        choose(*theScene.worldObjects[0], crate);
        EXPECT_TRUE(subBoolean());
        EXPECT_FALSE(subBoolean());
        changePlacement(crate).position = {1, 2, -1};
        addBox("N", {2, 4, 12}, {1, 2, 7}); // its end stands where the crate was
        for (int i = 0; i < rooms; ++i) {
            choose(*theScene.worldObjects[rooms + 1], *theScene.worldObjects[i]);
            static_cast<void>(addBoolean()); // some do not meet
        }
        removeFromScene(crate);
        EXPECT_EQ(measureScene().openEdges, 0u) << kind;
    }
}

// Without ghosts, what is left of the passage would cut like a layer without end.
TEST_F(GrowingLevel, AToolInTheNextRoomIsNotTrimmed) {
    for (const bool hasGhosts : {true, false}) {
        emptyOpenScene();
        editor.booleanGhosts = hasGhosts;
        addBox("A", {5.5f, 3, 5}, {2.75f, -1.5f, 2.5f});
        const SceneObject& passage = addBox("P", {2.5f, 2.5f, 2}, {-0.25f, -1.25f, 5});
        addBox("B", {5, 3, 4.5f}, {1, -1.5f, 7.25f});
        join(1, 0);
        join(2, 1);
        SceneObject& pillar = addBox("T", {0.25f, 7, 1.5f}, {0.6f, -2.5f, 9});
        pillar.attribute = kindPlain;
        choose(passage, pillar);
        EXPECT_FALSE(subBoolean()) << hasGhosts;
    }
}

TEST_F(GrowingLevel, AnAlcoveThatAToolCoversGoesWithTheCut) {
    emptyOpenScene();
    const SceneObject& hall = addBox("H", {6, 3, 6}, {3, 1.5f, 3});
    addBox("A", {2, 2, 2}, {6, 1, 3});
    join(0, 1);
    SceneObject& tool = addBox("T", {2.5f, 5, 4}, {6.75f, 1.5f, 3});
    tool.attribute = kindPlain;
    choose(hall, tool);
    EXPECT_TRUE(runUndoable("cut", subBoolean));
    EXPECT_EQ(names(), "HAT"); // within the tool
    changePlacement(tool).position.z += 5;
    EXPECT_TRUE(runUndoable("cut", subBoolean));
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// What lay beyond the first object comes back for the next one, and the first hole keeps its walls.
TEST_F(GrowingLevel, AToolIsCutOutOfOneObjectAfterTheOther) {
    const auto add = [](const char* name, uint32_t kind, Vec3 low, Vec3 high) -> SceneObject& {
        SceneObject& box = addBox(name, high - low, (low + high) * 0.5f);
        box.attribute = kind;
        return box;
    };
    const auto cut = [](const SceneObject& object, const SceneObject& tool) {
        choose(object, tool);
        EXPECT_TRUE(subBoolean());
    };
    emptyOpenScene(); // a door through the walls of two houses, which are not joined
    const SceneObject& left = add("L", kindExterior, {-6, 0, 0}, {0, 5, 6});
    const SceneObject& right = add("R", kindExterior, {0, 0, 0}, {6, 5, 6});
    const SceneObject& door = add("D", kindInterior, {-1, 1, 2}, {1, 3, 4});
    cut(left, door);
    cut(right, door);
    EXPECT_NEAR(measureScene().volume, 2 * 180 - 8, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u) << "each has a wall where they touch";
    EXPECT_NEAR(measuresOf(door).area, 24, 0.01);

    // A pillar that was half in the wall, before the next room came. Another one stands beside it,
    // and a crate at the wall gets its back.
    for (const uint32_t kind : {kindPlain, kindInterior}) {
        emptyOpenScene();
        const SceneObject& room = add("A", kindInterior, {-3, 0, 0}, {3, 4, 6});
        cut(room, add("P", kind, {2.5f, -1, 2}, {3.5f, 5, 3}));
        cut(room, add("Q", kind, {-1, -1, 2}, {0, 5, 3}));
        cut(room, add("C", kind, {2, 1, 4}, {3, 2, 5}));
        choose(add("N", kindInterior, {1, 0, 0}, {8, 4, 6}), room);
        ASSERT_TRUE(addBoolean());
        reopen(SceneForm::plain);
        const SceneObject &pillar = *theScene.worldObjects[1], &crate = *theScene.worldObjects[3];
        EXPECT_NEAR(-measureScene().volume, 11 * 4 * 6 - 4 - 4 - 1, 0.01) << kind;
        EXPECT_NEAR(measuresOf(crate).area, 6, 0.01) << kind;
        EXPECT_NEAR(measuresOf(pillar).area, 16, 0.01) << kind;
        for (uint32_t i = 0; i < pillar.vertexCount(); ++i) {
            EXPECT_NEAR(lengthVec3(pillar.vertices[i].normal), 1, 0.01) << i;
            EXPECT_TRUE(std::ranges::any_of(pillar.faces, [&](const Face& face) {
                return std::ranges::count(face.indices, i);
            })) << i;
        }
    }

    emptyOpenScene(); // it ends in the room above, and its top was gone
    const SceneObject& lower = add("A", kindInterior, {-3, 0, 0}, {3, 4, 6});
    const SceneObject& upper = add("U", kindInterior, {-3, 5, 0}, {3, 9, 6});
    SceneObject& column = add("P", kindPlain, {0, -1, 2}, {1, 6, 3});
    for (Vertex& vertex : column.vertices)
        vertex.uv = {vertex.localPosition.x, vertex.localPosition.z};
    cut(lower, column);
    cut(upper, column);
    const auto top = std::ranges::find_if(
        column.faces, [](const Face& face) { return std::abs(face.normal.y) > 0.9f; });
    ASSERT_NE(top, column.faces.end());
    const Vec2 a = column.corner(*top, 0).uv, b = column.corner(*top, 1).uv - a,
               c = column.corner(*top, 2).uv - a;
    EXPECT_NEAR(std::abs(b.x * c.y - b.y * c.x), 1, 0.01) << "the texture is smeared";
}

// A part of the ceiling is the neighbour's, and one of its walls was needless until now.
TEST_F(GrowingLevel, RoomsThatAreJoinedAgainCloseWhatMovedCornersHaveOpened) {
    for (const float step : {1.0f, -1.0f}) {
        joinFirstTwo();
        pull([](Vec3 p) { return p.y > 1.9f; }, {0, step, 0});
        EXPECT_NE(measureScene().openEdges, 0u) << step;
        onEach("CENTER"); // that has nothing to do with it
        join(0, 1);
        const double overlap = 6 * std::min(4.0f, 4 + step);
        EXPECT_NEAR(-measureScene().volume, 36 * (4 + step) + 144 - overlap, 0.01) << step;
    }
}

// The doorway stays as high as it was, and ends on the edge of a wall that has grown.
TEST_F(GrowingLevel, ARoomThatGrowsBesideADoorwayIsClosedWithoutAHairlineGap) {
    emptyOpenScene();
    addBox("A", {6, 4, 6}, {0, 2, 0});
    addBox("B", {6, 4, 6}, {6, 2, 0});
    addBox("DOOR", {4, 4, 2}, {3, 2, 0});
    join(2, 0);
    join(2, 1); // nothing is left of it
    pull([](Vec3 p) { return p.y > 1.9f; }, {0, 1, 0});
    addBox("C", {2, 2, 2}, {-3, 2, 0});
    join(0, 2); // elsewhere
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(-measureScene().volume, 36 * 5 + 36 * 4 + 4, 0.01);
}

TEST_F(GrowingLevel, AJoinedRoomThatIsMergedWithManyFacesStaysClosed) {
    joinFirstTwo();
    SceneObject& ball = **appendToScene(theScene.worldObjects, *buildUvSphereMesh(1, 40));
    ball.position = {0, 20, 0};
    choose(*theScene.worldObjects[0], ball);
    EXPECT_TRUE(mergeWithSecondObject());
    const double before = measureScene().volume;
    addBox("N", {6, 4, 6}, {-5, 2, 4});
    const int last = theScene.worldObjectCount() - 1;
    for (int i = 0; i < last; ++i) {
        choose(*theScene.worldObjects[last], *theScene.worldObjects[i]);
        EXPECT_TRUE(addBoolean());
    }
    EXPECT_NEAR(before - measureScene().volume, 360 - 264, 0.01);
}

TEST_F(GrowingLevel, ThePassageBetweenTwoRoomsClosesWhenTheseBecomeOneAndMove) {
    for (const auto fuse : {mergeWithSecondObject, fuseSelectedObjects}) {
        emptyOpenScene();
        SceneObject& hall = addBox("HALL", {10, 4, 8}, {5, 2, 4});
        SceneObject& store = addBox("STORE", {10, 4, 8}, {19, 2, 4});
        const SceneObject& passage = addBox("PASSAGE", {6, 4, 4}, {12, 2, 4});
        join(2, 0);
        join(2, 1);
        choose(hall, store);
        editor.multipleSelectionMode = hall.selected = store.selected = true;
        ASSERT_TRUE(fuse());
        editor.multipleSelectionMode = false;
        changePlacement(*currentObject()).position.z += 20;
        choose(*currentObject(), passage);
        EXPECT_TRUE(addBoolean()); // they are apart
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(measuresOf(passage).area, 2 * (24 + 24 + 16), 0.01);
    }
}

// The merged one touches itself, so that a shared floor is left to the other one.
TEST_F(GrowingLevel, AMergedRoomCanBeJoinedTwice) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {4.5f, 3.5f, 4}, {1.25f, -1.75f, 2});
    for (const auto& [size, place] :
         {std::pair(Vec3{5, 3, 3}, Vec3{1.5f, -1.5f, 0.5f}), {{3, 2.5f, 4}, {-1.5f, -1.25f, -3}}}) {
        choose(room, addBox("B", size, place));
        static_cast<void>(addBoolean()); // the second one only touches it
        EXPECT_TRUE(mergeWithSecondObject());
    }
    choose(room, addBox("C", {5, 3, 5}, {-1, -1.5f, 2}));
    EXPECT_TRUE(addBoolean());
    const double volume = measureScene().volume;
    static_cast<void>(addBoolean());
    EXPECT_NEAR(measureScene().volume, volume, 0.01);
}

TEST_F(GrowingLevel, RoomsThatWereMovedCloseWhenTheyAreJoinedAgain) {
    const struct {
        Vec3 step;
        double inCommon;
    } cases[] = {{{0.5f, 0, 0}, 0.5 * 4 * 6}, {{0, 0, 2}, 1 * 4 * 4}, {{2, 0, 0}, 0}};
    for (const auto& c : cases) {
        joinFirstTwo();
        SceneObject& room = *theScene.worldObjects[0];
        changePlacement(room).position = room.position + c.step;
        EXPECT_NE(measureScene().openEdges, 0u);
        join(1, 0);
        const Measures level = measureScene();
        EXPECT_TRUE(level.openEdges == 0 || c.inCommon == 0) << c.inCommon;
        EXPECT_NEAR(-level.volume, 2 * 144 - c.inCommon, 0.01);
    }
    // What the user has deleted stays so, also in a room that had been moved and put back.
    for (const bool wasMoved : {false, true}) {
        joinFirstTwo();
        SceneObject& room = *theScene.worldObjects[0];
        if (wasMoved) {
            EXPECT_TRUE(runUndoable("moved and joined", [&]() -> Result<void> {
                changePlacement(room).position.x += 0.5f;
                join(1, 0);
                return {};
            }));
            EXPECT_TRUE(undoLastCommand());
        }
        makeCurrent(room);
        for (Face& face : room.faces) face.group = face.normal.y > 0.9f || face.normal.y < -0.9f;
        EXPECT_TRUE(deleteFaces());
        changePlacement(room).position.x += 0.5f;
        join(1, 0);
        EXPECT_TRUE(std::ranges::none_of(room.faces, [](const Face& face) {
            return std::abs(face.normal.y) > 0.9f;
        })) << wasMoved;
    }
}

// What was done to an object before its first join. A wall that is missing then has not to be seen
// in the level: the next object stands around it.
TEST_F(GrowingLevel, WhatWasDoneToAnObjectBeforeItsFirstJoinOpensNothing) {
    const auto atEnd = [](const Object& mesh, const Face& face) {
        return std::ranges::all_of(face.indices, [&](uint32_t corner) {
            return mesh.vertices[corner].localPosition.x > 2.9f;
        });
    };
    using Edit = void (*)(SceneObject&, const std::function<bool(const Face&)>& isAtEnd);
    const Edit turn = [](SceneObject& object, const auto&) { flipObjectFaces(object, true); };
    const Edit lose = [](SceneObject& object, const auto& isAtEnd) {
        std::erase_if(object.faces, isAtEnd);
    };
    const Edit crack = [](SceneObject& object, const auto&) {
        object.vertices.push_back(object.corner(object.faces[0], 0));
        object.vertices.back().localPosition.y += 0.0005f;
        object.faces[0].indices[0] = object.vertexCount() - 1;
    };
    for (const uint32_t kind : {kindInterior, kindPlain})
        for (const bool isBent : {false, true})
            for (const auto& [what, edits] : std::vector<std::pair<const char*, std::vector<Edit>>>{
                     {"inside out", {turn}},
                     {"without a wall", {lose}},
                     {"inside out without a wall", {lose, turn}},
                     {"with a crack", {crack}}}) {
                emptyOpenScene();
                SceneObject& first = addBox("A", {6, 4, 3}, {0, 2, 0});
                if (isBent) { // an L
                    addBox("W", {3, 4, 6}, {-1.5f, 2, 1.5f});
                    join(0, 1);
                    choose(first, *theScene.worldObjects[1]);
                    ASSERT_TRUE(mergeWithSecondObject());
                    EXPECT_TRUE(executeMacroLine("OPTIMIZE"));
                    movePivotTo(first, {0, 2, 0});
                }
                first.solid = nullptr;
                for (const Edit edit : edits)
                    edit(first, [&](const Face& face) { return atEnd(first, face); });
                addBox("B", {4, 5, 5}, {4, 2.5f, 0});
                addBox("C", {4, 3, 4}, {6, 1.5f, 2});
                for (const auto& object : theScene.worldObjects) object->attribute = kind;
                join(1, 0);
                join(2, 1);
                const double bend = isBent ? 3 * 3 * 4 : 0; // of the first
                EXPECT_NEAR(std::abs(measureScene().volume),
                            6 * 4 * 3 + bend + 4 * 5 * 5 - 1 * 4 * 3 + 4 * 3 * 4 - 2 * 3 * 2.5, 0.1)
                    << what << ' ' << isBent << ' ' << kind;
            }
}

TEST_F(GrowingLevel, ARoomThatIsInsideOutTurnsWhenItIsJoinedAndNotTheLevel) {
    for (const bool isCurrent : {false, true}) {
        joinFirstTwo();
        flipObjectFaces(addBox("C", {6, 4, 6}, {-5, 2, 4}), true);
        isCurrent ? join(2, 1) : join(1, 2);
        join(2, 0);
        EXPECT_NEAR(-measureScene().volume, 360, 0.05) << isCurrent;
    }
}

TEST_F(GrowingLevel, AJoinedRoomThatWasInvertedTurnsBackWithTheNextJoin) {
    joinFirstTwo();
    const double volume = measureScene().volume;
    makeCurrent(*theScene.worldObjects[0]);
    EXPECT_TRUE(invertNormals());
    join(0, 1);
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(measureScene().volume, volume, 0.05);
}

// It is no body without its floor, though its edge is level.
TEST_F(GrowingLevel, HousesStandOnALandscapeThatIsShapedBetweenTheJoins) {
    for (const uint32_t kind : {kindInterior, kindPlain}) {
        for (const float step : {-1.0f, 1.0f}) { // hills or valleys
            emptyOpenScene();
            Object mesh = *buildGridMesh(24, 24, 12);
            for (Vertex& vertex : mesh.vertices)
                for (const float x : {-6.0f, 6.0f})
                    if (lengthVec3(vertex.localPosition - Vec3{x, 0, 0}) < 3)
                        vertex.localPosition.y = step;
            computeObjectNormals(mesh);
            mesh.attribute = kind;
            SceneObject& land =
                *theScene.worldObjects[*appendObject(theScene.worldObjects, std::move(mesh))];
            const auto build = [&](Vec3 place) {
                SceneObject& house = addBox("House", {1, 5, 1}, place); // half of it is seen
                house.attribute = kind;
                choose(house, land);
                EXPECT_TRUE(addBoolean()) << kind << ' ' << place.y;
                ASSERT_EQ(theScene.worldObjects.back().get(), &house);
                EXPECT_NEAR(measuresOf(house).area, 1 + 4 * 2.5, 0.01) << kind << ' ' << place.y;
                EXPECT_TRUE(std::ranges::any_of(house.faces,
                                                [](const Face& face) {
                                                    return face.normal.y >
                                                           0.9f; // the roof, seen as before
                                                }))
                    << kind << ' ' << place.y;
            };
            build({-6, step, 0});
            build({0, 0, 8});
            moveVertices(land, [](Object& shaped) {
                for (Vertex& vertex : shaped.vertices)
                    if (vertex.localPosition.x > 0) vertex.localPosition.y *= 2;
            });
            build({6, 2 * step, 0});
        }
    }
}

TEST_F(GrowingLevel, AWallThatWasMissingBeforeTheFirstJoinStaysAway) {
    const auto isEast = [](const Object& room, const Face& face) {
        return std::ranges::all_of(std::array{0, 1, 2}, [&](int corner) {
            return room.position.x + room.corner(face, corner).localPosition.x > 2.9f;
        });
    };
    for (const bool isMerged : {false, true}) {
        emptyOpenScene();
        SceneObject& room = addBox("A", {6, 4, 6}, {0, 2, 0});
        std::erase_if(room.faces, [&](const Face& face) { return isEast(room, face); });
        SceneObject& other = addBox("B", {6, 4, 6}, {-5, 2, 0});
        join(0, 1);
        if (isMerged) {
            choose(room, other);
            ASSERT_TRUE(mergeWithSecondObject());
        } else {
            changePlacement(other).position.z += 0.5f;
        }
        addBox("C", {4, 4, 6}, {0, 2, 5});
        join(0, isMerged ? 1 : 2);
        const SceneObject& open = *theScene.worldObjects[0];
        EXPECT_TRUE(std::ranges::none_of(open.faces, [&](const Face& face) {
            return isEast(open, face);
        })) << isMerged;
    }
}

TEST_F(GrowingLevel, ANeighbourDoesNotReplaceADeletedFloor) {
    emptyOpenScene();
    addBox("A", {3, 2.5f, 5}, {-1, 1.25f, 4});
    addBox("B", {4, 2.5f, 5}, {-1.5f, 1.25f, 2.5f});
    join(1, 0);
    SceneObject& room = *theScene.worldObjects[1];
    for (Face& face : room.faces) face.group = face.normal.y > 0.9f;
    EXPECT_TRUE(deleteFaces());
    const double area = floorArea();
    join(1, 0);
    EXPECT_NEAR(floorArea(), area, 0.01);
}

TEST_F(GrowingLevel, ADoorwayStaysOpenBesideARoomThatWasSplit) {
    emptyOpenScene();
    SceneObject& hall = addBox("A", {10, 4, 10}, {5, -2, 5});
    addBox("B", {5, 3, 3}, {11.5f, -1.5f, 5.5f});
    addBox("C", {5, 3, 3}, {15.5f, -1.5f, 5.5f});
    join(0, 1);
    join(1, 2);
    SceneObject& knife = addBox("KNIFE", {5, 6, 14}, {0.5f, -2, 5});
    choose(hall, knife);
    const double area = measureScene().area;
    ASSERT_TRUE(splitBoolean());
    EXPECT_NEAR(measureScene().area, area, 0.01); // the floors that the hall has are still its own
    removeFromScene(knife);
    const double before = measureScene().volume;
    changePlacement(*theScene.worldObjects[2]).position.z += 1;
    join(1, 2);
    EXPECT_NEAR(measureScene().volume, before - 3, 0.01);
}

TEST_F(GrowingLevel, OpeningsThatAreNoDoorwaysStay) {
    // A window that was made by a box, and the hole of a pillar that has gone elsewhere.
    for (const bool isPillar : {false, true}) {
        emptyOpenScene();
        addBox("A", {8, 4, 8}, {0, 2, 0});
        SceneObject& tool =
            isPillar ? addBox("P", {1, 4, 1}, {0, 2, 0}) : addBox("W", {2, 2, 2}, {4, 2, 0});
        if (isPillar) tool.attribute = kindPlain;
        choose(*theScene.worldObjects[0], tool);
        EXPECT_TRUE(isPillar ? subBoolean() : addBoolean());
        const double area = measuresOf(*theScene.worldObjects[0]).area;
        if (isPillar) {
            changePlacement(tool).position.z = 2;
        } else {
            makeCurrent(tool);
            EXPECT_TRUE(deleteSelection());
        }
        reopen(SceneForm::plain);
        addBox("N", {6, 4, 6}, {-6, 2, 0});
        join(0, theScene.worldObjectCount() - 1);
        EXPECT_NEAR(measuresOf(*theScene.worldObjects[0]).area, area - 4 * 6, 0.01) << isPillar;
    }
}

TEST_F(GrowingLevel, OfAWindowAndAnOldDoorwayOnlyTheWindowStaysOpen) {
    const auto deleteWall = [](SceneObject& room, Result<void> (*remove)()) {
        makeCurrent(room);
        for (Face& face : room.faces) face.group = std::abs(face.normal.z) > 0.9f;
        EXPECT_TRUE(remove());
    };
    const std::pair<const char*, std::function<void(SceneObject&)>> ways[] = {
        {"faces", [&](SceneObject& room) { deleteWall(room, deleteFaces); }},
        {"detached", [&](SceneObject& room) { deleteWall(room, detachFaces); }},
        {"box", [](SceneObject&) { EXPECT_TRUE(deleteSelection()); }},
        {"box made an added object",
         [](SceneObject&) {
             EXPECT_TRUE(convertToAdded());
             setAddedObjectMode(false);
         }},
        {"all faces of the box",
         [](SceneObject&) {
             for (Face& face : currentObject()->faces) face.group = 1;
             editor.multipleSelectionMode = true;
             EXPECT_TRUE(deleteFaces());
             editor.multipleSelectionMode = false;
         }},
        {"box replaced", [](SceneObject&) { EXPECT_TRUE(replaceByBankObject(0)); }},
    };
    for (const auto& [name, open] : ways) {
        for (const bool isSaved : {false, true}) {
            emptyOpenScene();
            SceneObject& crate = addBox("X", {0.5f, 0.5f, 0.5f}, {50, 0, 0});
            makeCurrent(crate);
            EXPECT_TRUE(getBankObject(0));
            emptyOpenScene();
            SceneObject& room = addBox("A", {8, 4, 8}, {0, 2, 0});
            addBox("C", {4, 2, 2}, {5, 1, 0});
            join(1, 0);
            SceneObject& box = addBox("W", {2, 2, 2}, {-4, 2, 0});
            choose(box, room);
            EXPECT_TRUE(addBoolean());
            open(room);
            const double area = measuresOf(room).area;
            if (isSaved) reopen(SceneForm::plain);
            changePlacement(*theScene.worldObjects[1]).position.z += 0.5f;
            join(1, 0);
            EXPECT_NEAR(measuresOf(*theScene.worldObjects[0]).area, area, 0.01) << name << isSaved;
        }
    }
}

// The hole in the house is still there, but the room closes its own.
TEST_F(GrowingLevel, AWindowThatIsMovedOutOfAHouseLeavesTheRoomClosed) {
    emptyOpenScene();
    addBox("H", {9, 5, 9}, {0, 0, 0}).attribute = kindExterior;
    const SceneObject& room = addBox("R", {8, 4, 8}, {0, 0, 0});
    join(1, 0);
    SceneObject& window = addBox("W", {2, 2, 1}, {0, 0, 4.25f});
    join(2, 1);
    join(2, 0);
    EXPECT_NEAR(measuresOf(room).area, 2 * 64 + 4 * 32 - 4, 0.01);
    changePlacement(window).position.z += 9;
    join(2, 1);
    EXPECT_NEAR(measuresOf(room).area, 2 * 64 + 4 * 32, 0.01);
}

// There, two walls in one plane are not quite in one.
TEST_F(GrowingLevel, FarAwayADoorwayStaysOpenWhenTheRoomBehindItIsDeleted) {
    emptyOpenScene();
    const SceneObject& room = addBox("A", {12.7f, 10.16f, 22.86f}, {1052.07f, 1020.32f, 1049.53f});
    SceneObject& gone = addBox("B", {15.24f, 7.62f, 12.7f}, {1066.04f, 1021.59f, 1046.99f});
    join(0, 1);
    makeCurrent(gone);
    EXPECT_TRUE(deleteSelection());
    const double area = measuresOf(room).area;
    addBox("C", {5, 5, 5}, {1044, 1020, 1049});
    join(0, 1);
    EXPECT_NEAR(measuresOf(room).area, area - 25, 0.1);
}

TEST_F(GrowingLevel, AWindowStaysInARoomThatWasOpenElsewhere) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {5, 3, 4.5f}, {-1, -1.5f, 2.75f});
    SceneObject& next = addBox("B", {5, 3, 2}, {4, -1.5f, 4});
    join(0, 1);
    makeCurrent(next);
    for (Face& face : next.faces) face.group = face.normal.z > 0.9f;
    EXPECT_TRUE(deleteFaces());
    SceneObject& window = addBox("W", {1, 1, 0.7f}, {-1, -1.5f, 5.05f});
    choose(room, window);
    EXPECT_TRUE(addBoolean());
    const double area = measuresOf(room).area;
    makeCurrent(window);
    EXPECT_TRUE(deleteSelection());
    addBox("N", {2, 3, 2}, {-4, -1.5f, 2});
    join(0, 2);
    EXPECT_NEAR(measuresOf(room).area, area - 2 * 3, 0.01);
}

TEST_F(GrowingLevel, AWindowThatIsMadeAgainIsNotedOnce) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {5, 3, 4.5f}, {-1, -1.5f, 2.75f});
    size_t opened = 0;
    for (const char* time : {"first", "second", "third"}) {
        SceneObject& window = addBox("W", {1, 1, 0.7f}, {-1, -1.5f, 5.05f});
        choose(room, window);
        EXPECT_TRUE(addBoolean());
        makeCurrent(window);
        EXPECT_TRUE(deleteSelection());
        ASSERT_TRUE(room.solid->openings);
        const size_t faces = room.solid->openings->mesh().faces.size();
        if (opened == 0) opened = faces;
        EXPECT_EQ(faces, opened) << time;
    }
}

TEST_F(GrowingLevel, ADoorwayClosesThoughABoxInItWasDeleted) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {10, 6, 8}, {});
    SceneObject& next = addBox("B", {4, 4, 4}, {6, 1, 0});
    join(0, 1);
    addBox("D", {2, 2, 2}, {5.5f, 1, 0});
    join(0, 2);
    makeCurrent(*theScene.worldObjects[2]);
    EXPECT_TRUE(deleteSelection()); // it has opened nothing that B leaves closed
    makeCurrent(room);
    EXPECT_TRUE(tesselateMeshes());
    pull([](Vec3 p) { return lengthVec3(p - Vec3{5, -1, -2}) < 0.1f; }, {0, -1, -0.5f});
    changePlacement(next).position.z = 30;
    addBox("N", {4, 4, 4}, {-6, 0, 0});
    join(0, 2);
    EXPECT_FALSE(hasOpenPlaces());
}

TEST_F(GrowingLevel, ARoomThatIsMovedAfterOpeningCloses) {
    joinFirstTwo();
    const auto file = encodeSceneFile(theScene, {.content = SceneContent::objectsOnly});
    for (const char* time : {"first", "opened again, and moved to the same place"}) {
        open(file->bytes);
        SceneObject& room = *theScene.worldObjects[0];
        changePlacement(room).position = room.position + Vec3{0.5f, 0, 0};
        join(1, 0);
        EXPECT_EQ(measureScene().openEdges, 0u) << time;
    }
}

// The joins that anybody would make then, and no others.
TEST_F(GrowingLevel, ChangedRoomsCloseWhenTheyAreJoinedWithWhatTheyMeet) {
    const struct {
        const char* what;
        std::function<void()> happens;
        std::vector<std::pair<int, int>> joins;
        double volume;
    } cases[] = {
        {"a wall is pulled into the next room",
         [] {
             pullWall();
             addBox("D", {3, 4, 6}, {4.5f, 2, 5});
         },
         {{0, 3}, {1, 2}, {0, 1}}, // the passage is used up by the first
         13 * 4 * 6 + 3 * 4 * 5},
        {"a wall is extruded into the next room",
         [] {
             extrude([](Vec3 p) { return p.x > 2.9f; }, {4, 0, 0});
         },
         {{0, 1}},
         13 * 4 * 6},
        {"a room is moved away",
         [] { changePlacement(*theScene.worldObjects[1]).position.x += 5; },
         {{0, 2}},
         144 + 144 + 2.5 * 4 * 2},
    };
    for (const auto& c : cases) {
        emptyOpenScene();
        addBox("A", {6, 4, 6}, {0, 2, 0});
        addBox("B", {6, 4, 6}, {7, 2, 0});
        addBox("C", {4, 4, 2}, {3.5f, 2, 0});
        join(0, 2);
        join(1, 2);
        c.happens();
        for (const auto& [one, other] : c.joins) join(one, other);
        EXPECT_EQ(measureScene().openEdges, 0u) << c.what;
        EXPECT_NEAR(-measureScene().volume, c.volume, 0.05) << c.what;
    }
}

TEST_F(GrowingLevel, ItIsToldWhatClosesAndWhatStaysOpen) {
    emptyOpenScene();
    SceneObject& hall = addBox("HALL", {12, 6, 10}, {0, 3, 0});
    SceneObject& pillar = addBox("PILLAR", {1, 7, 1}, {-3, 3, 0});
    pillar.attribute = kindPlain;
    SceneObject& crate = addBox("CRATE", {1, 1, 1}, {3, 3, 0});
    crate.attribute = kindPlain;
    SceneObject& box = addBox("BOX", {2, 1, 1}, {6, 3, -3});
    const double whole = std::abs(measuresOf(hall).volume);
    const auto told = [&](const std::function<void()>& happens) {
        happens();
        const std::string remarks = takeRemarks();
        return remarks.substr(0, remarks.find('\n'));
    };
    const auto cut = [&](const SceneObject& tool) {
        choose(hall, tool);
        EXPECT_TRUE(tool.attribute == kindInterior ? addBoolean() : subBoolean());
    };
    for (const SceneObject* tool : {&pillar, &crate, &box}) cut(*tool);
    takeRemarks();
    EXPECT_EQ(told([&] {
                  changePlacement(box).position.z += 0.5f; // a doorway that is shifted
                  cut(box);
              }),
              "");
    EXPECT_EQ(told([&] {
                  changePlacement(box).position.z += 3; // the next window with the same box
                  cut(box);
              }),
              "Cut anew, and closed where object 3 \"BOX\" stood: object 0 \"HALL\".");
    EXPECT_EQ(told([&] {
                  changePlacement(pillar).position.z += 2;
                  cut(pillar);
              }),
              "Cut anew, and closed where object 1 \"PILLAR\" stood: object 0 \"HALL\".");
    changePlacement(pillar).position.z += 0.5f;
    choose(pillar, hall);
    EXPECT_TRUE(subBoolean());
    EXPECT_NE(takeRemarks().find("Cut out of " + describe(hall) + ": " + describe(pillar)),
              std::string::npos)
        << "the pillar is still the one that is cut out";
    EXPECT_NEAR(-measureScene().volume, whole + 1 - 1 * 6 - 1, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
    for (const auto& [gone, remark] :
         {std::pair(&crate, ""),
          {&pillar, ""},
          {&box, "Open where object 1 \"BOX\" stood: object 0 \"HALL\"."}})
        EXPECT_EQ(told([gone = gone] {
                      makeCurrent(*gone);
                      EXPECT_TRUE(deleteSelection());
                  }),
                  remark);
}

TEST_F(GrowingLevel, AWindowStaysOpenWhoseBoxWasMovedBeforeItWasDeleted) {
    const std::pair<const char*, void (*)()> events[] = {
        {"nothing", [] {}},
        {"all turned",
         [] {
             for (const auto& object : theScene.worldObjects) object->selected = true;
             editor.multipleSelectionMode = true;
             EXPECT_TRUE(rotateSelection(1, 180));
             editor.multipleSelectionMode = false;
         }},
        {"turned one after the other",
         [] {
             for (const auto& object : theScene.worldObjects) {
                 makeCurrent(*object);
                 EXPECT_TRUE(rotateSelection(1, 180));
             }
             changePlacement(*theScene.worldObjects[1]).position = {3, 3, -5};
         }},
    };
    for (const auto& [what, happens] : events)
        for (const float step : {1.0f, 4.0f}) {
            SCOPED_TRACE(testing::Message() << what << step);
            emptyOpenScene();
            const SceneObject& hall = addBox("HALL", {12, 6, 10}, {0, 3, 0});
            SceneObject& box = addBox("BOX", {2, 2, 3}, {-3, 3, 5});
            choose(box, hall);
            EXPECT_TRUE(addBoolean());
            const double open = measureScene().area - measuresOf(box).area;
            changePlacement(box).position.x += step;
            happens();
            takeRemarks();
            makeCurrent(box);
            EXPECT_TRUE(deleteSelection());
            EXPECT_NE(takeRemarks().find("Open where object 1 \"BOX\" stood: object 0 \"HALL\"."),
                      std::string::npos);
            SceneObject& next = addBox("NEXT", {4, 2, 2}, {7, 3, 0});
            choose(next, hall);
            EXPECT_TRUE(addBoolean());
            changePlacement(next).position.z += 1; // so the hall is made anew
            EXPECT_TRUE(addBoolean());
            EXPECT_NEAR(measuresOf(hall).area, open - 2 * 2, 0.01);
        }
}

// The middle of the hall moves, and the box does not.
TEST_F(GrowingLevel, AWindowStaysOpenWhenAWallBesideItIsExtruded) {
    const std::pair<const char*, void (*)()> events[] = {
        {"nothing", [] {}},
        {"saved", [] { reopen(SceneForm::plain); }},
        {"a new pivot", [] { onEach("BOUNDING CENTER"); }},
    };
    for (const auto& [what, happens] : events)
        for (const bool isDeleted : {false, true}) {
            SCOPED_TRACE(testing::Message() << what << isDeleted);
            emptyOpenScene();
            addBox("HALL", {12, 6, 10}, {0, 3, 0});
            addBox("BOX", {2, 2, 3}, {-3, 3, 5});
            join(1, 0);
            extrude([](Vec3 corner) { return corner.x > 5.9f; }, {4, 0, 0});
            happens();
            takeRemarks();
            if (isDeleted) {
                changePlacement(*theScene.worldObjects[1]).position.x += 3;
                makeCurrent(*theScene.worldObjects[1]);
                EXPECT_TRUE(deleteSelection());
                addBox("NEXT", {2, 2, 2}, {-6, 3, 0});
            }
            join(1, 0);
            EXPECT_EQ(takeRemarks(),
                      isDeleted ? "Open where object 1 \"BOX\" stood: object 0 \"HALL\"." : "");
            const double walls = 2 * (16 * 6 + 16 * 10 + 6 * 10), window = 2 * 2;
            EXPECT_NEAR(measuresOf(*theScene.worldObjects[0]).area,
                        walls - window * (isDeleted ? 2 : 1), 0.01);
        }
}

TEST_F(GrowingLevel, NothingClosesAtAHatchWhoseDeckMovesOnUnderIt) {
    emptyOpenScene();
    SceneObject& deck = addBox("DECK", {16, 1, 10}, {0, 3, 0});
    deck.attribute = kindPlain;
    const SceneObject& hatch = addBox("HATCH", {1, 2, 2}, {3, 3, 0});
    for (const float x : {0.0f, 2.0f}) {
        changePlacement(deck).position.x = x;
        choose(hatch, deck);
        takeRemarks();
        ASSERT_TRUE(addBoolean());
        EXPECT_EQ(takeRemarks().find("Closed"), std::string::npos) << x;
    }
    EXPECT_NEAR(measureScene().volume, 16 * 10 - 2, 0.01);
}

TEST_F(GrowingLevel, APillarIsCutOutAgainOnlyWhereThatChangesSomething) {
    emptyOpenScene();
    SceneObject& hall = addBox("HALL", {12, 6, 10}, {0, 3, 0});
    SceneObject& room = addBox("ROOM", {4, 4, 4}, {7, 3, 0});
    SceneObject& pillar = addBox("PILLAR", {1, 8, 1}, {-3, 3, 0});
    pillar.attribute = kindPlain;
    choose(hall, room);
    ASSERT_TRUE(addBoolean());
    choose(hall, pillar);
    ASSERT_TRUE(subBoolean());
    makeCurrent(room);
    ASSERT_TRUE(deleteSelection()); // and its doorway stays open
    for (Face& face : hall.faces) face.colour = {1, 0, 0, 1};
    choose(hall, pillar);
    EXPECT_FALSE(runUndoable("again", subBoolean));
    EXPECT_TRUE(
        std::ranges::all_of(hall.faces, [](const Face& face) { return face.colour[1] == 0; }));
}

TEST_F(GrowingLevel, ACopyOfTheBoxMakesTheNextWindowAndClosesNone) {
    emptyOpenScene();
    const SceneObject& hall = addBox("HALL", {12, 6, 10}, {0, 3, 0});
    const SceneObject& box = addBox("BOX", {2, 1, 1}, {6, 3, -3});
    choose(box, hall);
    EXPECT_TRUE(addBoolean());
    EXPECT_TRUE(duplicateObjects());
    SceneObject& copy = *theScene.worldObjects.back();
    changePlacement(copy).position = {6, 3, 3};
    choose(copy, hall);
    takeRemarks();
    EXPECT_TRUE(addBoolean());
    EXPECT_EQ(takeRemarks(), "");
    EXPECT_NEAR(-measureScene().volume, 12 * 6 * 10 + 2, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, ACopyFromTheBankIsJoinedWithNobody) {
    for (const bool isOriginalGone : {false, true}) {
        SCOPED_TRACE(isOriginalGone);
        joinFirstTwo();
        makeCurrent(*theScene.worldObjects[0]);
        EXPECT_TRUE(getBankObject(0));
        EXPECT_TRUE(!isOriginalGone || deleteSelection());
        SceneObject& crate = addBox("CRATE", {1, 1, 1}, {50, 0, 0});
        crate.attribute = kindPlain;
        makeCurrent(crate);
        EXPECT_TRUE(replaceByBankObject(0));
        addBox("C", {4, 4, 4}, {100, 0, 0});
        addBox("D", {4, 4, 4}, {102, 0, 0});
        takeRemarks();
        const int last = int(theScene.worldObjects.size()) - 1;
        join(last - 1, last);
        EXPECT_EQ(takeRemarks(), "");
    }
}

TEST_F(GrowingLevel, AWindowOpensAgainInARoomThatCameBackFromTheBank) {
    joinFirstTwo();
    SceneObject& room = *theScene.worldObjects[0];
    makeCurrent(room);
    EXPECT_TRUE(getBankObject(0));
    addBox("WINDOW", {2, 1, 1}, {3, 2, 0});
    join(0, 2);
    const double open = measuresOf(room).area;
    makeCurrent(room);
    EXPECT_TRUE(replaceByBankObject(0));
    EXPECT_NEAR(measuresOf(room).area, open + 1, 0.01);
    join(0, 2);
    EXPECT_NEAR(measuresOf(room).area, open, 0.01);
}

TEST_F(GrowingLevel, AWindowInAHouseStaysOpenWhereItsRoomWasDeleted) {
    emptyOpenScene();
    SceneObject& hall = addBox("HALL", {12, 4, 8}, {});
    SceneObject& window = addBox("WINDOW", {2, 2, 2}, {0, 0, 4});
    SceneObject& house = addBox("HOUSE", {14, 6, 9}, {});
    house.attribute = kindExterior;
    for (const SceneObject* other : {&hall, &house}) {
        choose(window, *other);
        EXPECT_TRUE(addBoolean());
    }
    const double openArea = measuresOf(window).area;
    takeRemarks();
    makeCurrent(hall);
    EXPECT_TRUE(deleteSelection());
    EXPECT_EQ(takeRemarks(), "Open where object 0 \"HALL\" stood: object 1 \"WINDOW\".");
    changePlacement(window).position.x += 0.5f;
    choose(window, house);
    EXPECT_TRUE(addBoolean());
    EXPECT_NEAR(measuresOf(window).area, openArea, 0.01);
}

TEST_F(GrowingLevel, ALevelThatIsTurnedSizedAndRoundedAsAWholeStaysJoined) {
    joinFirstTwo();
    for (const auto& object : theScene.worldObjects) object->selected = true;
    editor.multipleSelectionMode = true;
    EXPECT_TRUE(rotateSelection(1, 90));
    EXPECT_TRUE(rotateSelection(0, 30));
    editor.multipleSelectionMode = false;
    EXPECT_TRUE(scaleScene({.factors = {2, 1, 1}}));
    snapSceneForPacking();
    const Object before = duplicateObject(*theScene.worldObjects[0]);
    addBox("C", {4, 4, 4}, {100, 0, 0});
    addBox("D", {4, 4, 4}, {102, 0, 0});
    takeRemarks();
    join(2, 3);
    EXPECT_EQ(takeRemarks(), "");
    EXPECT_EQ(positionsOf(*theScene.worldObjects[0]), positionsOf(before));
}

TEST_F(GrowingLevel, ARoomIsJoinedWhereABevelledPillarStands) {
    emptyOpenScene();
    const SceneObject& room = addBox("R", {10, 3, 10}, {25, -1.5f, 25});
    SceneObject& pillar = addBox("P", {1, 3, 1}, {27.5f, -1.5f, 24.5f});
    pillar.attribute = kindPlain;
    choose(room, pillar);
    EXPECT_TRUE(subBoolean());
    makeCurrent(pillar);
    EXPECT_TRUE(executeMacroLine("BEVEL"));
    addBox("N", {10, 3, 6}, {31, -1.5f, 25});
    join(2, 0);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, ABevelledRoomThatIsJoinedAgainStaysAsItIs) {
    emptyOpenScene();
    addBox("A", {5, 4, 5}, {2.5f, -2, 2.5f});
    addBox("B", {5, 4, 6}, {4.5f, -2, 5});
    addBox("C", {8, 4, 10}, {7, -2, 4});
    join(1, 0);
    join(2, 0);
    join(2, 1);
    for (const int again : {0, 2}) { // a room that is bevelled twice passes through itself
        makeCurrent(*theScene.worldObjects[2]);
        EXPECT_TRUE(executeMacroLine("BEVEL"));
        const double volume = measureScene().volume;
        join(1, again);
        EXPECT_EQ(measureScene().openEdges, 0u) << again;
        EXPECT_NEAR(measureScene().volume, volume, 0.01) << again;
    }
}

TEST_F(GrowingLevel, ARoomIsJoinedWhereABevelledOneMeetsItsNeighbour) {
    emptyOpenScene();
    addBox("A", {6, 4, 6}, {3, -2, 3});
    addBox("B", {6, 4, 6}, {4, -2, 0});
    join(1, 0);
    addBox("C", {6, 4, 6}, {3, -2, 4});
    for (const int bevelled : {2, 0}) {
        makeCurrent(*theScene.worldObjects[bevelled]);
        EXPECT_TRUE(executeMacroLine("BEVEL"));
    }
    join(2, 0);
    join(2, 1);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// Its narrow faces pass through each other then.
TEST_F(GrowingLevel, ARoomThatWasBevelledTwiceIsJoinedWithANewOne) {
    emptyOpenScene();
    addBox("A", {7, 4, 8}, {3.5f, -2, 4});
    addBox("B", {3, 5, 7}, {0.5f, -2.5f, 9.5f});
    join(1, 0);
    makeCurrent(*theScene.worldObjects[0]);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(executeMacroLine("BEVEL"));
    addBox("C", {3, 4, 10}, {0.5f, -2, 4});
    join(2, 0);
    join(2, 1);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// Its narrow faces leave scraps where it stood.
TEST_F(GrowingLevel, ARoomThatWasBevelledTwiceIsMovedAlongItsHall) {
    addBox("A", {7, 3, 7}, {3.5f, -1.5f, 3.5f});
    SceneObject& room = addBox("B", {3, 4, 5}, {4.5f, -2, 8.5f});
    join(1, 0);
    makeCurrent(room);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(executeMacroLine("BEVEL"));
    changePlacement(room).position.x += 1;
    join(1, 0);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, ABevelledDoorBesideAnotherOneStaysOpen) {
    emptyOpenScene();
    addBox("Room", {7, 4, 7}, {3.5f, -2, 3.5f});
    addBox("Door", {3, 2, 2}, {-0.5f, -1, 3});
    addBox("Bevelled door", {3, 2, 2}, {-0.5f, -1, 5});
    SceneObject& bay = addBox("Bay", {3, 2, 2}, {7, -1, 3});
    for (const int door : {1, 2, 3}) join(door, 0);
    makeCurrent(*theScene.worldObjects[2]);
    EXPECT_TRUE(executeMacroLine("BEVEL"));
    const double volume = measureScene().volume;
    bay.position.z += 1;
    join(3, 0);
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(measureScene().volume, volume, 0.1);
}

TEST_F(GrowingLevel, ABevelledRoomWithAPillarKeepsItsDoorways) {
    emptyOpenScene();
    addBox("Hall", {5.5f, 4.5f, 5}, {2.75f, -2.25f, 3});
    addBox("Door", {2.5f, 2, 1.5f}, {6.25f, -1, 2.75f});
    addBox("Room", {4, 3, 4}, {9, -1.5f, 1.5f});
    addBox("Other door", {3, 2, 1}, {12, -1, 2.5f});
    addBox("Pillar", {0.5f, 7, 0.5f}, {9.5f, -2.5f, 2}).attribute = kindPlain;
    for (const int part : {1, 2, 3}) join(part, part - 1);
    join(4, 2);
    makeCurrent(*theScene.worldObjects[2]);
    EXPECT_TRUE(executeMacroLine("BEVEL"));
    const Measures level = measureScene();
    join(1, 0);
    EXPECT_NEAR(measureScene().area, level.area, 0.01);
}

TEST_F(GrowingLevel, ANewPivotLeavesTheBevelsOfADoorwayBesideAMovedRoom) {
    emptyOpenScene();
    addBox("Hall", {5.5f, 4.5f, 5}, {2.75f, -2.25f, 3});
    addBox("Door", {2.5f, 2, 1.5f}, {6.25f, -1, 2.75f});
    addBox("Room", {4, 3, 4}, {9, -1.5f, 1.5f});
    SceneObject& moved = addBox("Other door", {3, 2, 1}, {12, -1, 1.5f});
    for (const int part : {1, 2, 3}) join(part, part - 1);
    SceneObject& hall = *theScene.worldObjects[0];
    makeCurrent(hall);
    EXPECT_TRUE(executeMacroLine("BEVEL"));
    const double area = measuresOf(hall).area;
    changePlacement(moved).position.z += 0.25f;
    makeCurrent(*theScene.worldObjects[2]);
    EXPECT_TRUE(executeMacroLine("CENTER"));
    for (const float x : {-20.0f, -19.0f}) addBox("Elsewhere", {2, 2, 2}, {x, -1, -20 - x});
    join(5, 4);
    EXPECT_NEAR(measuresOf(hall).area, area, 0.01);
}

TEST_F(GrowingLevel, ABoxThatIsUsedUpByItsJoinOpensNothingBesideIt) {
    emptyOpenScene();
    SceneObject& hall = addBox("Hall", {12, 4, 10}, {6, -2, 5});
    const SceneObject& room = addBox("Room", {6, 4, 6}, {13, -2, 5});
    SceneObject& box = addBox("Box", {3.5f, 2.5f, 3.5f}, {12.75f, -1.75f, 4.25f});
    const Vec3 toCorner{1.75f, 1.25f, 1.75f}; // where its pivot is
    for (Vertex& vertex : box.vertices) vertex.localPosition -= toCorner;
    box.position += toCorner;
    join(0, 1);
    join(2, 1);
    EXPECT_EQ(theScene.worldObjectCount(), 2);
    changePlacement(hall).position.x -= 40;
    join(0, 1);
    EXPECT_NEAR(measuresOf(room).area, 168, 0.01);
}

TEST_F(GrowingLevel, ADoorwayWhoseDoorWasUsedUpIsOpenInARoomThatEndsThere) {
    emptyOpenScene();
    addBox("Hall", {8, 4, 8}, {4, 2, 4});
    addBox("Passage", {2, 2, 3}, {9, 3, 1.5f});
    addBox("Room", {4, 4, 5}, {10, 2, 3.5f});
    addBox("Door", {3, 2, 2}, {8.5f, 3, 2});
    join(3, 0);
    join(3, 1);
    ASSERT_EQ(theScene.worldObjectCount(), 3);
    join(1, 2);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, ARoomWithOtherFacesOnItsWallsIsJoinedAsBefore) {
    emptyOpenScene();
    addBox("Hall", {8, 4, 8}, {4, 2, 4});
    SceneObject& moved = addBox("Room", {6, 5, 7}, {10, 1.5f, 5.5f});
    addBox("Other room", {6, 5, 7}, {10, 1.5f, -0.5f});
    for (const auto& [one, other] : {std::pair(0, 1), {2, 0}, {1, 2}}) join(one, other);
    makeCurrent(*theScene.worldObjects[0]);
    ASSERT_TRUE(executeMacroLine("LINEARMESH"));
    changePlacement(moved).position.z -= 1;
    join(1, 0);
    EXPECT_NEAR(measureScene().volume, -584, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// Or a large level would take seconds.
TEST_F(GrowingLevel, OfABevelledLevelOnlyTheNeighboursOfAMovedRoomAreJoinedAnew) {
    emptyOpenScene();
    for (int i = 0; i < 4; ++i) {
        addBox("room", {6, 4, 6}, {5.0f * i, -2, 2.0f * i});
        if (i > 0) join(i, i - 1);
    }
    for (const auto& room : theScene.worldObjects) {
        makeCurrent(*room);
        ASSERT_TRUE(executeMacroLine("BEVEL"));
    }
    const auto placesOf = [](int room) { return positionsOf(*theScene.worldObjects[room]); };
    const std::vector<Vec3> first = placesOf(0), second = placesOf(1), third = placesOf(2);
    changePlacement(*theScene.worldObjects[3]).position.z += 1;
    join(3, 2);
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_TRUE(placesOf(0) == first && placesOf(1) == second);
    EXPECT_FALSE(placesOf(2) == third);
}

// Whichever of the two was joined with the third.
TEST_F(GrowingLevel, AnOpeningToAMergedRoomFollowsTheOneBehindIt) {
    for (const int current : {0, 1}) {
        emptyOpenScene();
        addBox("A", {6, 3, 6}, {23, -1.5f, 23});
        addBox("B", {5, 2, 2}, {27.5f, -1, 23});
        SceneObject& behind = addBox("C", {6, 3, 6}, {32, -1.5f, 23});
        join(1, 0);
        join(1, 2);
        const double area = measuresOf(behind).area;
        const SceneObject& merged = *theScene.worldObjects[current];
        choose(merged, *theScene.worldObjects[1 - current]);
        EXPECT_TRUE(mergeWithSecondObject());
        changePlacement(behind).position.z += 1;
        choose(behind, merged);
        EXPECT_TRUE(addBoolean());
        EXPECT_NEAR(measuresOf(behind).area, area, 0.01) << current;
        EXPECT_EQ(measureScene().openEdges, 0u) << current;
    }
}

// The hall is current, and the pillar second: it is the hall that is cut out.
TEST_F(GrowingLevel, ItIsToldWhenHardlyAnythingIsLeftOfARoom) {
    emptyOpenScene();
    const SceneObject& hall = addBox("HALL", {12, 6, 10}, {0, 3, 0});
    SceneObject& pillar = addBox("PILLAR", {1, 7, 1}, {-3, 3, 0});
    pillar.attribute = kindPlain;
    choose(hall, pillar);
    EXPECT_TRUE(addBoolean());
    EXPECT_EQ(editor.viewMessageText,
              "Only what lines the hole in object 1 \"PILLAR\" is left of object 0 \"HALL\". "
              "Ctrl+Z brings it back.");
}

TEST_F(GrowingLevel, WhatWasCutOutAsABodyIsJoinedOnceItIsARoom) {
    emptyOpenScene();
    const SceneObject& hall = addBox("HALL", {12, 4, 8}, {0, 2, 0});
    SceneObject& niche = addBox("NICHE", {3, 2, 2}, {6.5f, 2, 0});
    niche.attribute = kindPlain;
    choose(niche, hall);
    ASSERT_TRUE(addBoolean());
    EXPECT_NEAR(-measureScene().volume, 384 - 4, 0.01);
    ASSERT_TRUE(setCurrentObjectAttribute(kindInterior));
    ASSERT_TRUE(addBoolean());
    EXPECT_NEAR(-measureScene().volume, 384 + 8, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, RoomsThatNoLongerFitTogetherAreClosedEach) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {3.5f, 4, 6}, {1.75f, -2, 3});
    addBox("B", {6, 2.5f, 3}, {4.5f, -1.25f, 4});
    join(0, 1);
    makeCurrent(room);
    ASSERT_TRUE(tesselateRound(0.3f)); // deep into itself
    addBox("C", {3, 4, 3}, {1.5f, -2.5f, 2.5f});
    takeRemarks();
    join(0, 2);
    EXPECT_EQ(takeRemarks(),
              "These two no longer fit together: object 0 \"A\" and object 1 \"B\".");
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, WhatGetsAnotherKindLeavesItsDoorwaysOpen) {
    emptyOpenScene();
    SceneObject& hall = addBox("HALL", {6, 4, 6}, {0, 2, 0});
    addBox("ROOM", {6, 3, 4}, {5, 1.5f, 0});
    SceneObject& store = addBox("STORE", {6, 3, 3}, {10, 1.5f, 0});
    join(0, 1);
    join(1, 2);
    makeCurrent(store);
    ASSERT_TRUE(setCurrentObjectAttribute(kindPlain));
    const double area = measuresOf(store).area;
    changePlacement(hall).position.z += 0.5f;
    join(0, 1);
    EXPECT_EQ(measureScene().openEdges, 8u);
    EXPECT_NEAR(measuresOf(store).area, area, 0.01);
}

TEST_F(GrowingLevel, WindowsStayOpenInTheHouseWhenTheirRoomIsMoved) {
    emptyOpenScene();
    SceneObject& hall = addBox("A", {10, 4, 8}, {0, -2, 0});
    SceneObject& window = addBox("W", {2, 2, 6}, {3, -2, 6});
    SceneObject& other = addBox("V", {2, 2, 6}, {-2, -2, -6});
    SceneObject& house = addBox("H", {30, 12, 16}, {0, -3, 0});
    house.attribute = kindExterior;
    join(0, 1);
    join(0, 2);
    for (const SceneObject* tool : {&window, &other}) {
        choose(house, *tool);
        ASSERT_TRUE(subBoolean());
    }
    const double volume = measureScene().volume;
    changePlacement(hall).position.x += 1;
    join(0, 1);
    takeRemarks();
    join(0, 2);
    EXPECT_EQ(takeRemarks(), "");
    EXPECT_NEAR(measureScene().volume, volume, 0.01);
}

TEST_F(GrowingLevel, AMovedWindowStaysOpenWhenTheHouseIsJoinedWithAnotherBody) {
    emptyOpenScene();
    addBox("R", {6, 4, 6}, {0, -2, 0});
    SceneObject& window = addBox("W", {2, 2, 3}, {0, -2, 3.5f});
    SceneObject& house = addBox("H", {8, 6, 8}, {0, -2, 0});
    house.attribute = kindExterior;
    join(0, 1);
    choose(house, window);
    ASSERT_TRUE(subBoolean());
    changePlacement(window).position.x -= 1;
    join(0, 1);
    const double area = measuresOf(house).area;
    addBox("C", {1, 3, 1}, {2.5f, -5.5f, -0.5f}).attribute = kindExterior;
    join(2, 3);
    EXPECT_NEAR(measuresOf(house).area, area - 1, 0.01);
}

TEST_F(GrowingLevel, AWindowKeepsItsWallsWhenItIsMovedByLessThanItsWidth) {
    emptyOpenScene();
    addBox("R", {6, 4, 6}, {0, -2, 0});
    SceneObject& window = addBox("W", {2, 2, 2}, {0, -2, 3});
    SceneObject& house = addBox("H", {8, 6, 8}, {0, -2, 0});
    house.attribute = kindExterior;
    join(0, 1);
    choose(house, window);
    ASSERT_TRUE(subBoolean());
    addBox("T", {2, 6, 2}, {-4, -2, -4}).attribute = kindExterior;
    join(2, 3);
    for (const float step : {-1.0f, 2.0f}) {
        changePlacement(window).position.x += step;
        join(0, 1);
        EXPECT_NEAR(measuresOf(window).area, 8, 0.01) << step;
    }
}

TEST_F(GrowingLevel, APillarEndsWhereTheCeilingOfItsRoomWas) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {6, 4, 6}, {0, -2, 0});
    addBox("B", {4, 4, 3}, {4, -2, 0});
    join(0, 1);
    makeCurrent(room);
    for (Face& face : room.faces) face.group = std::abs(face.normal.y) > 0.9f;
    EXPECT_TRUE(deleteFaces());
    SceneObject& pillar = addBox("P", {1, 7, 1}, {0, -2.5f, 0});
    pillar.attribute = kindPlain;
    for (const float step : {0.0f, 0.5f}) {
        changePlacement(pillar).position.x += step;
        choose(room, pillar);
        ASSERT_TRUE(subBoolean());
        EXPECT_NEAR(measuresOf(pillar).area, 16, 0.01) << step;
    }
}

TEST_F(GrowingLevel, AWindowOfAHouseCutsNoBodyThatItHasNoWallIn) {
    const struct {
        Vec3 size, place;
    } cases[] = {{{2, 5, 2}, {20, -2, 20}}, {{1, 0.5f, 0.5f}, {0, -2, 4.5f}}}; // apart, within
    for (const auto& c : cases) {
        emptyOpenScene();
        SceneObject& window = addBox("W", {2, 2, 3}, {0, -2, 4.5f});
        SceneObject& house = addBox("H", {8, 5, 8}, {0, -2.5f, 0});
        SceneObject& body = addBox("P", c.size, c.place);
        house.attribute = body.attribute = kindExterior;
        choose(window, house);
        ASSERT_TRUE(addBoolean());
        choose(window, body);
        EXPECT_FALSE(addBoolean());
        EXPECT_EQ(names(), "WHP");
    }
}

// Neither that the house be cut out of its room, nor the pillar be joined with the house.
TEST_F(GrowingLevel, WhoMovesARoomInItsHouseIsToldToJoinRoomsOnly) {
    emptyOpenScene();
    SceneObject& hall = addBox("A", {10, 4, 8}, {0, -2, 0});
    SceneObject& window = addBox("W", {2, 2, 6}, {3, -2, 6});
    SceneObject& house = addBox("H", {30, 12, 16}, {0, -3, 0});
    SceneObject& pillar = addBox("P", {1, 6, 1}, {-3, -2, -2});
    addBox("B", {4, 3, 2}, {6, -1.5f, 0});
    house.attribute = kindExterior;
    pillar.attribute = kindPlain;
    join(0, 1);
    join(0, 4);
    for (const auto& [body, tool] : {std::pair(&house, &window), {&hall, &pillar}}) {
        choose(*body, *tool);
        ASSERT_TRUE(subBoolean());
    }
    for (const float step : {1.0f, -1.0f}) {
        changePlacement(hall).position.x += step;
        takeRemarks();
        for (const int other : {1, 4}) join(0, other);
        const std::string told = takeRemarks();
        for (const char* wrong : {"\"H\" and", "and object 2", ": object 2", "too: object 0"})
            EXPECT_EQ(told.find(wrong), std::string::npos) << told;
    }
}

TEST_F(GrowingLevel, APillarIsCutOutOfTheRoomThatIsJoinedAroundIt) {
    emptyOpenScene();
    SceneObject& hall = addBox("A", {6, 3, 4}, {3, -1.5f, 2});
    addBox("B", {4, 3, 3}, {-1, -1.5f, 1.5f});
    join(0, 1);
    SceneObject& pillar = addBox("P", {0.5f, 4, 0.5f}, {4.25f, -2, 1.25f});
    pillar.attribute = kindPlain;
    choose(hall, pillar);
    ASSERT_TRUE(subBoolean());
    addBox("C", {6, 4, 3}, {6, -2, 2});
    join(0, 3);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(GrowingLevel, APillarStaysInPlaceWhenAWallOfItsRoomIsMoved) {
    emptyOpenScene();
    SceneObject& room = addBox("A", {2.5f, 2.5f, 5.5f}, {1.25f, -1.25f, 2.75f});
    addBox("B", {4, 4, 4}, {0.5f, -2.5f, 2});
    join(0, 1);
    SceneObject& pillar = addBox("P", {0.5f, 3.5f, 0.5f}, {0.5f, -1.75f, 3.25f});
    pillar.attribute = kindPlain;
    choose(room, pillar);
    ASSERT_TRUE(subBoolean());
    pull([](Vec3 p) { return p.x < -1.2f; }, {-0.5f, 0, 0});
    join(0, 1);
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// With the room that it has left closed, and once it stands in none, it is done with.
TEST_F(GrowingLevel, APillarIsCutOutOfTheJoinedRoomIntoWhichItIsMoved) {
    emptyOpenScene();
    SceneObject& hall = addBox("A", {10, 4, 10}, {5, -2, 5});
    addBox("B", {11, 4, 10}, {14.5f, -2, 5});
    join(0, 1);
    SceneObject& pillar = addBox("P", {1, 4, 1}, {4.5f, -2, 4.5f});
    pillar.attribute = kindPlain;
    choose(hall, pillar);
    ASSERT_TRUE(subBoolean());
    const double before = measureScene().volume;
    takeRemarks();
    const auto joinedWithPillarAt = [&](float x, int room) {
        changePlacement(pillar).position.x = x;
        join(room, 2);
        return takeRemarks();
    };
    EXPECT_EQ(joinedWithPillarAt(14, 0), "Closed where object 2 \"P\" stood: object 0 \"A\".");
    EXPECT_NEAR(measureScene().volume, before, 0.01);
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_EQ(joinedWithPillarAt(50, 1), "Closed where object 2 \"P\" stood: object 1 \"B\".");
}

TEST_F(GrowingLevel, ABallThatTouchesTheWallsIsCutOutOnce) {
    emptyOpenScene();
    SceneObject& house = addBox("H", {2, 3, 4}, {});
    SceneObject& ball = **appendToScene(theScene.worldObjects, *buildUvSphereMesh(1, 8));
    house.attribute = kindExterior;
    ball.attribute = kindPlain;
    choose(ball, house);
    EXPECT_TRUE(subBoolean());
    const size_t faceCount = ball.faces.size();
    EXPECT_FALSE(subBoolean());
    EXPECT_EQ(ball.faces.size(), faceCount);
}

// Two merged rooms have given floors to a third, which is joined with them once more.
TEST_F(Combining, AMergedRoomTakesNoFloorThatItHasGivenAway) {
    for (const int x : {-2, 0, 2}) {
        emptyOpenScene();
        const SceneObject& small = addBox("S", {4, 4, 4}, {float(x), 2, 0});
        const SceneObject& middle = addBox("M", {6, 4, 6}, {0, 2, 3});
        const SceneObject& large = addBox("L", {9, 4, 9}, {float(x), 2, -6});
        for (const auto& [one, other] :
             {std::pair(&small, &middle), {&small, &large}, {&middle, &large}}) {
            choose(*one, *other);
            static_cast<void>(addBoolean()); // some only touch
        }
        const double before = floorArea();
        choose(small, large);
        ASSERT_TRUE(mergeWithSecondObject());
        choose(*currentObject(), middle);
        static_cast<void>(addBoolean());
        EXPECT_NEAR(floorArea(), before, 1e-3) << x;
    }
}

TEST_F(Combining, WhatIsUsedUpGoesAndComesBackByUndo) {
    const struct {
        Vec3 sizeOfC;
        Result<void> (*command)();
        const char *names, *current;
    } cases[] = {{{9, 9, 9}, addBoolean, "CB", "C"}, // A lies in C, which is the last
                 {{1, 1, 1}, addBoolean, "AB", "A"},
                 {{2, 2, 2}, subBoolean, "B", "B"}};
    for (const auto& c : cases) {
        emptyOpenScene();
        SceneObject& a = addBox("A", {2, 2, 2}, {});
        addBox("B", {2, 2, 2}, {20, 0, 0});
        choose(a, addBox("C", c.sizeOfC, {}));
        const double before = measureScene().volume;
        ASSERT_TRUE(runUndoable("boolean", c.command));
        EXPECT_EQ(names(), c.names);
        ASSERT_TRUE(currentObject());
        EXPECT_EQ(currentObject()->name, c.current);
        EXPECT_TRUE(editor.viewMessageText.starts_with("Nothing is left of object"));
        ASSERT_TRUE(undoLastCommand());
        EXPECT_EQ(names(), "ABC");
        EXPECT_EQ(measureScene().volume, before);
    }
}

TEST_F(Combining, SplitAppendsWhatLiesInTheSecondObject) {
    SceneObject& block = addBox("A", {2, 2, 2}, {});
    SceneObject& tool = addBox("B", {4, 4, 4}, {2.5f, 0, 0});
    choose(block, tool);
    ASSERT_TRUE(splitBoolean());
    EXPECT_EQ(names(), "ABA");
    EXPECT_NEAR(measuresOf(block).area, 4 + 8 * 1.5, 1e-4);
    EXPECT_NEAR(measuresOf(*theScene.worldObjects[2]).area, 4 + 8 * 0.5, 1e-4);
    EXPECT_EQ(tool.faces.size(), 12u);
}

TEST_F(Combining, WhatCannotBeCombinedStaysAsItIs) {
    const std::pair<const char*, void (*)()> obstacles[] = {
        {"one object twice", [] { editor.secondObjectIndex = editor.currentObjectIndex; }},
        {"added objects", [] { editor.addedObjectMode = true; }},
        {"morph frames", [] { currentObject()->morphFrames.resize(1); }}};
    for (const auto& [what, prepare] : obstacles) {
        for (const auto command :
             {addBoolean, subBoolean, splitBoolean, mergeWithSecondObject, addToSelected}) {
            emptyOpenScene();
            SceneObject& a = addBox("A", {2, 2, 2}, {});
            choose(a, addBox("B", {2, 2, 2}, {1, 1, 1}));
            prepare();
            EXPECT_FALSE(command()) << what;
            EXPECT_EQ(names(), "AB") << what;
            EXPECT_EQ(a.faces.size(), 12u) << what;
        }
    }
}

TEST_F(Combining, FusingKeepsPlacesSidesAndTextures) {
    const struct {
        Result<void> (*command)();
        const char* names;
        Vec3 pivot;
    } cases[] = {{mergeWithSecondObject, "CB", {15, 0, 0}},
                 {addToSelected, "CB", {20, 0, 0}},
                 {fuseSelectedObjects, "BOBJ", {14.5f, 0, 0}}};
    for (const auto& c : cases) {
        emptyOpenScene();
        SceneObject& body = addBox("A", {2, 2, 4}, {10, 0, 0}, {0, 90, 0});
        addBox("B", {1, 1, 1}, {});
        SceneObject& room = addBox("C", {2, 2, 2}, {20, 0, 0});
        body.attribute = kindPlain;
        setAllFacesTexture(body, 5);
        choose(room, body);
        editor.multipleSelectionMode = body.selected = room.selected =
            c.command == fuseSelectedObjects;
        ASSERT_TRUE(runUndoable("fuse", c.command)) << c.names;

        EXPECT_EQ(names(), c.names);
        const SceneObject& fused = *currentObject();
        EXPECT_LT(lengthVec3(fused.position - c.pivot), 1e-4) << c.names;
        EXPECT_LT(lengthVec3(fused.position + computeBoundingBoxCentre(fused) - Vec3{14.5f, 0, 0}),
                  1e-4);
        EXPECT_NEAR(measureScene().volume, 16 - 8 - 1, 1e-3);
        EXPECT_EQ(std::ranges::count(fused.faces, 5, &Face::texture), 12);
        EXPECT_FALSE(editor.multipleSelectionMode);
        ASSERT_TRUE(undoLastCommand());
        EXPECT_EQ(names(), "ABC");
    }
}

TEST_F(Combining, ARoomThatIsCutOutOfAPillarIsANicheInIt) {
    SceneObject& room = addBox("R", {10, 4, 10}, {0, 0, 0});
    SceneObject& pillar = addBox("P", {2, 4, 2}, {0, 0, 0});
    choose(room, pillar);
    ASSERT_TRUE(subBoolean());
    SceneObject& niche = addBox("N", {2, 2, 1}, {1, 0, 0});
    choose(pillar, niche);
    ASSERT_TRUE(subBoolean());
    const auto expectLevel = [](double volume) {
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(-measureScene().volume, volume, 0.02);
    };
    expectLevel(400 - 16 + 2);
    niche.position.x += 0.5f;
    choose(pillar, niche);
    ASSERT_TRUE(subBoolean());
    choose(room, addBox("M", {4, 4, 10}, {6, 0, 0}));
    ASSERT_TRUE(addBoolean());
    expectLevel(400 - 16 + 1 + 120);
}

TEST_F(Combining, AGatehouseThatIsMovedKeepsItsGate) {
    const SceneObject& yard = addBox("Y", {10, 4, 8}, {5, 2, 4});
    const SceneObject& next = addBox("N", {10, 4, 8}, {17, 2, 4});
    SceneObject& house = addBox("H", {4, 4, 8}, {11, 2, 4}); // in the wall between them
    house.attribute = kindPlain;
    const SceneObject& gate = addBox("G", {6, 3, 2}, {11, 2.5f, 4});
    const auto combine = [](const SceneObject& one, const SceneObject& other,
                            Result<void> (*command)()) {
        choose(one, other);
        ASSERT_TRUE(command());
    };
    combine(yard, house, subBoolean);
    combine(next, house, subBoolean);
    combine(house, gate, subBoolean);
    combine(yard, gate, addBoolean);
    combine(next, gate, addBoolean);
    const double area = measuresOf(gate).area;
    changePlacement(house).position.x += 0.5f;
    combine(yard, house, subBoolean);
    ASSERT_EQ(names(), "YNHG");
    EXPECT_NEAR(measuresOf(gate).area, area, 0.01);
}

TEST_F(Combining, APartThatABoxHasRemovedFromAMergedHouseStaysAway) {
    SceneObject& house = addBox("H", {8, 4, 8}, {0, 2, 0});
    SceneObject& chimney = addBox("C", {1, 4, 1}, {7, 2, 0});
    house.attribute = chimney.attribute = kindExterior;
    choose(house, chimney);
    ASSERT_TRUE(mergeWithSecondObject());
    const auto cut = [&](const SceneObject& tool) {
        choose(*theScene.worldObjects[0], tool);
        ASSERT_TRUE(subBoolean());
    };
    cut(addBox("B", {3, 6, 3}, {7, 2, 0})); // around the chimney
    SceneObject& window = addBox("W", {2, 1, 1}, {4, 2, 0});
    for (const float z : {0.0f, 2.0f}) {
        changePlacement(window).position.z = z;
        cut(window);
        EXPECT_NEAR(measuresOf(*theScene.worldObjects[0]).area, 2 * 64 + 4 * 32 - 1, 0.01) << z;
    }
}

TEST_F(Combining, ABoxThatWasCutOutOfARoomCanBeTheNextWindow) {
    enum Case { itself, itsCopy, ofTheNextRoom };
    for (const Case c : {itself, itsCopy, ofTheNextRoom}) {
        SCOPED_TRACE(c);
        emptyOpenScene();
        SceneObject &room = addBox("R", {8, 4, 8}, {0, 0, 0}),
                    &next = addBox("N", {8, 4, 8}, {20, 0, 0});
        SceneObject& box = addBox("B", {2, 2, 2}, {3, 0, 0});
        choose(room, box);
        ASSERT_TRUE(subBoolean());
        makeCurrent(box);
        ASSERT_TRUE(c != itsCopy || duplicateObjects().ok());
        SceneObject& window = *currentObject();
        changePlacement(window).position = {c == ofTheNextRoom ? 24.0f : 4.0f, 0, 0};
        choose(c == ofTheNextRoom ? next : room, window);
        ASSERT_TRUE(addBoolean());
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(-measureScene().volume, 2 * 256 + 4 - (c == itsCopy ? 8 : 0), 0.01);
    }
}

// It was a room itself, and looks the other way since the cut.
TEST_F(Combining, APillarStaysOneWhenItIsMergedWithItsRoom) {
    for (const auto merge : {mergeWithSecondObject, addToSelected, fuseSelectedObjects}) {
        emptyOpenScene();
        SceneObject& room = addBox("R", {10, 4, 10}, {0, 0, 0});
        SceneObject& pillar = addBox("P", {2, 4, 2}, {1, 0, 1});
        choose(room, pillar);
        ASSERT_TRUE(subBoolean());
        editor.multipleSelectionMode = room.selected = pillar.selected = true;
        ASSERT_TRUE(merge());
        editor.multipleSelectionMode = false;
        EXPECT_NEAR(-measureScene().volume, 400 - 16, 0.02);
        choose(*theScene.worldObjects[0], addBox("N", {4, 4, 10}, {6, 0, 0}));
        ASSERT_TRUE(addBoolean());
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(-measureScene().volume, 400 - 16 + 120, 0.02);
    }
}

TEST_F(Combining, ARoomStaysWhenItIsMergedWithAPillarOfTheNextOne) {
    SceneObject& room = addBox("R", {10, 4, 10}, {0, 0, 0});
    SceneObject& next = addBox("N", {10, 4, 10}, {9, 0, 0});
    choose(room, next);
    ASSERT_TRUE(addBoolean());
    SceneObject& pillar = addBox("P", {1, 4, 1}, {9, 0, 0});
    choose(next, pillar);
    ASSERT_TRUE(subBoolean());
    choose(room, pillar);
    ASSERT_TRUE(mergeWithSecondObject());
    const double area = measuresOf(room).area;
    SceneObject& store = addBox("S", {4, 4, 4}, {15, 0, 0});
    for (const float z : {0.0f, 1.0f}) {
        changePlacement(store).position.z = z;
        choose(store, next);
        ASSERT_TRUE(addBoolean());
        EXPECT_NEAR(measuresOf(room).area, area, 0.01) << z;
    }
}

// They are "Empty" then, but nobody sees that.
TEST_F(Combining, MergedBodiesAreStillBodies) {
    const struct {
        uint32_t kindOfOther;
        Result<void> (*command)();
        double volume; // below 0 when it is seen from within
    } cases[] = {{kindPlain, addBoolean, 2 + 2 + 27 - 1},
                 {kindPlain, subBoolean, 27 - 1}, // the current one is taken out
                 {kindInterior, subBoolean, -(27 - 1)}};
    for (const auto& c : cases) {
        emptyOpenScene();
        SceneObject& post = addBox("A", {1, 2, 1}, {1, 2, 0});
        SceneObject& beam = addBox("B", {1, 1, 2}, {1, 3.5f, 0});
        post.attribute = beam.attribute = kindPlain;
        choose(post, beam);
        ASSERT_TRUE(mergeWithSecondObject());
        SceneObject& merged = *currentObject();
        SceneObject& other = addBox("C", {3, 3, 3}, {0.1f, 0.5f, 0.1f});
        other.attribute = c.kindOfOther;
        c.kindOfOther == kindInterior ? choose(other, merged) : choose(merged, other);
        ASSERT_TRUE(c.command());
        const Measures seen = measureScene();
        EXPECT_NEAR(seen.volume, c.volume, 0.01) << c.kindOfOther;
        EXPECT_EQ(seen.openEdges, 0u) << c.volume;
    }
}

TEST_F(Combining, AHoleInABodyKeepsItsKindWhenItIsMovedAndCutAgain) {
    emptyOpenScene();
    SceneObject& wall = addBox("WALL", {8, 4, 2}, {0, 2, 0});
    SceneObject& hole = addBox("HOLE", {1, 1, 4}, {-2, 2, 0});
    wall.attribute = hole.attribute = kindPlain;
    for (const float x : {-2.0f, 2.0f}) {
        changePlacement(hole).position.x = x;
        choose(hole, wall);
        ASSERT_TRUE(subBoolean());
        EXPECT_EQ(hole.attribute, uint32_t(kindPlain)) << x;
    }
    EXPECT_NEAR(measureScene().volume, 64 - 2, 0.01);
    choose(hole, wall);
    ASSERT_TRUE(addBoolean()); // two bodies again, though the one was seen from within
    EXPECT_NEAR(measureScene().volume, 64 + 2, 0.01);
}

TEST_F(Combining, AMergedCrossIsJoinedAndCut) {
    for (const auto& [command, volume] :
         {std::pair(&addBoolean, 9 + 9 - 3.75), {&subBoolean, 9 - 3.75}}) {
        emptyOpenScene();
        SceneObject& beam = addBox("A", {5, 1, 1}, {});
        SceneObject& post = addBox("B", {1, 5, 1}, {});
        beam.attribute = post.attribute = kindPlain;
        choose(beam, post);
        ASSERT_TRUE(mergeWithSecondObject());
        SceneObject& cross = *currentObject();
        SceneObject& plate = addBox("C", {3, 3, 1}, {0.25f, 0.25f, 0.25f});
        plate.attribute = kindPlain;
        choose(plate, cross); // a body takes the current one out of the second
        ASSERT_TRUE(command());
        EXPECT_NEAR(measureScene().volume, volume, 0.01);
    }
}

TEST_F(Combining, MergeKeepsBonesWhereTheyWere) {
    SceneObject& plain = addBox("A", {2, 2, 2}, {});
    SceneObject& figure = addBox("B", {2, 2, 2}, {5, 0, 0}, {0, 0, 90});
    figure.boneNodes.emplace_back().position = {1, 0, 0};
    const Vec3 inWorld = transformPointMatrix4({1, 0, 0}, composePlacement(figure).positions);
    choose(plain, figure);
    ASSERT_TRUE(runUndoable("merge", mergeWithSecondObject));
    ASSERT_EQ(plain.boneNodes.size(), 1u);
    EXPECT_LT(lengthVec3(plain.position + plain.boneNodes[0].position - inWorld), 1e-4);
    ASSERT_TRUE(undoLastCommand());
    EXPECT_TRUE(plain.boneNodes.empty());
}

} // namespace
} // namespace korvane
