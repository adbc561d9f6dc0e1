#include "view/window_capture.h"

#include <algorithm>
#include <cstdio>

#include "formats/images/png.h"
#include "platform/files.h"
#include "platform/window.h"

namespace korvane {
namespace {

constexpr int captureMargin = 5;
constexpr int thumbnailShrink = 6, maxThumbnailWidth = 160;

PixelImage resample(const WindowPicture& from, int margin, int width, int height) {
    const int64_t innerWidth = from.width - 2 * margin, innerHeight = from.height - 2 * margin;
    PixelImage image;
    if (innerWidth <= 0 || innerHeight <= 0 || width <= 0 || height <= 0) return image;
    image.width = uint32_t(width);
    image.height = uint32_t(height);
    image.pixels.resize(size_t(width) * height * 4);
    uint8_t* to = image.pixels.data();
    for (int y = 0; y < height; ++y) {
        const uint32_t* row = &from.pixels[size_t(margin + y * innerHeight / height) * from.width];
        for (int x = 0; x < width; ++x) {
            const uint32_t pixel = row[margin + x * innerWidth / width];
            *to++ = uint8_t(pixel >> 16);
            *to++ = uint8_t(pixel >> 8);
            *to++ = uint8_t(pixel);
            *to++ = 255;
        }
    }
    return image;
}

std::string freeScreenshotPath(const std::string& folder) {
    for (int number = 0;; ++number) {
        char name[32];
        std::snprintf(name, sizeof name, "/screenshot%04d.png", number);
        if (!findPath(folder + name)) return folder + name;
    }
}

} // namespace

PixelImage captureWindowImage(const Window& window, int width, int height) {
    return resample(window.picture(), captureMargin, width, height);
}

Bytes makeSaveThumbnail(const Window& view) {
    const PixelSize size = view.size();
    const int width = std::min(size.width / thumbnailShrink, maxThumbnailWidth);
    if (width == 0) return {};
    return encodePngRgbToMemory(PngFilter::up,
                                captureWindowImage(view, width, width * size.height / size.width));
}

Result<std::string> saveScreenshot(const Window& window, const std::string& folder) {
    if (const auto made = makeFolder(folder); !made) return made.refusal();
    const WindowPicture shown = window.grab();
    const std::string path = freeScreenshotPath(folder);
    const auto written = writePngFileFast(
        PngFilter::up, resample(shown, 0, shown.width, shown.height), path, PngColours::forPeople);
    if (!written) return written.refusal();
    return path;
}

} // namespace korvane
