#include "app/main_window.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "app/commands.h"
#include "app/configuration.h"
#include "app/editor_toolbar.h"
#include "app/editor_windows.h"
#include "app/file_commands.h"
#include "app/held_transforms.h"
#include "app/keyboard.h"
#include "app/menus.h"
#include "app/open_file.h"
#include "app/plugin_modules.h"
#include "app/script_editor.h"
#include "app/texture_check.h"
#include "app/texture_strip.h"
#include "editing/edit_objects.h"
#include "editing/morph_commands.h"
#include "editing/tools/bone_picking.h"
#include "editing/tools/free_rotation.h"
#include "editing/tools/mapping_drags.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"
#include "editor/settings.h"
#include "platform/random.h"
#include "render/render_device.h"
#include "scene/scene.h"
#include "script_api/input.h"
#include "view/main_view.h"
#include "view/panels/panel_column.h"

namespace korvane {
namespace {

PixelPoint clickPlace;
bool sizeIsUnsaved = false; // of the window

// A drag that began in the view goes on wherever the pointer is.
CursorArea pointerOwner() {
    const bool dragged = (editor.mouseButtonState && editor.mousePressArea == areaView) ||
                         (editor.viewMouseMode && editor.rightPressArea == areaView) ||
                         isFreeRotationActive() || isMappingDragged() || isTransformKeyHeld();
    return dragged ? areaView : getCursorArea();
}

void showCursor() {
    const bool scrollsStrip = editor.viewMouseMode && editor.cursorArea == areaTextures;
    windows->mainWindow.setCursor(
        scriptHoldsPointer() && windows->mainWindow.hasKeyboard() ? Cursor::none
        : editor.textureDragActive && editor.mouseButtonState     ? Cursor::drag
        : scrollsStrip                                            ? Cursor::sizeWe
        : editor.panelScrollDrag                                  ? Cursor::sizeNs
                                                                  : Cursor::arrow);
}

// What was told is about the place of the last click, and a hand is never quite still.
void forgetTooltip() {
    constexpr int near = 24;
    const auto [x, y] = cursorPosition(windows->mainWindow);
    if (std::abs(x - clickPlace.x) + std::abs(y - clickPlace.y) > near) showTooltip("");
}

void followPointer(CursorArea areaBefore) {
    forgetTooltip();
    if (editor.cursorArea != areaTextures) editor.thumbnailClickState = false;
    if (const Window* window = areaWindow(editor.cursorArea)) {
        const auto [x, y] = cursorPosition(*window);
        if (editor.viewMouseMode && editor.cursorArea == areaTextures && areaBefore == areaTextures)
            scrollTextureStrip(x - editor.viewMouseX);
        editor.viewMouseX = x;
        editor.viewMouseY = y;
    }
    const bool buttonDown = editor.mouseButtonState || editor.viewMouseMode;
    if (editor.cursorArea == areaPanels || areaBefore == areaPanels ||
        (buttonDown && !settings.economicMode))
        editor.paintRequested = true;
    checkTextureIndices();
    showCursor();
}

PopupMenu choosePopupMenu() {
    const bool added = editor.addedObjectMode;
    if (theScene.lightingShown) return added ? LIT_ADDED : LIT_WORLD;
    if (editor.lightEditMode) return LIGHTS;
    if (editor.vegetalEditMode) return VEGETALS;

    const SceneObject* object = currentObject();
    if (!object) return NOTHING;
    if (added) return object->frameCount() > 0 ? ADDED_MORPH : ADDED;

    const bool pair = secondObject() && secondObject() != object;
    if (object->frameCount() > 0) return pair ? MORPH_PAIR : MORPH_SINGLE;
    const bool alike = theScene.worldObjects.size() >= 2 &&
                       std::ranges::all_of(theScene.worldObjects, [&](const auto& other) {
                           return isFrameOf(*object, *other);
                       });
    if (alike) return pair ? FRAMES_PAIR : FRAMES_SINGLE;
    return pair ? PAIR : SINGLE;
}

void endRightClick() {
    if (!std::exchange(editor.viewMouseMode, false)) return; // a tool has used the press
    editor.paintRequested = true; // which ends a drag of the panels before the pointer moves on
    showCursor();
    const bool buttonIsTaken =
        editor.panelScrollDrag || editor.animationPlayState || !modesAllow(ModeUse::popupMenu);
    if (!buttonIsTaken && editor.cursorArea == areaView)
        popUpMenu(windows->mainWindow, popupMenuItems(choosePopupMenu()));
}

// Away from the user brings the camera closer. A notch goes by the size of the current object, but
// by no less than a part of the way, or one would never get through a large scene, and not beyond
// what one sees.
void moveCameraByWheel(float notches) {
    constexpr float leastPart = 0.1f, largestPart = 0.5f;
    editor.wheelState = notches > 0 ? -1 : 1;
    setWheelTurnForScript(editor.wheelState);
    float step = 0.5f;
    if (const SceneObject* object = currentObject(); object && !editor.addedObjectMode)
        if (object->boundingRadius > 0) step = object->boundingRadius / 4;
    float& distance = editor.cameraDistance;
    step = std::clamp(step, distance * leastPart, distance * largestPart);
    distance = std::max(nearestCamera(), distance - notches * step);
    editor.paintRequested = true;
}

// It moves what is under the pointer.
void turnWheel(int turned) {
    constexpr float oneNotch = 120, pixelsPerNotch = 60;
    const float notches = float(turned) / oneNotch;
    switch (editor.cursorArea) {
    case areaPanels: return scrollPanelColumn(notches * pixelsPerNotch);
    case areaTextures: return turnWheelOverTextureStrip(int(notches * pixelsPerNotch));
    default: return moveCameraByWheel(notches);
    }
}

void takeNewSize() {
    layoutChildWindows();
    editor.paintRequested = true;
    // The first size may be that of a small screen, not the user's wish.
    sizeIsUnsaved |= firstPaintDone;
}

// Nobody tells when the user has stopped to drag the window's edge, and desktops tile and snap.
// What fails is a lost device, and the next paint tries again.
void fitDevice(RenderDevice& device, const Window& area) {
    const auto [width, height] = area.size();
    if (device.d3dDevice && (device.width != width || device.height != height))
        static_cast<void>(initRenderDevice(device, width, height));
}

void paint() {
    fitDevice(theRenderDevice, windows->viewWindow);
    if (editor.panelsVisible) fitDevice(panelRenderDevice, windows->userOptionsWindow);
    refreshToolbarButtonStates(windows->toolbar);
    showMistakesBelowScript();
    paintMainView();
    paintTextureStrip();
    firstPaintDone = true;
    showCursor(); // a play that held the pointer may be over
}

} // namespace

// Not with the message, because the desktop tells the new size and why in two steps.
void saveWindowSize() {
    const Window& window = windows->mainWindow;
    if (!std::exchange(sizeIsUnsaved, false) || window.isFullScreen()) return;
    settings.windowStyleFlag = window.isMaximised();
    if (!settings.windowStyleFlag) {
        settings.windowSizeX = window.size().width;
        settings.windowSizeY = window.size().height;
    }
    reportSettingsFailure(writeConfigFile());
}

void mainWindowProc(const Message& message) {
    nextRandom(); // scripts see other numbers after every message
    editor.wheelState = 0;
    const CursorArea areaBefore = std::exchange(editor.cursorArea, pointerOwner());
    followScriptEdit(message);
    handleKeys(message);

    switch (message.id) {
    case WM_PAINT: return paint();
    case WM_SIZE: return takeNewSize();
    case WM_MOUSEMOVE: followPointer(areaBefore); [[fallthrough]];
    case WM_KEYDOWN:
    case WM_KEYUP: return followHeldTransformKeys();
    case WM_LBUTTONDOWN:
        editor.mouseButtonState = true;
        editor.mousePressArea = editor.cursorArea;
        if (!message.repeated) // too late for a double click
            editor.thumbnailClickState = editor.selectionRectState.pickArmed = false;
        if (editor.cursorArea == areaTextures) pressThumbnail();
        keepPressForScript(ScriptButton::left);
        showCursor();
        editor.paintRequested = true;
        return;
    case WM_LBUTTONUP:
        editor.mouseButtonState = false;
        if (editor.cursorArea == areaTextures)
            editor.thumbnailClickState = std::exchange(editor.textureDragActive, false);
        showCursor();
        clickPlace = cursorPosition(windows->mainWindow);
        editor.paintRequested = true;
        return;
    case WM_RBUTTONDOWN:
        showTooltip("");
        editor.viewMouseMode = true;
        editor.rightPressArea = editor.cursorArea;
        editor.rightPressY = editor.viewMouseY;
        keepPressForScript(ScriptButton::right);
        editor.panelScrollDrag = editor.cursorArea == areaPanels;
        editor.paintRequested = true;
        return;
    case WM_RBUTTONUP: return endRightClick();
    case WM_MOUSEWHEEL: return turnWheel(message.wParam);
    case WM_ACTIVATE:
        if (!message.wParam) {
            endDrags();
            editor.keyStates = {};
            followHeldTransformKeys();
            showCursor();
        }
        editor.frameClock = {};
        editor.frameTimeStep = 1;
        return;
    case WM_COMMAND: return runCommand(CommandId(message.wParam));
    case CBN_SELCHANGE: return runListedModule(message.wParam);
    case WM_DROPFILES: return takeDroppedFiles(message.files);
    case WM_CLOSE: return askToQuit();
    case WM_DESTROY: return postQuitMessage();
    default: return;
    }
}

} // namespace korvane
