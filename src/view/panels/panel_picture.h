// What the panel column shows. It is collected first: most paints show what is there already, and
// shapes that look alike are drawn together.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "render/bitmap_font.h"

namespace korvane {

// Counted up when the column must be drawn although it shows the same: its textures have changed,
// or the window may have lost the picture.
inline int panelPictureEdition = 0;

class PanelPicture {
public:
    // From the back to the front. Labels lie over all but the marks.
    enum Layer { background, titles, boxes, icons, marks, layerCount };

    void add(Layer layer, int texture, const ScreenRect& place, Colour colour);
    void addLabel(const BitmapFont& font, int x, int y, std::string text);
    void draw(RenderDevice& device) const;

    bool operator==(const PanelPicture& other) const = default;

private:
    void drawLayer(RenderDevice& device, Layer layer) const;

    struct Quad {
        int texture;
        std::array<float, 4> place;
        std::array<float, 3> colour;
        bool operator==(const Quad& other) const = default;
    };
    struct Label {
        const BitmapFont* font;
        int x, y;
        std::string text;
        bool operator==(const Label& other) const = default;
    };

    int edition_ = panelPictureEdition;
    std::array<std::vector<Quad>, layerCount> layers_;
    std::vector<Label> labels_;
};

} // namespace korvane
