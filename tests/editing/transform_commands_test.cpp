#include "editing/transform_commands.h"

#include "core/light.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/selection.h"
#include "editing/edit_objects.h"
#include "editing_test.h"

namespace korvane {
namespace {

struct Transforms : EditingTest {
    static void run(std::initializer_list<const char*> lines) {
        for (const char* line : lines) static_cast<void>(executeMacroLine(line));
    }

    static std::vector<Vec3> inWorld(SceneObject& object) {
        computeObjectWorldGeometry(object);
        measureWorldBox(object);
        std::vector<Vec3> points;
        for (const Vertex& vertex : object.vertices) points.push_back(vertex.worldPosition);
        return points;
    }

    static void expectNear(Vec3 a, Vec3 b) { EXPECT_LT(lengthVec3(a - b), 1e-3); }
};

TEST_F(Transforms, StepsHaveTheirSignsAndSizes) {
    const struct {
        const char* line;
        Vec3 position, rotation;
        float radius;
    } steps[] = {
        {"TPOSX", {-0.05f, 0, 0}, {}, 3},  {"TNEGY SPACE", {0, 1, 0}, {}, 3},
        {"RPOSY", {}, {0, -1, 0}, 3},      {"RNEGZ SPACE", {}, {0, 0, 10}, 3},
        {"ROT X -45", {}, {-45, 0, 0}, 3}, {"SPOSX SPACE", {}, {}, std::sqrt(12.f)},
        {"SCALE MUL 0.5", {}, {}, 1.5f},   {"SNEGX SPACE", {}, {}, 3}, // it would become flat
    };
    for (const auto& [line, position, rotation, radius] : steps) {
        emptyOpenScene();
        run({"ADD CUBE 2 4 4", line});
        EXPECT_EQ(currentObject()->position, position) << line;
        EXPECT_EQ(currentObject()->rotation, rotation) << line;
        EXPECT_NEAR(computeBoundingRadius(*currentObject()), radius, 1e-5) << line;
    }
}

// Joined rooms open where their corners no longer meet.
TEST_F(Transforms, APivotMovesWithoutTheCorners) {
    const auto exactCorner = [](const Object& object, int axis) {
        const Matrix4 turn = composePlacement(object).normals;
        double place = object.position[axis];
        for (int k = 0; k < 3; ++k)
            place += double(object.vertices[0].localPosition[k]) * double(turn(k, axis));
        return place;
    };
    for (const char* line : {"CENTER", "BOUNDING CENTER", "APPLY"}) {
        emptyOpenScene();
        run({"ADD CUBE 2 3 4"});
        SceneObject& object = *currentObject();
        for (Vertex& vertex : object.vertices) vertex.localPosition += {0.77f, 1.31f, 5.13f};
        object.position = {2000.37f, -2000.21f, 1400.1f};
        object.rotation = {0, 35, 0};
        const double before[]{exactCorner(object, 0), exactCorner(object, 1),
                              exactCorner(object, 2)};
        run({line});
        for (const int axis : {0, 1, 2})
            EXPECT_NEAR(exactCorner(object, axis), before[axis], 1e-5) << line << ' ' << axis;
    }
}

TEST_F(Transforms, NothingGrowsBeyondWhatAFileKeeps) {
    run({"ADD CUBE 4 4 4"});
    for (int i = 0; i < 8; ++i) run({"SCALE MUL 100"});
    for (int i = 0; i < 40; ++i) static_cast<void>(applyRadialScale());
    EXPECT_LT(computeBoundingRadius(*currentObject()), largestCoordinate);
}

TEST_F(Transforms, AMetaballIsSizedOnAnyAxisAndStaysABall) {
    for (const char* line : {"SPOSX SPACE", "SPOSY SPACE", "SPOSZ SPACE"}) {
        emptyOpenScene();
        run({"ADD CUBE 2 2 2"});
        currentObject()->attribute = kindMetaball;
        run({line});
        for (const Vertex& vertex : currentObject()->vertices)
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_NEAR(std::abs(vertex.localPosition[axis]), 2, 1e-5) << line;
    }
}

TEST_F(Transforms, NormalsStayUprightAndFacesKeepTheirSide) {
    run({"ADD SPHERE 2 8", "SPOSX SPACE", "SPOSX SPACE", "SCALE MUL -1.5"});
    ASSERT_TRUE(flipCurrentObject(1));
    ASSERT_TRUE(flipCurrentObject(2));
    const Object& ball = *currentObject();
    for (const Face& face : ball.faces) {
        const auto corner = [&](int k) { return ball.corner(face, k).localPosition; };
        expectNear(face.normal,
                   normalizeVec3(crossVec3(corner(2) - corner(0), corner(1) - corner(0))));
        EXPECT_LT(dotVec3(face.normal, corner(0)), 0) << "world objects look inwards";
    }
}

// A model may come in at a tenth of its size.
TEST_F(Transforms, PartsThatWereTooFineForNormalsGetThemWhenTheyGrow) {
    run({"ADD SPHERE 2 8", "SCALE MUL 0.01", "SCALE MUL 0.01"});
    const std::vector<Vertex>& vertices = currentObject()->vertices;
    computeObjectNormals(*currentObject());
    ASSERT_EQ(vertices[0].normal, Vec3());
    run({"SCALE MUL 100", "SCALE MUL 100"});
    for (const Vertex& vertex : vertices) EXPECT_NEAR(lengthVec3(vertex.normal), 1, 1e-3);
}

TEST_F(Transforms, ASelectionTurnsAboutItsMiddle) {
    run({"ADD CUBE 2 2 2", "ADD CUBE 2 2 2", "ROT X 30", "TOGGLE SELECTION", "SELECTED 0",
         "SELECTED 1"});
    theScene.worldObjects[0]->position = {1000, 0, 0};
    theScene.worldObjects[1]->position = {1010, 0, 0};
    const std::vector<Vec3> before = inWorld(*currentObject());
    run({"ROT Z 180"});
    const std::vector<Vec3> after = inWorld(*currentObject());
    for (size_t i = 0; i < before.size(); ++i)
        expectNear(after[i], {2010 - before[i].x, -before[i].y, before[i].z});
}

TEST_F(Transforms, ASelectionTurnsBackToWhereItWas) {
    run({"ADD CUBE 2 2 2", "ADD CUBE 5 1 2", "TNEGX SPACE", "TNEGZ SPACE", "TNEGZ SPACE"});
    editor.multipleSelectionMode = true;
    for (const auto& object : theScene.worldObjects) object->selected = true;
    const std::vector<Vec3> before = inWorld(*currentObject());
    const auto turn = [](int degrees) {
        ASSERT_TRUE(runUndoable("turn", [=] { return rotateSelection(1, degrees); }));
    };
    const auto expectBack = [&] {
        const std::vector<Vec3> after = inWorld(*currentObject());
        for (size_t i = 0; i < before.size(); ++i) expectNear(after[i], before[i]);
    };
    turn(45), turn(-45);
    expectBack();
    turn(45), turn(30), turn(10);
    ASSERT_TRUE(undoLastCommand());
    turn(-30), turn(-45);
    expectBack();
}

// Those of older programs have no "ON", and went about a new middle each time.
TEST_F(Transforms, JournalsOfTurnsLeadToWhereTheyLed) {
    const auto middleAfter = [](const char* last) {
        emptyOpenScene();
        editor.multipleSelectionMode = false;
        run({"ADD CUBE 2 2 2", "ADD CUBE 5 1 2", "TNEGX SPACE", "TNEGZ SPACE", "TNEGZ SPACE",
             "TOGGLE SELECTION", "SELECTED 0", "SELECTED 1", "ROT Y 45", last});
        return theScene.worldObjects[1]->position;
    };
    expectNear(middleAfter("ROT Y -45 ON"), {1, 0, 2});
    EXPECT_GT(lengthVec3(middleAfter("ROT Y -45") - Vec3{1, 0, 2}), 0.1f);
}

TEST_F(Transforms, TurnedObjectsAlignInTheWorld) {
    run({"ADD CUBE 2 4 6", "ROT Y 30", "TPOSX SPACE", "ADD PRISM 1 5", "ROT Z 70", "ROT X 20"});
    for (int axis = 0; axis < 3; ++axis)
        for (const AlignedEnd end : {AlignedEnd::minimum, AlignedEnd::maximum}) {
            inWorld(*secondObject());
            const int side = 2 * axis + int(end), otherSide = (side + 2) % 6;
            const float unmoved = secondObject()->worldBox[otherSide];
            ASSERT_TRUE(alignSecondObject(axis, end));
            inWorld(*currentObject());
            inWorld(*secondObject());
            EXPECT_NEAR(secondObject()->worldBox[side], currentObject()->worldBox[side], 1e-4);
            EXPECT_NEAR(secondObject()->worldBox[otherSide], unmoved, 1e-4);
        }
}

TEST_F(Transforms, VerticesMoveAlongTheWorldAndTakeTheirFramesAlong) {
    run({"ADD CUBE 2 2 2", "ROT Y 30", "ROT X 50", "VERTICES SELECT", "TAG 0 1 2"});
    SceneObject& box = *currentObject();
    MorphFrame& frame = box.morphFrames.emplace_back();
    for (const Vertex& vertex : box.vertices)
        frame.vertices.push_back({vertex.localPosition, vertex.normal});
    const std::vector<Vec3> before = inWorld(box);
    run({"TNEGX SPACE"});
    expectNear(inWorld(box)[0], before[0] + Vec3{0.25f, 0, 0});

    run({"RPOSZ SPACE", "SPOSY SPACE"});
    EXPECT_EQ(inWorld(box)[3], before[3]);
    const auto expectFrameAsShown = [&] {
        for (uint32_t i = 0; i < box.vertexCount(); ++i)
            expectNear(box.morphFrames[0].vertices[i].position, box.vertices[i].localPosition);
    };
    expectFrameAsShown();
    run({"TPOSY SPACE", "TNEGZ SPACE", "TPOSX SPACE"});
    expectFrameAsShown();
    run({"FACES SELECT", "TAG 4 5", "EXTRUSION", "TPOSY SPACE", "TNEGZ SPACE", "TPOSX SPACE"});
    EXPECT_GT(box.vertexCount(), before.size());
    expectFrameAsShown();
}

TEST_F(Transforms, ALargerLightIsBrighterAndLeavesTheObjectAlone) {
    run({"ADD CUBE 2 2 2"});
    Light lamp;
    lamp.attenuation = 1;
    lamp.range = 9;
    editor.currentLightIndex = *addLight(lamp);
    editor.lightEditMode = true;
    ASSERT_TRUE(stepSelection({Transform::size, 1, 1, true}));
    ASSERT_TRUE(stepSelection({Transform::move, 0, 1, true}));
    const Light& light = theScene.lights[0];
    EXPECT_EQ(light.attenuation, 0.5f);
    EXPECT_EQ(light.range, 9);
    EXPECT_EQ(light.position.x, -1);
    EXPECT_EQ(currentObject()->position.x, 0);
    EXPECT_EQ(journalText(), "") << "a replay would move the object";
}

TEST_F(Transforms, StoredPositionsStayWithTheirObject) {
    for (int i = 0; i < 2; ++i) makeCurrent(**appendToScene(theScene.addedObjects, Object()));
    run({"TNEGZ SPACE", "ROT Y 45", "SET POS3", "TNEGZ SPACE", "ROT Y 45"});
    run({"SELECTED 0", "DELETE", "GET POS1"});
    EXPECT_EQ(currentObject()->position.z, 2);
    run({"GET POS3"});
    EXPECT_EQ(currentObject()->position.z, 1);
    EXPECT_EQ(currentObject()->rotation.y, 45);
}

TEST_F(Transforms, ConvertedGlassStaysClearAndAMirrorBecomesNoGlass) {
    for (const bool isMirror : {false, true}) {
        run({"ADD CUBE 2 4 6"});
        for (int face = 0; face < 5; ++face) currentObject()->faces[face].selectMark = 1;
        currentObject()->planeCount = isMirror;
        for (const char* line : {"CONVERT_TO_ADDED", "CONVERT_TO_WORLD"}) {
            run({line});
            EXPECT_EQ(std::ranges::count_if(currentObject()->faces, isTransparent),
                      isMirror ? 0 : 5)
                << line;
        }
    }
}

TEST_F(Transforms, StoredPositionsShowTheShapeWhereItWasAfterANewPivot) {
    const std::vector<const char*> edits[] = {
        {"CENTER"},
        {"BOUNDING CENTER"},
        {"APPLY"},
        {"TOGGLE SELECTION", "SELECTED 0", "ROT Z 90", "RPOSX SPACE"}};
    for (const Vec3 stored : {Vec3{10, 20, 30}, Vec3{0, 90, 0}, Vec3{170, -120, 5}})
        for (const Vec3 later : {stored, Vec3{}, Vec3{40, 0, -70}})
            for (const auto& lines : edits) {
                SCOPED_TRACE(lines.back());
                emptyOpenScene();
                editor.multipleSelectionMode = false;
                run({"ADD CUBE 2 4 6", "CONVERT_TO_ADDED"});
                SceneObject& box = *currentObject();
                for (Vertex& vertex : box.vertices) vertex.localPosition += Vec3{3, 1, 2};
                box.position = {500, 7, -9};
                box.rotation = stored;
                const std::vector<Vec3> before = inWorld(box);
                run({"SET POS2", "TNEGZ SPACE"});
                box.rotation = later;
                for (const char* line : lines) static_cast<void>(executeMacroLine(line));
                run({"GET POS2"});
                const std::vector<Vec3> after = inWorld(box);
                for (size_t i = 0; i < before.size(); ++i) expectNear(after[i], before[i]);
            }
}

} // namespace
} // namespace korvane
