// The side panels: titled boxes of rows in the "User options" window, which open and close by a
// click on their marker.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/cursor_list.h"
#include "editor/command_id.h"
#include "platform/result.h"
#include "render/bitmap_font.h"

namespace korvane {

// Panel scripts know the kinds of rows by these names, and the modes below by theirs.
enum PanelItemType {
    PROP_TEXT,
    PROP_BUTTON,
    PROP_SEPARATOR,
    PROP_3BUTTONS,
    PROP_2BUTTONS,
    PROP_CTEXT,
    PROP_CSTEXT,
    PROP_BUTTON_CHECK,
    PROP_3BUTTONS_CHECK,
    PROP_2BUTTONS_CHECK,
    PROP_SLIDER,
    PROP_SWITCH,
};

// A row is enabled while its mask shares a bit with the state of the editor.
enum PanelMode {
    PANEL_OBJNULL = 1,
    PANEL_WORLD = 2,
    PANEL_ADDED = 4,
    PANEL_NKEYS = 8,
    PANEL_OBJ = 16,
    PANEL_SELPREV = 32,
    PANEL_MAPPEREDIT = 64,
    PANEL_SPRAY = 128,
    PANEL_BONES = 256,
    PANEL_NODING = 512,
    PANEL_NOTBONES = 1024,
    PANEL_SPRAYBUMP = 2048,
    PANEL_LIGHTS = 4096,
    PANEL_SELECTFACES = 8192,
    PANEL_SELECTVERTEX = 16384,
    PANEL_VOID = -1,
};

// Of a button: 0 idle, 1 under the pointer, negative while it is pressed or checked.
constexpr int buttonPressed = -10;

// What a button does that has no command. It runs once for each press, after the column is drawn,
// and its reason for a refusal is shown.
struct PanelHandler {
    std::function<Result<void>()> run{};
    const char* action = nullptr; // of those that edit the scene: the label of the undo step
    const char* hint = nullptr;   // shown when it has found nothing to do
    bool repeats = false;         // while the button is held, as a key does; all is one step
};

struct PanelAction {
    CommandId command = noCommand;
    PanelHandler handler{}; // when there is no command

    PanelAction() = default;
    PanelAction(CommandId id) : command(id) {}
    PanelAction(PanelHandler what) : handler(std::move(what)) {}
};

// One row. Rows of several buttons, and switches, have their captions in one name: "Add;Sub".
struct PanelItem {
    std::string name{};
    int type = PROP_TEXT;
    int drawing = PANEL_VOID;
    int var = 0;                        // a single button, a switch, the value of a slider
    int st1 = 0, st2 = 0, st3 = 0;      // several buttons; bounds and hover of a slider
    std::array<std::string, 3> icons{}; // file names, one for each button

    // Of built-in panels: panel_rows.h makes such rows. A user's panel has its script for all this.
    std::function<void(PanelItem&)> show{}; // writes what the row shows, before each picture
    std::function<void(int)> take{};        // gets what the user has set a slider or switch to
    std::function<void()> letGo{};          // the user has let a slider go
    std::array<PanelAction, 3> actions{};   // one for each button
};

inline bool isCheckRow(const PanelItem& item) {
    return item.type == PROP_BUTTON_CHECK || item.type == PROP_2BUTTONS_CHECK ||
           item.type == PROP_3BUTTONS_CHECK;
}

struct PanelIcon {
    std::string name;
    int texture = -1; // none when the file cannot be read
};

// A slider keeps the press that it has got, wherever the pointer goes.
struct SliderGrip {
    int row = 0, pressX = 0;
    bool follows = false; // a knob does so only when it is pulled
};

constexpr float noFade = -666;

struct Panel {
    std::string name;
    RenderDevice* device = nullptr; // without one the panel is not there
    const BitmapFont* font = nullptr;
    int titleTexture = 1, plainTexture = 0;
    bool open = false;
    float fade = 0; // the part of the rows that an opening or closing panel shows
    bool userPanel = false;
    CursorList<PanelItem> items;
    std::vector<PanelIcon> icons;
    std::optional<SliderGrip> grip;
    std::function<void()> press; // answers the left button anywhere on the open panel
};

inline CursorList<Panel> panelList; // from the top of the column on
constexpr float panelScrollStart = 20;
inline float panelScroll = panelScrollStart; // where the column begins

// A built-in panel by its title. Null when there is none, also for titles of user panels.
Panel* findPanelByName(std::string_view title);

} // namespace korvane
