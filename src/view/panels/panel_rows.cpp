#include "view/panels/panel_rows.h"

#include <memory>
#include <utility>

#include "dialogs/messages.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "view/panels/panel_layout.h"

namespace korvane {
namespace {

PanelItem textRow(PanelItemType type, PanelText shown) {
    PanelItem item{.name = std::move(shown.first), .type = type};
    if (shown.now)
        item.show = [now = std::move(shown.now)](PanelItem& row) {
            if (auto text = now()) row.name = std::move(*text);
        };
    return item;
}

std::function<void(int)> changes(PanelValue value) {
    return [value = std::move(value)](int chosen) {
        if (chosen == value.get()) return;
        value.set(chosen);
        editor.paintRequested = true;
    };
}

// One that is right keeps the pointer's mark.
void showCheck(int& buttonState, bool on) {
    if (on != (buttonState < 0)) buttonState = on ? buttonPressed : 0;
}

template <class Button>
PanelItem buttonRow(std::array<PanelItemType, 3> typeOfCount, int drawing,
                    const std::vector<Button>& row) {
    PanelItem item{.type = typeOfCount[row.size() - 1], .drawing = drawing};
    for (size_t k = 0; k < row.size(); ++k) {
        item.name += (k > 0 ? ";" : "") + row[k].caption;
        item.icons[k] = row[k].icon;
        item.actions[k] = row[k].action;
    }
    return item;
}

} // namespace

PanelItem separator() { return {.type = PROP_SEPARATOR}; }
PanelItem heading(std::string_view text) {
    return {.name = std::string(text), .type = PROP_CSTEXT};
}
PanelItem text(PanelText shown) { return textRow(PROP_TEXT, std::move(shown)); }
PanelItem centredText(PanelText shown) { return textRow(PROP_CTEXT, std::move(shown)); }

PanelItem slider(std::string_view name, int lowest, PanelLimit highest, PanelValue value) {
    PanelItem item{.name = std::string(name), .type = PROP_SLIDER, .st1 = lowest};
    item.show = [highest = std::move(highest.now), get = value.get](PanelItem& row) {
        row.var = get();
        row.st2 = highest();
    };
    item.take = changes(std::move(value));
    return item;
}

PanelItem editingSlider(std::string_view name, int lowest, PanelLimit highest,
                        std::function<int()> get, const char* action,
                        std::function<Result<void>(int)> set) {
    const auto dragged = std::make_shared<std::optional<int>>();
    PanelItem item =
        slider(name, lowest, std::move(highest),
               {[=] { return dragged->value_or(get()); }, [=](int value) { *dragged = value; }});
    item.letGo = [=] {
        const std::optional<int> value = std::exchange(*dragged, std::nullopt);
        if (!value || *value == get() || editor.animationPlayState) return;
        const Result<void> done = runUndoable(action, [&] { return set(*value); });
        if (!done.reason().empty()) showMessageDialog(done.reason());
    };
    return item;
}

std::function<int()> valueOf(PanelItem slider) {
    return [row = std::move(slider)]() mutable {
        row.show(row);
        return row.var;
    };
}

PanelItem choice(std::string_view captions, PanelValue value, int drawing,
                 std::array<std::string, 3> icons) {
    PanelItem item{.name = std::string(captions),
                   .type = PROP_SWITCH,
                   .drawing = drawing,
                   .icons = std::move(icons)};
    item.show = [get = value.get](PanelItem& row) { row.var = get(); };
    item.take = changes(std::move(value));
    return item;
}

PanelItem buttons(int drawing, const std::vector<PanelButton>& row) {
    return buttonRow({PROP_BUTTON, PROP_2BUTTONS, PROP_3BUTTONS}, drawing, row);
}

PanelItem checkButtons(int drawing, const std::vector<PanelCheck>& row) {
    PanelItem item =
        buttonRow({PROP_BUTTON_CHECK, PROP_2BUTTONS_CHECK, PROP_3BUTTONS_CHECK}, drawing, row);
    item.show = [row](PanelItem& shown) {
        for (size_t k = 0; k < row.size(); ++k)
            if (const auto on = row[k].isOn())
                showCheck(panelButtonState(shown, static_cast<int>(k)), *on);
    };
    return item;
}

PanelHandler edits(const char* action, std::function<Result<void>()> run, const char* hint) {
    return {std::move(run), action, hint};
}

PanelHandler tries(std::function<Result<void>()> run, const char* hint) {
    return {std::move(run), nullptr, hint};
}

PanelHandler sets(std::function<void()> run) {
    return {[run = std::move(run)] {
        run();
        return Result<void>();
    }};
}

PanelHandler repeated(PanelHandler handler) {
    handler.repeats = true;
    return handler;
}

} // namespace korvane
