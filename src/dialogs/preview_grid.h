// Thumbnails of the pictures that a file browser lists, six in a row.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace korvane {

class PreviewGrid {
public:
    // The size of the dialog's picture. Bump maps are shown as the heights that they give.
    PreviewGrid(int width, int height, bool ofBumpMaps);

    // Other files, none of them loaded yet.
    void resetPreviewGrid(const std::vector<std::string>& paths);

    // One more, those in sight first; for each tick of the dialog. False when all are loaded.
    bool loadPreviewImage();

    // Down for positive pixels; not beyond the first and the last row.
    void scrollBy(int pixels);

    // Frames this one and brings it into sight.
    void choose(const std::string& path);
    void openAt(const std::string& path); // scrolls only when not all fit

    // Frames the one at this pixel of the picture, and tells its path.
    std::optional<std::string> chooseAt(int pixel);

    // Why the framed one cannot be shown; empty when it can, or is not loaded yet.
    std::string refusalOfChosen() const;

    // For Dialog::setPicture.
    std::vector<uint32_t> drawPreviewGrid() const;

private:
    struct PreviewImage {
        std::string path;
        std::vector<uint32_t> pixels = {}; // empty until it is loaded
        std::string refusal = {};
    };

    int cell() const;
    int rows() const;
    int previewThumbSize() const;

    int width_, height_;
    bool ofBumpMaps_;
    int scroll_ = 0;
    std::string chosen_;
    std::vector<PreviewImage> images_;
};

} // namespace korvane
