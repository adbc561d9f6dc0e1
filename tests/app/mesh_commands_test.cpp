// The mesh commands as menus and keys start them, with their dialogs, their undo and their lines.
#include "../core/closed_shapes.h"
#include "app/commands.h"
#include "app/dialogs/bump_to_object.h"
#include "core/box.h"
#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/selection.h"
#include "core/weld.h"
#include "dialogs/questions.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/macro_language.h"
#include "editing/mesh_commands.h"
#include "editing/morph_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "formats/images/png.h"
#include "modeller.h"
#include "modelling/primitives.h"
#include "support/geometry.h"

namespace korvane {
namespace {

using Id = CommandId;

double volumeWithin(const Object& room) { return -enclosedVolume(room); }

bool isClosed(const Object& object) {
    const Object welded = mergeVerticesByPosition(object, 10);
    return std::ranges::all_of(findFaceNeighbours(trianglesOf(welded)),
                               [](const auto& across) { return std::ranges::min(across) >= 0; });
}

// What a user would see of the world objects.
std::vector<float> fingerprint() {
    std::vector<float> all;
    for (const auto& object : theScene.worldObjects) {
        computeObjectWorldGeometry(*object);
        all.push_back(float(object->vertexCount()));
        for (const Face& face : object->faces)
            for (int k = 0; k < 3; ++k) {
                const Vertex& v = object->corner(face, k);
                all.insert(all.end(), {v.worldPosition.x, v.worldPosition.y, v.worldPosition.z,
                                       v.localPosition.x, v.normal.x, v.uv.x, v.uv.y});
            }
    }
    return all;
}

struct MeshCommands : Modeller {
    // Turned, far from the origin, and current.
    static SceneObject& add(Object object, bool added = false) {
        object.rotation = {20, 35, 70};
        object.position = {500, -40, 90};
        editor.addedObjectMode = added;
        editor.secondObjectIndex = editor.currentObjectIndex;
        editor.currentObjectIndex = *appendObject(editedObjects(), std::move(object));
        return *currentObject();
    }

    static Object cube() { return buildTexturedBoxMesh(4, 4, 4); }

    static void tagTop(Object& object) {
        const float top = boundingBox(object).low.y;
        for (Face& face : object.faces)
            face.group = std::ranges::all_of(face.indices, [&](uint32_t i) {
                return object.vertices[i].localPosition.y == top;
            });
    }

    static void animate(Object& object) {
        object.morphFrames.resize(2);
        for (const Vertex& vertex : object.vertices)
            for (MorphFrame& frame : object.morphFrames)
                frame.vertices.push_back({vertex.localPosition, vertex.normal});
    }
};

TEST_F(MeshCommands, ACubeStaysAClosedCubeAndKeepsWhatItIs) {
    for (const bool added : {false, true}) {
        SceneObject& object = add(cube(), added);
        object.name = "CRATE";
        object.attribute = kindPlain;
        object.envMapping = 1;
        object.propKind = propSphere;
        const ObjectTraits given = object;
        for (const Id id :
             {Id::tesselate, Id::optimize, Id::tesselate, Id::rebuild, Id::linear, Id::tesselate,
              Id::eliminateDegenerateFaces, Id::purifyLarge, Id::linearApprox, Id::mapAutomatically,
              Id::bound, Id::center, Id::apply, Id::smoothNormals, Id::linearMesh}) {
            SCOPED_TRACE(findCommand(id)->caption);
            runCommand(id);
            EXPECT_NEAR(volumeWithin(object), 64, 1e-3);
            EXPECT_TRUE(isClosed(object));
            EXPECT_TRUE(object.traits() == given);
        }
        EXPECT_EQ(object.faceCount(), 12u);
    }
}

TEST_F(MeshCommands, AMappedBallStaysSmoothWhenItIsTurnedInsideOutAndBack) {
    SceneObject& ball = add(*buildSkySphereMesh(2, 16, false), true);
    runCommand(Id::mapSpherical);
    runCommand(Id::smoothNormals);
    ball.rotation = {};
    const std::vector<Vertex> before = ball.vertices;
    for (const Id id : {Id::invertNormals, Id::invertNormals, Id::apply}) runCommand(id);
    for (size_t i = 0; i < before.size(); ++i)
        ASSERT_LT(lengthVec3(ball.vertices[i].normal - before[i].normal), 1e-4f) << i;
}

// The folder in which the program was started may be a stranger's.
TEST_F(MeshCommands, ThePatternOfAMappingDestroysNoFileBehindALink) {
    ASSERT_TRUE(writeFile("letter", Bytes(4)));
    std::filesystem::create_symlink("letter", "mapping.png");
    runCommand(CommandId::createCube);
    user.expectMessage("mapping.png is a link");
    runCommand(CommandId::mapForPainting);
    EXPECT_EQ(readFile("letter")->size(), 4u);
}

TEST_F(MeshCommands, APatternThatWasPaintedOverStaysWhenTheNextObjectIsMapped) {
    runCommand(CommandId::createCube);
    const auto map = [] { runCommand(CommandId::mapForPainting); };
    map();
    map();
    EXPECT_EQ(listFiles(".", "mapping*"), std::vector<std::string>{"mapping.png"});
    PixelImage painted = *readPngFile("mapping.png");
    painted.pixels[5000] = 100;
    ASSERT_TRUE(writePngFile(PngFilter::none, painted, "mapping.png"));
    const Bytes file = *readFile("mapping.png");
    map();
    map();
    EXPECT_EQ(*readFile("mapping.png"), file);
    EXPECT_EQ(listFiles(".", "mapping*").size(), 2u);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/mapping1.png", editor.viewMessageText);
}

TEST_F(MeshCommands, BevelCutsEveryKindInBothListsAloneAndSelected) {
    for (const bool added : {false, true})
        for (const bool multiple : {false, true})
            for (const uint32_t kind : {0u, 1u, 2u}) {
                SceneObject& object = add(added ? buildScriptBoxMesh(4, 4, 4) : cube(), added);
                object.attribute = kind;
                const double before = volumeWithin(object);
                editor.multipleSelectionMode = object.selected = multiple;
                runCommand(Id::bevel);
                EXPECT_NEAR(volumeWithin(object) / before, 0.86, 0.03) << added << multiple << kind;
                object.selected = false;
            }
}

TEST_F(MeshCommands, BevelCutsACubeWhicheverWayItsFacesHaveBeenTurned) {
    for (const Id first : {Id::setPlain, Id::invertNormals, Id::convertToAdded}) {
        add(cube());
        runCommand(first);
        const double before = volumeWithin(*currentObject());
        runCommand(Id::bevel);
        EXPECT_NEAR(volumeWithin(*currentObject()) / before, 0.86, 0.03)
            << findCommand(first)->caption;
    }
}

TEST_F(MeshCommands, ThePivotMovesAndTheObjectDoesNot) {
    for (const Id id : {Id::center, Id::bound, Id::apply}) {
        for (const bool vertices : {false, true}) {
            SceneObject& object = add(*buildConeMesh(5, 2, 7));
            animate(object);
            object.vertices[3].selectMark = 1;
            editor.vertexSelectionMode = vertices;
            const std::vector<Vec3> before = worldPositionsOf(object);
            runCommand(id);
            const std::vector<Vec3> after = worldPositionsOf(object);
            for (size_t i = 0; i < before.size(); ++i) {
                EXPECT_LT(lengthVec3(after[i] - before[i]), 2e-4f);
                EXPECT_EQ(object.morphFrames[1].vertices[i].position,
                          object.vertices[i].localPosition);
            }
            const Vec3 origin = vertices && id != Id::apply ? object.vertices[3].localPosition
                                : id == Id::bound           ? computeBoundingBoxCentre(object)
                                                            : computeVertexCentroid(object);
            EXPECT_LT(lengthVec3(origin), 5e-5f) << "as far as the position is rounded";
            EXPECT_EQ(object.rotation, Vec3{});
        }
    }
}

TEST_F(MeshCommands, CloseBringsTheSelectedVertexToTheNearestOfTheSecondObject) {
    SceneObject &second = add(cube()), &current = add(cube());
    current.position.x += 0.5f;
    current.vertices[5].selectMark = 1;
    runCommand(Id::close);
    EXPECT_LT(lengthVec3(current.position - second.position), 2e-4f);
}

TEST_F(MeshCommands, ExtrusionByItsKeyLiftsASideTwiceAndKeepsGlassAndFrames) {
    SceneObject& object = add(cube());
    animate(object);
    for (Face& face : object.faces) face.selectMark = 1;
    for (const double volume : {80, 96}) {
        editor.faceSelectionMode = true;
        editor.vertexSelectionMode = false;
        tagTop(object);
        key('E');
        EXPECT_TRUE(editor.vertexSelectionMode && !editor.faceSelectionMode);
        ASSERT_EQ(object.morphFrames[1].vertices.size(), object.vertices.size());
        moveSelectedVertices(object, {0, -4, 0});
        EXPECT_NEAR(volumeWithin(object), volume, 1e-3);
        EXPECT_TRUE(isClosed(object));
    }
    EXPECT_EQ(std::ranges::count_if(object.faces, &Face::selectMark), 12);

    SceneObject& ball = add(*buildUvSphereMesh(3, 8));
    editor.faceSelectionMode = true;
    editor.vertexSelectionMode = false;
    for (Face& face : ball.faces) face.group = face.normal.y < 0;
    key('E');
    std::set<uint32_t> used;
    for (const Face& face : ball.faces) used.insert(face.indices.begin(), face.indices.end());
    EXPECT_EQ(used.size(), ball.vertices.size()) << "loose corners go out with every model";
}

// The next key that is shown, and a save, take the shape from the morph frames.
TEST_F(MeshCommands, RoundingKeepsAMorphObjectInTheShapeOfItsFrames) {
    for (const Id first : {Id::smoothNormals, Id::invertNormals, Id::mapPlanar}) {
        SceneObject& object = add(cube());
        animate(object);
        const auto round = [] { return tesselateRound(0.3f); };
        ASSERT_TRUE(runUndoable("", round));
        runCommand(first);
        ASSERT_TRUE(runUndoable("", round));
        float gap = 0;
        for (uint32_t i = 0; i < object.vertexCount(); ++i)
            gap = std::max(gap, lengthVec3(object.vertices[i].localPosition -
                                           object.morphFrames[1].vertices[i].position));
        EXPECT_LT(gap, 1e-4f) << findCommand(first)->caption;
    }
}

TEST_F(MeshCommands, AMorphObjectGoesOnShowingItsFrame) {
    for (const Id id : {Id::tesselate, Id::linear, Id::reduce, Id::duplicate}) {
        SCOPED_TRACE(findCommand(id)->caption);
        Object& tall = add(*buildConeMesh(5, 2, 7));
        animate(tall);
        for (MorphVertex& vertex : tall.morphFrames[1].vertices) vertex.position.y *= 2;
        ASSERT_TRUE(stepMorphFrame(1));
        runCommand(id);
        const Object& object = *currentObject();
        EXPECT_EQ(object.currentFrame, 1);
        for (uint32_t i = 0; i < object.vertexCount(); ++i)
            EXPECT_LT(lengthVec3(object.vertices[i].localPosition -
                                 object.morphFrames[1].vertices[i].position),
                      1e-5f);
    }
}

TEST_F(MeshCommands, DetachedFacesGoWhereTheUserWantsNewObjects) {
    tagTop(add(cube()));
    generatedObjectParams.application = placeOnGround;
    const Vec3 place = newObjectPlacementPoint();
    runCommand(Id::detach);
    generatedObjectParams = {};
    EXPECT_EQ(currentObject()->position, place);
}

TEST_F(MeshCommands, DetachedFacesStayInPlaceAndTheLastOnesTakeTheObjectAlong) {
    SceneObject& object = add(cube());
    tagTop(object);
    const std::vector<Vec3> before = worldPositionsOf(object);
    runCommand(Id::detach);
    ASSERT_EQ(theScene.worldObjectCount(), 2);
    SceneObject& lid = *currentObject();
    EXPECT_EQ(std::pair(object.faceCount(), lid.faceCount()), std::pair(10u, 2u));
    for (const Vec3 position : worldPositionsOf(lid))
        EXPECT_NE(std::ranges::find(before, position), before.end());

    tagTop(lid);
    user.expectMessage("nothing to do");
    runCommand(Id::detach);
    runCommand(Id::deleteFaces);
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(currentObject(), &object);
}

TEST_F(MeshCommands, MergingToSingleTouchesOnlyTheSelectedVertices) {
    SceneObject& object = add(cube());
    editor.vertexSelectionMode = true;
    const auto [a, b, c] = object.faces[0].indices;
    object.vertices[a].selectMark = object.vertices[b].selectMark = 1;
    const Vec3 middle = (object.vertices[a].localPosition + object.vertices[b].localPosition) / 2;
    runCommand(Id::mergeVerticesToSingle);
    EXPECT_EQ(object.vertexCount(), 23u);
    EXPECT_LT(object.faceCount(), 12u);
    EXPECT_EQ(object.vertices[std::min(a, b)].localPosition, middle);
}

TEST_F(MeshCommands, WhatWouldLoseMorphFramesIsRefusedAndTheOthersGoOn) {
    SceneObject &plain = add(cube()), &animated = add(cube());
    animate(animated);
    for (const Id id : {Id::optimize, Id::rebuild, Id::bevel, Id::purify}) {
        user.expectMessage("animated");
        runCommand(id);
    }
    EXPECT_EQ(undoCount(), 0);
    EXPECT_TRUE(macroCommands().empty());

    runCommand(Id::eliminateDegenerateFaces);
    editor.multipleSelectionMode = plain.selected = animated.selected = true;
    user.expectMessage("animated");
    runCommand(Id::bevel);
    EXPECT_GT(plain.faceCount(), 12u);
    EXPECT_EQ(animated.frameCount(), 2u);
}

TEST_F(MeshCommands, AnObjectOfLinesIsEliminatedAndComesBackInItsPlace) {
    for (Vertex& vertex : add(cube()).vertices) vertex.localPosition.y = vertex.localPosition.z = 0;
    SceneObject& sound = add(cube());
    const auto before = fingerprint();
    runCommand(Id::eliminateDegenerateFaces);
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(currentObject(), &sound);
    runCommand(Id::undo);
    EXPECT_EQ(fingerprint(), before);
}

// Aligned grids send every ray along an edge, and a second layer waits for those that slip through.
TEST_F(MeshCommands, FlattenFindsTheTopOfTheGroundEverywhere) {
    const auto heightAt = [](Vec3 p) { return std::sin(p.x) + 0.3f * p.z; };
    SceneObject& ground = add(*buildGridMesh(7, 7, 30));
    for (Vertex& vertex : ground.vertices) vertex.localPosition.y = heightAt(vertex.localPosition);
    const uint32_t base = ground.vertexCount();
    for (const Vec3 corner : {Vec3{-5, 9, -30}, Vec3{-5, 9, 30}, Vec3{9, 9, 0}})
        ground.vertices.push_back({.localPosition = corner});
    ground.faces.push_back({.indices = {base, base + 1, base + 2}});
    SceneObject& road = add(*buildGridMesh(7, 7, 30));
    road.vertices.push_back({.localPosition = {60, 0, 0}});
    ground.rotation = {0, 30, 0};
    road.rotation = {180, 30, 0};
    road.position.y -= 20;

    user.expect("Parameters", [](OpenDialog& dialog) { dialog.cancel(); });
    runCommand(Id::flatten);
    EXPECT_EQ(undoCount(), 0);
    for (const float lift : {0.5f, 0.1f}) {
        user.expect("Parameters", [=](OpenDialog& dialog) {
            dialog.slide(questionSlider, int(lift * 1000));
            dialog.press("Ok");
        });
        runCommand(Id::flatten);
        const std::vector<Vec3> positions = worldPositionsOf(road);
        for (uint32_t i = 0; i < base; ++i) {
            const Vec3 p = road.vertices[i].localPosition;
            ASSERT_NEAR(positions[i].y, ground.position.y + heightAt({p.x, 0, -p.z}) - lift, 5e-3f);
        }
        EXPECT_EQ(road.vertices.back().localPosition, (Vec3{60, 0, 0}));
    }
}

TEST_F(MeshCommands, EachIsUndoneAndReplayedAsItWasDone) {
    user.otherwise = [](OpenDialog& dialog) {
        dialog.slide(questionSlider, 1100);
        dialog.press(1);
    };
    enum Marks { none, faces, vertices };
    const std::pair<Id, Marks> steps[] = {{Id::createSphere, none},
                                          {Id::rotate45X, none},
                                          {Id::center, none},
                                          {Id::tesselateRound, faces},
                                          {Id::reduce, none},
                                          {Id::smoothNormals, none},
                                          {Id::mergeCloserVertices, none},
                                          {Id::linearMesh, none},
                                          {Id::createCube, none},
                                          {Id::tesselate, faces},
                                          {Id::optimize, none},
                                          {Id::bevel, none},
                                          {Id::invertNormals, faces},
                                          {Id::mapAutomatically, faces},
                                          {Id::extrudeFaces, faces},
                                          {Id::splitEdges, vertices},
                                          {Id::duplicateVertices, vertices},
                                          {Id::bound, vertices},
                                          {Id::mergeVerticesToSingle, vertices},
                                          {Id::deleteFaces, faces},
                                          {Id::duplicate, none},
                                          {Id::detach, faces},
                                          {Id::mapAllAutomatically, none},
                                          {Id::purify, none},
                                          {Id::eliminateDegenerateFaces, none}};
    std::vector<std::vector<float>> states;
    for (const auto& [id, marks] : steps) {
        editor.faceSelectionMode = marks == faces;
        editor.vertexSelectionMode = marks == vertices;
        for (int i = 0; i < 3; ++i) {
            if (marks == faces) currentObject()->faces[2 * i].group = 1;
            if (marks == vertices)
                currentObject()->corner(currentObject()->faces[4], i).selectMark = 1;
        }
        states.push_back(fingerprint());
        runCommand(id);
        ASSERT_EQ(undoCount(), int(states.size())) << findCommand(id)->caption;
    }
    const auto made = fingerprint();
    runCommand(Id::replayJournal);
    EXPECT_TRUE(fingerprint() == made) << journalText();
    runCommand(Id::undo);
    for (; !states.empty(); states.pop_back()) {
        runCommand(Id::undo);
        EXPECT_TRUE(fingerprint() == states.back()) << states.size();
    }
}

TEST_F(MeshCommands, AReplayKnowsOfMarksThatOutlivedTheirMode) {
    runCommand(Id::createCube);
    tagTop(*currentObject());
    runCommand(Id::tesselate);
    for (const int i : {0, 1}) currentObject()->vertices[i].selectMark = 1;
    runCommand(Id::duplicateVertices);
    const auto made = fingerprint();
    runCommand(Id::replayJournal);
    EXPECT_TRUE(fingerprint() == made) << journalText();
}

TEST_F(MeshCommands, LinesWithAbsurdNumbersChangeNothing) {
    add(cube());
    add(cube());
    for (const char* line :
         {"CREATEFACE 0 1 24", "CREATEFACE 0 1 -25", "CREATEFACE 0 1 -2147483648", "CREATEFACE 0 1",
          "TEXTURE 128", "TEXTURE -1", "FACES TEXTURE 3", "FACES TEXTURE GROUND", "OEF 0", "OEF",
          "TESSELATEROUND 1e38", "MERGEVERTICES -1", "MERGEVERTICES x"}) {
        static_cast<void>(executeMacroLine(line));
        EXPECT_EQ(undoCount(), 0) << line;
    }
}

TEST_F(MeshCommands, WordsCreateAndTextureFaces) {
    SceneObject &second = add(cube()), &object = add(cube());
    second.position.x += 9;
    object.attribute = kindPlain;
    for (const char* line :
         {"TEXTURE 2", "FACES TEXTURE GROUND 5", "FACES TEXTURE 7 11 99 -1", "CREATEFACE 0 1 -3"})
        static_cast<void>(executeMacroLine(line));
    ASSERT_EQ(object.faces.back().indices, (Triangle{24, 1, 0}));
    EXPECT_LT(lengthVec3(worldPositionsOf(object)[24] - worldPositionsOf(second)[2]), 2e-4f);
    for (uint32_t i = 0; i < object.faceCount(); ++i)
        EXPECT_EQ(object.faces[i].texture, i >= 11 ? 7 : object.faces[i].normal.y < -0.5f ? 5 : 2);
}

TEST_F(MeshCommands, MetaballsBecomeOneSurfaceOnlyWhenThereIsOne) {
    const auto compile = [&](const char* message) {
        user.expect("Metaballs compilation ?", "Sure, Compile Balls to an Object.");
        if (message) user.expectMessage(message);
        runCommand(Id::compileMetaballs);
    };
    SceneObject& room = add(cube());
    compile("nothing to do");
    runCommand(Id::createSubMetaball);
    compile("no surface");
    EXPECT_EQ(undoCount(), 1);
    runCommand(Id::createMetaball);
    currentObject()->position = {1.4f, 1.4f, 1.4f};
    editor.currentObjectIndex = 0;
    compile(nullptr);
    ASSERT_EQ(theScene.worldObjectCount(), 2);
    EXPECT_EQ(secondObject(), &room);
    EXPECT_TRUE(isClosed(*currentObject()));
    EXPECT_LT(volumeWithin(*currentObject()), -3);
}

TEST_F(MeshCommands, ABumpMapSmallerThanTheGridGivesItsHeights) {
    theScene.bumpMapSlots[3] = {.used = true,
                                .pngBytes = {},
                                .jpeg2000Bytes = {},
                                .pixels = {255, 200, 127, 63},
                                .width = 2,
                                .height = 2,
                                .scriptText = {},
                                .scriptFile = {},
                                .fileName = {}};
    user.expect("Parameters for dumping bump to object", [](OpenDialog& dialog) {
        dialog.press("8x8");
        dialog.slide(1023, 100);
        EXPECT_EQ(dialog.text(1109), "Cut:100");
        EXPECT_FALSE(dialog.checked(1097));
        dialog.press("Create Object");
    });
    user.expectMessage("has been created");
    showBumpToObjectDialog(3);
    const Object& field = *currentObject();
    ASSERT_EQ(std::pair(field.vertexCount(), field.faceCount()), std::pair(64u, 98u));
    for (const auto& [vertex, y] : {std::pair{7, 0.0f}, {56, -2.0f}, {63, -3.0f}})
        EXPECT_EQ(field.vertices[vertex].localPosition.y - field.vertices[0].localPosition.y, y);
    EXPECT_EQ(field.faces[97].texture, 3);
}

} // namespace
} // namespace korvane
