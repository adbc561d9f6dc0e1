#include "editing/create_primitives.h"

#include <cmath>
#include <map>

#include "../core/closed_shapes.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/bank_commands.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/replay.h"
#include "editing_test.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "modelling/primitives.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr CommandId cube = CommandId::createCube, tunnel = CommandId::createTunnel,
                    sphere = CommandId::createSphere, grid = CommandId::createGrid,
                    metaball = CommandId::createMetaball,
                    subMetaball = CommandId::createSubMetaball,
                    thirdBank = CommandId::createFromBank3;

using CreatePrimitives = EditingTest;

bool create(CommandId id) { return handlePrimitiveCreationCommand(id).ok(); }

// Edges that have no partner running the other way. Vertices at one place count as one.
int countOpenEdges(const Object& object) {
    const auto key = [](Vec3 p) {
        return std::array{std::lround(p.x * 1000), std::lround(p.y * 1000),
                          std::lround(p.z * 1000)};
    };
    std::map<std::pair<std::array<long, 3>, std::array<long, 3>>, int> edges;
    for (const Face& face : object.faces)
        for (int k = 0; k < 3; ++k) {
            const auto a = key(object.corner(face, k).localPosition);
            const auto b = key(object.corner(face, (k + 1) % 3).localPosition);
            ++edges[{a, b}];
            --edges[{b, a}];
        }
    return int(std::count_if(edges.begin(), edges.end(), [](const auto& e) { return e.second; }));
}

TEST_F(CreatePrimitives, AreClosedSolidsOfTheTypedMeasures) {
    generatedObjectParams = {
        .number = 10, .dimensionX = 3, .dimensionY = 5, .dimensionZ = 2, .parameter = 6};
    const double ring = polygonArea(1, 20);
    const struct {
        const char* what;
        CommandId id;
        uint32_t attribute, roundedAttribute;
        double volume; // 0 when no short formula gives it
    } solids[] = {
        {"cube", cube, kindInterior, kindInterior, 3 * 5 * 2},
        {"cylinder", CommandId::createCylinder, kindInterior, kindInterior, polygonArea(3, 20) * 5},
        {"tunnel", tunnel, kindInterior, kindInterior, 0},
        {"stairs", CommandId::createStairs, kindInterior, kindInterior, 6 * 2 * (5 - 3.0 / 18)},
        {"turning stairs", CommandId::createTurningStairs, kindInterior, kindInterior, 0},
        {"sphere", sphere, kindPlain, kindInterior, 0},
        {"triangle sphere", CommandId::createTriangleSphere, kindPlain, kindInterior, 0},
        {"prism", CommandId::createPrism, kindInterior, kindInterior, polygonArea(3, 3) * 5},
        {"torus", CommandId::createTorus, kindPlain, kindPlain, 2 * ring * 3 * ring},
        {"half-pipe", CommandId::createHalfPipe, kindPlain, kindInterior,
         ring / 2 * (9 - 2.4 * 2.4) * 12},
        {"arc", CommandId::createArc, kindPlain, kindInterior, ring / 2 * (3.5 * 3.5 - 9) * 1},
        {"cone", CommandId::createCone, kindPlain, kindInterior, polygonArea(3, 20) * 5 / 3},
    };
    for (const int style : {0, 1})
        for (const auto& solid : solids) {
            SCOPED_TRACE(solid.what);
            generatedObjectParams.style = style;
            create(solid.id);
            const SceneObject& object = *theScene.worldObjects.back();
            EXPECT_EQ(object.name, "OBJ");
            for (const Face& face : object.faces)
                ASSERT_EQ(face.texture | int(face.tag | face.group), 0);
            EXPECT_EQ(countOpenEdges(object), 0);
            EXPECT_EQ(object.attribute, style ? solid.roundedAttribute : solid.attribute);
            EXPECT_GT(-enclosedVolume(object), 0) << "looks outwards";
            if (solid.volume && !style) {
                EXPECT_NEAR(-enclosedVolume(object), solid.volume, 1e-3 * solid.volume);
            }
            if (style && solid.id != tunnel) {
                EXPECT_GT(object.faceCount(),
                          5 * theScene.worldObjects[&solid - solids]->faceCount());
            }
        }
}

TEST_F(CreatePrimitives, TakeAmountsInPlaceOfTheTypedNumbers) {
    generatedObjectParams = {.dimensionX = 50, .style = 1};
    ASSERT_TRUE(createPrimitive(CommandId::createCylinder, {5, 3, 20}));
    EXPECT_NEAR(-enclosedVolume(*theScene.worldObjects.back()), polygonArea(3, 20) * 5, 0.1);
    EXPECT_EQ(macroCommands().back(), "ADD CYLINDRE 5.000 3.000 20");
}

TEST_F(CreatePrimitives, HaveTheKnownCountsAtFirst) {
    for (const auto& [id, vertices, faces] :
         {std::tuple(cube, 24u, 12u), {sphere, 65u, 112u}, {grid, 81u, 128u}}) {
        create(id);
        EXPECT_EQ(theScene.worldObjects.back()->vertexCount(), vertices) << int(id);
        EXPECT_EQ(theScene.worldObjects.back()->faceCount(), faces) << int(id);
    }
    const Object& flat = *theScene.worldObjects.back();
    EXPECT_EQ(flat.attribute, kindExterior);
    EXPECT_NEAR(computeBoundingRadius(flat), 16 * std::sqrt(2), 1e-4);
}

TEST_F(CreatePrimitives, BecomeCurrentWithTheOneBeforeAsSecond) {
    for (int i = 0; i < 2; ++i) create(cube);
    theScene.worldObjects[0]->position = {5, 6, 7};
    editor.currentObjectIndex = 0;
    create(sphere);
    EXPECT_EQ(editor.currentObjectIndex, 2);
    EXPECT_EQ(editor.secondObjectIndex, 0);
    EXPECT_EQ(currentObject()->position, (Vec3{5, 6, 7}));
    EXPECT_EQ(editor.viewMessageText, "CREATE SPHERE");
    EXPECT_EQ(editor.cameraDistance, 10);

    generatedObjectParams.dimensionX = 20;
    editor.cameraPanOffset = {100, 0, 0};
    create(sphere);
    EXPECT_NEAR(editor.cameraDistance, 40, 0.01) << "the camera stays outside";
    EXPECT_EQ(editor.cameraPanOffset, Vec3()) << "the new object is in view";
}

// Stored journals count on the place, so the view tells what is odd about it.
TEST_F(CreatePrimitives, OnTheGroundTellHowFarTheyReachBelowIt) {
    generatedObjectParams = {.dimensionY = 6};
    create(cube);
    takeRemarks(); // of earlier tests
    for (const auto& [height, told] :
         {std::pair(2, ""), {3, "Its lower end is 0.50 below the floor."}}) {
        editor.currentObjectIndex = 0;
        generatedObjectParams = {.dimensionY = height, .application = placeOnGround};
        create(cube);
        EXPECT_EQ(takeRemarks(), told) << height;
    }
}

TEST_F(CreatePrimitives, MetaballsAskOnlyWhereTheyMayLie) {
    generatedObjectParams = {.style = 1, .askEachTime = true};
    user = [](QWidget& dialog) { click(dialog, "Forget"); };
    EXPECT_FALSE(handlePrimitiveCreationCommand(metaball));
    EXPECT_EQ(theScene.worldObjectCount(), 0);
    user = [](QWidget& dialog) { click(dialog, "Apply"); };
    create(metaball);
    EXPECT_EQ(dialogs, 2);
    EXPECT_EQ(currentObject()->name, "BALL +");
    EXPECT_EQ(currentObject()->attribute, kindMetaball);
    currentObject()->position = {1, 2, 3};
    create(subMetaball);
    EXPECT_EQ(dialogs, 2);
    EXPECT_EQ(currentObject()->name, "BALL -");
    EXPECT_EQ(currentObject()->attribute, kindSubMetaball);
    EXPECT_EQ(currentObject()->position, (Vec3{1, 2, 3}));
}

TEST_F(CreatePrimitives, CopyTheBankWithItsTextures) {
    create(thirdBank);
    EXPECT_EQ(theScene.worldObjectCount(), 0) << "the bank is empty";

    Object stored = buildTexturedBoxMesh(1, 1, 1);
    stored.name = "STORED";
    setAllFacesTexture(stored, 7);
    stored.faces[3].group = 1;
    stored.vertices[2].selectMark = 1;
    editor.primitiveParams[2] = std::make_unique<Object>(std::move(stored));
    create(thirdBank);
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(currentObject()->name, "OBJ");
    EXPECT_EQ(currentObject()->faces[3].texture, 7);
    EXPECT_EQ(currentObject()->faces[3].group, 0);
    EXPECT_EQ(currentObject()->vertices[2].selectMark, 0);
    EXPECT_EQ(editor.primitiveParams[2]->name, "STORED");
}

TEST_F(CreatePrimitives, CopiesOfTheBankStandWhateverTheTypedHeight) {
    generatedObjectParams.dimensionY = 6;
    create(cube);
    SceneObject& room = *currentObject();
    Object bench = buildTexturedBoxMesh(2, 0.6f, 1);
    for (Vertex& vertex : bench.vertices) vertex.localPosition.y -= 0.1f; // hangs off its origin
    putIntoBank(2, std::make_unique<Object>(std::move(bench)));
    takeRemarks(); // of earlier tests
    for (const auto& [place, end] : {std::pair(placeOnGround, 3), {placeUp, 2}}) {
        generatedObjectParams.application = place;
        editor.currentObjectIndex = 0;
        create(thirdBank);
        for (SceneObject* object : {&room, currentObject()}) {
            computeObjectWorldGeometry(*object);
            measureWorldBox(*object);
        }
        EXPECT_NEAR(currentObject()->worldBox[end], room.worldBox[end], 1e-5) << place;
        EXPECT_EQ(takeRemarks(), "");
    }
}

TEST_F(CreatePrimitives, AGridCoversTheFloorWhereverThatLies) {
    for (int i = 0; i < 100; ++i) {
        emptyOpenScene();
        Object floor = buildTexturedBoxMesh(8, 1, 8);
        floor.position.x = 0.05f * float(i);
        putIntoBank(0, std::make_unique<Object>(buildTexturedBoxMesh(1, 1, 1)));
        makeCurrent(**appendToScene(theScene.worldObjects, std::move(floor)));
        ASSERT_TRUE(replaceByBankGrid({}));
        EXPECT_EQ(theScene.worldObjectCount(), 81) << i;
    }
}

// Scene files keep journals, of which the older ones place copies by the height that they tell.
TEST_F(CreatePrimitives, JournalsPlaceCopiesAsTheyDid) {
    for (const auto& [place, copy, y] : {std::tuple("POS2 4", "ADD OBJ1", 1.0f),
                                         {"POS2 4", "ADD OBJ1 FIT", 2.0f},
                                         {"POS2", "ADD OBJ1", 2.0f},
                                         {"POS3 4", "ADD OBJ1", -1.0f}}) {
        emptyOpenScene();
        for (const char* line : {"ADD CUBE 8 6 8", "ADD CUBE 2 2 2", "GETBANK (0)", "DELETE",
                                 "SELECTED 0", place, copy})
            ASSERT_TRUE(executeMacroLine(line)) << line;
        EXPECT_EQ(currentObject()->position.y, y) << place << ' ' << copy;
    }

    emptyOpenScene();
    replaceJournal("");
    const auto edit = [](const SceneEdit& act) { ASSERT_TRUE(runUndoable("edit", act)); };
    const auto make = [&](CommandId id, int height, int place) {
        generatedObjectParams = {.dimensionY = height, .application = place};
        edit([id] { return handlePrimitiveCreationCommand(id); });
    };
    make(cube, 3, placeAtCenter);
    edit([] { return getBankObject(2); });
    for (const CommandId id : {thirdBank, cube}) {
        make(cube, 12, placeAtCenter);
        make(id, 6, placeOnGround);
    }
    std::vector<Vec3> made;
    for (const auto& object : theScene.worldObjects) made.push_back(object->position);
    ASSERT_TRUE(replayJournal());
    ASSERT_EQ(theScene.worldObjects.size(), made.size());
    for (size_t i = 0; i < made.size(); ++i)
        EXPECT_EQ(theScene.worldObjects[i]->position, made[i]) << i;
}

TEST_F(CreatePrimitives, RefusalsLeaveTheSceneAsItWas) {
    create(cube);
    editor.addedObjectMode = true;
    EXPECT_FALSE(create(sphere));
    editor.addedObjectMode = false;

    generatedObjectParams.number = 1000; // a grid of a million cells
    EXPECT_NE(handlePrimitiveCreationCommand(grid).reason(), "");
    generatedObjectParams = {.number = 200, .style = 1}; // too many once it is rounded
    EXPECT_NE(handlePrimitiveCreationCommand(grid).reason(), "");
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(editor.currentObjectIndex, 0);
    EXPECT_EQ(editor.viewMessageText, "CREATE CUBE");

    generatedObjectParams = {.askEachTime = true};
    while (theScene.worldObjectCount() < maxSceneObjects)
        ASSERT_TRUE(appendObject(theScene.worldObjects, Object()));
    EXPECT_FALSE(create(cube));
    EXPECT_EQ(dialogs, 0) << "the user types nothing in vain";
    EXPECT_EQ(theScene.worldObjectCount(), maxSceneObjects);
}

// Zeros and the largest numbers that the dialog takes.
TEST_F(CreatePrimitives, AbsurdMeasuresGiveAUsableMeshOrNone) {
    for (const int typed : {0, 1, 100'000, INT_MAX})
        for (const int number : {0, 8, INT_MAX})
            for (const CommandId id :
                 {cube, CommandId::createCylinder, tunnel, CommandId::createStairs,
                  CommandId::createTurningStairs, sphere, CommandId::createTriangleSphere, grid,
                  CommandId::createPrism, CommandId::createTorus, CommandId::createHalfPipe,
                  CommandId::createArc, CommandId::createCone}) {
                SCOPED_TRACE(std::to_string(int(id)) + " of " + std::to_string(typed));
                generatedObjectParams = {.number = number,
                                         .dimensionX = typed,
                                         .dimensionY = typed,
                                         .dimensionZ = typed,
                                         .parameter = typed,
                                         .demiQuarts = typed};
                const int before = theScene.worldObjectCount();
                create(id);
                if (theScene.worldObjectCount() == before) continue;
                const Object& object = *theScene.worldObjects.back();
                ASSERT_FALSE(object.faces.empty());
                for (const Vertex& vertex : object.vertices)
                    for (int axis = 0; axis < 3; ++axis) {
                        ASSERT_LE(std::abs(vertex.localPosition[axis]), largestCoordinate)
                            << "no file keeps it";
                        ASSERT_TRUE(std::isfinite(vertex.normal[axis]));
                    }
            }
}

} // namespace
} // namespace korvane
