#include "scene/environment_maps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "render/render_modes.h"
#include "render/textures.h"
#include "scene/picture_files.h"

namespace korvane {

namespace {

uint8_t* pixelAt(PixelImage& image, int x, int y) {
    return &image.pixels[(size_t(y) * image.width + x) * 4];
}

// Sky and ground of a strip repeat its upper and lower edge. One that is a little too short for
// four squares is stretched to them.
PixelImage crossOfStrip(PixelImage& strip) {
    const int side = static_cast<int>(strip.height);
    const int64_t used = std::min<int64_t>(strip.width, 4 * side);
    PixelImage cross;
    cross.width = side * 3;
    cross.height = side * 4;
    cross.pixels.resize(size_t(cross.width) * cross.height * 4);
    const auto put = [&](int x, int y, int face, int faceX, int faceY) {
        const auto stripX = int((face * side + faceX) * used / (4 * side));
        std::copy_n(pixelAt(strip, stripX, faceY), 4, pixelAt(cross, x, y));
    };
    const int middle = 2; // the face of the strip in cell (1, 1)
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < 3 * side; ++x) {
            const int column = x % side;
            put(x, y, middle, column, 0);
            put(x, side + y, 1 + x / side, column, y);
            put(x, 2 * side + y, middle, column, side - 1);
            if (x / side == 1)
                put(x, 3 * side + y, 0, side - 1 - column, side - 1 - y);
            else
                put(x, 3 * side + y, middle, column, 0);
        }
    return cross;
}

struct CrossPoint {
    int column, row; // cell
    float u, v;      // in it
};

enum SideFace { positiveX, positiveZ, negativeX, negativeZ };

CrossPoint crossPoint(Vec3 d, int sideFace) {
    const float x = std::abs(d.x), y = std::abs(d.y), z = std::abs(d.z);
    if (y > std::max(x, z)) return {d.y >= 0 ? 0 : 2, 1, (1 + d.x / d.y) / 2, (1 - d.z / y) / 2};
    switch (sideFace) {
    case positiveX: return {1, 1, (1 - d.y / x) / 2, (1 - d.z / x) / 2};
    case positiveZ: return {1, 0, (1 - d.y / z) / 2, (1 - d.x / z) / 2};
    case negativeX: return {1, 3, (1 - d.y / x) / 2, (1 + d.z / x) / 2};
    default: return {1, 2, (1 - d.y / z) / 2, (1 - d.x / z) / 2};
    }
}

const uint8_t* pixelOfCross(const PixelImage& cross, CrossPoint p) {
    const int width = static_cast<int>(cross.width), height = static_cast<int>(cross.height);
    // The last half pixel would belong to the next square.
    const int x = std::min(int(width * p.u / 3 + 0.5f + p.column * width / 3.0f),
                           std::max(0, (p.column + 1) * width / 3 - 1));
    const int y = std::min(int(height * p.v / 4 + 0.5f + p.row * height / 4.0f),
                           std::max(0, (p.row + 1) * height / 4 - 1));
    return &cross.pixels[(size_t(y) * width + x) * 4];
}

struct PixelPair {
    int first, next;
    float share; // of the next
};

// Within one of the squares that share a side of the cross. A pixel's colour lies at its middle:
// the squares are turned against each other, and any shift would be a step where they meet.
PixelPair pixelsAround(float place, int square, int squares, int size) {
    const int begin = square * size / squares;
    const int last = std::max(begin, (square + 1) * size / squares - 1);
    const float pixels = float(last + 1 - begin);
    const float at = float(begin) + std::clamp(place * pixels - 0.5f, 0.0f, pixels - 1);
    return {int(at), std::min(int(at) + 1, last), at - std::floor(at)};
}

} // namespace

std::array<uint8_t, 3> lookupEnvironmentCross(const PixelImage& cross, Vec3 direction) {
    if (!cross.hasPixels()) return {};
    const Vec3 d = std::isnormal(lengthVec3(direction)) ? direction : Vec3{1, 0, 0};
    const SideFace side = std::abs(d.x) >= std::abs(d.z) ? (d.x >= 0 ? positiveX : negativeX)
                                                         : (d.z >= 0 ? positiveZ : negativeZ);
    const CrossPoint p = crossPoint(d, side);
    const PixelPair x = pixelsAround(p.u, p.column, 3, int(cross.width));
    const PixelPair y = pixelsAround(p.v, p.row, 4, int(cross.height));
    std::array<uint8_t, 3> colour;
    for (int k = 0; k < 3; ++k) {
        const auto inRow = [&](size_t row) {
            const uint8_t* pixels = &cross.pixels[row * cross.width * 4 + k];
            return std::lerp(float(pixels[x.first * 4]), float(pixels[x.next * 4]), x.share);
        };
        colour[k] = uint8_t(std::lerp(inRow(y.first), inRow(y.next), y.share) + 0.5f);
    }
    return colour;
}

EnvironmentMaps mapEnvironment(int size, PixelImage picture, uint8_t alpha) {
    expandGrey(picture);
    if (picture.width >= 3.5 * picture.height) picture = crossOfStrip(picture);

    struct Column {
        float x, z; // where it lies on the horizon
        int sideFace;
    };
    std::vector<Column> columns;
    for (int i = 0; i < size; ++i) {
        const double azimuth = 2 * std::numbers::pi * i / size;
        // A direction between two sides belongs to the one before.
        const int sideFace = (8 * i + size - 1) / (2 * size) % 4;
        columns.push_back({float(std::cos(azimuth)), float(std::sin(azimuth)), sideFace});
    }

    EnvironmentMaps maps;
    maps.size = size;
    maps.colour.resize(size_t(size) * size * 4);
    maps.squared.resize(maps.colour.size());
    uint8_t *colour = maps.colour.data(), *squared = maps.squared.data();
    for (int j = 0; j < size; ++j) {
        const double elevation = std::numbers::pi / 2 - j * std::numbers::pi / size;
        const float level = float(std::cos(elevation)), up = float(std::sin(elevation));
        for (int i = 0; i < size; ++i, colour += 4, squared += 4) {
            const Vec3 d{columns[i].x * level, up, columns[i].z * level};
            const uint8_t* pixel = pixelOfCross(picture, crossPoint(d, columns[i].sideFace));
            for (int k = 0; k < 3; ++k) {
                colour[k] = pixel[k];
                squared[k] = static_cast<uint8_t>(pixel[k] * pixel[k] / 256);
            }
            colour[3] = squared[3] = alpha;
        }
        // The first seam between two sides shows the texels beside it.
        if (size % 8 == 0 && std::abs(up) < level * columns[size / 8].x)
            for (Bytes* map : {&maps.colour, &maps.squared}) {
                uint8_t* seam = &(*map)[(size_t(j) * size + size / 8) * 4];
                std::copy_n(seam - 4, 4, seam);
            }
    }
    maps.cross = std::move(picture);
    return maps;
}

Result<EnvironmentMaps> buildEnvironmentMaps(int size, const std::string& path, uint8_t alpha) {
    Result<PixelImage> picture = loadImageWithAnyExtension(path);
    if (!picture) return picture.refusal();
    if (!picture->hasPixels()) return refused(path + ": the picture is empty");
    return mapEnvironment(size, *std::move(picture), alpha);
}

void uploadEnvironmentMaps(RenderDevice& device) {
    if (!device.d3dDevice) return;
    setRenderMode(device, texturesWithoutMips);
    const auto& [size, colour, squared, cross] = environmentMaps;
    createTextureFromPixels(device, alphaTexture, textureSlots::sky, size, size,
                            {colour, size, size});
    createTextureFromPixels(device, alphaTexture, textureSlots::skyWithoutScene, size, size,
                            {squared, size, size});
    setRenderMode(device, texturesWithMips); // for the textures of the scene
}

} // namespace korvane
