#include "view/panels/panel_column.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>

#include "dialogs/messages.h"
#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/repeat_clock.h"
#include "platform/plain_text.h"
#include "platform/tooltip.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/scene.h"
#include "view/panels/draw_panel.h"
#include "view/panels/panel_images.h"
#include "view/panels/panel_input.h"
#include "view/panels/panel_layout.h"
#include "view/panels/user_panels.h"

namespace korvane {
namespace {

constexpr float columnWidth = 282.75f;
constexpr float longestStep = 3; // after a pause a fade goes on, it does not jump

bool isPointerOverColumn() { return editor.cursorArea == areaPanels; }

constexpr int moreBelowHeight = 14; // of the strip with arrows at the lower edge
bool isMoreBelowMarked = false;     // in the last picture

const Panel* panelOfHeldSlider() {
    for (int i = 0; i < panelList.count(); ++i)
        if (panelList.at(i)->grip) return panelList.at(i);
    return nullptr;
}

// It covers the row that lies there.
bool isPointerOnArrows() {
    return isMoreBelowMarked && isPointerOverColumn() && !panelOfHeldSlider() &&
           editor.viewMouseY >= panelRenderDevice.height - moreBelowHeight;
}

bool hasPointer(const Panel& panel) {
    const Panel* held = panelOfHeldSlider();
    return isPointerOverColumn() && (held ? held == &panel : !isPointerOnArrows());
}

bool isButtonComingUp(const PanelItem& item) {
    return (item.type == PROP_BUTTON && item.var < 0) ||
           (item.type == PROP_2BUTTONS && std::min(item.st1, item.st2) < 0) ||
           (item.type == PROP_3BUTTONS && std::min({item.st1, item.st2, item.st3}) < 0);
}

void showValues(Panel& panel) {
    if (!panel.open) return;
    for (int i = 0; i < panel.items.count(); ++i)
        if (PanelItem& row = *panel.items.at(i); row.show) row.show(row);
}

// What the row of a slider does that was held until now.
std::function<void()> releasedSlider() {
    for (int i = 0; i < panelList.count() && !editor.mouseButtonState; ++i)
        if (const Panel& panel = *panelList.at(i); panel.grip)
            return panel.items.at(panel.grip->row)->letGo;
    return {};
}

// Of the left button, from its press on a row to its release.
struct HeldPress {
    UndoableCommand step;
    RepeatClock clock{std::chrono::milliseconds(400), std::chrono::milliseconds(50)};
};
std::optional<HeldPress> heldPress;

void runHandler(const PanelHandler& handler) {
    if (!handler.repeats) editor.mouseButtonState = false;
    if (handler.action && editor.animationPlayState) {
        editor.mouseButtonState = false;
        return showAnimationBusyMessage();
    }
    if (!heldPress) heldPress = {beginUndoableCommand(handler.action ? handler.action : "")};
    if (handler.repeats && !heldPress->clock.isDue()) return;
    if (handler.action) endDrags();
    const auto messageBefore = editor.messageEnd;
    const Result<void> done = UndoableCommand(heldPress->step).run(handler.run);
    editor.paintRequested = true;
    if (done) {
        const std::string remarks = takeRemarks();
        if (handler.action && editor.messageEnd == messageBefore)
            showViewMessage(convertToUpperCase(handler.action) +
                            (remarks.empty() ? "" : '\n' + remarks));
        return;
    }
    if (done.reason().empty()) {
        if (handler.hint) showViewMessage(handler.hint);
        return;
    }
    editor.mouseButtonState = false;
    showMessageDialog(done.reason());
}

// Commands run once for each press, after the paint.
void runPanelAction(Panel& panel, int code) {
    if (panel.userPanel) return runUserPanelItemScript(code, panel);
    const PanelItem& item = *panel.items.at(code >> 8);
    if (item.take) return item.take(item.var);
    const PanelAction& action = item.actions[std::max((code & 255) - 1, 0)];
    if (action.handler.run) return runHandler(action.handler);
    if (action.command == noCommand) return;
    editor.pendingCommand = action.command;
    editor.mouseButtonState = false;
}

float columnHeight() {
    float height = 0;
    for (int i = 0; i < panelList.count(); ++i)
        if (const Panel& panel = *panelList.at(i); panel.device) height += panelHeight(panel);
    return height;
}

// Where the column begins when its end is just in sight.
float lastScroll() {
    return std::min(panelScrollStart, float(panelRenderDevice.height) - columnHeight());
}

void dragColumn() {
    if (!editor.panelScrollDrag) return;
    if (isPointerOverColumn()) {
        panelScroll += static_cast<float>(editor.viewMouseY - editor.rightPressY);
        panelScroll = std::min(panelScroll, panelScrollStart);
        editor.rightPressY = editor.viewMouseY;
    }
    editor.panelScrollDrag = editor.viewMouseMode;
    // Let go out of sight, nothing would tell where the panels are.
    const bool isInSight = panelScroll + columnHeight() >= closedPanelHeight;
    if (!editor.panelScrollDrag && !isInSight) panelScroll = lastScroll();
}

// The panels above come back into sight once there is room for all.
void returnColumn() {
    if (lastScroll() == panelScrollStart) panelScroll = panelScrollStart;
}

// Arrows at the lower edge: more panels follow.
void markMoreBelow(PanelPicture& picture) {
    constexpr int plain = 0, arrowHeight = 6;
    constexpr Colour paper{1, 1, 1}, ink{0.25f, 0.25f, 0.25f};
    const float top = float(panelRenderDevice.height - moreBelowHeight);
    picture.add(PanelPicture::marks, plain,
                {0, top, float(panelRenderDevice.width), moreBelowHeight}, paper);
    for (const float middle : {columnWidth / 4, columnWidth / 2, columnWidth * 3 / 4})
        for (int row = 0; row < arrowHeight; ++row) {
            const float half = float(arrowHeight - row);
            picture.add(PanelPicture::marks, plain,
                        {std::round(middle) - half, top + 4 + float(row), 2 * half, 1}, ink);
        }
}

void showPicture(const PanelPicture& picture) {
    RenderDevice& device = panelRenderDevice;
    static PanelPicture shown;
    if (picture == shown) return;
    shown = {};
    if (!beginRenderFrame(device)) return;
    setRenderMode(device, depthOn);
    clearFrame(device);
    device.nearPlane = 0.1f;
    device.farPlane = 50;
    setPerspectiveProjection(device);
    setRenderMode(device, depthOff);
    picture.draw(device);
    endRenderFrame(device);
    presentRenderFrame(device);
    shown = picture;
}

struct Click {
    Panel* panel;
    int code;
};

} // namespace

int panelModeMask() {
    int mask = PANEL_OBJNULL;
    if (const SceneObject* current = currentObject(); current && !theScene.lightingShown) {
        if (editor.addedObjectMode) {
            mask = PANEL_OBJ | PANEL_ADDED;
        } else {
            mask = PANEL_OBJ | PANEL_WORLD | (current->skeleton ? PANEL_BONES : PANEL_NOTBONES);
            if (!current->boneNodes.empty()) mask |= PANEL_NODING;
            if (const SceneObject* second = secondObject(); second && second != current)
                mask |= PANEL_SELPREV;
        }
    }
    if (!theScene.lights.empty()) mask |= PANEL_LIGHTS;
    if (editor.faceSelectionMode) mask |= PANEL_SELECTFACES;
    if (editor.vertexSelectionMode) mask |= PANEL_SELECTVERTEX;
    if (editor.mappingViewShown) mask |= PANEL_MAPPEREDIT;
    if (editor.texturePaintingMode) mask |= PANEL_SPRAY;
    if (editor.texturePaintingMode && editor.paintTargetBump) mask |= PANEL_SPRAYBUMP;
    return mask;
}

void scrollPanelColumn(float distance) {
    // A drag may have left the column higher than that.
    const float highest = std::min(lastScroll(), panelScroll);
    panelScroll = std::clamp(panelScroll + distance, highest, panelScrollStart);
    editor.paintRequested = true;
}

void paintPanelColumn() {
    dragColumn();

    // A drag that began elsewhere presses nothing here.
    const bool pressElsewhere = editor.mousePressArea != areaPanels && editor.mouseButtonState;
    if (pressElsewhere) editor.mouseButtonState = false;
    const std::function<void()> letGo = releasedSlider();
    if (editor.mouseButtonState && isPointerOnArrows()) {
        editor.mouseButtonState = false;
        scrollPanelColumn(-float(panelRenderDevice.height) / 2);
    }

    PanelPicture picture;
    picture.add(PanelPicture::background, panelBackgroundSlot,
                {0, 0, static_cast<float>(panelRenderDevice.width),
                 static_cast<float>(panelRenderDevice.height)},
                {});
    const int modeMask = panelModeMask();
    const float fadeTime = std::min(editor.frameTimeStep, longestStep) * 10;
    std::optional<Click> click;
    std::string tip;
    bool hasClosed = false;
    float top = panelScroll;
    for (int i = 0; i < panelList.count(); ++i) {
        Panel& panel = *panelList.at(i);
        if (!panel.device) continue;
        const float panelTop = top;
        showValues(panel);
        if (hasPointer(panel)) {
            const bool wasOpen = panel.open;
            const int code = handlePanelInput(panel, columnWidth, panelTop, modeMask);
            if (code != noPanelItem) click = {&panel, code};
            if (!wasOpen) showValues(panel);
            tip += whatButtonWaitsFor(panel, panelTop, modeMask);
            hasClosed |= wasOpen && !panel.open;
        } else {
            takePointerFromPanel(panel);
        }
        top = drawPanel(picture, panel, columnWidth, panelTop, modeMask, fadeTime);
        if (panel.press && panel.open && hasPointer(panel) && editor.mouseButtonState &&
            editor.viewMouseY >= panelTop && editor.viewMouseY < top)
            panel.press();
    }
    isMoreBelowMarked = top > float(panelRenderDevice.height);
    if (isMoreBelowMarked) markMoreBelow(picture);
    showPicture(picture);
    if (panelRenderDevice.window) setAreaTip(*panelRenderDevice.window, tip);
    if (hasClosed) returnColumn();

    // What a row does may show a message, and that paints.
    if (letGo) {
        letGo();
        editor.paintRequested = true;
    }
    if (click) runPanelAction(*click->panel, click->code);
    if (!editor.mouseButtonState) {
        heldPress.reset();
        endUserPanelPress();
    }
    if (pressElsewhere) editor.mouseButtonState = true;
}

bool panelsAreMoving() {
    if (!editor.panelsVisible || editor.lightingDone != lightingIdle) return false;
    const int modeMask = panelModeMask();
    for (int i = 0; i < panelList.count(); ++i) {
        const Panel& panel = *panelList.at(i);
        if (!panel.device) continue;
        if (panel.fade >= 0) return true;
        if (!panel.open) continue;
        for (int row = 0; row < panel.items.count(); ++row) {
            const PanelItem& item = *panel.items.at(row);
            if (isButtonComingUp(item) && isPanelItemEnabled(item, modeMask)) return true;
        }
    }
    return false;
}

} // namespace korvane
