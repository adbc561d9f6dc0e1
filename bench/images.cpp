#include "compare.h"

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "../tests/formats/images/other_png_program.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/png.h"
#include "platform/files.h"

namespace korvane::bench {
namespace {

constexpr uint32_t side = 2048;

// A mossy wall: soft shapes of all sizes with some grain, as photographed textures have.
PixelImage makeTexture(bool hasAlpha) {
    PixelImage image;
    image.width = image.height = side;
    image.hasAlpha = hasAlpha;
    image.pixels.resize(size_t(side) * side * 4);
    uint32_t random = 1;
    for (uint32_t y = 0; y < side; ++y) {
        for (uint32_t x = 0; x < side; ++x) {
            float shape = 0;
            for (int octave = 1; octave < 7; ++octave) {
                const float f = float(1 << octave) * 0.002f;
                shape += std::sin(x * f + 3 * std::sin(y * f * 0.7f)) / float(octave);
            }
            random = random * 1664525 + 1013904223;
            const float grain = float(random >> 28) - 8;
            uint8_t* const p = &image.pixels[(size_t(y) * side + x) * 4];
            p[0] = uint8_t(120 + 25 * shape + grain);
            p[1] = uint8_t(130 + 30 * shape + grain);
            p[2] = uint8_t(90 + 20 * shape + grain);
            p[3] = hasAlpha ? uint8_t(128 + 30 * shape) : 255;
        }
    }
    return image;
}

// The rows go in as they are, with one filter for all, as ours are written.
Bytes writeWithLibpng(const PixelImage& image, int level, int filter) {
    PngStyle style;
    style.colourType = image.hasAlpha ? PNG_COLOR_TYPE_RGBA : PNG_COLOR_TYPE_RGB;
    style.level = level;
    style.filters = filter;
    return korvane::writeWithLibpng(image.width, image.height, image.pixels, style);
}

std::string kilobytes(size_t size) { return std::to_string(size / 1024) + " KB"; }

// libpng packs at the fastest level that needs no more bytes than we do.
void compareWriting(const std::string& what, const PixelImage& image, int filter,
                    const std::function<Bytes()>& ours,
                    const std::function<Bytes(const Bytes&)>& store = {}) {
    const size_t size = ours().size();
    int level = 1;
    while (level < 9 && writeWithLibpng(image, level, filter).size() > size) ++level;
    const size_t rivalSize = writeWithLibpng(image, level, filter).size();
    compare(
        what, "libpng", [&] { keep(ours().data()); },
        [&] {
            const Bytes file = writeWithLibpng(image, level, filter);
            keep(store ? store(file).data() : file.data());
        },
        kilobytes(size) + ", libpng at level " + std::to_string(level) + " " +
            kilobytes(rivalSize));
}

void compareReading(const std::string& what, const Bytes& file) {
    compare(
        what, "libpng", [&] { keep(decodePngFromMemory(file)->pixels.data()); },
        [&] { keep(readWithLibpng(file, true).data()); }, kilobytes(file.size()));
}

// Both sides read a file; the tool also writes one, uncompressed. Skipped without the tool.
void compareJpeg2000(const PixelImage& image, const std::string& folder) {
    const std::string path = folder + "/korvane-bench.j2k", pixels = folder + "/korvane-bench.ppm";
    const std::string threads = std::to_string(std::thread::hardware_concurrency());
    const std::string tool =
        "opj_decompress -threads " + threads + " -i " + path + " -o " + pixels + " >/dev/null 2>&1";
    BlockStream chunk;
    if (!writeJpeg2000Chunk(chunk, image, 15) || !writeFile(path, ByteView(chunk.bytes).subspan(4)))
        throw std::runtime_error("cannot write");
    if (std::system(tool.c_str()) == 0)
        compare(
            "read a 2048 x 2048 JPEG 2000 texture", "OpenJPEG",
            [&] { keep(readJpeg2000File(path)->pixels.data()); },
            [&] { keep(std::system(tool.c_str())); },
            kilobytes(chunk.size()) + ", " + threads +
                " threads on each side; its tool also starts and writes a file");
    std::filesystem::remove(path);
    std::filesystem::remove(pixels);
}

const Group images("images", [] {
    // Our RGB pictures hold reduced colours, so both sides start from these.
    const Bytes rgbFile = encodePngRgbToMemory(PngFilter::up, makeTexture(false));
    const PixelImage rgb = *decodePngFromMemory(rgbFile);
    const PixelImage rgba = makeTexture(true);

    compareReading("read a 2048 x 2048 RGB texture of ours", rgbFile);
    compareReading("read a 2048 x 2048 RGBA texture of ours", encodePngRgbaToMemory(rgba));
    compareReading("read one by libpng, RGB",
                   writeWithLibpng(makeTexture(false), 6, PNG_ALL_FILTERS));
    compareReading("read one by libpng, RGBA", writeWithLibpng(rgba, 6, PNG_ALL_FILTERS));
    compareWriting("write a 2048 x 2048 RGB texture", rgb, PNG_FILTER_UP,
                   [&] { return encodePngRgbToMemory(PngFilter::up, rgb); });
    compareWriting("write a 2048 x 2048 RGBA texture", rgba, PNG_FILTER_NONE,
                   [&] { return encodePngRgbaToMemory(rgba); });

    const std::string folder = std::filesystem::temp_directory_path();
    const std::string path = folder + "/korvane-bench.png";
    compareWriting(
        "export a 2048 x 2048 RGB picture to a file", rgb, PNG_FILTER_UP,
        [&] {
            if (!writePngFile(PngFilter::up, rgb, path)) throw std::runtime_error("cannot write");
            return *readFile(path);
        },
        [&](const Bytes& file) {
            if (!writeFile(path, file)) throw std::runtime_error("cannot write");
            return *readFile(path);
        });
    std::filesystem::remove(path);
    compareJpeg2000(rgb, folder);
});

} // namespace
} // namespace korvane::bench
