#include "scene/mapping_layout.h"

#include <algorithm>
#include <cstdlib>

#include "formats/images/png.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr int side = 1024;

struct Pixel {
    int64_t x, y;
};

// Coordinates may lie anywhere, and need not be numbers.
int64_t toPixel(float coordinate) {
    constexpr float farthest = 1e9f;
    const float pixel = coordinate * side;
    return pixel > -farthest && pixel < farthest ? int64_t(pixel) : 0;
}

// Without the end, where the next edge of the face starts.
void drawLayoutLine(Bytes& pixels, Pixel from, Pixel to) {
    const Pixel way{to.x - from.x, to.y - from.y};
    const int64_t steps = std::max(std::abs(way.x), std::abs(way.y));
    // The longer way goes a pixel a step, which tells the steps that lie inside.
    const bool steep = std::abs(way.y) > std::abs(way.x);
    const int64_t start = steep ? from.y : from.x;
    const bool forwards = (steep ? way.y : way.x) > 0;
    const int64_t first = forwards ? -start : start - (side - 1);
    const int64_t last = forwards ? side - 1 - start : start;
    for (int64_t k = std::max<int64_t>(first, 0); k <= std::min(last, steps - 1); ++k) {
        const int64_t x = from.x + k * way.x / steps, y = from.y + k * way.y / steps;
        if (x < 0 || x >= side || y < 0 || y >= side) continue;
        std::fill_n(pixels.begin() + (y * side + x) * 4, 3, uint8_t(0));
    }
}

// A pattern is black and white. What cannot be read is not ours either.
bool isPaintedOver(const std::string& name) {
    if (isLink(name) || !isRegularFile(name)) return false;
    const Result<PixelImage> image = readPngFile(name);
    if (!image || image->grey || image->hasAlpha) return true;
    for (size_t i = 0; i < image->pixels.size(); i += 4) {
        const auto [darkest, brightest] =
            std::minmax({image->pixels[i], image->pixels[i + 1], image->pixels[i + 2]});
        constexpr uint8_t white = 248; // as files of textures keep it, or brighter
        if (brightest > 0 && darkest < white) return true;
    }
    return false;
}

} // namespace

PixelImage drawMappingLayout(const Object& object) {
    PixelImage image;
    image.width = image.height = side;
    image.pixels.assign(size_t(side) * side * 4, 255);
    for (const Face& face : object.faces)
        for (int k = 0; k < 3; ++k) {
            const Vec2 a = object.corner(face, k).uv, b = object.corner(face, (k + 1) % 3).uv;
            drawLayoutLine(image.pixels, {toPixel(a.x), toPixel(a.y)},
                           {toPixel(b.x), toPixel(b.y)});
        }
    return image;
}

Result<std::string> exportMappingLayoutImage(const Object& object) {
    std::string name = "mapping.png";
    for (int number = 1; isPaintedOver(name); ++number)
        name = "mapping" + std::to_string(number) + ".png";
    // The folder may be a stranger's.
    if (isLink(name)) return refused(name + " is a link");
    if (auto written = writePngFile(PngFilter::none, drawMappingLayout(object), name); !written)
        return written.refusal();
    return name;
}

} // namespace korvane
