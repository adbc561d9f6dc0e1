// What the rows of the built-in panels are made of. A row names what it shows and what it sets, so
// its place in the panel means nothing:
//
//     heading("Parameters"),
//     slider("Div", 0, 100, editor.metaballDivisions),
//     buttons(PANEL_OBJ, {{"Center", CommandId::center, "center.png"}}),
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "view/panels/panel.h"

namespace korvane {

PanelItem separator();
PanelItem heading(std::string_view text);

// A text that does not change, or a function that is asked for each picture. Without an answer the
// last one stays.
struct PanelText {
    std::string first;
    std::function<std::optional<std::string>()> now;

    PanelText(const char* text) : first(text) {}
    template <class Tells>
    requires std::is_invocable_v<Tells> PanelText(Tells tells) : now(tells) {}
};
PanelItem text(PanelText shown);
PanelItem centredText(PanelText shown);

// A variable that outlives the panels, or two functions in its place.
struct PanelValue {
    std::function<int()> get;
    std::function<void(int)> set;

    PanelValue(std::function<int()> read, std::function<void(int)> write)
        : get(std::move(read)), set(std::move(write)) {}
    template <class Value>
    requires std::is_arithmetic_v<Value> PanelValue(Value& own)
        : get([&own] { return static_cast<int>(own); }),
          set([&own](int value) { own = static_cast<Value>(value); }) {}
};

// A number that does not change, or a function that is asked for each picture.
struct PanelLimit {
    std::function<int()> now;

    PanelLimit(int fixed) : now([fixed] { return fixed; }) {}
    template <class Tells>
    requires std::is_invocable_v<Tells> PanelLimit(Tells tells) : now(tells) {}
};
// There is room for a name of four letters.
PanelItem slider(std::string_view name, int lowest, PanelLimit highest, PanelValue value);

// For a value of the scene: `set` gets what the user has dragged it to when he lets it go, as one
// step of Undo. Nothing happens while the scene plays.
PanelItem editingSlider(std::string_view name, int lowest, PanelLimit highest,
                        std::function<int()> get, const char* action,
                        std::function<Result<void>(int)> set);

// What the slider shows, which is ahead of the scene while it is dragged.
std::function<int()> valueOf(PanelItem slider);

// Shows the caption that holds now: the first for 0, the second for 1.
PanelItem choice(std::string_view captions, PanelValue value, int drawing = PANEL_VOID,
                 std::array<std::string, 3> icons = {});

// One to three to a row. They are enabled by the modes of `drawing`.
struct PanelButton {
    std::string caption;
    PanelAction action;
    std::string icon{};
};
PanelItem buttons(int drawing, const std::vector<PanelButton>& row);

// The same, with a mark. A button whose `isOn` has no answer keeps its mark.
struct PanelCheck {
    std::string caption;
    PanelAction action;
    std::function<std::optional<bool>()> isOn;
    std::string icon{};
};
PanelItem checkButtons(int drawing, const std::vector<PanelCheck>& row);

// What buttons do that have no command.
PanelHandler edits(const char* action, std::function<Result<void>()> run,
                   const char* hint = nullptr);
PanelHandler tries(std::function<Result<void>()> run, const char* hint); // is not undone
PanelHandler sets(std::function<void()> run);                            // nor can it fail
PanelHandler repeated(PanelHandler handler);

} // namespace korvane
