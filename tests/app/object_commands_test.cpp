#include <vector>

#include "modeller.h"

#include "animation/skin.h"
#include "app/commands.h"
#include "app/keyboard.h"
#include "app/main_window.h"
#include "app/scene_files.h"
#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/object_planes.h"
#include "dialogs/questions.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/macro_language.h"
#include "editing/scene_scaling.h"
#include "editing/tools/pick_object.h"
#include "editing/undo.h"
#include "editing/vegetal_commands.h"
#include "editor/command_ids.h"
#include "editor/orbit_camera.h"
#include "modelling/primitives.h"
#include "render/screen_projection.h"
#include "scene/metaball_surface.h"
#include "support/geometry.h"
#include "view/panels/draw_panel.h"

namespace korvane {
namespace {

using Id = CommandId;
ObjectList& world = theScene.worldObjects;
ObjectList& added = theScene.addedObjects;

struct ObjectCommands : Modeller {
    // Turned, and far from the origin. It becomes the current object.
    static SceneObject& box(ObjectList& list, uint32_t kind, const std::string& name = "BOX") {
        Object mesh = buildTexturedBoxMesh(2, 4, 6);
        mesh.name = name;
        mesh.attribute = kind;
        mesh.position = {100 + 10 * float(list.size()), -20, 30};
        mesh.rotation = {10, 35, -70};
        SceneObject& object = **appendToScene(list, std::move(mesh));
        makeCurrent(object);
        return object;
    }

    void typeAndConfirm(const char* title, const char* text) {
        user.expect(title, [text](OpenDialog& dialog) {
            dialog.type(questionEdit, text);
            dialog.press(1);
        });
    }
};

void expectScaled(const std::vector<Vec3>& now, const std::vector<Vec3>& before, Vec3 by) {
    ASSERT_EQ(now.size(), before.size());
    for (size_t i = 0; i < now.size(); ++i)
        for (int axis = 0; axis < 3; ++axis)
            ASSERT_NEAR(now[i][axis], before[i][axis] * by[axis], 1e-4f);
}

// Rooms and added objects show the front of their faces, the others the back.
bool isSeenFromOutside(const SceneObject& object, bool isAdded) {
    const Face& face = object.faces[0];
    const Vec3 a = object.corner(face, 0).localPosition;
    const Vec3 front = crossVec3(object.corner(face, 2).localPosition - a,
                                 object.corner(face, 1).localPosition - a);
    EXPECT_GT(dotVec3(front, face.normal), 0);
    return (dotVec3(front, a) > 0) == (isAdded || object.attribute == kindInterior);
}

std::string selectedNames(const ObjectList& list) {
    std::string names;
    for (const auto& object : list) names += object->selected ? object->name + ' ' : "";
    return names;
}

TEST_F(ObjectCommands, ConversionsAndKindsKeepPlaceAndLook) {
    for (const uint32_t kind : {kindInterior, kindPlain, kindExterior})
        for (const bool several : {false, true}) {
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", several " << several);
            const auto positions = worldPositionsOf(box(world, kind));
            const bool outside = isSeenFromOutside(*world[0], false);
            for (const Id id : {Id::convertToAdded, Id::convertToWorld, Id::setPlain, Id::setEmpty,
                                Id::setAllExterior}) {
                if (several) runCommand(added.empty() ? Id::selectAllWorld : Id::selectAllAdded);
                runCommand(id);
                settle();
                ASSERT_EQ(added.size(), id == Id::convertToAdded);
                ASSERT_EQ(world.size() + added.size(), 1u);
                expectScaled(worldPositionsOf(*currentObject()), positions, {1, 1, 1});
                EXPECT_EQ(isSeenFromOutside(*currentObject(), editor.addedObjectMode), outside);
            }
            EXPECT_EQ(world[0]->name, several ? "WOA n\xB0"
                                                "0"
                                              : "WO n\xB0"
                                                "0");
            EXPECT_EQ(world[0]->attribute, kindExterior);
            runCommand(Id::deleteSelection);
        }
}

TEST_F(ObjectCommands, AFigureStaysExteriorWhenItsNeighboursBecomeRooms) {
    box(world, kindPlain);
    box(world, kindPlain);
    runCommand(Id::newBiped);
    EXPECT_FALSE(executeMacroLine("ATTR 1"));
    runCommand(Id::selectAllWorld);
    user.expectMessage("stays Exterior");
    runCommand(Id::setEmpty);
    EXPECT_EQ(world[0]->attribute, kindInterior);
    EXPECT_EQ(world[1]->attribute, kindExterior);
    EXPECT_TRUE(isSeenFromOutside(*world[1], false));
}

TEST_F(ObjectCommands, AFigureBecomesAnAddedObjectWithoutItsBones) {
    box(world, kindPlain);
    runCommand(Id::newBiped);
    user.expectMessage("only the mesh was converted");
    runCommand(Id::convertToAdded);
    ASSERT_EQ(added.size(), 1u);
    EXPECT_FALSE(added[0]->hasBones());
    runCommand(Id::undo);
    ASSERT_EQ(world.size(), 1u);
    EXPECT_TRUE(world[0]->skeleton);
}

TEST_F(ObjectCommands, FusingAsksForTwoObjectsThatTheUserMeans) {
    box(world, kindPlain);
    user.expectMessage("This takes two world objects");
    runCommand(Id::merge);
    for (int i = 0; i < 3; ++i) box(world, kindPlain);
    runCommand(Id::multipleSelectionMode);
    world[0]->selected = world[1]->selected = true; // by a rectangle, which makes none current
    for (const Id id : {Id::merge, Id::addToSelected}) {
        user.expectMessage("both must be selected");
        runCommand(id);
        EXPECT_EQ(world.size(), 4u);
    }
    editor.currentObjectIndex = 0, editor.secondObjectIndex = 1;
    runCommand(Id::merge);
    EXPECT_EQ(world.size(), 3u);
}

TEST_F(ObjectCommands, AConversionThatDoesNotFitChangesNothing) {
    while (added.size() < maxSceneObjects - 1) box(added, kindFixed);
    box(world, kindPlain, "A");
    box(world, kindPlain, "B");
    runCommand(Id::selectAllWorld);
    user.expectMessage("limitation");
    runCommand(Id::convertToAdded);
    EXPECT_EQ(selectedNames(world), "A B ");
    EXPECT_EQ(added.size(), maxSceneObjects - 1u);
    EXPECT_EQ(undoCount(), 0);
}

TEST_F(ObjectCommands, SelectByNameAndWriteTheLinesThatScriptsRead) {
    for (const char* name : {"wall", "Wall", "hall"}) box(world, kindPlain, name);
    SceneObject& tag = box(added, kindDynamic, "TAG");
    SceneObject& flag = box(added, kindDynamic, "flag");
    flag.vertices[2].selectMark = flag.vertices[9].selectMark = 1;
    flag.text = "A";
    runCommand(Id::physicLink);
    editor.secondObjectIndex = 1;
    user.expectMessage("nothing to do");
    runCommand(Id::physicLink);

    user.expect("Select by Names", "Forget");
    runCommand(Id::selectWorldByName);
    EXPECT_FALSE(editor.multipleSelectionMode);
    typeAndConfirm("Select by Names", "ALL");
    runCommand(Id::selectWorldByName);
    EXPECT_TRUE(editor.viewMessageText.starts_with("No world object has \"ALL\""));
    typeAndConfirm("Select by Names", "all");
    runCommand(Id::selectWorldByName);
    EXPECT_EQ(editor.viewMessageText, "3 objects are selected. They are world objects, and you "
                                      "still edit the added ones.");
    typeAndConfirm("Select by Names", "wall");
    runCommand(Id::selectWorldByName);
    runCommand(Id::selectionContext);
    EXPECT_EQ(flag.text, "A\r\nINIT : [0] DLINK ( 2 9)\r\n\r\nINIT : CONTEXT (0)\r\n");

    editor.vertexSelectionMode = true;
    typeAndConfirm("Select Object By Script", "DLINK");
    runCommand(Id::selectAddedByScript);
    EXPECT_EQ(selectedNames(added) + selectedNames(world), "flag ");
    EXPECT_FALSE(editor.vertexSelectionMode) << "neither mode could be left";

    runCommand(Id::selectAllAdded);
    runCommand(Id::resetAddedScripts);
    runCommand(Id::setBlocking);
    runCommand(Id::setAllFixed);
    EXPECT_EQ(flag.text, "INIT : SET BLOCKING\r\n");
    EXPECT_EQ(flag.attribute, kindFixed);
    EXPECT_TRUE(tag.text.empty() && tag.attribute == kindDynamic);

    runCommand(Id::multipleSelectionMode);
    runCommand(Id::addedObjectMode);
    typeAndConfirm("Select by Names", "all");
    runCommand(Id::selectWorldByName);
    EXPECT_EQ(editor.viewMessageText, "3 objects are selected.");
}

TEST_F(ObjectCommands, TypedNamesSurviveTheNextPaint) {
    box(world, kindPlain);
    typeAndConfirm("Object Names", "caf\xC3\xA9");
    user.expectMessage("accents");
    typeAndConfirm("Object Names", "a name of twenty one");
    runCommand(Id::setNames);
    settle();
    EXPECT_EQ(world[0]->name, "a name of twent");
}

TEST_F(ObjectCommands, AttributesKeepWhatWasTypedAndAreOneStep) {
    SceneObject& object = box(added, kindDynamic);
    const std::string longLine(3000, 'x');
    user.expect("Attributes", [&](OpenDialog& dialog) {
        dialog.press("Env mapping");
        EXPECT_TRUE(dialog.checked(1007) && !dialog.checked(1006));
        dialog.press("Glass");
        EXPECT_FALSE(dialog.checked(1061));
        dialog.press("Sphere");
        dialog.type(1004, "lamp");
        dialog.type(1014, "INIT : NO SHADOW\n" + longLine);
        dialog.cancel();
    });
    runCommand(Id::attributes);
    EXPECT_EQ(object.name, "lamp");
    EXPECT_EQ(object.text, "INIT : NO SHADOW\r\n" + longLine);
    EXPECT_TRUE(object.attribute == kindGlass && object.propKind == propSphere);
    EXPECT_FALSE(object.castsShadow);

    user.expect("Attributes", "Ok");
    runCommand(Id::attributes);
    ASSERT_EQ(undoCount(), 1) << "looking is no step";
    runCommand(Id::undo);
    EXPECT_TRUE(object.name == "BOX" && object.text.empty() && object.propKind == propBox);
    EXPECT_TRUE(object.attribute == kindDynamic && object.castsShadow);
}

TEST_F(ObjectCommands, TheBankReplays) {
    runCommand(Id::createSphere);
    runCommand(Id::getBank2);
    runCommand(Id::createCube);
    runCommand(Id::movePositiveX);
    runCommand(Id::replaceByBank2);
    runCommand(Id::convertToAdded);
    const auto made = worldPositionsOf(*added.at(0));
    EXPECT_EQ(made.size(), world[0]->vertices.size());
    editor.primitiveParams = {};
    runCommand(Id::replayJournal);
    EXPECT_EQ(worldPositionsOf(*added.at(0)), made);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "Ctrl+Z brings back", editor.viewMessageText)
        << "what was here need not be the journal's work";
}

// A wheel of two merged parts is "Empty", and its faces look outwards.
TEST_F(ObjectCommands, ABodyFromTheBankIsSeenFromOutsideWhateverItReplaces) {
    box(world, kindPlain);
    box(world, kindPlain).position.x += 1;
    editor.secondObjectIndex = 0;
    editor.currentObjectIndex = 1;
    runCommand(Id::merge);
    runCommand(Id::getBank1);
    for (const bool isAdded : {false, true}) {
        runCommand(Id::createCube);
        isAdded ? runCommand(Id::convertToAdded) : runCommand(Id::setExterior);
        runCommand(Id::replaceByBank1);
        EXPECT_TRUE(isSeenFromOutside(*currentObject(), isAdded)) << isAdded;
        editor.addedObjectMode = false;
    }
    EXPECT_EQ(journalText().find("INVNORMALS"), journalText().rfind("INVNORMALS"));
}

TEST_F(ObjectCommands, GridsTileAndOnlyTheirTilesMirror) {
    SceneObject& tile = box(world, kindPlain);
    tile.rotation = {};
    setAllFacesTexture(tile, 3);
    runCommand(Id::getBank1);
    const auto grid = [&](const char* x) {
        user.expect("Grid parameters", [x](OpenDialog& dialog) {
            dialog.type(1115, x);
            dialog.type(1006, "0");
            dialog.type(1005, "0");
            dialog.press("Ok");
        });
    };
    grid("1024");
    user.expectMessage("limitation");
    runCommand(Id::gridFromBank1);
    grid("1");
    runCommand(Id::gridFromBank1);
    ASSERT_EQ(world.size(), 4u);
    for (size_t i = 1; i < 4; ++i) {
        EXPECT_EQ(world[i]->attribute, uint32_t(kindInterior));
        EXPECT_EQ(std::ranges::count(world[i]->faces, 3, &Face::texture), 12);
    }
    computeObjectWorldGeometry(tile);
    measureWorldBox(tile);
    EXPECT_EQ(world[3]->position.x - world[2]->position.x,
              1.5f * (tile.worldBox[1] - tile.worldBox[0]));

    runCommand(Id::scaleDouble);
    user.expect("Property set", [](OpenDialog& dialog) {
        dialog.slide(questionSlider, 40);
        dialog.press("Apply");
    });
    runCommand(Id::replaceByBankGrid);
    ASSERT_EQ(world.size(), 3u + 9);
    for (size_t i = 0; i < world.size(); ++i) EXPECT_EQ(world[i]->planeCount, i >= 3) << i;
    EXPECT_EQ(theScene.textureSlots[0].opacity, 40);
}

TEST_F(ObjectCommands, TheLastMirrorPlaneHolds) {
    SceneObject& object = box(world, kindInterior);
    user.expectMessage("nothing to do");
    runCommand(Id::setReflection);
    for (int face = 0; face < 8; ++face) {
        object.faces[face].group = 1;
        user.expect("Property set", "Apply");
        runCommand(Id::setReflection);
        object.faces[face].group = 0;
    }
    ASSERT_EQ(object.planeCount, 1u);
    const Vec4 plane = planeInWorld(object, object.planes[0]);
    const auto positions = worldPositionsOf(object);
    for (const uint32_t corner : object.faces[7].indices)
        EXPECT_NEAR(dotVec3({plane.x, plane.y, plane.z}, positions[corner]) + plane.w, 0, 1e-4f);
    EXPECT_TRUE(object.faces[7].selectMark && !object.faces[8].selectMark);
}

TEST_F(ObjectCommands, AMirrorGoesWithItsObject) {
    box(world, kindInterior);
    const auto faceOfMirror = [] { return &world.back()->faces[7]; };
    faceOfMirror()->group = 1;
    user.expect("Property set", "Apply");
    runCommand(Id::setReflection);
    const auto expectInPlace = [&](const char* after) {
        SceneObject& object = *world.back();
        ASSERT_EQ(object.planeCount, 1u) << after;
        const Vec4 plane = planeInWorld(object, object.planes[0]);
        const auto positions = worldPositionsOf(object);
        float farthest = 0;
        for (uint32_t v = 0; v < object.vertexCount(); ++v)
            farthest = std::max(
                farthest, std::abs(dotVec3({plane.x, plane.y, plane.z}, positions[v]) + plane.w));
        EXPECT_GT(farthest, 1) << after;
        for (const uint32_t corner : faceOfMirror()->indices)
            EXPECT_NEAR(dotVec3({plane.x, plane.y, plane.z}, positions[corner]) + plane.w, 0, 1e-3f)
                << after;
    };
    const std::pair<const char*, Id> commands[]{
        {"a move", Id::movePositiveY},      {"a turn", Id::rotate45X},
        {"a doubling", Id::scaleDouble},    {"a flip", Id::flipZ},
        {"no rotation", Id::resetRotation}, {"a copy", Id::duplicate},
        {"a move of it", Id::movePositiveX}};
    for (const auto& [name, command] : commands) {
        runCommand(command);
        expectInPlace(name);
    }
    ASSERT_EQ(world.size(), 2u);
    for (size_t i = std::size(commands); i-- > 0;) {
        runCommand(Id::undo);
        expectInPlace(commands[i].first);
    }
    runCommand(Id::rotate45Y);
    ASSERT_TRUE(saveOpenScene(folder + "/mirror.hov", {}));
    openSceneOrBankFile(folder + "/mirror.hov");
    expectInPlace("opening");
}

TEST_F(ObjectCommands, PlantsKeepTheirNumbersAndGiveTheirWoodOnce) {
    const Vec3 place = box(world, kindPlain).position;
    user.expect("Something Green", [](OpenDialog& dialog) {
        dialog.type(1074, "9");
        dialog.type(1008, "200");
        dialog.press("Generate");
        dialog.type(1074, "3");
        dialog.type(1008, "60");
        dialog.type(1015, "7");
        dialog.press("Generate");
    });
    user.expect("Attention", "Ok");
    runCommand(Id::createVegetal);
    user.expect("Something Green", "Generate");
    runCommand(Id::createVegetal);
    const auto& plants = theScene.vegetals;
    ASSERT_EQ(plants.size(), 2u);
    EXPECT_EQ(plants[1].full, plants[0].full) << "the same numbers came back";
    EXPECT_EQ(plants[1].position, place);
    for (const char* size : {"20", ""}) {
        user.expect("Something Green", [size](OpenDialog& dialog) {
            if (*size) dialog.type(1013, size);
            EXPECT_EQ(dialog.text(1013), "20") << "an undone plant is to be corrected";
            dialog.press("Generate");
        });
        runCommand(Id::createVegetal);
        runCommand(Id::undo);
    }

    editor.vegetalEditMode = true;
    runCommand(Id::detachLeaves);
    runCommand(Id::detachLeaves);
    ASSERT_EQ(world.size(), 1u + 3);
    EXPECT_EQ(world[2]->faces[0].texture, 7);
    runCommand(Id::undo);
    EXPECT_TRUE(world.size() == 1 && !plants[0].leavesOnly);

    changeVegetal(0).params.leafLevel = 1;
    runCommand(Id::detachLeaves);
    EXPECT_EQ(world.size(), 1u + 1) << "leaves in the place of branches stay with the plant";
}

TEST_F(ObjectCommands, ANewPlantIsTheCurrentOne) {
    box(world, kindExterior);
    for (const float size : {9.0f, 25.0f}) ASSERT_TRUE(createVegetal({.depth = 1, .size = size}));
    runCommand(Id::vegetalEditMode);
    EXPECT_EQ(editor.currentObjectIndex, 1) << "though the older one stands at the same place";
    ASSERT_TRUE(createVegetal({.depth = 1}));
    EXPECT_EQ(editor.currentObjectIndex, 2);
    theScene.vegetals[0].position = editor.cameraTarget;
    theScene.vegetals[2].position.x += 50;
    runCommand(Id::vegetalEditMode);
    runCommand(Id::vegetalEditMode);
    EXPECT_EQ(editor.currentObjectIndex, 0) << "none is new any more, so it is the nearest";
}

TEST_F(ObjectCommands, SceneScalingScalesEveryWorldPosition) {
    SceneObject& plain = box(world, kindPlain);
    ASSERT_TRUE(createVegetal({}));
    const Vegetal plant = theScene.vegetals[0];
    SceneObject& tag = box(added, kindFixed, "TAG");
    SceneObject& stored = box(added, kindDynamic);
    runCommand(Id::storePosition1);
    const auto storedPositions = worldPositionsOf(stored);
    stored.position.y += 7;
    Light light;
    light.position = {1, 2, 4};
    ASSERT_TRUE(addLight(light));
    theScene.animation.keyCount = 1;
    theScene.animation.cameraKeys.assign(2, {.eye = {1, 1, 1}});
    const auto positions = worldPositionsOf(plain), tagPositions = worldPositionsOf(tag);
    const Vec3 normal = plain.faces[0].worldNormal;
    const uint32_t corner = plain.faces[0].indices[0];
    plain.planes[0] =
        planeOnObject(plain, {normal.x, normal.y, normal.z, -dotVec3(normal, positions[corner])});
    plain.planeCount = 1;

    const auto sliders = [](OpenDialog& dialog) {
        dialog.slide(1023, 1000);
        dialog.slide(1024, 1500);
        dialog.slide(1025, 250);
        dialog.press("Ok");
    };
    for (const char* button : {"Forget", "Do"}) {
        EXPECT_EQ(worldPositionsOf(plain), positions);
        user.expect("Full Scene Scaling", sliders);
        user.expect("Full scene scaling parameters", button);
        runCommand(Id::scaleScene);
    }
    const Vec3 by{2, 3, 0.5f};
    expectScaled(worldPositionsOf(plain), positions, by);
    const Vec4 plane = planeInWorld(plain, plain.planes[0]);
    expectScaled({plain.faces[0].worldNormal}, {{plane.x, plane.y, plane.z}}, {1, 1, 1});
    EXPECT_NEAR(dotVec3(plain.faces[0].worldNormal, plain.vertices[corner].worldPosition), -plane.w,
                1e-3f);
    runCommand(Id::readPosition1);
    expectScaled(worldPositionsOf(stored), storedPositions, by);
    EXPECT_EQ(tag.vertices[0].localPosition,
              buildTexturedBoxMesh(2, 4, 6).vertices[0].localPosition);
    EXPECT_EQ(theScene.lights[0].position, (Vec3{2, 6, 2}));
    EXPECT_EQ(theScene.animation.cameraKeys[1].eye, by);
    const float mean = 5.5f / 3;
    expectScaled({theScene.vegetals[0].full->boundsMin}, {plant.full->boundsMin},
                 {mean, mean, mean});

    runCommand(Id::undo);
    runCommand(Id::undo);
    EXPECT_EQ(worldPositionsOf(plain), positions);
    EXPECT_EQ(worldPositionsOf(tag), tagPositions);
    EXPECT_EQ(theScene.vegetals[0].full, plant.full);
    EXPECT_EQ(theScene.animation.cameraKeys[1].eye, (Vec3{1, 1, 1}));
    EXPECT_FALSE(scaleScene({{1, 0, 1}}));
    EXPECT_FALSE(scaleScene({{1, 1, 1e9f}})) << "a file would not keep such corners";
}

TEST_F(ObjectCommands, TheCameraReturnsToTheDayLightFromEverySide) {
    box(world, kindExterior);
    for (const int yaw : {300, 1024, 1700, -600, -1900}) {
        editor.cameraYaw = yaw;
        editor.cameraPitch = -400;
        runCommand(Id::drawAll);
        settle();
        runCommand(Id::setDayLightVector);
        editor.cameraYaw = editor.cameraPitch = 0;
        runCommand(Id::cameraFromDayLight);
        EXPECT_NEAR(editor.cameraYaw, yaw, 1);
        EXPECT_NEAR(editor.cameraPitch, -400, 1);
    }
}

TEST_F(ObjectCommands, TheDayLightComesBackFromItsBackup) {
    const Vec3 kept = theScene.dayLightDirection = {0, 0.6f, 0.8f};
    runCommand(Id::backupDayLightVector);
    theScene.dayLightDirection = {1, 0, 0};
    runCommand(Id::restoreDayLightVector);
    EXPECT_EQ(theScene.dayLightDirection, kept);
}

TEST_F(ObjectCommands, EachColourDialogSetsItsOwnColourAndKeepsTheAlpha) {
    using Rgba = std::array<float, 4>;
    const std::tuple<Id, const char*, Rgba*> dialogs[] = {
        {Id::ambientColour, "Ambient color", &theScene.ambientColor},
        {Id::dayLightColour, "Day Light color", &theScene.dayLightColor},
        {Id::lightColour, "Light color", &theScene.lightColor}};
    for (const auto& [id, title, colour] : dialogs)
        for (const bool confirmed : {false, true}) {
            *colour = {1, 0, 0, 0.5f};
            user.expect(title, [=](OpenDialog& dialog) {
                dialog.slide(questionBlue, 255);
                dialog.press(confirmed ? "Ok" : "Forget");
            });
            runCommand(id);
            EXPECT_EQ(*colour, (Rgba{1, 0, float(confirmed), 0.5f})) << title;
        }
}

TEST_F(ObjectCommands, PokeTiesOneVertexToABoneThatExists) {
    SceneObject& figure = box(world, kindExterior);
    runCommand(Id::newBiped);
    runCommand(Id::treeWeights);
    const auto poke = [&](const char* vertex, const char* bone, const char* refusal = nullptr) {
        user.expect("Poke indices", [=](OpenDialog& dialog) {
            dialog.type(1004, vertex);
            dialog.type(1014, bone);
            dialog.press("Ok");
        });
        if (refusal) user.expectMessage(refusal);
        runCommand(Id::pokeBone);
        settle();
    };
    const auto before = figure.vertices[5].boneIndices;
    poke("24", "1", "no such vertex");
    poke("5", "40", "no such bone");
    poke("5", "3");
    EXPECT_EQ(skinOf(figure.vertices[5], figure.skeleton->bones.size()).bones[0], 3);
    runCommand(Id::undo);
    EXPECT_EQ(figure.vertices[5].boneIndices, before);
}

TEST_F(ObjectCommands, BankDetailsRefineTheObjectWhereItStands) {
    runCommand(Id::createSphere);
    runCommand(Id::getBank3);
    SceneObject& wall = box(world, kindPlain, "WALL");
    const auto corners = worldPositionsOf(wall);
    user.expect("Procedural Mesh", [](OpenDialog& dialog) { dialog.cancel(); });
    runCommand(Id::addBankDetails3);
    EXPECT_EQ(wall.faceCount(), 12u);
    user.expect("Procedural Mesh", "Ok");
    runCommand(Id::addBankDetails3);
    EXPECT_GT(wall.faceCount(), 12u);
    EXPECT_TRUE(wall.name == "WALL" && wall.attribute == kindPlain);
    EXPECT_EQ(worldPositionsOf(wall)[0], corners[0]);
}

TEST_F(ObjectCommands, TheMappingOfTheSelectedWorldObjectsIsScaled) {
    SceneObject &other = box(world, kindPlain), &chosen = box(world, kindPlain);
    other.vertices[0].uv = chosen.vertices[0].uv = {1, 3};
    editor.multipleSelectionMode = chosen.selected = true;
    for (const int position : {0, 1000}) {
        user.expect("Full Scene Scaling", [=](OpenDialog& dialog) {
            dialog.slide(questionSlider, position);
            dialog.press("Ok");
        });
        if (position == 0) user.expectMessage("above 0");
        runCommand(Id::scaleSceneMapping);
    }
    EXPECT_EQ(chosen.vertices[0].uv, (Vec2{2, 6}));
    EXPECT_EQ(other.vertices[0].uv, (Vec2{1, 3}));
}

TEST_F(ObjectCommands, TheListOfPropsShowsEachTextOnOneLine) {
    box(world, kindPlain, "hall");
    box(added, kindFixed, "lamp").text = "NO SHADOW\r\nLIGHT";
    user.expect("List of Props", [](OpenDialog& dialog) {
        EXPECT_EQ(dialog.lines(1026), std::vector<std::string>{"[0] hall"});
        EXPECT_EQ(dialog.lines(1114), std::vector<std::string>{"[0] lamp [NO SHADOW | LIGHT]"});
        dialog.press("Ok");
    });
    runCommand(Id::scriptsOverview);
}

TEST_F(ObjectCommands, ALowerDivMakesAnyMetaballFiner) {
    runCommand(Id::createMetaball);
    settle();
    const auto faces = [](int divisions) {
        MetaballSet set = gatherMetaballs(theScene, divisions);
        EXPECT_TRUE(polygonizeMetaballs(set));
        return set.output.faces.size();
    };
    EXPECT_GT(faces(0), 2 * faces(25));
}

TEST_F(ObjectCommands, FitSceneShowsFarObjects) {
    SceneObject& far = box(world, kindPlain);
    box(world, kindPlain).position = {};
    settle();
    runCommand(Id::fitScene);
    EXPECT_GT(editor.cameraDistance, lengthVec3(far.position));
}

TEST_F(ObjectCommands, AfterFitSceneADragUpwardsLeadsUpwards) {
    box(world, kindPlain);
    settle();
    const auto way = [] {
        updateOrbitCamera();
        return normalizeVec3(editor.cameraEye - editor.cameraTarget);
    };
    for (const int pitch : {-200, -1500, 1500, 2048, -2900, 3500}) {
        editor.cameraPitch = pitch;
        const Vec3 before = way();
        runCommand(Id::fitScene);
        EXPECT_LT(lengthVec3(way() - before), 1e-3f) << pitch;
        editor.cameraPitch -= 40;
        EXPECT_LT(way().y, before.y) << pitch;
    }
}

// In steps that suit both the object and the way to it.
TEST_F(ObjectCommands, TheWheelComesNearAndGetsAwayInAFewNotches) {
    constexpr int closer = 120, away = -120;
    const struct {
        float radius, distance;
        int notch, notches;
        float least, most;
    } cases[] = {
        {4, 2, away, 2, 4, 4},
        {4, 1.6f, closer, 1, 1.5f, 1.5f},
        {4, 20, closer, 2, 16, 18},
        {1, 1000, closer, 25, 50, 100},
        {400, 3, away, 1, 4, 5},
        {400, 3, closer, 1, 1.5f, 2},
        {400, 1000, closer, 6, 300, 500},
    };
    SceneObject& object = box(world, kindPlain);
    settle();
    for (const auto& [radius, distance, notch, notches, least, most] : cases) {
        object.boundingRadius = radius;
        editor.cameraDistance = distance;
        for (int i = 0; i < notches; ++i) mainWindowProc({.id = WM_MOUSEWHEEL, .wParam = notch});
        EXPECT_GE(editor.cameraDistance, least) << radius << ", " << distance;
        EXPECT_LE(editor.cameraDistance, most) << radius << ", " << distance;
    }
}

TEST_F(ObjectCommands, TheWheelMovesWhatIsUnderThePointer) {
    resize(smallSize);
    settle();
    const auto turn = [](int notches) {
        for (int i = 0; i < std::abs(notches); ++i)
            mainWindowProc({.id = WM_MOUSEWHEEL, .wParam = notches < 0 ? -120 : 120});
    };
    const float distance = editor.cameraDistance;
    move(windows->userOptionsWindow, 100, 100);
    turn(-100);
    EXPECT_EQ(editor.cameraDistance, distance);
    float bottom = panelScroll;
    for (int i = 0; i < panelList.count(); ++i) bottom += panelHeight(*panelList.at(i));
    EXPECT_EQ(bottom, float(layout().userOptions.height)) << "the last panel stays in sight";
    turn(100);
    EXPECT_EQ(panelScroll, panelScrollStart);
    move(windows->viewWindow, 100, 100);
    turn(1);
    EXPECT_LT(editor.cameraDistance, distance);
}

// One side of the view is full, whatever stands there and however it lies.
TEST_F(ObjectCommands, FitFillsTheView) {
    const auto reach = [&](const std::vector<Vec3>& points) {
        editor.paintRequested = true;
        settle();
        const RenderDevice& device = *theScene.renderDevice;
        const ScreenProjection toScreen(device);
        float most = 0;
        for (const Vec3 point : points) {
            const auto at = toScreen(point);
            if (!at) return 99.0f;
            most = std::max({most, std::abs(2 * at->x / float(device.width) - 1),
                             std::abs(2 * at->y / float(device.height) - 1)});
        }
        return most;
    };
    const auto corners = [](const SceneObject& object) {
        std::vector<Vec3> points;
        for (const Vertex& vertex : object.vertices)
            points.push_back(
                transformPointMatrix4(vertex.localPosition, composePlacement(object).positions));
        return points;
    };
    SceneObject& long_ = box(world, kindPlain);
    for (Vertex& vertex : long_.vertices) vertex.localPosition.x *= 30;
    long_.rotation = {10, 50, 20};
    long_.position = {300, -40, 7};
    settle();
    runCommand(Id::fitObject);
    EXPECT_NEAR(reach(corners(long_)), 0.95f, 0.03f);

    SceneObject& small = box(world, kindPlain);
    small.position = {280, -40, 0};
    settle();
    runCommand(Id::fitScene);
    std::vector<Vec3> all = corners(long_);
    for (const Vec3 point : corners(small)) all.push_back(point);
    EXPECT_NEAR(reach(all), 0.95f, 0.03f);

    for (Vertex& vertex : small.vertices) vertex.localPosition = vertex.localPosition / 100;
    runCommand(Id::fitObject);
    EXPECT_NEAR(reach(corners(small)), 0.95f, 0.03f) << "and not cut off before the camera";

    runCommand(Id::multipleSelectionMode);
    editor.currentObjectIndex = 0;
    keepViewForPicks(); // as a double click does
    runCommand(Id::fitObject);
    settle();
    EXPECT_EQ(editor.cameraTarget, long_.position);
    runCommand(Id::multipleSelectionMode);

    ASSERT_TRUE(createVegetal({.size = 30}));
    editor.currentObjectIndex = 1;
    runCommand(Id::vegetalEditMode);
    settle();
    runCommand(Id::fitObject);
    const Box tree = vegetalPickVolume(theScene.vegetals[0]);
    EXPECT_GT(tree.high.y - tree.low.y, 25);
    EXPECT_NEAR(reach({tree.low,
                       tree.high,
                       {tree.low.x, tree.low.y, tree.high.z},
                       {tree.high.x, tree.low.y, tree.low.z},
                       {tree.high.x, tree.low.y, tree.high.z}}),
                0.95f, 0.03f);
    runCommand(Id::vegetalEditMode);
    EXPECT_EQ(editor.currentObjectIndex, 1) << "not the object with the number of the plant";
}

TEST_F(ObjectCommands, UndoTellsTheDirectionsOfMovedVerticesApart) {
    SceneObject& object = box(theScene.worldObjects, kindPlain);
    object.rotation = {};
    editor.vertexSelectionMode = true;
    Vertex& vertex = object.vertices[0];
    vertex.selectMark = 1;
    const Vec3 start = vertex.localPosition;
    for (const Id move : {Id::moveNegativeX, Id::moveNegativeX, Id::moveNegativeY})
        runCommand(move);
    const Vec3 moved = vertex.localPosition;
    ASSERT_TRUE(moved.x != start.x && moved.y != start.y);
    runCommand(Id::undo);
    const Vec3 back = theScene.worldObjects[0]->vertices[0].localPosition;
    EXPECT_EQ(back.x, moved.x);
    EXPECT_EQ(back.y, start.y);
}

TEST_F(ObjectCommands, SpaceEditsTheCurrentLight) {
    ASSERT_TRUE(addLight({}));
    editor.lightEditMode = true;
    editor.currentLightIndex = 0;
    user.expect("Light parameters", [](OpenDialog& dialog) {
        dialog.slide(questionGreen, 255);
        dialog.slide(questionAttenuation, 512);
        dialog.press("Ok");
    });
    key(Qt::Key_Space);
    const Light& light = theScene.lights[0];
    EXPECT_EQ(light.colour, (Vec3{0, 1, 0}));
    EXPECT_EQ(light.attenuation, 2);

    // After a step without Space, the next press opens it again.
    runCommand(CommandId::moveNegativeX);
    user.expect("Light parameters", [](OpenDialog& dialog) { dialog.press("Ok"); });
    key(Qt::Key_Space);

    // Held for a large step, it opens nothing, in whatever order the keys are let go.
    handleKeys({.id = WM_KEYDOWN, .wParam = VK_SPACE});
    handleKeys({.id = WM_KEYDOWN, .wParam = VK_SHIFT});
    runCommand(CommandId::moveNegativeX);
    handleKeys({.id = WM_KEYUP, .wParam = VK_SHIFT});
    handleKeys({.id = WM_KEYUP, .wParam = VK_SPACE});
}

// To set a lamp in the middle of a room one looks from above and from the side.
TEST_F(ObjectCommands, ALightStaysChosenWhileTheViewTurns) {
    box(world, kindInterior);
    ASSERT_TRUE(addLight({}));
    editor.lightEditMode = true;
    editor.currentLightIndex = 0;
    const int yaw = editor.cameraYaw;
    send(QEvent::MouseButtonPress, windows->viewWindow, 100, 100);
    settle();
    send(QEvent::MouseMove, windows->viewWindow, 180, 120);
    settle();
    send(QEvent::MouseButtonRelease, windows->viewWindow, 180, 120);
    settle();
    EXPECT_NE(editor.cameraYaw, yaw);
    EXPECT_EQ(editor.currentLightIndex, 0);
}

// The next command goes by these, and the picture does not show them.
TEST_F(ObjectCommands, TheViewTellsWhatBecameOfKindsNamesAndBones) {
    box(world, kindInterior, "HALL");
    box(world, kindExterior, "BEAM").position.x -= 9;
    const std::pair<Id, std::string> cases[] = {
        {Id::booleanAdd, "ADD BOOLEAN\nCut out of object 0 \"HALL\": object 1 \"BEAM\"."},
        {Id::booleanSub, "SUB BOOLEAN\nTaken for a room, as it is \"Empty\": object 0 \"HALL\".\n"
                         "Cut out of object 1 \"BEAM\": object 0 \"HALL\"."},
        {Id::merge, "MERGE\nThe kind of object 0 \"BEAM\" is \"Empty\" now.\n"
                    "The name \"HALL\" is gone."},
        {Id::getBank1, "GET OBJECT 1"},
        {Id::numberNames, ""},
        {Id::replaceByBank1, "REPLACE WITH BANK 1\nThe name is now \"BEAM\", as in the bank."},
        {Id::newBiped, "The kind of object 0 \"BEAM\" is \"Exterior\" now."},
        {Id::duplicate, "DUPLICATE\nA copy has no bones. It needs a skeleton of its own."},
        {Id::convertToAdded, "CONVERT TO ADDED\n\"BEAM\" is object 0 \"WOA n\xB0"
                             "0\" now. \"Attributes\" renames it."},
    };
    for (const auto& [command, told] : cases) {
        editor.viewMessageText.clear();
        runCommand(command);
        EXPECT_EQ(editor.viewMessageText, told) << int(command);
        settle();
        if (command == Id::booleanAdd || command == Id::booleanSub) runCommand(Id::undo);
    }
}

TEST_F(ObjectCommands, AMergeIsSilentOnAKindThatStays) {
    for (const Id command : {Id::merge, Id::fuseSelected}) {
        for (int i = 0; i < 2; ++i) box(world, kindInterior).selected = true;
        editor.multipleSelectionMode = command == Id::fuseSelected;
        runCommand(command);
        EXPECT_EQ(editor.viewMessageText.find("kind"), std::string::npos) << editor.viewMessageText;
        settle();
    }
}

// Both ways are told in the help, and together they take each other back.
TEST_F(ObjectCommands, ARoomThatIsTurnedAndMadeABodyIsToldToBeInsideOut) {
    for (const bool isTurned : {false, true}) {
        box(world, kindInterior);
        if (isTurned) runCommand(Id::invertNormals);
        editor.viewMessageText.clear();
        user.expect("Attributes", [](OpenDialog& dialog) {
            dialog.press("Plain");
            dialog.press("Ok");
        });
        runCommand(Id::attributes);
        EXPECT_EQ(editor.viewMessageText.starts_with("The object is inside out"), isTurned);
    }
}

// Scripts name objects by their numbers, the added ones most of all.
TEST_F(ObjectCommands, ADeleteTellsWhichObjectsHaveOtherNumbersNow) {
    const std::pair<std::vector<int>, const char*> cases[]{
        {{4}, ""},
        {{0}, "\nObject 4 is now number 0."},
        {{0, 2}, "\nObject 4 is now number 0, 3 is 2."}};
    for (const bool areAdded : {false, true})
        for (const auto& [deleted, told] : cases) {
            ObjectList& list = areAdded ? added : world;
            while (list.size() < 5) box(list, 0);
            editor.addedObjectMode = areAdded;
            editor.multipleSelectionMode = deleted.size() > 1;
            editor.currentObjectIndex = deleted[0];
            for (size_t i = 0; i < list.size(); ++i)
                list[i]->selected = std::ranges::find(deleted, int(i)) != deleted.end();
            runCommand(Id::deleteSelection);
            const size_t at =
                std::min(editor.viewMessageText.find("\nObject "), editor.viewMessageText.size());
            EXPECT_EQ(editor.viewMessageText.substr(at), told) << areAdded;
            settle();
        }

    const auto toldOfLinks = [] {
        editor.currentObjectIndex = 0;
        runCommand(Id::deleteSelection);
        return editor.viewMessageText.ends_with(
            "The links in property texts keep the old numbers.");
    };
    editor.multipleSelectionMode = false;
    EXPECT_FALSE(toldOfLinks());
    added.back()->text = "[1] DLINK (0)";
    EXPECT_TRUE(toldOfLinks());

    editor.addedObjectMode = false;
    editor.multipleSelectionMode = true;
    while (world.size() < 40) box(world, 0);
    for (int i = 0; i < 40; ++i) world[i]->selected = i < 20;
    runCommand(Id::deleteSelection);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "28 is 11 and 8 more.", editor.viewMessageText);
}

} // namespace
} // namespace korvane
