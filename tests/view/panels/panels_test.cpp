#include <gtest/gtest.h>

#include <cstdlib>

#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "editor/repeat_clock.h"
#include "editor/settings.h"
#include "modelling/primitives.h"
#include "render/frame.h"
#include "render/textures.h"
#include "scene/scene.h"
#include "scene/smooth_bump_map.h"
#include "support/fixtures.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/draw_panel.h"
#include "view/panels/panel_column.h"
#include "view/panels/panel_images.h"
#include "view/panels/panel_input.h"
#include "view/panels/panel_layout.h"
#include "view/panels/user_panels.h"

namespace korvane {
namespace {

constexpr int windowWidth = 290, windowHeight = 400;
constexpr float columnWidth = 282.75f;

struct PanelTest : testing::Test {
    static void SetUpTestSuite() {
        const auto made = initRenderDevice(panelRenderDevice, windowWidth, windowHeight);
        ASSERT_TRUE(made.ok()) << made.reason();
    }
    static void TearDownTestSuite() { releaseRenderDevice(panelRenderDevice); }

    PanelTest() {
        resetEditorState();
        editor.cursorArea = editor.mousePressArea = areaPanels;
        EXPECT_TRUE(defineBuiltinPanels().ok());
        EXPECT_TRUE(loadPanelImages().ok());
        for (int i = 0; i < panelList.count(); ++i) standInForIcons(*panelList.at(i));
    }
    ~PanelTest() override {
        releasePanels();
        freeUndoSlots();
        settings = {};
        theScene = {};
    }

    // White squares, so that no test depends on the pictures.
    static void standInForIcons(Panel& panel) {
        for (int i = 0; i < panel.items.count(); ++i)
            for (const std::string& name : panel.items.at(i)->icons)
                if (!name.empty()) panel.icons.push_back({name, 0});
    }

    static Panel& openPanel(const char* title) {
        Panel& panel = *findPanelByName(title);
        panel.open = true;
        panel.fade = noFade;
        return panel;
    }

    // On the button with this caption, or in the middle of the slider or switch with this name.
    static void press(const char* title, const std::string& caption, bool hold = false) {
        Panel& panel = *findPanelByName(title);
        float top = panelScrollStart;
        for (int i = 0; panelList.at(i) != &panel; ++i) top += 38;
        const PanelRows layout = layOutPanelRows(panel);
        for (int i = 0; i < panel.items.count(); ++i) {
            const PanelItem& row = *panel.items.at(i);
            const int count = panelButtonCount(row);
            int button = row.name == caption ? 0 : -1;
            for (int k = 0; k < count && button < 0; ++k)
                if (panelButtonText(panel, row, k, 0).text == caption) button = k;
            if (button < 0) continue;
            panelScroll = panelScrollStart - layout.rows[i].top(top) + 100;
            const int x = int(columnWidth / 2) + 70 * (2 * button - std::max(count, 1) + 1) / 2;
            paintAt(x, 100 + layout.rows[i].height / 2, true);
            if (!hold) paintAt(0, 0, false);
            return;
        }
        ADD_FAILURE() << "no button " << caption;
    }

    // A paint with the left button down or up, as the main window tells it.
    static void paintAt(int x, int y, bool pressed) {
        editor.viewMouseX = x;
        editor.viewMouseY = y;
        editor.mouseButtonState = pressed;
        paintPanelColumn();
    }
};

struct Spot {
    int x = 0, y = 0;
    bool found = false;
};

// The middle of what is drawn in the colours of a touched button.
Spot findTouchedButton() {
    const auto pixels = panelRenderDevice.d3dDevice->readTarget();
    int left = windowWidth, top = windowHeight, right = -1, bottom = -1;
    for (int i = 0; i < int(pixels.size()); ++i) {
        const uint32_t colour = pixels[i] & 0xffffff;
        if (colour != 0xff9999 && colour != 0xffff99) continue;
        left = std::min(left, i % windowWidth);
        right = std::max(right, i % windowWidth);
        top = std::min(top, i / windowWidth);
        bottom = std::max(bottom, i / windowWidth);
    }
    return {(left + right) / 2, (top + bottom) / 2, right >= 0};
}

TEST_F(PanelTest, EveryButtonAnswersWhereItIsDrawn) {
    int buttons = 0;
    for (int p = 0; p < panelList.count(); ++p) {
        Panel& panel = *panelList.at(p);
        panel.open = true;
        panel.fade = noFade;
        for (int i = 0; i < panel.items.count(); ++i) {
            PanelItem& item = *panel.items.at(i);
            item.st1 = item.type == PROP_SLIDER ? item.st1 : 0;
            item.st2 = item.type == PROP_SLIDER ? item.st2 : 0;
        }
        const PanelRows layout = layOutPanelRows(panel);
        for (int row = 0; row < panel.items.count(); ++row) {
            PanelItem& item = *panel.items.at(row);
            const float top = 100.0f - layout.rows[row].offset;
            for (int k = 0; k < panelButtonCount(item); ++k) {
                SCOPED_TRACE(panel.name + ": " + item.name + " " + std::to_string(k));
                panelButtonState(item, k) = buttonPressed;
                ASSERT_TRUE(beginRenderFrame(panelRenderDevice));
                clearFrame(panelRenderDevice);
                PanelPicture picture;
                drawPanel(picture, panel, columnWidth, top, PANEL_VOID, 0);
                picture.draw(panelRenderDevice);
                endRenderFrame(panelRenderDevice);
                const Spot spot = findTouchedButton();
                panelButtonState(item, k) = 0;
                ASSERT_TRUE(spot.found);

                editor.viewMouseX = spot.x;
                editor.viewMouseY = spot.y;
                editor.mouseButtonState = true;
                const int part = panelButtonCount(item) == 1 ? 0 : k + 1;
                EXPECT_EQ(handlePanelInput(panel, columnWidth, top, PANEL_VOID), row << 8 | part);
                panelButtonState(item, k) = 0;
                ++buttons;
            }
        }
        panel.open = false;
    }
    EXPECT_GT(buttons, 150);
}

TEST_F(PanelTest, RowsLieWhereTheyShould) {
    Panel& panel = panelList.push();
    panel.device = &panelRenderDevice;
    panel.font = &panelFont;
    panel.fade = noFade;
    panel.icons = {{"cube.png", 0}};
    panel.items.push({.name = "Text"});
    panel.items.push({.name = "A;B;C", .type = PROP_3BUTTONS, .icons = {"cube.png"}});
    panel.items.push({.name = "Slider", .type = PROP_SLIDER, .st2 = 10});
    const PanelRows layout = layOutPanelRows(panel);
    EXPECT_EQ(layout.height, 93);
    const float tops[]{44.7f, 63.7f, 118.7f};
    for (int i = 0; i < 3; ++i) EXPECT_FLOAT_EQ(layout.rows[i].top(20), tops[i]);

    PanelPicture picture;
    const auto draw = [&] { return drawPanel(picture, panel, columnWidth, 20, PANEL_VOID, 10); };
    EXPECT_EQ(draw(), 58) << "closed";
    panel.open = true;
    EXPECT_EQ(draw(), 153) << "open";
    panel.open = false;
    panel.fade = 1;
    EXPECT_EQ(draw(), 153) << "closing, so that the panels below stay";
    EXPECT_EQ(draw(), 58) << "two thirds of the fade a paint";
    EXPECT_EQ(panel.fade, noFade);
}

TEST_F(PanelTest, AClickPostsItsCommandOnce) {
    Panel& panel = openPanel("Create Objects");
    paintAt(0, 0, false);
    // Below two closed panels: the title, a text row, and the middle of the first icon row.
    const int y = 20 + 2 * 38 + 25 + 19 + 27, cube = 75;
    paintAt(cube, y, true);
    EXPECT_EQ(editor.pendingCommand, CommandId::createCube);
    EXPECT_FALSE(editor.mouseButtonState);
    EXPECT_TRUE(panelsAreMoving()) << "the button comes up again";

    editor.pendingCommand = noCommand;
    editor.mousePressArea = areaView;
    paintAt(cube, y, true);
    EXPECT_EQ(editor.pendingCommand, noCommand) << "a drag from the view";
    EXPECT_TRUE(editor.mouseButtonState) << "belongs to the view";

    editor.mousePressArea = areaPanels;
    editor.addedObjectMode = true; // the row is disabled while its button is down
    EXPECT_TRUE(appendObject(theScene.addedObjects, {}).ok());
    editor.currentObjectIndex = 0;
    EXPECT_FALSE(panelsAreMoving()) << "or the program would never rest";
    editor.addedObjectMode = false;
    for (int i = 0; i < 12; ++i) paintAt(0, 0, false);
    EXPECT_FALSE(panelsAreMoving());
    EXPECT_EQ(panel.items.at(1)->st1, 0);
}

TEST_F(PanelTest, TheColumnFollowsADragAtOnce) {
    paintAt(50, 400, false);
    editor.panelScrollDrag = editor.viewMouseMode = true;
    editor.rightPressY = 400;
    paintAt(50, 300, false);
    EXPECT_EQ(panelScroll, panelScrollStart - 100);
    editor.viewMouseMode = false; // let go further up, before the next picture
    paintAt(50, 250, false);
    EXPECT_EQ(panelScroll, panelScrollStart - 150);
    paintAt(50, 400, false);
    EXPECT_EQ(panelScroll, panelScrollStart - 150);
}

TEST_F(PanelTest, PanelsThatWereDraggedOutOfSightComeBackWhenLetGo) {
    editor.panelScrollDrag = editor.viewMouseMode = true;
    editor.rightPressY = 400;
    paintAt(50, -2000, false);
    editor.viewMouseMode = false;
    paintAt(50, -2000, false);
    float end = panelScroll;
    for (int i = 0; i < panelList.count(); ++i) end += panelHeight(*panelList.at(i));
    EXPECT_GT(end, 38);
    EXPECT_LE(end, float(panelRenderDevice.height));
}

TEST_F(PanelTest, AClickOnTheArrowsBelowMovesOnAndPressesNothing) {
    openPanel("Create Objects");
    constexpr int cube = 75, onArrows = windowHeight - 7;
    panelScroll = panelScrollStart + 250; // the row of the cube lies there
    paintAt(0, 0, false);
    paintAt(cube, onArrows, true);
    EXPECT_EQ(editor.pendingCommand, noCommand);
    EXPECT_LT(panelScroll, panelScrollStart + 100);
    EXPECT_FALSE(editor.mouseButtonState) << "once for each click";

    panelScroll = panelScrollStart + 250 - 14;
    paintAt(0, 0, false);
    paintAt(cube, onArrows - 14, true);
    EXPECT_EQ(editor.pendingCommand, CommandId::createCube) << "just above them";
}

TEST_F(PanelTest, TheMarkerOpensAndCloses) {
    const Panel& panel = *findPanelByName("Informations");
    paintAt(0, 0, false);
    EXPECT_FALSE(panelsAreMoving());
    paintAt(275, 22, true);
    EXPECT_TRUE(panel.open);
    EXPECT_FALSE(editor.mouseButtonState);
    int paints = 0;
    for (; panelsAreMoving() && paints < 100; ++paints) paintAt(275, 22, false);
    EXPECT_NEAR(paints, 14, 1) << "half as many as rows";

    settings.economicMode = true;
    paintAt(275, 22, true);
    EXPECT_FALSE(panel.open);
    EXPECT_FALSE(panelsAreMoving()) << "at once";
}

TEST_F(PanelTest, TheColumnComesBackWhenAClosedPanelLeavesRoomForAll) {
    settings.economicMode = true;
    while (panelList.count() > 9) panelList.remove(panelList.at(9));
    const Panel& longest = openPanel("Bones Edit");
    const Panel& other = openPanel("Create Objects");
    const auto close = [](const Panel& panel) {
        panelScroll = 100;
        for (int i = 0; panelList.at(i) != &panel; ++i)
            panelScroll -= panelHeight(*panelList.at(i));
        paintAt(275, 102, true);
        EXPECT_FALSE(panel.open);
    };
    close(longest);
    EXPECT_NE(panelScroll, panelScrollStart) << "the other one still needs the room";
    close(other);
    EXPECT_EQ(panelScroll, panelScrollStart);
}

TEST_F(PanelTest, SlidersFollowThePointer) {
    struct Case {
        const char* what;
        int before;
        std::vector<int> way; // of the pointer, while the button is down
        int after;
    };
    Panel& panel = panelList.push();
    panel.device = &panelRenderDevice;
    panel.font = &panelFont;
    panel.open = true;
    PanelItem& slider = panel.items.push({.name = "S", .type = PROP_SLIDER, .st2 = 100});
    const int y = 20 + 25 + 9;
    const PanelItem& below = panel.items.push({.name = "B", .type = PROP_SLIDER, .st2 = 100});
    for (const auto& [what, before, way, after] :
         std::vector<Case>{{"the knob, left of its middle", 50, {150, 150, 149}, 49},
                           {"the knob, right of its middle", 50, {153, 153}, 51},
                           {"the knob, pulled", 50, {150, 146, 96}, 25},
                           {"the track", 50, {96, 96}, 25},
                           {"along the track", 50, {96, 98, 208}, 75},
                           {"behind the last place of the knob", 50, {279}, 100},
                           {"the knob at its left end", 0, {36}, 0},
                           {"the knob of a value out of reach", 900, {260}, 100},
                           {"the caption", 50, {30}, 50}}) {
        slider.var = before;
        editor.mouseButtonState = false;
        handlePanelInput(panel, columnWidth, 20, PANEL_VOID);
        editor.viewMouseY = y;
        editor.mouseButtonState = true;
        for (const int x : way) {
            editor.viewMouseX = x;
            handlePanelInput(panel, columnWidth, 20, PANEL_VOID);
            editor.viewMouseY = y + 19; // the hand strays into the next row
        }
        EXPECT_EQ(slider.var, after) << what;
        EXPECT_EQ(below.var, 0) << what;
    }
    slider.st2 = slider.st1 = 5; // from a careless script
    handlePanelInput(panel, columnWidth, 20, PANEL_VOID);
    EXPECT_EQ(sliderKnob(slider, columnWidth), 40);
}

TEST_F(PanelTest, EveryDarkButtonSaysWhatItWaitsFor) {
    int dark = 0;
    for (int p = 0; p < panelList.count(); ++p) {
        Panel& panel = *panelList.at(p);
        panel.open = true;
        const PanelRows layout = layOutPanelRows(panel);
        for (int row = 0; row < panel.items.count(); ++row) {
            const PanelItem& item = *panel.items.at(row);
            editor.viewMouseY = int(layout.rows[row].top(20)) + 10;
            const std::string told = whatButtonWaitsFor(panel, 20, PANEL_OBJNULL);
            const bool waits = panelButtonCount(item) && !isPanelItemEnabled(item, PANEL_OBJNULL);
            EXPECT_EQ(!told.empty(), waits) << panel.name << ": " << item.name;
            EXPECT_NE(told, "Not in this mode.") << panel.name << ": " << item.name;
            dark += waits;
        }
    }
    EXPECT_GT(dark, 50);
}

TEST_F(PanelTest, TextsTellTheState) {
    const auto textOf = [](const char* title, int row) {
        return findPanelByName(title)->items.at(row)->name;
    };
    for (const char* title : {"Informations", "Options Viewer", "Keyboard shortcuts"})
        openPanel(title);
    Object object;
    object.position = {1, -2, 0.5f};
    object.vertices.resize(4);
    object.faces.resize(2);
    object.faces[1].group = 3;
    object.morphFrames.push_back({"run1", {}});
    ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(object)).ok());
    editor.currentObjectIndex = 0;
    editor.faceSelectionMode = editor.vertexSelectionMode = true;
    editor.translationMappingMode = translatesInPicture;
    paintPanelColumn();
    EXPECT_EQ(textOf("Informations", 0), "Objects: 1");
    EXPECT_EQ(textOf("Informations", 7), "Position: 1.000 -2.000 0.500");
    EXPECT_EQ(textOf("Informations", 8), "Nb faces selected: 1");
    EXPECT_EQ(textOf("Informations", 9), "Selected object: (nv=4,nf=2)");
    EXPECT_EQ(textOf("Informations", 12), "vertices: (4/0)");
    EXPECT_EQ(textOf("Options Viewer", 1), "->Vertex Selection");
    EXPECT_EQ(textOf("Options Viewer", 3), "->Translation Mapping");
    EXPECT_EQ(textOf("Options Viewer", 10), "World / Key: 0 / \"run1\"");
    EXPECT_EQ(textOf("Keyboard shortcuts", 1), "SHIFT: single select");
    editor.texturePaintingMode = true;
    editor.translationMappingMode = translatesInPlaneY;
    paintPanelColumn();
    EXPECT_EQ(textOf("Options Viewer", 3), "->Translation Plane y");
    EXPECT_EQ(textOf("Keyboard shortcuts", 1), "key 'b' + ...");
    editor.scalingMappingMode = true;
    paintPanelColumn();
    EXPECT_EQ(textOf("Options Viewer", 3), "->Scaling Mapping");
}

// The captions of the red buttons of a panel.
std::string checkedButtons(const char* title) {
    const Panel& panel = *findPanelByName(title);
    std::string checked;
    for (int i = 0; i < panel.items.count(); ++i) {
        PanelItem row = *panel.items.at(i);
        for (int k = 0; isCheckRow(row) && k < panelButtonCount(row); ++k)
            if (panelButtonState(row, k) < 0)
                checked += panelButtonText(panel, row, k, 0).text + ";";
    }
    return checked;
}

TEST_F(PanelTest, ChoosesWhatTheObjectsAre) {
    constexpr auto title = "Events/Animations/Attribs";
    openPanel(title);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(appendObject(theScene.addedObjects, {}).ok());
    theScene.addedObjects[0]->attribute = kindFixed;
    for (const auto& object : theScene.addedObjects) object->envMapping = 1;
    editor.addedObjectMode = true;
    editor.currentObjectIndex = 0;
    paintAt(0, 0, false);
    EXPECT_EQ(checkedButtons(title), "Fixed;Cube;");

    press(title, "Glass");
    press(title, "Full Mesh");
    EXPECT_EQ(theScene.addedObjects[0]->attribute, kindGlass);
    EXPECT_EQ(theScene.addedObjects[0]->propKind, propFullMesh);
    EXPECT_EQ(theScene.addedObjects[0]->envMapping, 0) << "glass that mirrors is opaque";
    EXPECT_EQ(checkedButtons(title), "Glass;Full Mesh;") << "two rows choose one attribute";

    editor.multipleSelectionMode = true;
    theScene.addedObjects[1]->selected = theScene.addedObjects[2]->selected = true;
    press(title, "Unbreakable");
    EXPECT_EQ(theScene.addedObjects[0]->attribute, kindGlass);
    EXPECT_EQ(theScene.addedObjects[2]->attribute, kindUnbreakable);
    EXPECT_EQ(theScene.addedObjects[2]->envMapping, 1);
    press(title, "Glass");
    EXPECT_EQ(theScene.addedObjects[2]->envMapping, 0);
}

TEST_F(PanelTest, AnObjectIsCalledInsideOutAtThePressThatMakesItSo) {
    constexpr auto title = "Events/Animations/Attribs";
    openPanel(title);
    // "Empty", and seen from outside, as what was merged of two bodies.
    ASSERT_TRUE(appendObject(theScene.worldObjects, buildScriptBoxMesh(4, 4, 4)).ok());
    editor.currentObjectIndex = 0;
    press(title, "Exterior");
    EXPECT_TRUE(editor.viewMessageText.starts_with("SET KIND\nThe object is inside out"))
        << editor.viewMessageText;
    press(title, "Empty");
    EXPECT_EQ(editor.viewMessageText, "SET KIND");

    ASSERT_TRUE(appendObject(theScene.worldObjects, buildTexturedBoxMesh(4, 4, 4)).ok());
    ASSERT_TRUE(appendObject(theScene.worldObjects, buildScriptBoxMesh(4, 4, 4)).ok());
    editor.multipleSelectionMode = true;
    for (const auto& object : theScene.worldObjects) object->selected = true;
    press(title, "Plain");
    EXPECT_TRUE(editor.viewMessageText.starts_with(
        "SET KIND\nInside out now: object 0 \"OBJ\", object 2 \"OBJ\"."))
        << editor.viewMessageText;
    theScene.worldObjects[0]->attribute = kindInterior;
    press(title, "Plain");
    EXPECT_TRUE(editor.viewMessageText.starts_with("SET KIND\nInside out now: object 0 \"OBJ\"."))
        << "\"Invert Normals\" turns the others, too: " << editor.viewMessageText;
}

TEST_F(PanelTest, SettingsComeFromTheirOwnersAndGoThere) {
    constexpr auto title = "Render Parameters / Animations";
    openPanel(title);
    editor.scriptRenderParams.lights = false; // by a script
    press(title, "Don't show Lights;Show Lights");
    EXPECT_TRUE(editor.scriptRenderParams.lights);
    press(title, "3D Grid;No Grid");
    EXPECT_FALSE(editor.gridVisible);
}

TEST_F(PanelTest, ASliderEditsTheSceneWhenItIsLetGo) {
    constexpr auto title = "Render Parameters / Animations";
    const Panel& panel = openPanel(title);
    const auto numberAfter = [&](const std::string& text) {
        for (int i = 0; i < panel.items.count(); ++i)
            if (const std::string& row = panel.items.at(i)->name; row.starts_with(text))
                return std::stoi(row.substr(text.size()));
        return -1;
    };
    SceneAnimation& animation = theScene.animation;
    for (const auto& [name, text, value] : {std::tuple("Spd", "Anim Speed: ", &animation.speed),
                                            {"Nb", "Number of Frames: ", &animation.keyCount}}) {
        SCOPED_TRACE(name);
        const int before = *value, steps = undoCount();
        editor.changeCounter = 0;
        press(title, name, true);
        paintAt(editor.viewMouseX + 20, editor.viewMouseY, true);
        EXPECT_EQ(*value, before) << "a drag to the left and back must not destroy keys";
        EXPECT_EQ(undoCount(), steps);
        paintAt(editor.viewMouseX, editor.viewMouseY, true);
        EXPECT_GT(numberAfter(text), before + 30) << "the text below follows the pointer";
        paintAt(0, 0, false);
        EXPECT_GT(*value, before + 30);
        EXPECT_EQ(undoCount(), steps + 1);
        EXPECT_NE(editor.changeCounter, 0) << "is unsaved work";
        ASSERT_TRUE(undoLastCommand());
        EXPECT_EQ(*value, before);
    }

    // A play goes on as fast as the pointer says, and is no edit.
    editor.animationPlayState = true;
    press(title, "Spd", true);
    EXPECT_GT(animation.speed, 100);
    paintAt(0, 0, false);
    press(title, "Nb");
    editor.animationPlayState = false;
    EXPECT_EQ(animation.keyCount, 0);
    EXPECT_EQ(undoCount(), 0);
}

TEST(RepeatClock, WaitsBeforeItRepeatsAndNeverCatchesUp) {
    using std::chrono::milliseconds;
    RepeatClock clock{milliseconds(400), milliseconds(50)};
    std::vector<int> due;
    for (const int now : {0, 1, 399, 410, 420, 450, 2000, 2001, 2050})
        if (clock.isDue(RepeatClock::Time(milliseconds(now)))) due.push_back(now);
    EXPECT_EQ(due, (std::vector{0, 410, 450, 2000, 2050}));
}

// The kernel's weights are 128 in all, 51 of them lie in one quarter with its two edges.
TEST(SmoothBumpMap, TakesAMapThatIsWiderThanHigh) {
    constexpr int width = 20, height = 7;
    std::vector<uint8_t> map(width * height);
    map[0] = 255;
    map[3 * width + 12] = 128;
    smoothBumpMap(map, width, height);
    EXPECT_EQ(map[0], 255 * 8 / 51);
    EXPECT_EQ(std::vector(&map[3 * width + 8], &map[3 * width + 17]),
              (std::vector<uint8_t>{0, 2, 5, 6, 8, 6, 5, 2, 0}));
}

// The last value of a row with values is no mode, and a row of two buttons has no third.
TEST_F(PanelTest, TheProgramRestsBesideAnyRowOfAScript) {
    Panel& panel = panelList.push();
    panel.device = &panelRenderDevice;
    panel.font = &panelFont;
    panel.open = true;
    panel.fade = noFade;
    for (int type = PROP_TEXT; type <= PROP_SWITCH; ++type)
        panel.items.push({.name = "A;B;C", .type = type, .st2 = 9, .st3 = PANEL_VOID});
    for (int i = 0; i < 3; ++i) paintAt(0, 0, false);
    EXPECT_FALSE(panelsAreMoving());
}

struct UserPanelTest : PanelTest {
    Panel* tools = nullptr;
    std::string faults;

    UserPanelTest() {
        setenv("KORVANE_FOLDER", fixture("program").c_str(), 1);
        faults = defineBuiltinPanels().reason();
        unsetenv("KORVANE_FOLDER");
        for (int i = 0; i < panelList.count(); ++i) {
            standInForIcons(*panelList.at(i));
            if (panelList.at(i)->userPanel) tools = panelList.at(i);
        }
        tools->open = true;
        tools->fade = noFade;
    }

    void clickRow(int row, int x) {
        const float top = panelScrollStart + 10 * 38;
        panelScroll = panelScrollStart - 300; // it lies below the window
        paintAt(x, int(top - 300 + 24.7f + 19 * row + 9), true);
    }
};

TEST_F(UserPanelTest, StandsBeforeTheShortcuts) {
    ASSERT_EQ(panelList.count(), 12) << "the broken file makes no panel";
    EXPECT_EQ(panelList.at(10), tools);
    EXPECT_EQ(panelList.at(11)->name, "Keyboard shortcuts");
    EXPECT_NE(findPanelByName("Modes"), tools) << "a built-in panel has the same title";
    EXPECT_EQ(tools->items.at(3)->name, "Z\xE4hler") << "its file is in UTF-8";
    // All at once, each with its line.
    for (const char* told : {"broken.panel: there is no panel\nIn line 4", "\nIn line 9"})
        EXPECT_PRED_FORMAT2(testing::IsSubstring, told, faults);
}

TEST_F(PanelTest, TheExampleRaisesEachSelectedObjectOnce) {
    for (int i = 0; i < 3; ++i)
        theScene.worldObjects[*appendObject(theScene.worldObjects, {})]->selected = i != 1;
    editor.multipleSelectionMode = editor.mouseButtonState = true;
    Panel* example = nullptr;
    for (int i = 0; i < panelList.count(); ++i)
        if (panelList.at(i)->name == "Example Panel") example = panelList.at(i);
    ASSERT_TRUE(example);
    example->items.at(3)->var = 2;
    runUserPanelItemScript(2 << 8, *example);
    endUserPanelPress();
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(theScene.worldObjects[i]->position.y, i == 1 ? 0 : -2);
        EXPECT_EQ(theScene.worldObjects[i]->selected, i != 1);
    }
}

TEST_F(UserPanelTest, AClickRunsItsScript) {
    const PanelItem& calls = *tools->items.at(3);
    clickRow(0, 141);
    EXPECT_EQ(editor.pendingCommand, CommandId::createCube);
    EXPECT_EQ(calls.var, 1) << "once for each press";
    EXPECT_EQ(calls.st3, 5) << "the value of the slider";
    clickRow(2, 170);
    EXPECT_EQ(calls.st1, 2) << "row";
    EXPECT_EQ(calls.st2, 3) << "button";
}

TEST_F(UserPanelTest, TheMacroLinesOfAHeldButtonAreOneUndoStep) {
    for (int i = 0; i < 3; ++i)
        theScene.worldObjects[*appendObject(theScene.worldObjects, {})]->selected = true;
    editor.multipleSelectionMode = editor.mouseButtonState = true;
    tools->items.at(1)->var = 0; // its lines delete what it runs for
    for (int paint = 0; paint < 3; ++paint) runUserPanelItemScript(3 << 8, *tools);
    endUserPanelPress();
    EXPECT_EQ(theScene.worldObjects.at(0)->faceCount(), 12u);
    EXPECT_EQ(undoCount(), 1);
    ASSERT_TRUE(undoLastCommand());
    EXPECT_EQ(theScene.worldObjectCount(), 3);
}

TEST_F(UserPanelTest, WordsForAPairFindBothOfASelection) {
    for (const int current : {0, 2}) {
        theScene.worldObjects.clear();
        for (const char* name : {"A", "B", "C"}) {
            Object box = buildTexturedBoxMesh(1, 1, 1);
            box.name = name;
            SceneObject& object = **appendToScene(theScene.worldObjects, std::move(box));
            object.selected = object.name != "B";
        }
        editor.multipleSelectionMode = editor.mouseButtonState = true;
        editor.currentObjectIndex = current;
        editor.secondObjectIndex = 2 - current;
        editor.viewMessageText.clear();
        runUserPanelItemScript(4 << 8, *tools);
        endUserPanelPress();
        ASSERT_EQ(theScene.worldObjectCount(), 2);
        EXPECT_EQ(currentObject()->name, current == 0 ? "A" : "C");
        EXPECT_EQ(currentObject()->faceCount(), 24u);
        EXPECT_EQ(editor.viewMessageText.find("did nothing"), std::string::npos)
            << editor.viewMessageText;
    }
}

TEST_F(UserPanelTest, ACheckButtonChangesOnceInAPress) {
    tools->items.at(1)->var = 0; // for row 3 its LOOP does not use the click
    tools->items.at(3)->type = PROP_BUTTON_CHECK;
    editor.mouseButtonState = true;
    runUserPanelItemScript(3 << 8, *tools);
    EXPECT_FALSE(editor.mouseButtonState);
}

TEST_F(UserPanelTest, EditsEachSelectedObject) {
    for (int i = 0; i < 3; ++i) {
        const auto number = appendObject(theScene.addedObjects, {});
        theScene.addedObjects[*number]->selected = i != 1;
    }
    editor.addedObjectMode = editor.multipleSelectionMode = true;
    editor.currentObjectIndex = 1;
    clickRow(2, 141);
    EXPECT_EQ(editor.currentObjectIndex, 1);
    for (int i = 0; i < 3; ++i) {
        const SceneObject& object = *theScene.addedObjects[i];
        EXPECT_EQ(object.text, i == 1 ? "" : "C\r\nA\r\n\r\nB");
        EXPECT_EQ(object.propKind, i == 1 ? propBox : propFullMesh);
        EXPECT_EQ(object.attribute, i == 1 ? kindDynamic : kindGlass);
    }
}

// The step would lead to where the object was in the middle of the play.
TEST_F(UserPanelTest, LeavesNoUndoStepOfAPlay) {
    ASSERT_TRUE(appendObject(theScene.addedObjects, {}));
    editor.addedObjectMode = editor.animationPlayState = true;
    editor.currentObjectIndex = 0;
    clickRow(2, 141);
    EXPECT_EQ(undoCount(), 0);
    EXPECT_EQ(theScene.addedObjects[0]->text, "");
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "not while the animation plays",
                        editor.viewMessageText);
}

} // namespace
} // namespace korvane
