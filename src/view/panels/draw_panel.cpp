#include "view/panels/draw_panel.h"

#include <utility>

#include "editor/settings.h"
#include "view/panels/panel_icons.h"
#include "view/panels/panel_layout.h"

namespace korvane {
namespace {

constexpr Colour white{1, 1, 1};
constexpr Colour hoverFill{1, 1, 0.6f}, pressedFill{1, 0.6f, 0.6f};
constexpr Colour trackEdge{170 / 255.0f, 180 / 255.0f, 200 / 255.0f};
constexpr Colour knobShadow{140 / 255.0f, 150 / 255.0f, 170 / 255.0f};

// The user's panel colour in its shades.
struct Shades {
    Colour panel, dark, light, pale, activeFrame, disabledFill;
    bool disabledIsDark; // dark letters could not be read on it

    Shades() {
        const auto shade = [](float toWhite, float divisor) {
            const auto channel = [&](int value) {
                return (value + (255 - value) * toWhite) / divisor;
            };
            return Colour{channel(settings.panelColorR), channel(settings.panelColorG),
                          channel(settings.panelColorB)};
        };
        panel = shade(0, 255);
        dark = shade(0, 255 * 1.2f);
        light = shade(0.5f, 255);
        pale = shade(0.75f, 255);
        activeFrame = shade(0, 355);
        disabledFill = shade(0, 255 / 1.05f);
        const auto& [red, green, blue, alpha] = disabledFill;
        disabledIsDark = 0.21f * red * red + 0.72f * green * green + 0.07f * blue * blue < 0.18f;
    }
};

// The parts of one panel. Places are in pixels of the column.
class PanelPainter {
public:
    PanelPainter(PanelPicture& picture, Panel& panel, float width, int modeMask)
        : picture_(picture), panel_(panel), width_(width), modeMask_(modeMask) {}

    void drawTitle(float top) {
        const float right = width_;
        add(PanelPicture::background, 8, top + 3, right - 16, 26.7f, shades_.dark);
        add(PanelPicture::background, right - 3, top + 3, 1, 1, shades_.panel);
        picture_.add(PanelPicture::titles, panel_.titleTexture, {5, top, right - 10, 26.7f}, white);
        for (const float x : {5.0f, 6.0f, right - 6, right - 7}) fill(x, top, 1, 1, shades_.panel);
        for (const float x : {5.0f, right - 6}) fill(x, top + 1, 1, 1, shades_.panel);
        for (const float x : {7.0f, 8.0f, right - 8, right - 9}) fill(x, top, 1, 1, shades_.light);
        label(10, int(top + 1.9f), panel_.name);
        label(int(right - 15), int(top), panel_.open ? "<" : ">");
    }

    void drawBody(float top, float height) {
        add(PanelPicture::background, 8, top + 29.7f, width_ - 16, height + 2, shades_.dark);
        fill(5, top + 26.7f, width_ - 10, height + 2, white);
        fill(6, top + 26.7f, width_ - 12, height + 1, shades_.light);
    }

    void drawRow(PanelItem& item, float top, float height) {
        switch (item.type) {
        case PROP_TEXT: label(10, int(top + 2), item.name); break;
        case PROP_SEPARATOR: fill(20, top + 10, width_ - 40, 1, shades_.panel); break;
        case PROP_CSTEXT:
            fill(50, top + height - 2, width_ - 100, 1, shades_.panel);
            [[fallthrough]];
        case PROP_CTEXT: centredLabel(item.name, int(width_ / 2), int(top)); break;
        case PROP_BUTTON:
        case PROP_BUTTON_CHECK:
        case PROP_SWITCH: drawButton(item, top, height); break;
        case PROP_2BUTTONS:
        case PROP_2BUTTONS_CHECK: drawTwoButtons(item, top, height); break;
        case PROP_3BUTTONS:
        case PROP_3BUTTONS_CHECK: drawThreeButtons(item, top, height); break;
        case PROP_SLIDER: drawSlider(item, top, height); break;
        }
    }

private:
    void add(PanelPicture::Layer layer, float x, float y, float width, float height,
             Colour colour) {
        picture_.add(layer, panel_.plainTexture, {x, y, width, height}, colour);
    }
    void fill(float x, float y, float width, float height, Colour colour) {
        add(PanelPicture::boxes, x, y, width, height, colour);
    }

    void label(int x, int y, std::string text) {
        picture_.addLabel(*panel_.font, x + 1, y + 1, std::move(text));
    }
    void centredLabel(const std::string& text, int x, int y) {
        const float half = getBitmapTextWidth(*panel_.font, text) / 2.0f;
        picture_.addLabel(*panel_.font, int(x + 2 - half), y + 1, text);
    }

    void drawBox(PanelItem& item, int button, float x, float top, float width, float height) {
        const int state = panelButtonState(item, button);
        Colour frame = shades_.panel, inside = white;
        if (!isPanelItemEnabled(item, modeMask_)) {
            frame = shades_.dark;
            inside = shades_.disabledFill;
        } else if (state != 0) {
            frame = shades_.activeFrame;
            inside = state < 0 && item.type != PROP_SWITCH ? pressedFill : hoverFill;
        }
        fill(x + 1, top + 2, width, height - 2, frame);
        fill(x, top + 3, width + 2, height - 4, frame);
        fill(x + 2, top + 3, width - 2, height - 4, inside);
        fill(x + 1, top + 4, width, height - 6, inside);
    }

    // What stands on a button, below its icon when it has one.
    void drawFace(const PanelItem& item, const ButtonText& shown, float iconX, int labelX,
                  float top) {
        if (shown.icon >= 0)
            picture_.add(PanelPicture::icons, shown.icon,
                         {iconX + (shown.width - 32) / 2, top + 4, 32, 32}, white);
        const bool onDark = shades_.disabledIsDark && !isPanelItemEnabled(item, modeMask_);
        picture_.addLabel(onDark ? panelLightFont : *panel_.font, labelX + 1,
                          int(shown.icon >= 0 ? top + 34 : top + 2) + 1, shown.text);
    }

    void drawButton(PanelItem& item, float top, float height) {
        const ButtonText shown = panelButtonText(panel_, item, 0, 1);
        const float x = (width_ - (shown.width + 8)) * 0.5f;
        drawBox(item, 0, x, top, shown.width + 8, height);
        drawFace(item, shown, x + 5, int(x + 4), top);
    }

    void drawTwoButtons(PanelItem& item, float top, float height) {
        const int blanks = isPanelItemEnabled(item, modeMask_) ? 2 : 1;
        const ButtonText first = panelButtonText(panel_, item, 0, blanks);
        const ButtonText second = panelButtonText(panel_, item, 1, blanks);
        const float x = (width_ - (first.width + second.width + 22)) * 0.5f;
        drawBox(item, 0, x, top, first.width + 8, height);
        drawFace(item, first, int(x + 0.5f) + 4, int(x + 0.5f) + 4, top);
        const float next = x + first.width + 13;
        drawBox(item, 1, next, top, second.width, height);
        drawFace(item, second, int(next + 0.5f) + 1, int(next + 0.5f) + 1, top);
    }

    void drawThreeButtons(PanelItem& item, float top, float height) {
        std::array<ButtonText, 3> shown;
        int width = 10;
        for (int k = 0; k < 3; ++k) {
            shown[k] = panelButtonText(panel_, item, k, 2);
            width += shown[k].width;
        }
        float x = (width_ - width) * 0.5f;
        for (int k = 0; k < 3; ++k) {
            drawBox(item, k, x, top, shown[k].width, height);
            drawFace(item, shown[k], x + 1, int(x + 0.5f) + (k == 0 ? 1 : 2), top);
            x += shown[k].width + 5;
        }
    }

    void drawSlider(const PanelItem& item, float top, float height) {
        const bool hover = item.st3 == 1;
        const float x = sliderKnob(item, width_);
        fill(37, top + 4, width_ - 51, height - 4, trackEdge);
        fill(38, top + 5, width_ - 53, height - 6, shades_.pale);
        fill(45, top + 9, width_ - 67, 2, trackEdge);
        fill(45, top + 10, width_ - 67, 1, white);
        fill(x - 2, top + 7, 6, height - 8, knobShadow);
        fill(x - 1, top + 6, 4, height - 6, knobShadow);
        const Colour knob{0, (hover ? 130 : 160) / 255.0f, 30 / 255.0f};
        fill(x - 3, top + 6, 6, height - 8, knob);
        fill(x - 2, top + 5, 4, height - 6, knob);
        fill(x - 1, top + (height - 3) / 2 + 3, 3, 3, {0.6f, 0.6f, hover ? 0 : 0.6f});
        fill(x - 2, top + (height - 3) / 2 + 2, 3, 3, white);
        label(10, int(top + 1), item.name);
    }

    PanelPicture& picture_;
    Panel& panel_;
    const float width_;
    const int modeMask_;
    const Shades shades_;
};

void moveFade(Panel& panel, float fadeTime) {
    if (panel.fade < 0) return;
    const int rows = panel.items.count();
    const float step = rows > 0 ? fadeTime * 0.2f / rows : 2;
    panel.fade += panel.open ? step : -step;
    if (panel.fade < 0 || panel.fade > 1) panel.fade = noFade;
}

} // namespace

float drawPanel(PanelPicture& picture, Panel& panel, float width, float top, int modeMask,
                float fadeTime) {
    if (!panel.device) return top;
    for (int i = 0; i < panel.items.count(); ++i)
        for (const std::string& icon : panel.items.at(i)->icons) loadPanelIcon(panel, icon);
    const PanelRows layout = layOutPanelRows(panel);
    moveFade(panel, fadeTime);

    PanelPainter painter(picture, panel, width, modeMask);
    painter.drawTitle(top);
    const bool fades = panel.fade >= 0;
    if (!fades && !panel.open) return top + closedPanelHeight;

    const float shownHeight = fades ? layout.height * panel.fade : layout.height;
    painter.drawBody(top, shownHeight);
    int previousHeight = 19;
    for (int i = 0; i < panel.items.count(); ++i) {
        const PanelRow& row = layout.rows[i];
        if (fades) {
            // Rows with icons are counted from the top of their icons.
            const bool last = i + 1 == panel.items.count();
            const int next =
                last ? layout.height : layout.rows[i + 1].offset + 19 - layout.rows[i + 1].height;
            if (previousHeight + next >= shownHeight) break;
            previousHeight = row.height;
        }
        const float rowTop = row.top(top);
        if (rowTop + row.height >= 0 && rowTop < panel.device->height)
            painter.drawRow(*panel.items.at(i), rowTop, row.height);
    }
    return top + layout.height + 40;
}

float panelHeight(const Panel& panel) {
    return panel.open ? float(layOutPanelRows(panel).height + 40) : closedPanelHeight;
}

} // namespace korvane
