// Textures as the user loads, chooses, modifies and paints them.
#include <cmath>

#include "app/commands.h"
#include "app/dialogs/texture_load_dialog.h"
#include "app/open_file.h"
#include "app/scene_files.h"
#include "app/texture_strip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "dialogs/file_browser.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/picture_commands.h"
#include "editing/reflection_commands.h"
#include "editing/tools/spray.h"
#include "editor/command_ids.h"
#include "editor/open_scene.h"
#include "editor/paint_history.h"
#include "editor/settings.h"
#include "editor/spray_colour.h"
#include "formats/images/png.h"
#include "modeller.h"
#include "modelling/height_field.h"
#include "modelling/primitives.h"
#include "modelling/texture_mapping.h"
#include "player/player.h"
#include "scene/bump_maps.h"

namespace korvane {
namespace {

using Id = CommandId;
using Rgba = std::array<uint8_t, 4>;

constexpr int files = 1021, number = 1010, list = 1026;

PixelImage pictureOf(uint32_t side, const std::function<Rgba(int, int)>& colourAt) {
    PixelImage image;
    image.width = image.height = side;
    image.hasAlpha = true;
    for (uint32_t i = 0; i < side * side; ++i)
        for (const uint8_t level : colourAt(int(i % side), int(i / side)))
            image.pixels.push_back(level);
    return image;
}

PixelImage plain(uint32_t side, Rgba colour) {
    return pictureOf(side, [colour](int, int) { return colour; });
}

struct Textures : Modeller {
    static SceneObject& add(Object mesh, int texture = 0) {
        setAllFacesTexture(mesh, int16_t(texture));
        SceneObject& object = **appendToScene(theScene.worldObjects, std::move(mesh));
        makeCurrent(object);
        return object;
    }

    static std::string texturesOf(const Object& object, int16_t Face::*field = &Face::texture) {
        std::string digits;
        for (const Face& face : object.faces) digits += char('0' + face.*field);
        return digits;
    }

    void choose(Id command, int line, const std::string& button = "Ok") {
        user.expect("Textures", [=](OpenDialog& dialog) {
            dialog.choose(list, line);
            dialog.press(button);
        });
        runCommand(command);
    }

    // A square of 8 units that the texture covers once, and a ray at a place of the texture.
    static PickRay rayAt(const SceneObject& square, Vec2 uv) {
        const Placement placement = composePlacement(square);
        const Vec3 at = transformPointMatrix4({8 * uv.x - 4, 0, 8 * uv.y - 4}, placement.positions);
        const Vec3 normal = transformDirectionMatrix4({0, 1, 0}, placement.normals);
        const PickRay ray{at + normal, -normal};
        return pickFaceOfCurrentObject(ray) ? ray : PickRay{at - normal, normal};
    }
    static SceneObject& addSquare(int cells, int texture) {
        SceneObject& square = add(*buildGridMesh(8, 8, cells), texture);
        centreObjectOnBoundingBox(square);
        for (Vertex& v : square.vertices)
            v.uv = {v.localPosition.x / 8 + 0.5f, v.localPosition.z / 8 + 0.5f};
        return square;
    }
};

TEST_F(Textures, AScriptTellsTheLineThatItDoesNotKnowAndIsLoadedAllTheSame) {
    const std::string script = "MINE none\nFORMAT (8,8)\nHELLO 4\nEND\n";
    ASSERT_TRUE(writeFile("own.tx", Bytes(script.begin(), script.end())));
    user.expectMessage("own.tx:\nline 3: unknown command \"HELLO\"");
    ASSERT_TRUE(loadTexture(5, folder + "/own.tx", {}));
    EXPECT_EQ(theScene.textureSlots[5].width, 8u);
}

TEST_F(Textures, TheFaultsOfALongScriptLeaveTheDialogOnTheScreen) {
    std::string script = "MINE none\nFORMAT (8,8)\n";
    for (int i = 0; i < 60; ++i) script += "IMAGE 7 SMOOTH\n";
    ASSERT_TRUE(writeFile("own.tx", Bytes(script.begin(), script.end())));
    textureBrowserFolder = folder;
    user.expect("Texture load", [](OpenDialog& dialog) {
        dialog.choose(files, "own.tx");
        dialog.waitUntil(
            [&] { return dialog.allText().find("line 3: layers") != std::string::npos; });
        EXPECT_LT(dialog.widget().height(), 700);
        dialog.press("Forget");
    });
    runCommand(Id::loadTexture);
}

TEST_F(Textures, ReloadingProposesTheFileThatTheTextureCameFrom) {
    textureBrowserFolder = folder;
    for (const auto& [name, side] : {std::pair("first.png", 4), {"last.png", 8}}) {
        ASSERT_TRUE(writePngFile(PngFilter::up, plain(uint32_t(side), {9, 9, 9, 255}), name));
        user.expect("Texture load", [name = name](OpenDialog& dialog) {
            dialog.choose(files, name);
            dialog.press("Ok");
        });
        runCommand(Id::loadTexture);
    }
    textureBrowserFolder = "/";
    const TextureSlot& texture = theScene.textureSlots[0];
    for (const char* known : {"first.png", ""}) { // files keep no names
        if (!*known) theScene.textureSlots[0].fileName.clear();
        user.expect("Texture load", "Ok");
        showTextureReloadDialog(0);
        EXPECT_EQ(texture.width, 4u) << known;
    }
}

TEST_F(Textures, LoadingFillsSlotAfterSlotAndRefusesWhatIsWrong) {
    textureBrowserFolder = folder;
    ASSERT_TRUE(writePngFile(PngFilter::up, plain(4, {255, 0, 0, 255}), "red.png"));
    Bytes cut = *readFile("textures/bricks.png");
    cut.resize(cut.size() / 2); // its upper rows can still be read
    ASSERT_TRUE(writeFile("bad.png", cut));
    ASSERT_TRUE(writeFile("short.raw", Bytes{2, 0, 0, 0, 2, 0, 0, 0, 9, 9, 9}));
    ASSERT_TRUE(writeFile("wide.raw", Bytes{0xD0, 7, 0, 0, 1, 0, 0, 0}));
    for (const int proposed : {0, 1}) {
        user.expect("Texture load", [&](OpenDialog& dialog) {
            EXPECT_EQ(dialog.value(number), proposed);
            dialog.choose(files, "bad.png");
            dialog.press("Ok");
            dialog.choose(files, "red.png");
            dialog.type(number, "128");
            dialog.press("Ok");
            dialog.type(number, std::to_string(proposed));
            dialog.slide(1027, 9);
            dialog.press("Ok");
        });
        user.expectMessage("bad.png");
        user.expectMessage("128");
        runCommand(Id::loadTexture);
        EXPECT_EQ(theScene.textureSlots[proposed].width, 4u);
        EXPECT_EQ(theScene.textureSlots[proposed].overglowFactors, 0x119);
    }

    // No Undo brings back what a texture has shown.
    user.expect("Texture load", [](OpenDialog& dialog) {
        dialog.choose(files, "red.png");
        dialog.type(number, "1");
        dialog.press("Ok");
        dialog.press("Forget");
    });
    user.expect("Replace ?", "Forget");
    runCommand(Id::loadTexture);

    user.expect("Bump load", [](OpenDialog& dialog) {
        for (const char* name : {"short.raw", "wide.raw", "red.png"}) {
            dialog.choose(files, name);
            dialog.press("Ok");
        }
    });
    user.expectMessage("short.raw");
    user.expectMessage("wide.raw");
    runCommand(Id::loadBumpMap);
    EXPECT_EQ(theScene.bumpMapSlots[1].pixels, Bytes(16, 76)) << "an even alpha is no relief";
    EXPECT_FALSE(loadBumpMap(5, "red.png"));

    const auto ramp = [](int x, int) { return Rgba{9, 9, 9, uint8_t(100 * x)}; };
    ASSERT_TRUE(writePngFile(PngFilter::up, pictureOf(2, ramp), "ramp.png"));
    EXPECT_EQ(loadBumpMapFile("ramp.png")->pixels, (Bytes{0, 100, 0, 100}));

    while (const auto slot = slotForNextTexture()) ASSERT_TRUE(loadTexture(*slot, "red.png", {}));
    user.expectMessage("all textures of the scene are in use");
    runCommand(Id::loadTexture);
}

TEST_F(Textures, TheChoiceReachesItsFacesAndAReplayDoesTheSame) {
    for (const int slot : {2, 5}) ASSERT_TRUE(takePicture(slot, plain(2, {1, 2, 3, 4})));
    for (int i = 0; i < 3; ++i) runCommand(Id::createCube);
    auto& world = theScene.worldObjects;
    choose(Id::setTexture, 2);
    EXPECT_EQ(texturesOf(*world[2]), "555555555555");
    choose(Id::setTexture, 1, "Forget");
    editor.faceSelectionMode = true;
    world[2]->faces[0].group = world[2]->faces[3].group = 1;
    choose(Id::setTexture, 1);
    EXPECT_EQ(texturesOf(*world[2]), "255255555555");

    editor.faceSelectionMode = false;
    editor.multipleSelectionMode = world[0]->selected = world[1]->selected = true;
    choose(Id::setGroundTexture, 1);
    EXPECT_EQ(std::ranges::count(texturesOf(*world[0]), '2'), 2);
    const auto all = [&] {
        return texturesOf(*world[0]) + texturesOf(*world[1]) + texturesOf(*world[2]);
    };
    const std::string made = all();
    runCommand(Id::replayJournal);
    EXPECT_EQ(all(), made) << journalText();

    editor.multipleSelectionMode = false;
    choose(Id::setWorldTexture, 2, "Set Env");
    EXPECT_EQ(texturesOf(*world[0], &Face::texture2), "555555555555");
    EXPECT_EQ(all(), made);
    choose(Id::setWorldTexture, 0, "Create New");
    EXPECT_EQ(all(), std::string(36, '1'));
    runCommand(Id::undo);
    EXPECT_EQ(all(), made);
}

// Only the numbers go along, so that a bench may be one of grass.
TEST_F(Textures, ACopyFromTheBankTellsThatItsPicturesAreOthers) {
    ASSERT_TRUE(takePicture(3, plain(16, {90, 60, 30, 255})));
    runCommand(CommandId::createCube);
    setAllFacesTexture(*currentObject(), 3);
    runCommand(CommandId::getBank1);
    const std::string path = folder + "/bench.hov";
    ASSERT_TRUE(saveOpenScene(path, {}));
    openSceneOrBankFile(path);
    ASSERT_TRUE(changeTextureLook(3, {.opacity = 50}));
    runCommand(CommandId::createFromBank1);
    EXPECT_EQ(editor.viewMessageText, "CREATE FROM BANK 1") << "the picture is the same";

    emptyOpenScene();
    ASSERT_TRUE(takePicture(3, plain(16, {0, 200, 0, 255})));
    runCommand(CommandId::createFromBank1);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "other pictures", editor.viewMessageText);
}

TEST_F(Textures, TheModifierActsOnTheMarkedTexture) {
    settings.textureDirectory = folder;
    ASSERT_TRUE(takePicture(4, plain(64, {8, 16, 24, 255})));
    SceneObject& box = add(buildTexturedBoxMesh(2, 2, 2), 4);
    user.expect("Textures", [&](OpenDialog& dialog) {
        dialog.choose(list, 0);
        dialog.press("Apply");
        EXPECT_EQ(theScene.textureSlots[0].opacity, 100);
        dialog.choose(list, 1);
        dialog.press("Fit texture");
        EXPECT_EQ(theScene.bumpMapSlots[4].width, 64u) << "a flat map must not shrink the picture";
        for (const char* button : {"Emitance", "Dump Texture", "Dump Texture", "Bump from object"})
            dialog.press(button);
        EXPECT_EQ(theScene.textureSlots[4].role, emittanceRole);
        EXPECT_EQ(theScene.bumpMapSlots[4].pixels, Bytes(64 * 64, 255));
        dialog.press("Replace");
        EXPECT_EQ(box.faces[0].texture, 4);
        dialog.press("Replace");
        EXPECT_EQ(box.faces[0].texture, 0);
        dialog.press("Erase");
        dialog.press("Erase");
        dialog.press("Ok");
    });
    for (const char* part : {"Settings have", ".png", ".png", "bump map"}) user.expectMessage(part);
    const std::string replace = "Replace Selected Texture with Numbered One";
    user.expect(replace, [](OpenDialog& dialog) {
        dialog.type(1004, "7");
        dialog.press("Replace");
        dialog.press("Forget");
    });
    user.expectMessage("no texture 7");
    user.expect(replace, "Replace");
    for (int i = 0; i < 2; ++i) user.expectMessage("deleted");
    runCommand(Id::textureModifier);
    EXPECT_EQ(readPngFile("dumptex0001.png")->pixels, plain(64, {8, 16, 24, 255}).pixels);
    EXPECT_FALSE(theScene.textureSlots[4].used);
    EXPECT_TRUE(theScene.textureSlots[0].isWhite);
}

// Undo would lead into the play, or find the scene changed and forget all steps.
TEST_F(Textures, TheModifierEditsNoObjectsDuringAPlay) {
    add(buildTexturedBoxMesh(2, 2, 2), 0);
    startAnimationPlayback();
    user.expect("Textures", [](OpenDialog& dialog) {
        dialog.press("Replace");
        dialog.press("Bump to object");
        dialog.press("Ok");
    });
    for (int i = 0; i < 2; ++i) user.expectMessage("when animation is playing");
    runCommand(Id::textureModifier);
    stopAnimationPlayback();
}

TEST_F(Textures, ADroppedPictureShowsOnFacesThatHaveItsNumberAndTheMarkKeepsItsTexture) {
    for (const int slot : {0, 2}) ASSERT_TRUE(takePicture(slot, plain(4, {9, 9, 9, 255})));
    editor.thumbnailTextureSlot = 2;
    showTextureStrip(true);
    SceneObject& square = addSquare(1, 1);
    square.changed = false;
    ASSERT_TRUE(writePngFile(PngFilter::up, plain(4, {255, 0, 0, 255}), "red.png"));
    openFile("red.png");
    EXPECT_TRUE(theScene.bumpMapSlots[1].used);
    EXPECT_TRUE(square.changed);
    EXPECT_EQ(editor.pluginTextureIndex, 2);
    eraseTexture(2);
    EXPECT_EQ(editor.pluginTextureIndex, -1);
}

TEST_F(Textures, ABallBecomesADome) {
    const Bytes heights = renderObjectHeightToBumpMap(*buildUvSphereMesh(3, 96), 256, 256)->pixels;
    for (int x = 0; x < 100; ++x)
        EXPECT_NEAR(heights[128 * 256 + 128 + x], 127.5 * (1 + std::sqrt(1 - x * x / 16384.0)), 4);
    EXPECT_EQ(heights[0], 0);
    EXPECT_FALSE(renderObjectHeightToBumpMap(buildBoxMesh(0, 1, 1), 16, 16));
}

// A picture begins at the top left, which from above is where x is small and z is large.
TEST_F(Textures, ReliefsAndLandscapesAreNoMirrorImages) {
    Object hill = *buildGridMesh(30, 30, 1);
    hill.vertices[2].localPosition = {-15, -9, 15};
    const Bytes heights = renderObjectHeightToBumpMap(hill, 16, 16)->pixels;
    EXPECT_EQ(std::ranges::max_element(heights), heights.begin());

    Bytes picture(16, 255);
    picture[0] = 0;
    const Object landscape = buildHeightField(picture, 4, {4, 0.25f, 0, true});
    const auto height = [](const Vertex& vertex) { return std::abs(vertex.localPosition.y); };
    const Vec3 summit = std::ranges::max_element(landscape.vertices, {}, height)->localPosition;
    EXPECT_LT(summit.x, 0);
    EXPECT_GT(summit.z, 0);
}

TEST_F(Textures, ADabIsTheSameOnAnyMeshAnywhere) {
    struct Case {
        int cells;
        Vec3 position, rotation;
    };
    for (const Case& c :
         {Case{1, {}, {}}, {64, {}, {0, 0, 90}}, {7, {900, -300, 50}, {20, 50, 0}}}) {
        ASSERT_TRUE(takePicture(1, plain(128, {0, 0, 0, 77})));
        SceneObject& square = addSquare(c.cells, 1);
        square.position = c.position;
        square.rotation = c.rotation;
        sprayChoice = {.sprayShadeOffset = 1}; // white
        ASSERT_TRUE(SprayStroke(square).runPaintTool(rayAt(square, {10.5f / 128, 64.5f / 128})));
        const Bytes& pixels = theScene.textureSlots[1].pixels;
        for (int i = 0; i < 128 * 128; ++i) {
            const double distance = std::hypot(i % 128 - 10, i / 128 - 64);
            ASSERT_NEAR(pixels[i * 4], 255 * std::max(0.0, 1 - distance / 16), 1) << c.cells;
            ASSERT_EQ(pixels[i * 4 + 3], 77);
        }
    }
}

TEST_F(Textures, ADabRunsOverARimOnlyWhereNoOtherObjectShowsThePicture) {
    const auto addHalf = [](float begin) -> SceneObject& {
        SceneObject& square = addSquare(1, 1);
        for (Vertex& vertex : square.vertices) vertex.uv.x = begin + vertex.uv.x / 2;
        return square;
    };
    addHalf(0);
    SceneObject& copy = addHalf(0);
    for (const bool isShared : {false, true}) {
        if (isShared) addHalf(0.5f);
        makeCurrent(copy);
        ASSERT_TRUE(takePicture(1, plain(128, {0, 0, 0, 255})));
        sprayChoice = {.sprayShadeOffset = 1}; // white
        ASSERT_TRUE(SprayStroke(copy).runPaintTool(rayAt(copy, {0.99f, 0.5f})));
        const auto levelAt = [](int x) {
            return theScene.textureSlots[1].pixels[(64 * 128 + x) * 4];
        };
        EXPECT_GT(levelAt(63), 200);
        EXPECT_EQ(levelAt(64) == 0, isShared);
    }
}

// Towards the middle of a barrel, from outside.
PickRay rayFrom(float turn, float height) {
    const Vec3 out{std::sin(turn), 0, std::cos(turn)};
    return {out * 9 + Vec3{0, height, 0}, -out};
}

// Of the texture where the ray hits the current object.
int redAt(const PickRay& ray) {
    const auto hit = pickFaceOfCurrentObject(ray);
    const Object& object = hit->object();
    const Face& face = object.faces[hit->face];
    const CornerWeights weights =
        weightsInTriangle(cornersOfFace(object, face, &Vertex::localPosition), hit->point);
    const Vec2 uv =
        mixCorners(weights, std::array{object.corner(face, 0).uv, object.corner(face, 1).uv,
                                       object.corner(face, 2).uv});
    const int x = int(std::floor(uv.x * 512)) & 511, y = int(std::floor(uv.y * 512)) & 511;
    return theScene.textureSlots[face.texture].pixels[(y * 512 + x) * 4];
}

// Rays from all around meet paint at the height of the stroke and none elsewhere.
TEST_F(Textures, ABandRunsAroundABarrelHoweverItIsMapped) {
    constexpr float radius = 3;
    int texture = 0; // one for each barrel
    struct Case {
        const char* name;
        void (*map)(Object&);
    };
    for (const auto& [name, map] :
         {Case{"for painting", applyPaintingMapping},
          {"cylindrical", [](Object& barrel) { applyCylindricalMapping(barrel); }}})
        for (const int sides : {8, 16}) {
            SCOPED_TRACE(std::string(name) + ", sides " + std::to_string(sides));
            SceneObject& barrel = add(*buildCylinderMesh(4, radius, sides), ++texture);
            barrel.attribute = kindPlain;
            map(barrel);
            ASSERT_TRUE(takePicture(texture, plain(512, {255, 255, 255, 255})));
            sprayChoice = {.sprayShadeOffset = 0}; // black
            editor.brushRadius = 32;
            SprayStroke stroke(barrel);
            constexpr int steps = 720;
            constexpr float step = 6.2831853f / steps;
            for (int i = 0; i < steps; i += 3)
                ASSERT_TRUE(stroke.runPaintTool(rayFrom(step * i, 0)));

            for (int i = 0; i < steps; ++i) {
                ASSERT_LT(redAt(rayFrom(step * i, 0)), 100) << "a gap at step " << i;
                ASSERT_EQ(redAt(rayFrom(step * i, 1.7f)), 255) << "a streak at step " << i;
            }
        }
}

// Though its sides turn away from the view, and the picture is drawn out on its front.
TEST_F(Textures, AStrokeAcrossABarrelHasOneWidthAndNoGaps) {
    SceneObject& barrel = add(*buildCylinderMesh(8, 3, 16), 1);
    barrel.attribute = kindPlain;
    applyCharacterMapping(barrel);
    ASSERT_TRUE(takePicture(1, plain(512, {255, 255, 255, 255})));
    sprayChoice = {.sprayShadeOffset = 0}; // black
    editor.cameraYaw = editor.cameraPitch = 0;
    settle();
    const auto [width, height] = windows->viewWindow.size();
    SprayStroke(barrel).sprayAlong({0, height / 2}, {width, height / 2});
    for (int degrees = -61; degrees < 62; degrees += 2) {
        const float turn = float(degrees) * 0.0174533f;
        EXPECT_LT(redAt(rayFrom(turn, 0)), 20) << degrees;
        EXPECT_LT(redAt(rayFrom(turn, 0.2f)), 220) << degrees;
        EXPECT_EQ(redAt(rayFrom(turn, 0.5f)), 255) << degrees;
    }
}

TEST_F(Textures, WhoSpraysReliefWithoutABumpMapIsToldWhereOneIsMade) {
    SceneObject& square = addSquare(1, 0);
    editor.paintTargetBump = true;
    ASSERT_TRUE(SprayStroke(square).runPaintTool(rayAt(square, {0.5f, 0.5f})));
    EXPECT_TRUE(editor.viewMessageText.starts_with("Texture 0 has no bump map."));

    editor.viewMessageText.clear();
    for (const int16_t slot : {5, -1}) { // where none can be loaded
        setAllFacesTexture(square, slot);
        ASSERT_TRUE(SprayStroke(square).runPaintTool(rayAt(square, {0.5f, 0.5f})));
        EXPECT_EQ(editor.viewMessageText, "");
    }
}

TEST_F(Textures, StepsGoBackInTheOrderOfTimeAndForTheirOwnTarget) {
    for (const int slot : {1, 2}) ASSERT_TRUE(takePicture(slot, plain(64, {9, 9, 9, 255})));
    SceneObject& square = addSquare(1, 1);
    const auto spray = [&](int texture) {
        setAllFacesTexture(square, int16_t(texture));
        EXPECT_TRUE(SprayStroke(square).runPaintTool(rayAt(square, {0.51f, 0.51f})));
        return theScene.textureSlots[texture].pixels;
    };
    const Bytes first = spray(1);
    spray(1);
    spray(2);
    editor.paintTargetBump = true;
    sprayChoice = {.sprayShadeOffset = 1};
    for (int i = 0; i < 11; ++i) spray(1);
    EXPECT_EQ(theScene.bumpMapSlots[1].pixels[8 * 16 + 8], 255);

    undoPaintSteps(PaintTarget::texture, 2);
    EXPECT_EQ(theScene.textureSlots[1].pixels, first);
    EXPECT_EQ(theScene.textureSlots[2].pixels, plain(64, {9, 9, 9, 255}).pixels);
    undoPaintSteps(PaintTarget::bumpMap, 10);
    EXPECT_EQ(theScene.bumpMapSlots[1].pixels[8 * 16 + 8], 24);

    ASSERT_TRUE(takePicture(1, plain(2, {1, 1, 1, 1})));
    undoPaintSteps(PaintTarget::texture, 5);
    EXPECT_EQ(theScene.textureSlots[1].pixels, Bytes(16, 1))
        << "old dabs are not for a new picture";
}

TEST_F(Textures, WhatIsSprayedIsSavedWhileTheModeIsOnAndCanStillBeTakenBack) {
    runCommand(Id::createCube);
    user.expect("Mapper Painting", [](OpenDialog& dialog) {
        for (const int button : {1040, 1006, 1}) dialog.press(button);
    });
    runCommand(Id::paintingMode);
    settle();
    ASSERT_TRUE(editor.texturePaintingMode);
    const Bytes& pixels = theScene.textureSlots[1].pixels;
    const Bytes blank = pixels;
    const int x = layout().view.width / 2 + 9, y = layout().view.height / 2 + 9;
    move(windows->viewWindow, x, y);
    click(windows->viewWindow, x, y);
    const Bytes painted = pixels;
    ASSERT_TRUE(painted != blank);
    ASSERT_TRUE(saveOpenScene(folder + "/painted.hov", {}));
    EXPECT_TRUE(pixels == painted);

    send(QEvent::KeyPress, Qt::Key_Control);
    while (paintStepCount(PaintTarget::texture) > 0 && !HasFailure()) {
        const int steps = paintStepCount(PaintTarget::texture);
        key(Qt::Key_Z);
        EXPECT_LT(paintStepCount(PaintTarget::texture), steps);
    }
    const int edits = undoCount();
    key(Qt::Key_Z);
    EXPECT_EQ(undoCount(), edits - 1) << "then comes what the action list shows next";
    send(QEvent::KeyRelease, Qt::Key_Control);
    EXPECT_TRUE(pixels == blank);

    openSceneOrBankFile(folder + "/painted.hov");
    EXPECT_TRUE(
        std::ranges::equal(pixels, painted, [](int a, int b) { return std::abs(a - b) < 8; }));
}

TEST_F(Textures, AMirrorKeepsItsPaint) {
    ASSERT_TRUE(takePicture(1, plain(64, {200, 200, 200, 255})));
    SceneObject& square = addSquare(1, 1);
    sprayChoice = {};
    ASSERT_TRUE(SprayStroke(square).runPaintTool(rayAt(square, {0.51f, 0.51f})));
    const auto redInTheMiddle = [] { return theScene.textureSlots[1].pixels[(32 * 64 + 32) * 4]; };
    const int painted = redInTheMiddle();
    ASSERT_NE(painted, 200);
    ASSERT_TRUE(setReflection({.wholeObjects = true}, 40));
    EXPECT_NEAR(redInTheMiddle(), painted, 4);
}

// Else the next start has the stroke again, and offers nothing.
TEST_F(Textures, WhoTakesPaintBackHasUnsavedWork) {
    ASSERT_TRUE(takePicture(1, plain(64, {200, 200, 200, 255})));
    SceneObject& square = addSquare(1, 1);
    ASSERT_TRUE(SprayStroke(square).runPaintTool(rayAt(square, {0.51f, 0.51f})));
    ASSERT_TRUE(saveOpenScene(folder + "/painted.hov", {}));
    undoPaintSteps(PaintTarget::texture, 1);
    endModeller();
    EXPECT_TRUE(findUnsavedWork());
    start();
}

TEST_F(Textures, PastingOntoACopyKeepsThePictureOfTheNearSide) {
    const auto gradient = [](int x, int y) { return Rgba{uint8_t(x), uint8_t(y), 50, 255}; };
    for (const Vec3 position : {Vec3{}, Vec3{500, 20, -700}})
        for (const int texture : {2, 1}) { // its own, or the one of the source
            ASSERT_TRUE(takePicture(1, pictureOf(256, gradient)));
            ASSERT_TRUE(takePicture(2, plain(256, {0, 0, 0, 200})));
            Object ball = *buildUvSphereMesh(3, 8);
            applyPaintingMapping(ball);
            ball.position = position;
            ball.rotation = {10, 20, 30};
            add(duplicateObject(ball), 1);
            SceneObject& copy = add(std::move(ball), texture);
            runCommand(Id::pasteTexture);

            const Bytes stored =
                decodePngFromMemory(theScene.textureSlots[texture].pngBytes)->pixels;
            for (const Face& face : copy.faces) {
                if (lengthVec3(face.normal) < 0.5f) continue;
                const Vec2 middle =
                    (copy.corner(face, 0).uv + copy.corner(face, 1).uv + copy.corner(face, 2).uv) *
                    (256.0f / 3);
                const int x = int(middle.x), y = int(middle.y);
                const uint8_t* texel = &stored[(y * 256 + x) * 4];
                ASSERT_EQ((Rgba{texel[0], texel[1], texel[2], texel[3]}),
                          (Rgba{uint8_t(x), uint8_t(y), 50, uint8_t(texture == 2 ? 200 : 255)}));
            }
        }
}

} // namespace
} // namespace korvane
