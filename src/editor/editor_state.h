// What the rooms of the editor tell each other: the selection, the modes, the pointer and the keys,
// and what one asks of another. Only the main thread uses it.
//
//     if (editor.addedObjectMode) ...
//     editor.paintRequested = true;
#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/object.h"
#include "editor/command_id.h"
#include "editor/frame_clock.h"
#include "platform/window.h"

namespace korvane {

// No tool moves a texture in a plane.
enum MappingTranslation {
    translatesInPicture = -1,
    translatesInPlaneX = 1,
    translatesInPlaneY,
    translatesInPlaneZ
};
// What the next click on a pivot node does with it and the current one.
enum class BoneLinkRequest { none, create, remove };

struct SelectionState {
    // Numbers in the list that is edited: the added objects in `addedObjectMode`, the vegetals in
    // `vegetalEditMode`, else the world objects. -1 none.
    int currentObjectIndex = -1;
    int secondObjectIndex = -1; // of commands that need two; the one that was current before
    bool addedObjectMode = false;
    bool vegetalEditMode = false;
    bool multipleSelectionMode = false; // which ones says `selected` of each object
    int currentLightIndex = -1;
    int pickedBoneId = -1;
    int boneLinkCursor = -1; // the current pivot node
    BoneLinkRequest boneLinkRequest = BoneLinkRequest::none;
    int currentBoneKey = 0;

    int newVegetal = -1; // the one that was made last; it is current when plants are edited next

    // What was selected among the world objects when the added ones took over.
    int savedWorldCurrentIndex = 0, savedWorldSecondIndex = 0;
};

struct DrawLimit {
    float height = 0;
    int selector = 0; // 0 off; n hides what is above, but not world object n - 1; -n what is below
};

// What they shut out, and what the user can do meanwhile, says `editor/edit_modes.h`.
struct EditModes {
    bool faceSelectionMode = false;
    bool vertexSelectionMode = false;
    bool faceCreationMode = false;
    bool lightEditMode = false;
    bool bonesEditMode = false;
    bool lightSetMode = false; // a click places a light
    bool poseVegetalMode = false, poseAddedMode = false;
    int poseVegetalIndex = -1;               // what they place copies of
    std::unique_ptr<Object> poseAddedObject; // null none
    bool texturePaintingMode = false;
    bool paintTargetBump = false; // else the texture is painted
    int brushRadius = 16;         // texels, 1 to 64
    float brushStrength = 1;      // 0 to 1
    int lastPaintedBumpSlot = -1;
    bool mappingViewShown = false;
    int curveMode = 0, stretchMode = 0; // 0 off, ±1 to ±3 the axis x, y, z and the direction
    uint32_t modesWithoutWord = 0;      // bits of those that have no flag here
    int translationMappingMode = 0;     // the texture is dragged: a `MappingTranslation`
    bool rotationMappingMode = false;   // so it turns
    bool scalingMappingMode = false;    // no tool sets this
    bool editToolOption = false;        // the selection stays within what was selected before
    uint32_t vertexUndoCounter = 0;     // 0: the next change of vertices stores the whole object
    bool worldCreationOverride = false; // a drawn shape is made although added objects are edited

    bool booleanGhosts = true;  // the pieces of a boolean keep the solids that they were cut from
    bool exactBooleans = false; // kept for its word and its box: all booleans are exact

    int metaballDivisions = 25;

    // What the view shows.
    bool emptyObjectsVisible = true, exteriorObjectsVisible = true;
    bool cullInSelection = false;
    DrawLimit drawLimit;
    bool bonesDisplaySwitch = true;
    bool wireframeMode = false;
    bool gridVisible = true;
    bool shadowsEnabled = true;
    bool actionListShown = false;
    std::array<float, 2> uvRangeMin{0, 0}, uvRangeMax{1, 1}; // of the mapping view
};

// A finished lighting becomes idle when its dialog has seen it.
enum LightingPhase { lightingFinished = -1, lightingIdle, lightingRunning };

constexpr int cameraFullTurn = 4096;

// Angles are `cameraFullTurn` to a turn, neither wrapped nor limited. Up is -y, so a negative pitch
// looks from above.
struct ViewCamera {
    int cameraYaw = 512;
    int cameraPitch = -128;
    float cameraDistance = 15;
    Vec3 cameraEye, cameraTarget;
    Vec3 cameraItemPosition;   // of the item that the camera circles
    Vec3 cameraPanOffset;      // from there to the target
    Matrix4 renderWorldMatrix; // the view matrix of the last picture

    // What was current when a camera key was shown. The pan offset leads from there to where that
    // key looks, and goes when something else is chosen.
    const void* itemOfCameraKey = nullptr;

    // The last pick of a multiple selection, and how far beside it the view goes on looking.
    const void* itemOfPicks = nullptr;
    Vec3 offsetOfPicks;
};

// The press and click recogniser of the mouse tool. Clear it with a press that is used elsewhere.
struct SelectionRectState {
    bool pressed = false, rightPressed = false;
    int clickCountdown = 0; // above 0 the press is still a click and not a drag
    bool pickArmed = false; // in a multiple selection the press after a click picks
};

// What the rectangle between `rubberBandStart` and the pointer is going to select.
enum class RubberBand { none, objects, vertices, faces, mapping };

// What the main window is divided into.
enum CursorArea { areaNone, areaView, areaPanels, areaTextures, areaScript };

struct InputState {
    int viewMouseX = 0, viewMouseY = 0;   // in the area under the pointer
    bool mouseButtonState = false;        // the left one; who uses a click clears it
    bool viewMouseMode = false;           // the right one
    CursorArea cursorArea = areaNone;     // under the pointer
    CursorArea mousePressArea = areaNone; // where the left button went down
    CursorArea rightPressArea = areaNone;
    int rightPressY = 0; // a drag of the panels takes it along
    int wheelState = 0;  // of the last message: -1 turned away from the user, 1 towards
    SelectionRectState selectionRectState;
    PixelPoint lastCursor{}; // as the mouse tool saw it last
    RubberBand rubberBand = RubberBand::none;
    PixelPoint rubberBandStart{};
    std::array<const Object*, 2> toolObjects{}; // the current and second one that it worked on

    std::array<bool, 256> keyStates{}; // by virtual-key code; who uses a press clears it
    int lastKeyDown = 0;
    bool lightDialogOnSpace = true;
    bool macroRecording = false;
    int recordedMessageCount = 0;

    // The strip of texture thumbnails.
    bool textureDragActive = false;
    bool thumbnailClickState = false; // one was clicked: another press on it opens the modifier
    int thumbnailTextureSlot = -1;    // of the pressed thumbnail
    int pluginTextureIndex = -1;      // the pressed thumbnail
    int thumbnailScroll = 0;          // 0 or negative
    std::vector<int> thumbnailSlots;  // the texture slot of each thumbnail
};

struct WindowState {
    bool panelsVisible = true;
    bool texturePanelVisible = false;
    bool scriptWindowShown = false;
    bool panelScrollDrag = false; // the panels are dragged with the right button
};

// What a playback shows and does. The scene's script and the animation panel set them.
struct ScriptRenderParams {
    bool drawEnvironment = true, showInfos = true, showGrid = true, executeScript = true;
    bool single = true, lights = true, objectInfos = true;
};

// What runs for a while.
struct ActivityState {
    LightingPhase lightingDone = lightingIdle;
    int lightingProgress = 0;
    int connectedAnts = 0;
    bool pluginRunning = false;
    bool animationPlayState = false;
    ScriptRenderParams scriptRenderParams;
    bool cameraRenderParam = false;   // the playback steers the camera
    bool storesFollowingKeys = false; // a stored key overwrites those after it
    bool interactionsEnabled = true;  // a scene's script may take the mouse for itself
};

// Who acts on a request clears it first, so that one made meanwhile is kept.
struct Requests {
    CommandId pendingCommand = noCommand; // runs at the next idle turn
    bool paintRequested = false;
    bool panelIconsReloadRequest = false;
    bool objectInfoRequest = false; // centre the current object and show what it is
};

struct EditorState : SelectionState,
                     EditModes,
                     ViewCamera,
                     InputState,
                     WindowState,
                     ActivityState,
                     Requests {
    std::array<std::unique_ptr<Object>, 4> primitiveParams; // the bank; null is an empty place
    std::array<std::map<int, std::array<float, 3>>, 4> bankPictures; // mean colours, by texture

    std::string viewMessageText, messageRest;
    std::chrono::steady_clock::time_point messageEnd; // showViewMessage sets all three
    std::string lastingMessage; // whenever there is no other, until who wrote it takes it back

    FrameClock frameClock;   // of the view's pictures
    float frameTimeStep = 1; // length of the last one, in sixtieths of a second

    int changeCounter = 0; // since the last automatic backup
};

inline EditorState editor;

// To the values of a fresh start.
inline void resetEditorState() { editor = EditorState(); }

// A text over the 3D view, for some seconds. Of many lines the last ones find no room there; `rest`
// then says where they stand.
void showViewMessage(const std::string& text, const std::string& rest = {});
bool isViewMessageShown();

// For the automatic backup.
void noteLastAction();

} // namespace korvane
