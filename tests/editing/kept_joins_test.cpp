// What users do with a joined level before they change it: the next join has to close the old
// openings all the same, with the textures that the walls had, and to make the new ones.
#include <algorithm>
#include <cmath>

#include "core/mesh_arrays.h"
#include "editing/bank_commands.h"
#include "editing/boolean_commands.h"
#include "editing/create_primitives.h"
#include "editing/delete_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_meshes.h"
#include "editing/edit_objects.h"
#include "editing/face_commands.h"
#include "editing/fuse_commands.h"
#include "editing/macro_language.h"
#include "editing/surface_commands.h"
#include "editing/transform_commands.h"
#include "editing_test.h"
#include "editor/command_ids.h"
#include "measured_level.h"
#include "modelling/face_mapping.h"
#include "modelling/object_solids.h"
#include "scene/file/scene_file.h"

namespace korvane {
namespace {

// A hall with a room at its end and a pillar. Each has a texture of its own.
struct KeptJoins : EditingTest {
    static SceneObject& addBox(const char* name, int texture, Vec3 low, Vec3 high) {
        const Vec3 size = high - low;
        EXPECT_TRUE(createPrimitive(CommandId::createCube, {size.x, size.y, size.z}));
        SceneObject& box = *currentObject();
        setAllFacesTexture(box, int16_t(texture));
        box.name = name;
        box.position = (low + high) * 0.5f;
        return box;
    }

    static SceneObject& named(const std::string& name) {
        const auto found = std::ranges::find_if(
            theScene.worldObjects, [&](const auto& object) { return object->name == name; });
        if (found == theScene.worldObjects.end()) throw std::runtime_error(name + " is gone");
        return **found;
    }

    static void combine(SceneObject& one, SceneObject& other) {
        makeCurrent(other);
        makeCurrent(one);
        const Result<void> done = runUndoable("join", addBoolean);
        EXPECT_TRUE(done) << done.reason();
    }

    static void onAll(const char* line) {
        for (const char* name : {"HALL", "ROOM", "PILLAR"}) {
            makeCurrent(named(name));
            const Result<void> done = runUndoable(line, [&] { return executeMacroLine(line); });
            EXPECT_TRUE(done) << line << done.reason();
        }
    }

    void buildLevel(float step = 0, bool hasPillar = true) {
        emptyOpenScene();
        SceneObject& hall = addBox("HALL", 1, {0, -4, 0}, {12, 0, 8});
        hallBefore = duplicateObject(hall);
        bakeObjectTransform(hallBefore);
        combine(addBox("ROOM", 2, {11, -3, 1 + step}, {17, 0, 4 + step}), hall);
        if (!hasPillar) return;
        SceneObject& pillar = addBox("PILLAR", 3, {3, -4, 2 + step}, {4, 0, 3 + step});
        pillar.attribute = kindPlain;
        combine(pillar, hall);
    }

    static void reopen(SceneForm form, bool isAddedToAnother = false) {
        const Bytes bytes =
            encodeSceneFile(theScene, {.form = form, .content = SceneContent::objectsOnly})->bytes;
        if (isAddedToAnother) emptyOpenScene();
        auto read =
            decodeSceneFile(bytes, {.loadObjectsOnly = true, .addObjectsOnLoad = isAddedToAnother});
        ASSERT_TRUE(read) << read.reason();
        freeUndoSlots();
        ASSERT_TRUE(installSceneFile(theScene, *std::move(read)));
    }

    // The area of the walls of the hall that have another texture than before, or show it
    // elsewhere.
    double changedWalls(const SceneObject& hall, Vec3 step) const {
        Object now = duplicateObject(hall);
        bakeObjectTransform(now);
        computeObjectNormals(now);
        double area = 0;
        for (const Face& face : now.faces) {
            const auto place = [&](int k) { return now.corner(face, k).localPosition - step; };
            const auto looksSame = [&](const Face& wall) {
                const Vec3 apart = place(0) - hallBefore.corner(wall, 0).localPosition;
                if (dotVec3(face.normal, wall.normal) < 0.99f ||
                    std::abs(dotVec3(apart, wall.normal)) > 0.01f || face.texture != wall.texture)
                    return false;
                const FaceMapping mapping(hallBefore, wall);
                return std::ranges::all_of(std::array{0, 1, 2}, [&](int k) {
                    const Vec2 shift = mapping.uvAt(place(k)) - now.corner(face, k).uv;
                    return std::hypot(shift.x, shift.y) < 0.01f;
                });
            };
            if (std::ranges::none_of(hallBefore.faces, looksSame))
                area += lengthVec3(crossVec3(place(1) - place(0), place(2) - place(0))) / 2;
        }
        return area;
    }

    Object hallBefore;
};

TEST_F(KeptJoins, TheNextJoinPutsRightWhatHasMoved) {
    const struct {
        const char* what;
        std::function<void()> happens;
        double volume = 0, area = 0, changedWalls = 0; // more than without it
    } cases[] = {
        {"nothing", [] {}},
        {"saved", [] { reopen(SceneForm::plain); }},
        {"saved as PACK!", [] { reopen(SceneForm::pack); }},
        {"saved as PACK32!", [] { reopen(SceneForm::pack32); }},
        {"backup", [] { reopen(SceneForm::backup); }},
        {"added to another scene", [] { reopen(SceneForm::plain, true); }},
        {"a join taken back",
         [] {
             addBox("MORE", 4, {-2, -3, 1}, {1, 0, 4});
             combine(named("MORE"), named("HALL"));
             EXPECT_TRUE(undoLastCommand());
             removeFromScene(named("MORE"));
         }},
        {"moved, joined and taken back",
         [] {
             named("ROOM").position.z += 1;
             combine(named("ROOM"), named("HALL"));
             EXPECT_TRUE(undoLastCommand());
             named("ROOM").position.z -= 1;
         }},
        {"CENTER", [] { onAll("CENTER"); }},
        {"BOUNDING CENTER", [] { onAll("BOUNDING CENTER"); }},
        {"APPLY", [] { onAll("APPLY"); }},
        {"merged with another room",
         [] {
             addBox("MORE", 4, {-5, -4, 0}, {1, 0, 8});
             combine(named("MORE"), named("HALL"));
             makeCurrent(named("MORE"));
             makeCurrent(named("HALL"));
             EXPECT_TRUE(mergeWithSecondObject());
         },
         160, 120, 152},
        {"fused with another room",
         [] {
             addBox("MORE", 4, {-5, -4, 0}, {1, 0, 8});
             combine(named("MORE"), named("HALL"));
             editor.multipleSelectionMode = true;
             for (const auto& object : theScene.worldObjects)
                 object->selected = object->name == "MORE" || object->name == "HALL";
             EXPECT_TRUE(fuseSelectedObjects());
             currentObject()->name = "HALL";
         },
         160, 120, 152},
        {"deleted and taken back",
         [] {
             makeCurrent(named("ROOM"));
             EXPECT_TRUE(runUndoable("delete", deleteSelection));
             EXPECT_TRUE(undoLastCommand());
         }},
    };
    constexpr float step = 3;
    buildLevel(step);
    const Measures wanted = measureScene();
    ASSERT_NEAR(-wanted.volume, 12 * 4 * 8 - 4 + 45, 0.01);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        buildLevel();
        c.happens();
        EXPECT_EQ(theScene.worldObjectCount(), 3);
        named("ROOM").position.z += step;
        named("PILLAR").position.z += step;
        combine(named("HALL"), named("ROOM"));
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(-measureScene().volume, c.volume - wanted.volume, 0.05);
        EXPECT_NEAR(measureScene().area, c.area + wanted.area, 0.05);
        EXPECT_NEAR(changedWalls(named("HALL"), {}), c.changedWalls, 0.01);
    }
}

// The window was as high as the room. Packed, its corners in the mesh are rounded.
TEST_F(KeptJoins, AHigherCeilingIsClosedAboveAWindowInPackedScenesToo) {
    for (const SceneForm form : {SceneForm::plain, SceneForm::pack, SceneForm::pack32}) {
        emptyOpenScene();
        addBox("HALL", 1, {0, -4, 0}, {12, 0, 8});
        combine(addBox("WINDOW", 2, {-1, -4, 1}, {1, 0, 3}), named("HALL"));
        removeFromScene(named("WINDOW"));
        addBox("PILLAR", 3, {3, -4, 2}, {4, 0, 3}).attribute = kindPlain;
        combine(named("PILLAR"), named("HALL"));
        reopen(form);
        named("PILLAR").position.x += 1;
        combine(named("PILLAR"), named("HALL"));
        SceneObject& hall = named("HALL");
        makeCurrent(hall);
        for (Vertex& vertex : hall.vertices) vertex.selectMark = vertex.localPosition.y < -1.9f;
        editor.vertexSelectionMode = true;
        EXPECT_TRUE(transformSelection(Transform::move, {0, -4, 0})); // by 1
        editor.vertexSelectionMode = false;
        combine(named("PILLAR"), hall);
        EXPECT_NEAR(areaOf(hall), 2 * (12 * 8 + 12 * 5 + 8 * 5) - 2 * 4 - 1, 0.05) << int(form);
    }
}

// Each mesh is rounded to steps of its own, and the edges of a doorway lie in two.
TEST_F(KeptJoins, NoHairlineIsOpenInAPackedScene) {
    emptyOpenScene();
    addBox("HALL", 1, {0, -4, 0}, {100, 0, 8});
    combine(addBox("ROOM", 2, {31, -3, 7}, {34, 0, 12}), named("HALL"));
    combine(addBox("DOOR", 3, {61, -3, -3}, {63, 0, 1}), named("HALL"));
    reopen(SceneForm::pack);
    EXPECT_EQ(measureScene().openEdges, 0u);
    named("DOOR").position.x += 3;
    combine(named("DOOR"), named("HALL"));
    EXPECT_EQ(measureScene().openEdges, 0u);
}

// A corner of the wide one is rounded by more than lies between the two.
TEST_F(KeptJoins, PackedRoomsThatAreNotJoinedStayWhereTheyWere) {
    emptyOpenScene();
    addBox("WIDE", 1, {0, -4, 0}, {2000, 0, 2000});
    addBox("NEXT", 2, {-4, -4, -0.02f}, {0.02f, 0.02f, 5});
    const std::vector<Vec3> before = positionsOf(named("WIDE"));
    reopen(SceneForm::pack);
    EXPECT_TRUE(positionsOf(named("WIDE")) == before);
}

// The next room is as large as the wall, which goes with the join.
TEST_F(KeptJoins, AWallThatComesBackHasTheTextureOfToday) {
    const std::pair<const char*, std::function<Result<void>()>> changes[] = {
        {"all of the hall", [] { return setObjectTexture(7); }},
        {"one texture in place of the other", [] { return replaceTexture(1, 7); }},
    };
    for (const auto& [what, change] : changes) {
        emptyOpenScene();
        theScene.textureSlots[7].used = true;
        SceneObject& hall = addBox("HALL", 1, {0, -4, 0}, {12, 0, 8});
        EXPECT_TRUE(setGroundTexture(5));
        SceneObject& next = addBox("NEXT", 2, {12, -4, 0}, {16, 0, 8});
        combine(next, hall);
        makeCurrent(hall);
        EXPECT_TRUE(change()) << what;
        next.position.x += 20;
        combine(next, hall);
        EXPECT_EQ(measureScene().openEdges, 0u) << what;
        EXPECT_EQ(std::ranges::count(hall.faces, 1, &Face::texture), 0) << what;
    }
}

TEST_F(KeptJoins, AWallThatWasPaintedBetweenTwoDragsComesBackAsItWasPainted) {
    emptyOpenScene();
    SceneObject& hall = addBox("HALL", 1, {0, -4, 0}, {12, 0, 8});
    combine(addBox("DOOR", 2, {3, -3, -2}, {6, 0, 2}), hall);
    const auto raiseCeiling = [&] {
        makeCurrent(hall);
        for (Vertex& vertex : hall.vertices) vertex.selectMark = vertex.localPosition.y < -1.9f;
        editor.vertexSelectionMode = true;
        EXPECT_TRUE(transformSelection(Transform::move, {0, -4, 0})); // goes a quarter
        editor.vertexSelectionMode = false;
    };
    raiseCeiling();
    const auto isAtEnd = [&](uint32_t corner) { return hall.vertices[corner].localPosition.x > 5; };
    for (Face& face : changeMesh(hall).faces)
        if (std::ranges::all_of(face.indices, isAtEnd)) face.texture = 7;
    raiseCeiling();
    SceneObject& next = addBox("NEXT", 3, {12, -6, 0}, {16, 0, 8}); // as large as that wall
    combine(next, hall);
    ASSERT_EQ(std::ranges::count(hall.faces, 7, &Face::texture), 0);
    next.position.x += 20;
    combine(next, hall);
    EXPECT_EQ(std::ranges::count(hall.faces, 7, &Face::texture), 2);
}

// Copies lie on their originals until somebody moves them.
TEST_F(KeptJoins, ACopyIsJoinedWithTheCopiesOfThoseThatWereCopiedAlong) {
    constexpr Vec3 away{0, 0, 40}, along{0, 0, 3};
    const auto copied = [&](const std::vector<std::string>& names) {
        editor.multipleSelectionMode = true;
        for (const auto& object : theScene.worldObjects)
            object->selected = std::ranges::count(names, object->name) > 0;
        const size_t first = theScene.worldObjects.size();
        EXPECT_TRUE(runUndoable("copy", duplicateObjects));
        editor.multipleSelectionMode = false;
        std::vector<SceneObject*> copies;
        for (size_t i = first; i < theScene.worldObjects.size(); ++i) {
            copies.push_back(theScene.worldObjects[i].get());
            copies.back()->position += away;
        }
        return copies;
    };
    buildLevel(along.z);
    const Measures level = measureScene();
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved);
        buildLevel();
        const auto copies = copied({"HALL", "ROOM", "PILLAR"});
        ASSERT_EQ(copies.size(), 3u);
        for (const int moved : {1, 2}) copies[moved]->position += along;
        if (isSaved) reopen(SceneForm::pack);
        SceneObject& more = addBox("MORE", 4, {-3, -3, 41}, {1, 0, 44});
        combine(more, *theScene.worldObjects[3]);
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(measureScene().volume, 2 * level.volume - 3 * 3 * 3, 0.05);
        EXPECT_NEAR(changedWalls(*theScene.worldObjects[3], away), 0, 0.01);

        buildLevel();
        SceneObject& hall = *copied({"HALL"})[0];
        combine(addBox("MORE", 4, {-3, -3, 41}, {1, 0, 44}), hall);
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(measureScene().volume, level.volume - 12 * 4 * 8 - 3 * 3 * 3, 0.05);
        EXPECT_NEAR(changedWalls(hall, away), 0, 0.01);
    }

    // Those that are copied one by one are closed until they are joined.
    buildLevel(0, false);
    const double volume = measureScene().volume;
    changePlacement(named("ROOM")).position += along;
    SceneObject &hall = *copied({"HALL"})[0], &room = *copied({"ROOM"})[0];
    combine(hall, room);
    combine(named("HALL"), named("ROOM"));
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(measureScene().volume, 2 * volume, 0.05);
}

// The originals stay selected.
TEST_F(KeptJoins, CopiesTakeThePlaceOfOriginalsThatAreMovedOn) {
    const auto buildAndCopy = [&](bool hasPillar) {
        buildLevel(0, hasPillar);
        editor.multipleSelectionMode = true;
        for (const auto& object : theScene.worldObjects) object->selected = object->name != "HALL";
        EXPECT_TRUE(runUndoable("copy", duplicateObjects));
        editor.multipleSelectionMode = false;
    };
    buildAndCopy(true);
    for (const char* name : {"ROOM", "PILLAR"})
        changePlacement(named(name)).position += {0.5f, 0, 4};
    combine(named("HALL"), named("ROOM"));
    combine(named("PILLAR"), named("HALL"));
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(-measureScene().volume, 12 * 4 * 8 + (5 + 5.5) * 3 * 3 - 2 * 4, 0.01);

    for (const float way : {0, 20}) {
        buildAndCopy(false);
        changePlacement(named("ROOM")).position.x += way;
        makeCurrent(named("ROOM"));
        takeRemarks();
        EXPECT_TRUE(runUndoable("delete", deleteSelection));
        EXPECT_EQ(takeRemarks(), "");
        changePlacement(named("ROOM")).position.z += 1; // the copy
        combine(named("ROOM"), named("HALL"));
        EXPECT_EQ(measureScene().openEdges, 0u) << way;
    }
}

TEST_F(KeptJoins, ADetachedCeilingTakesNoPillarFromItsRoom) {
    buildLevel();
    SceneObject& hall = named("HALL");
    makeCurrent(hall);
    for (Face& face : hall.faces)
        face.group = std::ranges::all_of(std::array{0, 1, 2}, [&](int k) {
            return hall.corner(face, k).localPosition.y < -1.9f;
        });
    editor.faceSelectionMode = true;
    EXPECT_TRUE(runUndoable("detach", detachFaces));
    editor.faceSelectionMode = false;
    const double area = measuresOf(hall).area;
    changePlacement(hall).position.z += 0.5f;
    combine(named("ROOM"), hall);
    EXPECT_NEAR(measuresOf(hall).area, area, 0.01);
}

TEST_F(KeptJoins, ADeletedPillarLeavesAWholeFloorAtOnce) {
    buildLevel(0, false);
    const Measures level = measureScene();
    for (const float x : {3.0f, 11.2f}) { // in one room, and where two share their floor
        SceneObject& pillar = addBox("PILLAR", 3, {x, -4, 2}, {x + 0.5f, 0, 3});
        pillar.attribute = kindPlain;
        combine(pillar, named("HALL"));
        EXPECT_GT(measureScene().volume, level.volume + 1);
        makeCurrent(pillar);
        EXPECT_TRUE(runUndoable("delete", deleteSelection));
        EXPECT_EQ(takeRemarks(), "");
        EXPECT_EQ(measureScene().openEdges, 0u) << x;
        EXPECT_NEAR(measureScene().area, level.area, 0.01) << x;
        EXPECT_NEAR(changedWalls(named("HALL"), {}), 0, 0.01) << x;
    }

    // At a wall, and through it: that was a window.
    for (const float x : {0.0f, -0.5f}) {
        SceneObject& pillar = addBox("PILLAR", 3, {x, -3, 2}, {1, -1, 3});
        pillar.attribute = kindPlain;
        combine(pillar, named("HALL"));
        makeCurrent(pillar);
        takeRemarks();
        EXPECT_TRUE(deleteSelection());
        EXPECT_NEAR(measureScene().area, level.area - (x < 0 ? 2 : 0), 0.01);
        EXPECT_EQ(takeRemarks(),
                  x < 0 ? "Open where object 2 \"PILLAR\" stood: object 0 \"HALL\"." : "");
    }
}

// Its first box was deleted, and the next one stands where that stood.
TEST_F(KeptJoins, AWindowThatWasMadeAgainClosesWhenItIsMovedOn) {
    buildLevel(0, false);
    combine(addBox("WINDOW", 4, {-1, -3, 1}, {1, -1, 3}), named("HALL"));
    makeCurrent(named("WINDOW"));
    EXPECT_TRUE(deleteSelection());
    combine(addBox("WINDOW", 4, {-1, -3, 1}, {1, -1, 3}), named("HALL"));
    const Measures level = measureScene();
    changePlacement(named("WINDOW")).position.z += 3;
    combine(named("WINDOW"), named("HALL"));
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(measureScene().volume, level.volume, 0.01);
}

TEST_F(KeptJoins, WhoIsJoinedWithOneThatChangesKeepsItsMesh) {
    buildLevel(0, false);
    constexpr Vec3 ownNormal{0, 0.6f, 0.8f}; // as "Smooth Normals" may give
    for (Vertex& vertex : named("ROOM").vertices) vertex.normal = ownNormal;
    SceneObject& more = addBox("MORE", 4, {-3, -3, 1}, {1, 0, 4});
    combine(more, named("HALL"));
    changePlacement(more).position.z += 1;
    combine(more, named("HALL"));
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_TRUE(std::ranges::all_of(
        named("ROOM").vertices, [&](const Vertex& vertex) { return vertex.normal == ownNormal; }));
}

TEST_F(KeptJoins, ARoomThatIsTurnedWithItsPillarIsJoinedAnewWithTheNext) {
    buildLevel();
    editor.multipleSelectionMode = true;
    for (const auto& object : theScene.worldObjects) object->selected = object->name != "ROOM";
    makeCurrent(named("HALL"));
    EXPECT_TRUE(rotateSelection(1, 15));
    editor.multipleSelectionMode = false;
    combine(named("ROOM"), named("HALL"));
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(KeptJoins, EachOfSeveralCopiesInOnePlaceIsOneWithTheOriginal) {
    buildLevel();
    const Measures level = measureScene();
    for (int copies = 0; copies < 3; ++copies) {
        SceneObject& hall = named("HALL");
        makeCurrent(hall);
        EXPECT_TRUE(duplicateObjects());
        SceneObject& copy = *currentObject();
        copy.position = hall.position;
        copy.name = "HALL";
        combine(copy, hall);
        EXPECT_EQ(theScene.worldObjectCount(), 3);
        EXPECT_NEAR(measureScene().area, level.area, 0.01);
    }
}

// The corners of the doorway stay where they were, and the walls there fold.
TEST_F(KeptJoins, NoFoldIsLeftWhereAWallWasPushedPastADoorway) {
    const struct {
        const char* what;
        int axis;
        float from, by;
        double area;
    } cases[] = {{"the ceiling", 1, -4, 2, 138}, {"a wall", 0, 0, 4, 118}};
    for (const auto& pushed : cases) {
        SCOPED_TRACE(pushed.what);
        emptyOpenScene();
        SceneObject &hall = addBox("HALL", 1, {0, -4, 0}, {6, 0, 3}),
                    &next = addBox("NEXT", 2, {3, -3, -5}, {6, 0, 0});
        combine(next, hall);
        moveVertices(hall, [&](Object& mesh) {
            for (Vertex& vertex : mesh.vertices)
                if (float& at = vertex.localPosition[pushed.axis];
                    std::abs(at + mesh.position[pushed.axis] - pushed.from) < 0.01f)
                    at += pushed.by;
        });
        combine(next, hall);
        EXPECT_EQ(measureScene().openEdges, 0u);
        EXPECT_NEAR(measureScene().area, pushed.area, 0.01);
    }
}

// Its corner lies on the edge where the next room begins.
TEST_F(KeptJoins, NoHairlineIsOpenWhereAPillarStandsBesideADoorway) {
    buildLevel(0, false);
    SceneObject& pillar = addBox("PILLAR", 3, {12, -3, 3}, {13, 0, 4});
    pillar.attribute = kindPlain;
    combine(pillar, named("ROOM"));
    EXPECT_EQ(measureScene().openEdges, 0u);
    changePlacement(pillar).position.x += 2;
    takeRemarks();
    combine(named("ROOM"), named("HALL"));
    EXPECT_EQ(takeRemarks(),
              "Cut anew, and closed where object 2 \"PILLAR\" stood: object 1 \"ROOM\".");
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(KeptJoins, ARoomThatIsCutOutOfARoomLeavesNoOpeningInTheNext) {
    buildLevel(0, false);
    combine(addBox("STORE", 3, {16, -3, 2}, {20, 0, 3}), named("ROOM"));
    ASSERT_EQ(measureScene().openEdges, 0u);
    makeCurrent(named("ROOM"));
    makeCurrent(named("HALL"));
    takeRemarks();
    ASSERT_TRUE(runUndoable("cut", subBoolean));
    EXPECT_EQ(takeRemarks(), "Closed where object 1 \"ROOM\" stood: object 2 \"STORE\".");
    EXPECT_EQ(measureScene().openEdges, 0u);
    EXPECT_NEAR(measureScene().volume, -(12 * 4 * 8 - 1 * 3 * 3) - 4 * 3 * 1, 0.01);
}

// One of the pillars is longer than the hall is high.
TEST_F(KeptJoins, WhatIsMergedStaysAsItIsWhenOthersAreJoined) {
    for (const auto& [one, other] : {std::pair("LONG", "PILLAR"), {"ROOM", "PILLAR"}}) {
        SCOPED_TRACE(one);
        buildLevel();
        SceneObject& tall = addBox("LONG", 3, {1, -6, 5}, {2, 1, 6});
        tall.attribute = kindPlain;
        combine(tall, named("HALL"));
        makeCurrent(named(other));
        makeCurrent(named(one));
        ASSERT_TRUE(mergeWithSecondObject());
        const double hall = measuresOf(named("HALL")).area, merged = measuresOf(named(one)).area;
        SceneObject& elsewhere = addBox("A", 4, {30, -2, 0}, {32, 0, 2});
        combine(addBox("B", 4, {31, -2, 1}, {33, 0, 3}), elsewhere);
        EXPECT_NEAR(measuresOf(named("HALL")).area, hall, 0.01);
        EXPECT_NEAR(measuresOf(named(one)).area, merged, 0.01);
        combine(addBox("NEXT", 4, {-4, -3, 4}, {1.5f, 0, 7}), named("HALL")); // around the long one
        EXPECT_EQ(measureScene().openEdges, 0u);
    }
}

// The larger of two has the floor that they share, and the merged one is larger.
TEST_F(KeptJoins, NoFloorIsLostWhereARoomHasBecomePartOfALargerOne) {
    buildLevel(0, false);
    addBox("FAR", 4, {20, -4, -6}, {40, 0, 14});
    combine(addBox("WINDOW", 4, {39, -3, 0}, {41, -2, 1}), named("FAR"));
    makeCurrent(named("FAR"));
    makeCurrent(named("ROOM"));
    ASSERT_TRUE(mergeWithSecondObject());
    SceneObject& annex = addBox("ANNEX", 5, {-2, -2, 1}, {1, 0, 3});
    combine(annex, named("HALL"));
    const double area = measureScene().area;
    changePlacement(annex).position.z += 1;
    combine(annex, named("HALL"));
    EXPECT_NEAR(measureScene().area, area, 0.01);
}

TEST_F(KeptJoins, ARoomThatMovedBeforeItWasMergedLeavesNoHole) {
    emptyOpenScene();
    addBox("HALL", 1, {0, -4, 0}, {6, 0, 6});
    SceneObject& room = addBox("ROOM", 2, {5, -3, 1}, {11, 0, 5});
    combine(room, named("HALL"));
    room.position.z += 20;
    makeCurrent(room);
    makeCurrent(named("HALL"));
    ASSERT_TRUE(mergeWithSecondObject());
    combine(addBox("ANNEX", 4, {-2, -2, 1}, {1, 0, 3}), named("HALL"));
    EXPECT_EQ(measureScene().openEdges, 0u);
}

TEST_F(KeptJoins, TheWallBetweenMergedRoomsStaysWhenTheyAreReshaped) {
    emptyOpenScene();
    SceneObject& far = addBox("FAR", 2, {6, -3, 0}, {10, 0, 6});
    SceneObject& room = addBox("ROOM", 1, {0, -4, 0}, {6, 0, 6});
    makeCurrent(far);
    makeCurrent(room);
    ASSERT_TRUE(mergeWithSecondObject());
    SceneObject& next = addBox("NEXT", 3, {8, -2, 5}, {9, 0, 10});
    combine(next, *theScene.worldObjects[0]);
    const Measures level = measureScene();
    moveVertices(*theScene.worldObjects[0], [&](Object& mesh) {
        for (Vertex& vertex : mesh.vertices)
            if (std::abs(vertex.localPosition.x + mesh.position.x) < 0.01f)
                vertex.localPosition.x -= 1;
    });
    combine(next, *theScene.worldObjects[0]);
    EXPECT_NEAR(measureScene().area, level.area + 2 * (6 + 4), 0.01);
}

// Both had a wall in one plane there.
TEST_F(KeptJoins, WhatADoorHasOpenedThatWasUsedUpStaysOpenInTwoRoomsSideBySide) {
    emptyOpenScene();
    SceneObject &room = addBox("ROOM", 1, {0, -4, 0}, {6, 0, 6}),
                &porch = addBox("PORCH", 2, {4, -3, -1}, {6, 0, 1});
    combine(porch, room);
    combine(addBox("DOOR", 3, {5, -3, 0}, {7, 0, 2}), porch);
    combine(addBox("NEXT", 4, {6, -4, 0}, {12, 0, 6}), named("DOOR"));
    combine(named("DOOR"), room);
    ASSERT_EQ(theScene.worldObjectCount(), 3);
    const Measures level = measureScene();
    moveVertices(room, [&](Object& mesh) {
        for (Vertex& vertex : mesh.vertices)
            if (std::abs(vertex.localPosition.x + mesh.position.x) < 0.01f)
                vertex.localPosition.x -= 1;
    });
    combine(porch, room);
    EXPECT_NEAR(measureScene().area, level.area + 2 * (6 + 4), 0.01);
}

TEST_F(KeptJoins, ANewPivotChangesNoJoin) {
    for (const char* line : {"CENTER", "BOUNDING CENTER", "APPLY"}) {
        SCOPED_TRACE(line);
        buildLevel(0, false);
        SceneObject& pillar = addBox("PILLAR", 3, {3, -4, 2}, {4, 0, 3});
        pillar.attribute = kindPlain;
        pillar.rotation.y = 90;
        combine(pillar, named("HALL"));
        const auto isCutAlready = [&] {
            makeCurrent(named("HALL"));
            makeCurrent(named("PILLAR"));
            const Result<void> done = runUndoable("cut", addBoolean);
            return done.reason().ends_with("The one is cut out of the other already.");
        };
        onAll(line);
        EXPECT_TRUE(isCutAlready());
        for (int i = 0; i < 3; ++i) EXPECT_TRUE(undoLastCommand());
        EXPECT_TRUE(isCutAlready());
    }
}

// Single precision leaves little of a small level there.
TEST_F(KeptJoins, FarFromTheOriginNoScrapOfAFloorLiesAskew) {
    int askew = 0;
    for (int i = 0; i < 400; ++i) {
        emptyOpenScene();
        Object stand;
        stand.position = {300 + 0.37f * float(i), -300, 300};
        stand.rotation = {float(30 * (i % 7)), float(45 * (i % 5)), float(i)};
        const Matrix4 axes = composePlacement(stand).positions;
        const auto addRoom = [&](const char* name, Vec3 low, Vec3 high) -> SceneObject& {
            SceneObject& room = addBox(name, 1, low, high);
            room.position = stand.position + transformDirectionMatrix4(room.position, axes);
            room.rotation = stand.rotation;
            return room;
        };
        const float end = 7 + 0.7f * float(i % 11);
        SceneObject &hall = addRoom("HALL", {-1.4f, -2.8f, -1.4f}, {1.4f, 0, 2.8f}),
                    &passage = addRoom("PASSAGE", {0, -2.1f, 0}, {1.4f, 0, end + 1.4f}),
                    &next = addRoom("NEXT", {0, -2.1f, end}, {28, 0, end + 1.4f});
        combine(hall, passage);
        combine(passage, next);
        for (const auto& object : theScene.worldObjects)
            askew += int(std::ranges::count_if(object->faces, [](const Face& face) {
                const Vec3 n = face.normal;
                return std::max({std::abs(n.x), std::abs(n.y), std::abs(n.z)}) < 0.99f;
            }));
    }
    EXPECT_EQ(askew, 0);
}

} // namespace
} // namespace korvane
