// The camera of a playing scene, and what its player does with mouse and keys.
#include "script_api/input.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <iterator>
#include <utility>

#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "editor/typed_key.h"
#include "render/screen_projection.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/placement.h"

namespace korvane {
namespace {

constexpr Key padKeys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_SPACE, VK_RETURN};

// Each press is heard in a picture of its own, and to go up before the next one. A slow game does
// not go on for long after its player has stopped.
struct Press {
    static constexpr int mostWaiting = 3;
    int waiting = 0;
    bool heard = false;

    void add() { waiting = std::min(waiting + 1, mostWaiting); }
    bool isDown(bool held) const { return waiting > 0 ? !heard : held; }
    void endPicture(bool held) {
        heard = isDown(held);
        if (heard && waiting > 0) --waiting;
    }
};

struct HeardInput {
    int wheelTurn = 0;
    std::array<Press, std::size(padKeys)> keys{};
    std::array<Press, 2> buttons{};
};

struct HeldPointer {
    std::chrono::steady_clock::time_point end;
};

// The author may have moved the view aside. What the game itself does to it stays.
struct GameView {
    GameView() { editor.cameraPanOffset = {}; }
};

void circle(bool added, int number) {
    playState<GameView>();
    editor.vegetalEditMode = false;
    editor.addedObjectMode = added;
    editor.currentObjectIndex = number;
}

void focus(ScriptCall& call) {
    if (checkedWorldObject(call, 0)) circle(false, call[0].intValue);
}

void focusAdded(ScriptCall& call) {
    playback.cameraAddedIndex = playback.targetAddedIndex = -1;
    if (!checkedAddedObject(call, 0)) return;
    playback.focusAddedIndex = call[0].intValue;
    circle(true, playback.focusAddedIndex);
}

void cameraAdded(ScriptCall& call) { playback.cameraAddedIndex = call[0].intValue; }
void targetAdded(ScriptCall& call) { playback.targetAddedIndex = call[0].intValue; }

// Whole turns are left out, so that the user's drags find room to add to the angles.
void camera(ScriptCall& call) {
    editor.cameraYaw = call[0].intValue % cameraFullTurn;
    editor.cameraPitch = call[1].intValue % cameraFullTurn;
    editor.cameraDistance = float(call[2].intValue);
}

int32_t xMouse(ScriptCall&) { return editor.viewMouseX; }
int32_t yMouse(ScriptCall&) { return editor.viewMouseY; }

// The user gets the pointer back by ending the play, or by going to another window. Some displays
// move it only while it cannot be seen.
void fixMouse(ScriptCall& call) {
    constexpr int beyondAnyScreen = 32767;
    constexpr auto holdAfterCall = std::chrono::seconds(1);
    Window* window = theScene.renderDevice->window;
    if (!editor.animationPlayState || playback.exporting || !window || !window->hasKeyboard())
        return;
    playState<HeldPointer>().end = std::chrono::steady_clock::now() + holdAfterCall;
    window->setCursor(Cursor::none);
    movePointer({std::clamp(call[0].intValue, -beyondAnyScreen, beyondAnyScreen),
                 std::clamp(call[1].intValue, -beyondAnyScreen, beyondAnyScreen)});
}

int32_t testMouse(ScriptCall& call) {
    return std::hypot(double(call[0].intValue) - editor.viewMouseX,
                      double(call[1].intValue) - editor.viewMouseY) < call[2].intValue;
}

// A press on the panels is not meant for the game.
int32_t mouseButton(ScriptCall& call) {
    const HeardInput& heard = playState<HeardInput>();
    switch (ScriptButton(call[0].intValue)) {
    case ScriptButton::wheel: return heard.wheelTurn;
    case ScriptButton::left:
        return heard.buttons[0].isDown(editor.mouseButtonState) &&
               editor.mousePressArea == areaView;
    case ScriptButton::right:
        return heard.buttons[1].isDown(editor.viewMouseMode) && editor.rightPressArea == areaView;
    default: return 0;
    }
}

void mouseOff(ScriptCall& call) {
    if (!mouseButton(call)) return;
    const auto button = ScriptButton(call[0].intValue);
    if (button == ScriptButton::wheel) return;
    playState<HeardInput>().buttons[size_t(button)] = {};
    (button == ScriptButton::left ? editor.mouseButtonState : editor.viewMouseMode) = false;
}

int32_t number(ScriptCall&) {
    const auto key = typedKey.take();
    return key ? *key - '0' : -1;
}

int32_t alphabet(ScriptCall&) {
    const int key = typedKey.take().value_or(0);
    return key >= 'A' && key <= 'Z' ? key - 'A' : key >= 'a' && key <= 'z' ? key - 'a' : -1;
}

int32_t pad(ScriptCall& call) {
    const uint32_t key = call[0].intValue;
    return key < std::size(padKeys) &&
           playState<HeardInput>().keys[key].isDown(editor.keyStates[padKeys[key]]);
}

void toggleInteractions(ScriptCall& call) { editor.interactionsEnabled = call[0].intValue != 0; }

// By the rectangle around the object in the picture.
int32_t isMouseOnAdded(ScriptCall& call) {
    const SceneObject* object = checkedAddedObject(call, 0);
    if (!object) return 0;
    const RenderDevice& device = *theScene.renderDevice;
    const ScreenProjection project(device, currentPlacement(*object).positions,
                                   viewOfThisPicture());
    float left = float(device.width), top = float(device.height), right = 0, bottom = 0;
    for (const Vertex& vertex : object->vertices)
        if (const auto point = project(vertex.localPosition)) {
            left = std::min(left, std::trunc(point->x));
            right = std::max(right, std::trunc(point->x));
            top = std::min(top, std::trunc(point->y));
            bottom = std::max(bottom, std::trunc(point->y));
        }
    const float x = float(editor.viewMouseX), y = float(editor.viewMouseY);
    return left < x && x < right && top < y && y < bottom;
}

} // namespace

void setWheelTurnForScript(int direction) {
    if (editor.animationPlayState) playState<HeardInput>().wheelTurn = direction;
}

void keepPressForScript(Key key) {
    const auto* found = std::ranges::find(padKeys, key);
    if (editor.animationPlayState && found != std::end(padKeys))
        playState<HeardInput>().keys[size_t(found - padKeys)].add();
}

void keepPressForScript(ScriptButton button) {
    if (editor.animationPlayState) playState<HeardInput>().buttons[size_t(button)].add();
}

void endPictureOfInput() {
    HeardInput& heard = playState<HeardInput>();
    heard.wheelTurn = 0;
    for (size_t key = 0; key < std::size(padKeys); ++key)
        heard.keys[key].endPicture(editor.keyStates[padKeys[key]]);
    heard.buttons[0].endPicture(editor.mouseButtonState);
    heard.buttons[1].endPicture(editor.viewMouseMode);
    typedKey.endPicture();
}

bool scriptHoldsPointer() {
    return editor.animationPlayState &&
           std::chrono::steady_clock::now() < playState<HeldPointer>().end;
}

BuiltinFamily inputBuiltins() {
    return {{
                {"int Focus(int n)", acts<focus>},
                {"int FocusAdded(int n)", acts<focusAdded>},
                {"int CameraAdded(int n)", acts<cameraAdded>},
                {"int TargetAdded(int n)", acts<targetAdded>},
                {"int Camera(int x,int y,int z)", acts<camera>},
                {"int xMouse()", xMouse},
                {"int yMouse()", yMouse},
                {"int fixMouse(int x,int y)", acts<fixMouse>},
                {"int testMouse(int x,int y,int R)", testMouse},
                {"int MouseButton(int n)", mouseButton},
                {"int MouseOff(int n)", acts<mouseOff>},
                {"int Number()", number},
                {"int Alphabet()", alphabet},
                {"int Pad(int key)", pad},
                {"int toggleInteractions(int state)", acts<toggleInteractions>},
                {"int isMouseOnAdded(int n)", isMouseOnAdded},
            },
            {{"LEFT", 0},
             {"RIGHT", 1},
             {"UP", 2},
             {"DOWN", 3},
             {"SPACE", 4},
             {"RETURN", 5},
             {"WHEEL", int(ScriptButton::wheel)}}};
}

} // namespace korvane
