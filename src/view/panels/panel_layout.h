// Where the rows of a panel are and what stands on their buttons: the one source for drawing them
// and for finding what was clicked.
#pragma once

#include "view/panels/panel.h"

namespace korvane {

struct PanelRow {
    int offset; // below the first row
    int height; // 55 with icons, else 19
    float top(float panelTop) const { return panelTop + 24.7f + static_cast<float>(offset); }
};

struct PanelRows {
    std::vector<PanelRow> rows;
    int height = 0; // of all
};

PanelRows layOutPanelRows(const Panel& panel);

// 0 for texts, separators and sliders.
int panelButtonCount(const PanelItem& item);

// `var` of a single button, else the button's own.
int& panelButtonState(PanelItem& item, int button);

inline bool isPanelItemEnabled(const PanelItem& item, int modeMask) {
    return (item.drawing & modeMask) != 0;
}

struct ButtonText {
    std::string text;
    int width;
    int icon; // texture slot, -1 none
};

// With blanks at both sides, and more of them where an icon wants room. A switch shows the caption
// that it is at.
ButtonText panelButtonText(const Panel& panel, const PanelItem& item, int button, int blanks);

// The middle of a slider's knob.
float sliderKnob(const PanelItem& slider, float width);

} // namespace korvane
