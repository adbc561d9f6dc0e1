// A user who does anything in any order, through the events of the real window. Nothing may crash
// or hang, the scene stays sound, and whatever is saved opens again with the same objects.
//
// The clock has no say in it, so a seed always does the same with the same program. Even seeds
// begin with an empty scene, odd ones with a sample. With KORVANE_RANDOM_SEED=100 the seeds begin
// there, and each runs much longer and prints what it has reached.
#include "modeller.h"

#include <cmath>
#include <csignal>
#include <numbers>
#include <set>

#include <QMenu>

#include "app/ants.h"
#include "app/backup.h"
#include "app/commands.h"
#include "app/scene_files.h"
#include "editing/key_commands.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/settings.h"
#include "key_record.h"
#include "platform/formatted.h"
#include "platform/window_widget.h"
#include "random_answers.h"
#include "scene_faults.h"
#include "script_api/scene_builtins.h"
#include "support/fixtures.h"
#include "support/random_call.h"
#include "support/scene_print.h"
#include "view/panels/draw_panel.h"
#include "view/panels/panel_layout.h"

namespace korvane {
namespace {

namespace fs = std::filesystem;
using Id = CommandId;

const char* const givenSeed = std::getenv("KORVANE_RANDOM_SEED");
const unsigned firstSeed = givenSeed ? unsigned(std::atoi(givenSeed)) : 0;
const int actsOfSeed = givenSeed ? 500 : 50;
constexpr unsigned runs = 4;
constexpr int actsOfHabit = 20;

// They build what the other commands need.
constexpr Id makingCommands[] = {
    Id::createCube,  Id::createCube,     Id::createCylinder, Id::createGrid,      Id::createStairs,
    Id::createPrism, Id::createMetaball, Id::createVegetal,  Id::duplicate,       Id::getBank1,
    Id::growX,       Id::movePositiveZ,  Id::booleanSub,     Id::booleanAdd,      Id::newBiped,
    Id::treeWeights, Id::convertToAdded, Id::loadTexture,    Id::setTexture,      Id::loadBumpMap,
    Id::importModel, Id::setExterior,    Id::getToReplicate, Id::getVegetalToPose};

// What belongs together: chance alone would hardly ever get that far.
struct Job {
    std::vector<Id> opening;
    const char* panel = "Object Functions";
    std::vector<int> keys = {};
    std::vector<Id> commands = {};
};

const std::vector<int> boneKeys{Qt::Key_Left, Qt::Key_Up, Qt::Key_PageUp, Qt::Key_PageDown};
const std::vector<Id> bankCommands{Id::addBankDetails1, Id::gridFromBank1, Id::replaceByBank1,
                                   Id::replaceByBankGrid, Id::createFromBank1};
const std::vector<Id> morphCommands{Id::getKeyMorph, Id::convertToBones, Id::convertToAdded,
                                    Id::tesselate,   Id::reduce,         Id::merge,
                                    Id::curveY};

const Job jobs[] = {
    {{Id::faceSelectionMode},
     "Object Functions",
     {'R', 'T', 'E', 'X'},
     {Id::setReflection, Id::setFacesTexture, Id::detach}},
    {{Id::vertexSelectionMode},
     "Object Functions",
     {'X'},
     {Id::splitEdges, Id::mergeCloserVertices, Id::physicLink}},
    {{Id::faceCreationMode}},
    {{Id::multipleSelectionMode},
     "Object Functions",
     {'A', 'Q'},
     {Id::fuseSelected, Id::selectAllWorld, Id::setPlanesToReflection}},
    {{Id::convertToAdded},
     "Events/Animations/Attribs",
     {},
     {Id::storePosition1, Id::readPosition1, Id::deformable, Id::attributes}},
    {{Id::lightSetMode}},
    {{Id::lightEditMode}, "Modes", {Qt::Key_Space, Qt::Key_Delete}},
    {{Id::createVegetal, Id::vegetalEditMode},
     "Modes",
     {},
     {Id::detachLeaves, Id::getVegetalToPose, Id::poseVegetalMode}},
    {{Id::convertToAdded, Id::getToReplicate, Id::poseAddedMode}},
    {{Id::paintingMode}, "Mapper/Painting", {'Z', Qt::Key_PageUp, Qt::Key_Left}},
    {{Id::faceSelectionMode, Id::invertSelection, Id::mappingMode},
     "Mapper/Painting",
     {'M', 'S', 'R', 'P', 'O', 'D', 'A', Qt::Key_Space, Qt::Key_PageUp}},
    {{Id::getBank1, Id::newBiped, Id::treeWeights}, "Bones Edit", boneKeys, {Id::pokeBone}},
    {{Id::newQuadruped, Id::bonesEditMode}, "Bones Edit", boneKeys},
    {{Id::createCylinder}, "Bones Edit", boneKeys},
    {{Id::createPrism, Id::getBank1}, "Create Objects", {}, bankCommands},
    {{Id::newScene, Id::createCube, Id::duplicate, Id::growX, Id::compileMorphObject},
     "Object Functions",
     {Qt::Key_PageDown},
     morphCommands},
    {{Id::createMetaball}, "Metaballs Generation", {}, {Id::compileMetaballs}},
    {{Id::movePositiveX},
     "Render Parameters / Animations",
     {Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_F3}},
    {{Id::curveX}},
    {{Id::stretchY}},
    {{Id::freeRotation}},
    {{Id::artistMesh}}};

// They move things, or change which there are.
constexpr Id movingCommands[] = {Id::movePositiveX,  Id::movePositiveX,   Id::moveNegativeZ,
                                 Id::rotate45Y,      Id::growX,           Id::center,
                                 Id::bound,          Id::apply,           Id::storePosition1,
                                 Id::readPosition1,  Id::deleteSelection, Id::duplicate,
                                 Id::createCube,     Id::merge,           Id::booleanSub,
                                 Id::convertToAdded, Id::newBiped};

constexpr const char* keyPanel = "Render Parameters / Animations";

// They change what another key or the mouse does.
constexpr int heldKeys[] = {Qt::Key_Control,
                            Qt::Key_Control,
                            Qt::Key_Shift,
                            Qt::Key_Space,
                            Qt::Key_Alt,
                            'Y',
                            'U',
                            'I',
                            'H',
                            'J',
                            'K',
                            'V',
                            'B',
                            'N',
                            'Z',
                            'R',
                            'T'};
constexpr int namedKeys[] = {
    Qt::Key_Tab,       Qt::Key_Tab,    Qt::Key_Delete,   Qt::Key_Space, Qt::Key_Return,
    Qt::Key_Escape,    Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Left,  Qt::Key_Right,
    Qt::Key_Up,        Qt::Key_Down,   Qt::Key_Home,     Qt::Key_End,   Qt::Key_Insert,
    Qt::Key_Backspace, Qt::Key_Plus,   Qt::Key_CapsLock, Qt::Key_F1,    Qt::Key_F2,
    Qt::Key_F3,        Qt::Key_F4,     Qt::Key_F5,       Qt::Key_F6,    Qt::Key_F9};

// Small files of the kinds that the program cannot make from an empty scene.
constexpr std::pair<const char*, const char*> givenFiles[] = {
    {"model_3ds/box", "box.3ds"},          {"model_md2/seams", "seams.md2"},
    {"model_md3/two_surfaces", "two.md3"}, {"model_x/gable", "gable.x"},
    {"model_vek3d/file", "thing.3d"},      {"animation_files/keys.anim", "keys.anim"},
    {"png/palette", "palette.png"},        {"animation_files/two_bones.tree", "two.tree"},
    {"tga/colours", "colours.tga"},        {"jpeg2000/alpha", "alpha.jp2"},
    {"scene_file/pack.hov", "pack.hov"},   {"scene_file/textures.bank", "textures.bank"}};

std::vector<std::string> filesBelow(const std::string& folder, const std::string& ending = "") {
    std::vector<std::string> paths;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file() && entry.path().string().ends_with(ending))
            paths.push_back(entry.path());
    std::ranges::sort(paths);
    return paths;
}

// How long the scene takes to draw and to light, in faces.
size_t sceneWeight() {
    constexpr size_t ofObject = 20, ofPlant = 300;
    size_t weight = theScene.vegetals.size() * ofPlant;
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list)
            weight +=
                ofObject + (object->part && theScene.lightingShown && theScene.displacementMapping
                                ? object->part->faceCount()
                                : object->faceCount());
    return weight;
}

class RandomUse : public Modeller, public testing::WithParamInterface<unsigned> {
protected:
    void SetUp() override {
        if (QGuiApplication::platformName() != "offscreen")
            GTEST_SKIP() << "on a desktop it would open pages in other programs";
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        antLinkOptions = {{loopbackHost}, loopbackHost};
        user.otherwise = [this](OpenDialog& dialog) { answers.answer(dialog); };
        Modeller::SetUp();
        resizeTo(smallSize);
        for (const auto& [original, name] : givenFiles)
            fs::copy(fixture("../fuzz/seeds/") + original, workFolder + '/' + name);
    }

    void TearDown() override {
        if (IsSkipped()) return;
        Modeller::TearDown();
        QCoreApplication::processEvents(); // of a pointer that a script has moved
        if (givenSeed) diary.printCounts();
    }

    void use() {
        diary.note("Seed " + std::to_string(seed));
        if (seed % 2) openSample();
        // Together the runs leave out no command, whatever the dice say.
        std::vector<Id> share;
        for (size_t row = GetParam(); row < allCommands().size(); row += runs)
            share.push_back(allCommands()[row].id);
        dice.shuffle(share);

        for (int number = 0; (number < actsOfSeed || !share.empty()) && !HasFailure(); ++number) {
            diary.note("--- " + std::to_string(number));
            if (number % actsOfHabit == 0) takeNewHabits();
            keepWorkSmall();
            if (number < actsOfSeed) doAnything();
            if (!share.empty()) {
                command(share.back());
                share.pop_back();
            }
            if (hasQuit) restart();
            ASSERT_EQ(sceneFaults(), std::vector<std::string>());
            if (number % 10 == 9) checkSaving({.form = SceneForm::backup});
        }
        diary.note("--- the end");
        endModeller();
        for (const std::string& path : filesBelow(folder, ".hov"))
            if (path.find("/bak/backup_") != path.npos)
                if (const auto file = readSceneFile(path); !file) ADD_FAILURE() << file.reason();
    }

    const unsigned seed = firstSeed + GetParam();
    Dice dice{seed};
    Diary diary;

private:
    // --- The main loop ---------------------------------------------------------------------------

    // A picture comes when no input waits, however much time has passed.
    void turn() {
        if (!inputIsWaiting() && messageIsWaiting())
            if (const auto paint = takeMessage()) postMessage(*paint);
        editor.frameTimeStep = 3;
        editor.messageEnd = {};
        if (!runLoopTurn(std::chrono::milliseconds(0))) hasQuit = true;
    }

    void takeInput() {
        while (inputIsWaiting() || editor.pendingCommand != noCommand) turn();
    }

    void look() {
        takeInput();
        turn();
        takeInput();
    }

    // Now and then what has left one undo step is taken back at once.
    template <class Deed>
    void tryOut(const Deed& deed) {
        if (editor.animationPlayState || !dice.oneIn(5)) return deed();
        const std::vector<std::string> before = scenePrint(), keysBefore = KeyRecord().lines();
        const int steps = undoCount(), disturbedBefore = disturbances;
        deed();
        if (undoCount() != steps + 1 || disturbances != disturbedBefore) return;
        if (undoCount() == maxUndoSteps) return; // there may have been more
        if (editor.texturePaintingMode) return;  // Undo takes the dabs first
        const std::string label = actionLabels().front();
        diary.note("  take back " + label);
        diary.count("step taken back", label);
        runCommand(Id::undo);
        EXPECT_EQ(scenePrint(), before) << "Undo does not take back \"" << label << '"';
        EXPECT_EQ(KeyRecord().lines(), keysBefore) << "Undo of \"" << label << "\" leaves the keys";
    }

    // --- The hands -------------------------------------------------------------------------------

    void mouse(QEvent::Type type, PixelPoint at, Qt::MouseButton button = Qt::NoButton) {
        const char* verb = type == QEvent::MouseMove          ? "move"
                           : type == QEvent::MouseButtonPress ? "press"
                                                              : "release";
        diary.note(formatted("  %s %d at %d,%d", verb, int(button), at.x, at.y));
        send(type, windows->viewWindow, at.x, at.y, button);
        takeInput();
    }

    void clickAt(PixelPoint at, Qt::MouseButton button = Qt::LeftButton) {
        mouse(QEvent::MouseMove, at);
        tryOut([&] {
            mouse(QEvent::MouseButtonPress, at, button);
            mouse(QEvent::MouseButtonRelease, at, button);
        });
    }

    void hold(int key) {
        diary.note("  hold " + QKeySequence(key).toString().toStdString());
        keysDown.insert(key);
        send(QEvent::KeyPress, key);
        takeInput();
    }

    void letGo(int key) {
        diary.note("  let go " + QKeySequence(key).toString().toStdString());
        keysDown.erase(key);
        send(QEvent::KeyRelease, key);
        takeInput();
    }

    void tap(int key) {
        hold(key);
        letGo(key);
    }

    void resizeTo(PixelSize size) {
        diary.note(formatted("  resize to %d x %d", size.width, size.height));
        resize(size);
        look();
    }

    // A movie takes as long as it has keys, which is no fault.
    static bool takesLong(Id id) {
        constexpr Id movies[] = {Id::movieRayCast, Id::exportSwf, Id::exportTri};
        return theScene.animation.keyCount > 2 && std::ranges::count(movies, id);
    }

    void command(Id id) {
        if (takesLong(id)) return;
        const Command* row = findCommand(id);
        const std::string name = formatted("%s (%d)", row ? row->caption : "", int(id));
        diary.note("  command " + name);
        const std::vector<std::string> stepsBefore = actionLabels();
        tryOut([&] {
            postMessage({&windows->mainWindow, WM_COMMAND, int(id)});
            takeInput();
        });
        if (actionLabels() != stepsBefore) diary.count("command that edited", name);
    }

    // Places are counted from the corner of the view, and may lie outside the window.
    static PixelPoint inView(const Area& area, int x, int y) {
        return {area.x + x - layout().view.x, area.y + y - layout().view.y};
    }

    PixelPoint placeIn(const Area& area) {
        return inView(area, dice.below(size_t(area.width)), dice.below(size_t(area.height)));
    }

    // Mostly a corner or the middle of a face, where the tools find something.
    PixelPoint aim() {
        constexpr int beyond = 40;
        const auto [width, height] = windows->mainWindow.size();
        if (dice.oneIn(10))
            return placeIn({-beyond, -beyond, width + 2 * beyond, height + 2 * beyond});
        const SceneObject* object = currentObject();
        if (!object || dice.oneIn(4))
            object = findObject(editedObjects(), dice.below(editedObjects().size()));
        if (!object || object->faces.empty() || dice.oneIn(4)) return placeIn(layout().view);

        const Face& face = dice.pick(object->faces);
        const auto corner = [&](int k) { return object->corner(face, k).localPosition; };
        Vec3 point = dice.oneIn(2) ? corner(0) : (corner(0) + corner(1) + corner(2)) * (1.0f / 3);
        if (object->skeleton && dice.oneIn(2)) point = dice.pick(object->skeleton->bones).position;
        if (!object->boneNodes.empty() && dice.oneIn(2))
            point = dice.pick(object->boneNodes).position;
        const RenderDevice& device = theRenderDevice;
        const auto shown = projectionOf(*object)(point);
        const bool isShown = shown && shown->x >= 0 && shown->x < float(device.width) &&
                             shown->y >= 0 && shown->y < float(device.height);
        return isShown ? PixelPoint{int(shown->x), int(shown->y)} : placeIn(layout().view);
    }

    // Now and then the other hand does something in the middle of it.
    void drag(const std::vector<PixelPoint>& way, Qt::MouseButton button) {
        mouse(QEvent::MouseMove, way.front());
        tryOut([&] {
            if (button) mouse(QEvent::MouseButtonPress, way.front(), button);
            const int disturbed = dice.below(4 * way.size());
            for (int i = 1; i < std::ssize(way); ++i) {
                mouse(QEvent::MouseMove, way[size_t(i)]);
                if (i == disturbed) disturb();
            }
            if (button) mouse(QEvent::MouseButtonRelease, way.back(), button);
        });
    }

    void disturb() {
        ++disturbances;
        look();
        (this->*dice.pick({&RandomUse::anyCommand, &RandomUse::anyKey, &RandomUse::undo,
                           &RandomUse::loseFocus, &RandomUse::changeTool, &RandomUse::removeObject,
                           &RandomUse::rightClick, &RandomUse::dropFile, &RandomUse::askToEnd}))();
        look();
    }

    // --- The acts --------------------------------------------------------------------------------

    void anyCommand() {
        command(dice.oneIn(3) ? dice.pick(habits.commands) : dice.pick(allCommands()).id);
    }

    // Sizes run out of what a number can hold.
    void repeatCommand() {
        const Id id = dice.oneIn(2)
                          ? dice.pick(habits.commands)
                          : dice.pick({Id::scaleHundredfold, Id::scaleHundredth, Id::radialScale});
        const bool edits = findCommand(id)->action;
        for (int times = edits ? dice.pick({3, 5, 10, 25}) : 2; times > 0 && !isTooHeavy(); --times)
            command(id);
    }

    void makeSomething() { command(dice.pick(makingCommands)); }
    void changeTool() { command(dice.pick(jobs).opening.back()); }
    void removeObject() { command(Id::deleteSelection); }

    void undo() {
        for (int times = dice.pick({1, 1, 1, 2, 6}); times > 0; --times) command(Id::undo);
    }

    void doJob() {
        const Job& job = dice.oneIn(2) ? *habits.job : dice.pick(jobs);
        if (!dice.oneIn(4)) leaveModes();
        for (const Id id : job.opening) command(id);
        for (int times = dice.between(2, 10); times > 0 && !hasQuit && !isTooHeavy(); --times) {
            look();
            switch (dice.below(6)) {
            case 0: clickInView(); break;
            case 1: dragInView(); break;
            case 2: job.keys.empty() ? dragInView() : pressKey(dice.pick(job.keys)); break;
            case 3: job.commands.empty() ? clickInView() : command(dice.pick(job.commands)); break;
            default: pressOnPanel(findPanelByName(job.panel));
            }
        }
    }

    // Else the user would stay where most is refused.
    void leaveModes() {
        while (!keysDown.empty()) letGo(*keysDown.begin());
        if (editor.animationPlayState) tap(Qt::Key_F3);
        const std::pair<const bool&, Id> modes[] = {
            {theScene.lightingShown, Id::toggleLighting},
            {editor.texturePaintingMode, Id::paintingMode},
            {editor.mappingViewShown, Id::mappingMode},
            {editor.multipleSelectionMode, Id::multipleSelectionMode},
            {editor.lightEditMode, Id::lightEditMode},
            {editor.lightSetMode, Id::lightSetMode},
            {editor.vegetalEditMode, Id::vegetalEditMode},
            {editor.faceSelectionMode, Id::faceSelectionMode},
            {editor.vertexSelectionMode, Id::vertexSelectionMode},
            {editor.addedObjectMode, Id::addedObjectMode},
            {editor.scriptWindowShown, Id::editScript}};
        for (const auto& [isOn, toggle] : modes)
            if (isOn) command(toggle);
        if (dice.oneIn(3)) command(Id::fitObject);
    }

    void clickInView() {
        const int key = dice.oneIn(3) ? dice.pick(heldKeys) : 0;
        if (key) hold(key);
        for (int times = dice.between(1, 3); times > 0; --times) clickAt(aim());
        if (key) letGo(key);
    }

    // Straight, or a ring around the middle of the straight way.
    void dragInView() {
        const PixelPoint from = aim(), to = aim();
        std::vector<PixelPoint> way{from, {(from.x + to.x) / 2, (from.y + to.y) / 2}, to};
        if (dice.oneIn(3)) {
            const PixelPoint middle = way[1];
            const int corners = dice.between(3, 12), radius = dice.between(1, 120);
            way.clear();
            for (int i = 0; i <= corners; ++i) {
                const double angle = 2 * std::numbers::pi * i / corners;
                way.push_back({middle.x + int(radius * std::cos(angle)),
                               middle.y + int(radius * std::sin(angle))});
            }
        }
        const int key = dice.oneIn(2) ? dice.pick(heldKeys) : 0;
        if (key) hold(key);
        drag(way, dice.pick({Qt::LeftButton, Qt::LeftButton, Qt::LeftButton, Qt::LeftButton,
                             Qt::RightButton, Qt::MiddleButton, Qt::NoButton}));
        if (key) letGo(key);
        chooseFromPopUp();
    }

    void rightClick() {
        clickAt(aim(), Qt::RightButton);
        chooseFromPopUp();
    }

    void chooseFromPopUp() {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) return;
        std::vector<Id> offered;
        for (const QAction* item : menu->findChildren<QAction*>())
            if (item->isEnabled() && item->data().isValid())
                offered.push_back(Id(item->data().toInt()));
        menu->close();
        if (!offered.empty()) command(dice.pick(offered));
    }

    void anyKey() {
        pressKey(dice.oneIn(2)   ? dice.pick(namedKeys)
                 : dice.oneIn(4) ? dice.between('0', '9')
                                 : dice.between('A', 'Z'));
    }

    void pressKey(int second) {
        const int first = dice.oneIn(3) ? dice.pick(heldKeys) : 0;
        if (first) hold(first);
        for (int repeats = dice.pick({1, 1, 3}); repeats > 0; --repeats) hold(second);
        if (dice.oneIn(3)) look();
        if (!dice.oneIn(12)) letGo(second);
        if (first && !dice.oneIn(6)) letGo(first);
    }

    void usePanel() { pressOnPanel(panelList.at(dice.below(size_t(panelList.count())))); }

    // Opens it, scrolls to one of its rows and presses there.
    void pressOnPanel(Panel* found, const std::string& wantedRow = "") {
        constexpr float width = 282;
        constexpr int rowPlace = 150;
        ASSERT_TRUE(found);
        if (!editor.panelsVisible) return tap(Qt::Key_F2);
        Panel& panel = *found;
        float top = 0;
        for (int i = 0; i < panelList.count(); ++i) {
            panelList.at(i)->open = panelList.at(i) == &panel;
            panelList.at(i)->fade = noFade;
        }
        PanelPicture unseen;
        for (int i = 0; panelList.at(i) != &panel; ++i)
            top = drawPanel(unseen, *panelList.at(i), width, top, 0, 0);

        for (int times = wantedRow.empty() ? dice.between(1, 3) : 1; times > 0; --times) {
            std::vector<int> rows;
            for (int i = 0; i < panel.items.count(); ++i)
                if (const PanelItem& item = *panel.items.at(i);
                    (wantedRow.empty() || item.name == wantedRow) &&
                    (panelButtonCount(item) > 0 || item.type == PROP_SLIDER) &&
                    isPanelItemEnabled(item, panelModeMask()))
                    rows.push_back(i);
            if (rows.empty() || !editor.panelsVisible) return;
            const int row = dice.pick(rows);
            const PanelItem& item = *panel.items.at(row);
            const int reach = item.type == PROP_SLIDER ? 120 : 35 * panelButtonCount(item) - 20;
            const std::string name = panel.name + " / " + item.name;
            diary.note("  panel " + name);
            diary.count("panel row", name);
            panelScroll = rowPlace - 10 - layOutPanelRows(panel).rows[size_t(row)].top(top);
            clickAt(inView(layout().userOptions, int(width / 2) + dice.between(-reach, reach),
                           rowPlace));
            if (hasQuit) return;
        }
    }

    void dragOnPanels() {
        const Area area = layout().userOptions;
        drag({placeIn(area), placeIn(area), dice.oneIn(2) ? placeIn(area) : aim()},
             dice.pick({Qt::LeftButton, Qt::RightButton}));
        chooseFromPopUp();
    }

    void useTextureStrip() {
        if (!editor.texturePanelVisible) tap(Qt::Key_F1);
        look();
        Area thumbnails = layout().textures;
        thumbnails.width /= dice.between(1, 4);
        const PixelPoint at = placeIn(thumbnails);
        if (dice.oneIn(3)) return clickAt(at), clickAt(at);
        drag({at, placeIn(layout().textures), aim()},
             dice.pick({Qt::LeftButton, Qt::LeftButton, Qt::RightButton}));
        chooseFromPopUp();
    }

    void turnWheel() {
        const int turned = 120 * dice.pick({1, -1, 4, -4, 40});
        diary.note("  wheel " + std::to_string(turned));
        const QPointF at(100, 100);
        QWheelEvent event(at, at, {}, {0, turned}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&widgetOf(windows->mainWindow), &event);
    }

    void loseFocus() {
        diary.note("  another window comes to the front");
        for (const QEvent::Type type : {QEvent::WindowDeactivate, QEvent::WindowActivate}) {
            QEvent event(type);
            QCoreApplication::sendEvent(&widgetOf(windows->mainWindow), &event);
            takeInput();
        }
    }

    void resizeWindow() {
        resizeTo({dice.pick({1, 290, 300, 500, 800}), dice.pick({1, 28, 200, 600})});
        disturb();
        resizeTo(smallSize);
    }

    void dropFile() {
        const std::vector<std::string> files = filesBelow(workFolder);
        Message message{&windows->mainWindow, WM_DROPFILES};
        for (int count = dice.pick({1, 1, 1, 2}); count > 0; --count) {
            message.files.push_back(dice.pick(files));
            diary.note("  drop " + fileNameOf(message.files.back()));
        }
        postMessage(message);
        takeInput();
    }

    void play() {
        if (dice.oneIn(2)) leaveModes();
        tap(Qt::Key_F3);
        if (editor.animationPlayState) diary.count("state", "played");
        for (int times = dice.between(1, 4); times > 0; --times)
            dice.oneIn(2) ? look() : dice.oneIn(2) ? dragInView() : disturb();
        if (editor.animationPlayState && !dice.oneIn(4)) tap(Qt::Key_F3);
    }

    // After an Undo everything stands where it did before the step, and at the same key. So
    // "Store this to animation Key" writes no pose into the key of another.
    void keepKeys() {
        leaveModes();
        freeUndoSlots();
        std::vector<KeyRecord> before; // of each step
        for (int times = dice.between(5, 25); times > 0 && !hasQuit && !isTooHeavy(); --times) {
            look();
            if (HasFailure() || editor.texturePaintingMode) return;
            const int steps = undoCount();
            if (!before.empty() && dice.oneIn(3)) {
                command(Id::undo);
                look();
                if (undoCount() != steps - 1) return;
                KeyRecord expected = before.back();
                before.pop_back();
                ASSERT_EQ(KeyRecord().lines(), expected.lines());
                if (theScene.animation.keyCount == 0) continue;
                ASSERT_TRUE(
                    runUndoable("store key", [] { return storeObjectsAnimationKey(false); }));
                before.push_back(expected);
                expected.store();
                ASSERT_EQ(KeyRecord().lines(), expected.lines()) << "after the store";
                diary.count("state", "stored a key after Undo");
                continue;
            }
            const int act = dice.below(8);
            // A play begins with that. What it takes back at its end is a step of its own.
            if (act == playing) letRestingKeysFollowObjects();
            const KeyRecord now;
            useKeys(act);
            look();
            if (undoCount() == steps + 1)
                before.push_back(now);
            else if (undoCount() != steps)
                return;
        }
    }

    static constexpr int playing = 5;

    void useKeys(int act) {
        switch (act) {
        case 0:
        case 1: return pressOnPanel(findPanelByName(keyPanel), "Key");
        case 2: return pressOnPanel(findPanelByName(keyPanel), "Nb");
        case 3: return pressOnPanel(findPanelByName(keyPanel), "Store this to animation Key");
        case 4: return tap(Qt::Key_Tab);
        case playing: tap(Qt::Key_F3); return tap(Qt::Key_F3);
        default: command(dice.pick(movingCommands));
        }
    }

    void writeScript() {
        if (!editor.scriptWindowShown) tap(Qt::Key_F6);
        auto* edit = widgetOf(windows->mainWindow).findChild<QPlainTextEdit*>();
        if (!edit) return;
        RandomNumbers scriptNumbers;
        for (int skipped = dice.below(100'000); skipped > 0; --skipped) scriptNumbers.next();
        std::string script = "int n;\n";
        for (const std::string function : {"OPEN", "LOOP", "CLOSE"}) {
            script += "void " + function + "()\n{\n";
            for (int calls = dice.below(30); calls > 0; --calls)
                script += randomCall(scriptNumbers, sceneBuiltins().functions,
                                     {"0", "0", "0", "1", "1", "2", "-1"},
                                     {"0.0", "1.0", "-2.0", "0.5"}, {"\"n\"", "\"\""});
            script += "}\n";
        }
        if (dice.oneIn(6)) script.resize(size_t(dice.below(script.size())));
        diary.note("  write the script\n" + script);
        edit->selectAll();
        edit->insertPlainText(QString::fromStdString(script));
        if (dice.oneIn(2)) tap(Qt::Key_F6);
        // Without keys LOOP cannot run.
        if (theScene.animation.keyCount == 0 && !editor.animationPlayState) {
            ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(2); }));
        }
        play();
    }

    void typeIntoScript() {
        if (!editor.scriptWindowShown) tap(Qt::Key_F6);
        auto* edit = widgetOf(windows->mainWindow).findChild<QPlainTextEdit*>();
        if (!edit) return;
        edit->setFocus();
        for (int letters = dice.below(20); letters > 0; --letters) {
            if (dice.oneIn(4)) answers.paste(*edit);
            QKeyEvent letter(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier,
                             QChar(dice.between(' ', 255)));
            QCoreApplication::sendEvent(edit, &letter);
            if (dice.oneIn(8)) look();
        }
    }

    void light() {
        leaveModes();
        command(Id::toggleLighting);
        if (theScene.lightingShown) diary.count("state", "lit");
    }

    void saveAndOpen() {
        const SaveOptions options{
            .form =
                dice.pick({SceneForm::plain, SceneForm::plain, SceneForm::pack, SceneForm::pack32}),
            .content = dice.pick({SceneContent::everything, SceneContent::objectsOnly}),
            .saveLighting = theScene.lightingComputed && !dice.oneIn(4),
            .saveLightmaps = !dice.oneIn(4)};
        const std::string path = workFolder + "/saved.hov";
        diary.note(formatted("  save: form %d, content %d, lighting %d, lightmaps %d",
                             int(options.form), int(options.content), options.saveLighting,
                             options.saveLightmaps));
        const Result<void> saved = saveOpenScene(path, options);
        ASSERT_TRUE(saved) << saved.reason();
        checkFile(readSceneFile(path), options);
        diary.count("state", "saved");
        if (dice.oneIn(4)) restart();
        if (dice.oneIn(2) || theScene.worldObjects.empty()) open(path);
    }

    void open(const std::string& path) {
        diary.note("  open " + fileNameOf(path));
        openSceneOrBankFile(path);
        mostWeight = sceneWeight() + addedWeight;
    }

    void openSample() {
        std::vector<std::string> samples = filesBelow(folder + "/Data/Samples", ".hov");
        std::ranges::stable_sort(samples, {}, [](const auto& path) { return fs::file_size(path); });
        if (!givenSeed) samples.resize(samples.size() / 2); // the large ones take long to light
        open(dice.pick(samples));
    }

    // As a desktop does at the end of the session.
    void askToEnd() {
        diary.note("  the system ends the program");
        raise(SIGTERM);
    }

    // Whatever goes on, the next start finds the work.
    void endBySystem() {
        while (takeUnsavedWork()) { // of earlier scenes
        }
        const int before = theScene.worldObjectCount();
        command(Id::createCube);
        const bool hasWorked = theScene.worldObjectCount() > before;
        askToEnd();
        takeInput();
        ASSERT_TRUE(hasQuit);
        const std::pair counts{theScene.worldObjectCount(), theScene.addedObjectCount()};
        endModeller();
        const auto work = takeUnsavedWork();
        EXPECT_TRUE(work || !hasWorked);
        const bool isEmpty = counts == std::pair(0, 0); // and so replaces no backup
        if (work && !isEmpty) {
            const auto file = readSceneFile(work->backup);
            ASSERT_TRUE(file) << file.reason();
            EXPECT_EQ(std::pair(int(file->worldObjects.size()), int(file->addedObjects.size())),
                      counts);
        }
        startAgain();
    }

    void restart() {
        diary.note("  the program ends and starts again");
        endModeller();
        startAgain();
    }

    void startAgain() {
        start();
        resizeTo(smallSize);
        hasQuit = false;
    }

    // --- The course of a run ---------------------------------------------------------------------

    struct Act {
        const char* name;
        int weight;
        void (RandomUse::*run)();
    };

    const Act* anyAct() {
        static constexpr Act acts[] = {{"command", 56, &RandomUse::anyCommand},
                                       {"repeat", 3, &RandomUse::repeatCommand},
                                       {"make", 20, &RandomUse::makeSomething},
                                       {"job", 20, &RandomUse::doJob},
                                       {"leave modes", 8, &RandomUse::leaveModes},
                                       {"click", 10, &RandomUse::clickInView},
                                       {"drag", 16, &RandomUse::dragInView},
                                       {"pop-up", 12, &RandomUse::rightClick},
                                       {"key", 16, &RandomUse::anyKey},
                                       {"panel", 20, &RandomUse::usePanel},
                                       {"panel drag", 2, &RandomUse::dragOnPanels},
                                       {"strip", 3, &RandomUse::useTextureStrip},
                                       {"undo", 6, &RandomUse::undo},
                                       {"wheel", 1, &RandomUse::turnWheel},
                                       {"focus", 1, &RandomUse::loseFocus},
                                       {"resize", 1, &RandomUse::resizeWindow},
                                       {"drop", 2, &RandomUse::dropFile},
                                       {"keys", 4, &RandomUse::keepKeys},
                                       {"play", 3, &RandomUse::play},
                                       {"script", 2, &RandomUse::writeScript},
                                       {"light", 3, &RandomUse::light},
                                       {"save", 2, &RandomUse::saveAndOpen},
                                       {"type", 4, &RandomUse::typeIntoScript},
                                       {"end", 1, &RandomUse::endBySystem}};
        std::vector<const Act*> lots;
        for (const Act& act : acts) lots.insert(lots.end(), size_t(act.weight), &act);
        return dice.pick(lots);
    }

    // Faults lie deep in one corner, so for a while half of all that is done is the same few
    // things.
    void takeNewHabits() {
        for (const Act*& act : habits.acts) act = anyAct();
        for (Id& id : habits.commands) id = dice.pick(allCommands()).id;
        habits.job = &dice.pick(jobs);
    }

    void doAnything() {
        const Act& act = *(dice.oneIn(2) ? dice.pick(habits.acts) : anyAct());
        const std::vector<std::string> before = scenePrint();
        (this->*act.run)();
        look();
        if (scenePrint() != before) diary.count("act that changed the scene", act.name);
    }

    bool isTooHeavy() const { return sceneWeight() > mostWeight; }

    // Large pictures and scenes would only make the run slow.
    void keepWorkSmall() {
        settings.animTriScreenSize = {24, 16};
        settings.erlResolution = std::min(settings.erlResolution, 16);
        theScene.lightmapSize = std::min(theScene.lightmapSize, 16);
        if (isTooHeavy()) leaveModes();
        for (int tries = 0; tries < 2 && isTooHeavy(); ++tries) command(Id::undo);
        if (isTooHeavy()) restart();
    }

    void checkSaving(const SaveOptions& options) {
        if (editor.animationPlayState) return;
        const auto encoded = encodeOpenScene(options);
        ASSERT_TRUE(encoded) << encoded.reason();
        checkFile(decodeSceneFile(encoded->bytes), options);
    }

    static void checkFile(const Result<SceneFile>& file, const SaveOptions& options) {
        ASSERT_TRUE(file) << file.reason();
        EXPECT_EQ(lossesOf(*file, options.form), std::vector<std::string>());
    }

    static constexpr size_t addedWeight = 4000;

    const std::string workFolder = folder + "/modelisation";
    RandomAnswers answers{dice, diary, folder};
    struct {
        std::array<const Act*, 4> acts{};
        std::array<Id, 4> commands{};
        const Job* job = nullptr;
    } habits;
    std::set<int> keysDown;
    size_t mostWeight = addedWeight;
    bool hasQuit = false;
    int disturbances = 0;
};

TEST_P(RandomUse, HarmsNothing) { use(); }

INSTANTIATE_TEST_SUITE_P(Seed, RandomUse, testing::Range(0u, runs),
                         testing::PrintToStringParamName());

} // namespace
} // namespace korvane
