#include "view/panels/panel_layout.h"

#include <algorithm>

#include "view/panels/panel_icons.h"

namespace korvane {
namespace {

constexpr int plainRowHeight = 19, iconRowHeight = 55;
constexpr int iconButtonWidth = 64;

// A row of two buttons is cut once: what follows belongs to the second caption.
std::string_view captionPart(const PanelItem& item, int part, int parts) {
    std::string_view rest = item.name;
    for (int k = 0; k + 1 < parts; ++k) {
        const size_t end = std::min(rest.find(';'), rest.size());
        if (k == part) return rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return rest;
}

// One blank after the text, the next before it, and so on.
void padPanelLabel(const BitmapFont& font, std::string& text) {
    for (bool atEnd = true; getBitmapTextWidth(font, text) < iconButtonWidth; atEnd = !atEnd)
        text.insert(atEnd ? text.size() : 0, 1, ' ');
}

} // namespace

PanelRows layOutPanelRows(const Panel& panel) {
    PanelRows layout;
    layout.rows.reserve(panel.items.count());
    for (int i = 0; i < panel.items.count(); ++i) {
        const auto& icons = panel.items.at(i)->icons;
        const bool hasIcon = std::any_of(icons.begin(), icons.end(), [&](const std::string& name) {
            return findPanelIcon(panel, name) >= 0;
        });
        layout.rows.push_back({layout.height, hasIcon ? iconRowHeight : plainRowHeight});
        layout.height += layout.rows.back().height;
    }
    return layout;
}

int panelButtonCount(const PanelItem& item) {
    switch (item.type) {
    case PROP_BUTTON:
    case PROP_BUTTON_CHECK:
    case PROP_SWITCH: return 1;
    case PROP_2BUTTONS:
    case PROP_2BUTTONS_CHECK: return 2;
    case PROP_3BUTTONS:
    case PROP_3BUTTONS_CHECK: return 3;
    default: return 0;
    }
}

int& panelButtonState(PanelItem& item, int button) {
    if (item.type == PROP_BUTTON || item.type == PROP_BUTTON_CHECK) return item.var;
    return button == 0 ? item.st1 : button == 1 ? item.st2 : item.st3;
}

ButtonText panelButtonText(const Panel& panel, const PanelItem& item, int button, int blanks) {
    const bool isSwitch = item.type == PROP_SWITCH;
    const bool undecided = isSwitch && item.var != 0 && item.var != 1;
    const std::string margin(undecided ? 0 : blanks, ' ');
    const std::string_view caption = isSwitch ? captionPart(item, item.var == 1, 2)
                                              : captionPart(item, button, panelButtonCount(item));

    ButtonText shown{margin, 0, findPanelIcon(panel, item.icons[button])};
    shown.text.append(caption).append(margin);
    shown.width = getBitmapTextWidth(*panel.font, shown.text);
    if (shown.icon >= 0 && shown.width < iconButtonWidth) {
        padPanelLabel(*panel.font, shown.text);
        shown.width = iconButtonWidth; // not a part of a blank more, or the columns would waver
    }
    return shown;
}

float sliderKnob(const PanelItem& slider, float width) {
    if (slider.st2 <= slider.st1) return 40;
    const double low = slider.st1, high = slider.st2;
    const double value = std::clamp<double>(slider.var, low, high);
    return static_cast<float>((value - low) * (width - 60) / (high - low) + 40);
}

} // namespace korvane
