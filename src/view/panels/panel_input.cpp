#include "view/panels/panel_input.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "editor/editor_state.h"
#include "editor/settings.h"
#include "view/panels/panel_layout.h"

namespace korvane {
namespace {

// Both ends are outside.
bool isBetween(float low, int value, float high) {
    return static_cast<int>(low) < value && value < static_cast<int>(high);
}

void handleTitleMarker(Panel& panel, float width, float top) {
    if (!editor.mouseButtonState || !isBetween(width - 25, editor.viewMouseX, width + 25) ||
        !isBetween(top - 10, editor.viewMouseY, top + 15))
        return;
    editor.mouseButtonState = false;
    panel.fade = settings.economicMode ? noFade : panel.open ? 1.0f : 0.0f;
    panel.open = !panel.open;
}

// Part 0 is a row's only button.
int itemCode(int row, int part) { return row << 8 | part; }

// Forgets the pointer, and lets a pressed push button come up again.
int settled(const PanelItem& item, int state) {
    return state >= 0 ? 0 : isCheckRow(item) ? state : state + 1;
}

// True when the button was clicked.
bool handleButton(PanelItem& item, int& state, bool underPointer) {
    state = settled(item, state);
    if (!underPointer) return false;
    if (state == 0) state = 1;
    if (!editor.mouseButtonState) return false;
    state = isCheckRow(item) && state < 0 ? 0 : buttonPressed;
    return true;
}

struct AwaitedMode {
    int modes;
    const char* text;
};
// The first counts that shares a mode with the row.
constexpr AwaitedMode awaitedModes[] = {
    {PANEL_SPRAY, "First press \"Painting and spray on objects.\" in the toolbar."},
    {PANEL_SPRAYBUMP, "First paint, and switch \"Texture\" to \"BumpMap\"."},
    {PANEL_MAPPEREDIT, "First press \"Mapping coordinates edition.\" in the toolbar."},
    {PANEL_SELECTFACES, "First press \"Select and edit faces.\" in the toolbar."},
    {PANEL_SELECTVERTEX, "First press \"Select and edit vertices.\" in the toolbar."},
    {PANEL_LIGHTS, "Needs a lamp."},
    {PANEL_SELPREV, "Needs two world objects: click one, then the other. Not in the lit view."},
    {PANEL_BONES, "Needs a world object with bones. Not in the lit view."},
    {PANEL_NODING, "Needs a world object with pivots: see \"New Pivot\". Not in the lit view."},
    {PANEL_NOTBONES, "Needs a world object without a skeleton. Not in the lit view."},
    {PANEL_OBJ, "Needs a current object. Not in the lit view."},
    {PANEL_WORLD, "Needs a current world object. Not in the lit view."},
    {PANEL_ADDED, "Needs a current added object. Not in the lit view."},
};

int handleButtons(Panel& panel, int row, float width, bool inRow) {
    constexpr int gap = 10;
    PanelItem& item = *panel.items.at(row);
    const int count = panelButtonCount(item);
    std::array<int, 3> widths{};
    int total = (count - 1) * gap;
    for (int k = 0; k < count; ++k) total += widths[k] = panelButtonText(panel, item, k, 2).width;

    int clicked = noPanelItem;
    float x = (width - total) * 0.5f;
    for (int k = 0; k < count; ++k) {
        const bool underPointer = inRow && isBetween(x, editor.viewMouseX, x + widths[k] + 2);
        if (handleButton(item, panelButtonState(item, k), underPointer))
            clicked = itemCode(row, count == 1 ? 0 : k + 1);
        x += widths[k] + gap;
    }
    return clicked;
}

int handleSwitch(Panel& panel, int row, float width, bool inRow) {
    PanelItem& item = *panel.items.at(row);
    const int textWidth = panelButtonText(panel, item, 0, 2).width;
    const float x = (width - textWidth) * 0.5f;
    item.st1 = inRow && isBetween(x, editor.viewMouseX, x + textWidth + 2);
    if (!item.st1 || !editor.mouseButtonState) return noPanelItem;
    editor.mouseButtonState = false;
    item.var = (item.var - 1) & 1;
    return itemCode(row, 0);
}

int dragSlider(Panel& panel, float width) {
    constexpr int unsteadyHand = 3; // pixels
    SliderGrip& grip = *panel.grip;
    grip.follows |= std::abs(editor.viewMouseX - grip.pressX) > unsteadyHand;
    if (!grip.follows) return noPanelItem;
    PanelItem& item = *panel.items.at(grip.row);
    const double low = item.st1, high = item.st2;
    const double value = (high - low) * (editor.viewMouseX - 40) / (width - 60) + low;
    item.var = static_cast<int>(std::max(low, std::min(value, high)));
    return itemCode(grip.row, 0);
}

int handleSlider(Panel& panel, int row, float width, bool inRow) {
    PanelItem& item = *panel.items.at(row);
    const float knob = sliderKnob(item, width);
    const int x = editor.viewMouseX;
    const bool onKnob = inRow && isBetween(knob - 8, x, knob + 8);
    item.st3 = onKnob;
    if (!editor.mouseButtonState || !(onKnob || (inRow && isBetween(40, x, width))))
        return noPanelItem;
    if (onKnob && x < knob && item.var > item.st1) --item.var;
    if (onKnob && x > knob && item.var < item.st2) ++item.var;
    // A script may have set a value that the knob cannot reach.
    if (onKnob) item.var = std::max(item.st1, std::min(item.var, item.st2));
    panel.grip = {.row = row, .pressX = x, .follows = !onKnob};
    dragSlider(panel, width);
    return itemCode(row, 0);
}

} // namespace

int handlePanelInput(Panel& panel, float width, float top, int modeMask) {
    if (!editor.mouseButtonState) panel.grip.reset();
    if (panel.grip) return dragSlider(panel, width);
    handleTitleMarker(panel, width, top);
    int clicked = noPanelItem;
    if (!panel.open) return clicked;
    const PanelRows layout = layOutPanelRows(panel);
    for (int i = 0; i < panel.items.count(); ++i) {
        PanelItem& item = *panel.items.at(i);
        if (!isPanelItemEnabled(item, modeMask)) continue;
        const float rowTop = layout.rows[i].top(top);
        const bool isSlider = item.type == PROP_SLIDER;
        const bool inRow = isBetween(rowTop + 2, editor.viewMouseY,
                                     rowTop + layout.rows[i].height + (isSlider ? 2 : 0));
        const int code = isSlider                   ? handleSlider(panel, i, width, inRow)
                         : item.type == PROP_SWITCH ? handleSwitch(panel, i, width, inRow)
                                                    : handleButtons(panel, i, width, inRow);
        if (code != noPanelItem) clicked = code;
    }
    return clicked;
}

std::string whatButtonWaitsFor(const Panel& panel, float top, int modeMask) {
    if (!panel.open) return {};
    const PanelRows layout = layOutPanelRows(panel);
    for (int i = 0; i < panel.items.count(); ++i) {
        const PanelItem& item = *panel.items.at(i);
        const float rowTop = layout.rows[i].top(top);
        if (panelButtonCount(item) == 0 || isPanelItemEnabled(item, modeMask) ||
            !isBetween(rowTop + 2, editor.viewMouseY, rowTop + layout.rows[i].height))
            continue;
        const auto awaited = std::ranges::find_if(
            awaitedModes, [&](const AwaitedMode& row) { return item.drawing & row.modes; });
        if (awaited != std::end(awaitedModes)) return awaited->text;
        return editor.addedObjectMode ? "Not while added objects are edited." : "Not in this mode.";
    }
    return {};
}

void takePointerFromPanel(Panel& panel) {
    if (!editor.mouseButtonState) panel.grip.reset();
    for (int i = 0; i < panel.items.count(); ++i) {
        PanelItem& item = *panel.items.at(i);
        if (item.type == PROP_SWITCH)
            item.st1 = 0;
        else if (item.type == PROP_SLIDER)
            item.st3 = 0;
        else
            for (int k = 0; k < panelButtonCount(item); ++k)
                panelButtonState(item, k) = settled(item, panelButtonState(item, k));
    }
}

} // namespace korvane
