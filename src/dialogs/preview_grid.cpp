#include "dialogs/preview_grid.h"

#include <algorithm>

#include "render/colour.h"
#include "scene/bump_maps.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

constexpr int columns = 6, border = 4;
constexpr int chosenMargin = 25; // of the row above stays in sight
constexpr uint32_t white = 0xFFFFFF, midGrey = 0x808080, red = 0xFF0000;

uint32_t colourAt(const PixelImage& image, uint64_t x, uint64_t y) {
    const uint8_t* pixel = &image.pixels[(y * image.width + x) * image.bytesPerPixel()];
    if (image.grey) return pixel[0] * 0x010101u;
    return packRgbBytes(pixel);
}

// What cannot be loaded is a chequerboard.
std::vector<uint32_t> makeThumbnail(const Result<PixelImage>& image, uint64_t side) {
    const bool loaded = image && image->hasPixels();
    std::vector<uint32_t> pixels;
    for (uint64_t y = 0; y < side; ++y)
        for (uint64_t x = 0; x < side; ++x)
            pixels.push_back(loaded                ? colourAt(*image, x * (image->width - 1) / side,
                                                              y * (image->height - 1) / side)
                             : (x / 8 + y / 8) % 2 ? white
                                                   : midGrey);
    return pixels;
}

} // namespace

PreviewGrid::PreviewGrid(int width, int height, bool ofBumpMaps)
    : width_(width), height_(height), ofBumpMaps_(ofBumpMaps) {}

int PreviewGrid::cell() const { return width_ / columns; }

int PreviewGrid::previewThumbSize() const { return cell() - 2 * border; }

void PreviewGrid::resetPreviewGrid(const std::vector<std::string>& paths) {
    images_.clear();
    for (const std::string& path : paths) images_.push_back({path});
    scroll_ = 0;
}

bool PreviewGrid::loadPreviewImage() {
    const size_t firstInSight = size_t(scroll_ / cell()) * columns;
    for (size_t i = 0; i < images_.size(); ++i) {
        PreviewImage& image = images_[(firstInSight + i) % images_.size()];
        if (!image.pixels.empty()) continue;
        const Result<PixelImage> read =
            ofBumpMaps_ ? loadBumpMapFile(image.path) : loadImageFileByType(image.path);
        image.pixels = makeThumbnail(read, uint64_t(previewThumbSize()));
        image.refusal = read.reason();
        if (image.refusal.starts_with(image.path + ": ")) // the frame tells which one is meant
            image.refusal.erase(0, image.path.size() + 2);
        return true;
    }
    return false;
}

int PreviewGrid::rows() const { return (int(images_.size()) + columns - 1) / columns; }

void PreviewGrid::scrollBy(int pixels) {
    scroll_ = std::clamp(scroll_ + pixels, 0, std::max(0, (rows() - 1) * cell()));
}

void PreviewGrid::openAt(const std::string& path) {
    choose(path);
    if (rows() * cell() <= height_) scroll_ = 0;
}

void PreviewGrid::choose(const std::string& path) {
    chosen_ = path;
    const auto image = std::ranges::find(images_, path, &PreviewImage::path);
    if (image != images_.end())
        scroll_ = std::max(0, int(image - images_.begin()) / columns * cell() - chosenMargin);
}

std::optional<std::string> PreviewGrid::chooseAt(int pixel) {
    const int column = pixel % width_ / cell(), row = (pixel / width_ + scroll_) / cell();
    const size_t number = size_t(row * columns + column);
    if (column >= columns || number >= images_.size()) return {};
    return chosen_ = images_[number].path;
}

std::string PreviewGrid::refusalOfChosen() const {
    const auto image = std::ranges::find(images_, chosen_, &PreviewImage::path);
    return image == images_.end() ? "" : image->refusal;
}

std::vector<uint32_t> PreviewGrid::drawPreviewGrid() const {
    std::vector<uint32_t> picture(size_t(width_) * height_, white);
    const int side = previewThumbSize();
    for (int number = 0; number < int(images_.size()); ++number) {
        const PreviewImage& image = images_[size_t(number)];
        if (image.pixels.empty()) continue;
        const int left = number % columns * cell(), top = number / columns * cell() - scroll_;
        const bool chosen = image.path == chosen_;
        for (int y = std::max(0, -top); y < std::min(cell(), height_ - top); ++y)
            for (int x = 0; x < cell(); ++x) {
                const int fromEdge = std::min({x, y, cell() - 1 - x, cell() - 1 - y});
                picture[size_t(top + y) * width_ + left + x] =
                    fromEdge >= border ? image.pixels[size_t(y - border) * side + x - border]
                    : chosen           ? red
                    : fromEdge == 2    ? midGrey
                                       : white;
            }
    }
    return picture;
}

} // namespace korvane
