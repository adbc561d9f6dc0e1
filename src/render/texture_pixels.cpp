#include "render/texture_pixels.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>

#include "render/colour.h"

namespace korvane {
namespace {

// Between picture and texture a pixel is a word with A, R, G, B from the top byte.

uint32_t wordOf(const uint8_t* pixel) {
    static_assert(std::endian::native == std::endian::little);
    uint32_t bytes;
    std::memcpy(&bytes, pixel, 4);
    return (bytes & 0xff00ff00) | (bytes & 0xff) << 16 | (bytes >> 16 & 0xff);
}

bool hasWordTexels(DeviceFormat format) { return format == FMT_A8R8G8B8 || format == FMT_X8R8G8B8; }

uint16_t packTexel16(DeviceFormat format, uint32_t word) {
    switch (format) {
    case FMT_R5G6B5:
        return static_cast<uint16_t>((word >> 8 & 0xf800) | (word >> 5 & 0x07e0) |
                                     (word >> 3 & 0x001f));
    case FMT_X1R5G5B5:
        return static_cast<uint16_t>((word >> 9 & 0x7c00) | (word >> 6 & 0x03e0) |
                                     (word >> 3 & 0x001f));
    default: // FMT_A4R4G4B4
        return static_cast<uint16_t>((word >> 16 & 0xf000) | (word >> 12 & 0x0f00) |
                                     (word >> 8 & 0x00f0) | (word >> 4 & 0x000f));
    }
}

// The bits that the format does not have stay 0.
uint32_t unpackTexel16(DeviceFormat format, uint32_t texel) {
    switch (format) {
    case FMT_R5G6B5:
        return 0xff000000 | (texel & 0xf800) << 8 | (texel & 0x07e0) << 5 | (texel & 0x001f) << 3;
    case FMT_X1R5G5B5:
        return 0xff000000 | (texel & 0x7c00) << 9 | (texel & 0x03e0) << 6 | (texel & 0x001f) << 3;
    default: // FMT_A4R4G4B4
        return (texel & 0xf000) << 16 | (texel & 0x0f00) << 12 | (texel & 0x00f0) << 8 |
               (texel & 0x000f) << 4;
    }
}

void writeTexels(DeviceFormat format, uint8_t* texels, const uint32_t* words, int count) {
    if (hasWordTexels(format)) {
        std::memcpy(texels, words, static_cast<size_t>(count) * 4);
        return;
    }
    for (int i = 0; i < count; ++i) {
        const uint16_t texel = packTexel16(format, words[i]);
        std::memcpy(texels + i * 2, &texel, 2);
    }
}

// Which of four neighbours are rounded up, by how much the format would cut off. The cells are
// (even column, even row), (even, odd), (odd, even), (odd, odd).
constexpr bool ditherPattern[5][4] = {
    {0, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 1}, {1, 1, 0, 1}, {1, 1, 1, 1}};

uint32_t dither(uint32_t word, int column, int row) {
    const int cell = (column & 1) * 2 + (row & 1);
    const auto channel = [&](int shift, uint32_t step) {
        const uint32_t value = word >> shift & 255, rest = value & (step - 1);
        const uint32_t up = ditherPattern[std::min(rest, 4u)][cell] ? step : 0;
        return std::min(value - rest + up, 255u) << shift;
    };
    return (word & 0xff000000) | channel(16, 8) | channel(8, 4) | channel(0, 8);
}

std::vector<uint32_t> resample(const TextureImage& image, int width, int height, bool dithered) {
    std::vector<uint32_t> words(static_cast<size_t>(width) * height);
    const int step = image.width * 256 / width;
    uint32_t* out = words.data();
    for (int y = 0; y < height; ++y) {
        const int row = static_cast<int>(int64_t{y} * image.height / height);
        const uint8_t* source = image.pixels.data() + static_cast<size_t>(row) * image.width * 4;
        if (step == 256 && !dithered) {
            for (int x = 0; x < width; ++x) out[x] = wordOf(source + x * 4);
        } else {
            for (int x = 0; x < width; ++x) {
                const int column = x * step >> 8;
                out[x] = wordOf(source + column * 4);
                if (dithered) out[x] = dither(out[x], column, row);
            }
        }
        out += width;
    }
    return words;
}

// A texel of the next level is half itself, half the four around it; two channels go in one sum.
uint32_t smallerTexel(uint32_t centre, uint32_t left, uint32_t right, uint32_t up, uint32_t down) {
    constexpr uint32_t channels = 0x00ff00ff;
    const auto sum = [&](int shift) {
        return ((centre >> shift & channels) * 4 + (left >> shift & channels) +
                (right >> shift & channels) + (up >> shift & channels) +
                (down >> shift & channels)) >>
                   3 &
               channels;
    };
    return sum(0) | sum(8) << 8;
}

// Each row begins one texel left of the first that is a centre.
void halveRow(const uint32_t* above, const uint32_t* row, const uint32_t* below, uint32_t* out,
              int count) {
    for (ptrdiff_t i = 0; i < count; ++i)
        out[i] = smallerTexel(row[2 * i + 1], row[2 * i], row[2 * i + 2], above[2 * i + 1],
                              below[2 * i + 1]);
}

std::vector<uint32_t> downsampleImage2x(const std::vector<uint32_t>& words, int width, int height) {
    std::vector<uint32_t> half(static_cast<size_t>(width / 2) * (height / 2));
    uint32_t* out = half.data();
    for (int y = 0; y < height / 2; ++y, out += width / 2) {
        const uint32_t* row = words.data() + static_cast<size_t>(y) * 2 * width;
        const uint32_t *above = y > 0 ? row - width : row, *below = row + width;
        out[0] = smallerTexel(row[0], row[0], row[1], above[0], below[0]);
        halveRow(above + 1, row + 1, below + 1, out + 1, width / 2 - 1);
    }
    return half;
}

void readTexels(DeviceFormat format, const uint8_t* texels, uint32_t* words, int count) {
    if (hasWordTexels(format)) {
        std::memcpy(words, texels, static_cast<size_t>(count) * 4);
        return;
    }
    for (int i = 0; i < count; ++i) {
        uint16_t texel;
        std::memcpy(&texel, texels + i * 2, 2);
        words[i] = unpackTexel16(format, texel);
    }
}

// As often as the shorter side halves evenly.
int mipLevels(int width, int height) {
    const unsigned side = static_cast<unsigned>(std::min(width, height)) & ~1u;
    return side ? 1 + std::countr_zero(side) : 1;
}

std::span<const DeviceFormat> formatsFor(const TextureWish& wish) {
    static constexpr DeviceFormat wide[]{FMT_X8R8G8B8, FMT_A8R8G8B8};
    static constexpr DeviceFormat narrow[]{FMT_R5G6B5, FMT_X1R5G5B5, FMT_A4R4G4B4};
    const std::span<const DeviceFormat> formats =
        wish.sixteenBits ? std::span<const DeviceFormat>(narrow) : wide;
    return wish.alpha ? formats.last(1) : formats; // the last of each has alpha
}

void copyImage(DeviceTexture& texture, int x, int y, int width, int height, PixelView pixels,
               int channels) {
    const int left = std::max(x, 0), top = std::max(y, 0);
    const int right = std::min(x + width, texture.width()),
              bottom = std::min(y + height, texture.height());
    if (left >= right || top >= bottom ||
        pixels.size() < static_cast<size_t>(width) * height * channels)
        return;

    const auto [texels, pitch] = texture.lockRect(0);
    const int texelBytes = hasWordTexels(texture.format()) ? 4 : 2;
    std::vector<uint32_t> words(right - left);
    for (int row = top; row < bottom; ++row) {
        const uint8_t* source =
            pixels.data() + (static_cast<size_t>(row - y) * width + (left - x)) * channels;
        if (channels == 4)
            for (size_t i = 0; i < words.size(); ++i) words[i] = wordOf(source + i * 4);
        else
            for (size_t i = 0; i < words.size(); ++i, source += 3)
                words[i] = 0xff000000 | packRgbBytes(source);
        writeTexels(texture.format(), texels + row * pitch + left * texelBytes, words.data(),
                    right - left);
    }
    texture.addDirtyRect({left, top, right, bottom});
}

} // namespace

std::shared_ptr<DeviceTexture> createTextureOfImage(const TextureWish& wish,
                                                    const TextureImage& image) {
    if (wish.width < 1 || wish.height < 1 || image.width < 1 || image.height < 1 ||
        image.pixels.size() < static_cast<size_t>(image.width) * image.height * 4)
        return nullptr;

    const int levels = wish.mipChain ? mipLevels(wish.width, wish.height) : 1;
    std::shared_ptr<DeviceTexture> texture;
    for (const DeviceFormat format : formatsFor(wish))
        if ((texture = DeviceTexture::create(wish.width, wish.height, levels, format))) break;
    if (!texture) return nullptr;

    int width = wish.width, height = wish.height;
    std::vector<uint32_t> words = resample(image, width, height, wish.dither && wish.sixteenBits);
    for (int level = 0; level < levels; ++level) {
        if (level > 0) {
            words = downsampleImage2x(words, width, height);
            width /= 2;
            height /= 2;
        }
        const auto [texels, pitch] = texture->lockRect(level);
        for (int y = 0; y < height; ++y)
            writeTexels(texture->format(), texels + y * pitch,
                        words.data() + static_cast<size_t>(y) * width, width);
        texture->unlockRect(level);
    }
    return texture;
}

std::shared_ptr<DeviceTexture> createSolidTexture(uint32_t colour) {
    constexpr int side = 16;
    auto texture = DeviceTexture::create(side, side, 1, FMT_X8R8G8B8);
    if (!texture) return nullptr;
    const std::vector<uint32_t> row(side, colour);
    const auto [texels, pitch] = texture->lockRect(0);
    for (int y = 0; y < side; ++y)
        writeTexels(texture->format(), texels + y * pitch, row.data(), side);
    texture->unlockRect(0);
    return texture;
}

void copyImageToTextureRGB(DeviceTexture& texture, int x, int y, int width, int height,
                           PixelView pixels) {
    copyImage(texture, x, y, width, height, pixels, 3);
}

void copyImageToTextureRGBA(DeviceTexture& texture, int x, int y, int width, int height,
                            PixelView pixels) {
    copyImage(texture, x, y, width, height, pixels, 4);
}

void renewSmallerLevels(DeviceTexture& texture, TexelRect changed) {
    const DeviceFormat format = texture.format();
    const int texelBytes = hasWordTexels(format) ? 4 : 2;
    std::vector<uint32_t> above, row, below, words;
    for (int level = 1; level < mipLevels(texture.width(), texture.height()); ++level) {
        changed = {changed.left / 2, changed.top / 2,
                   std::min(changed.right / 2 + 1, texture.width() >> level),
                   std::min(changed.bottom / 2 + 1, texture.height() >> level)};
        const LockedRect larger = texture.lockRect(level - 1), smaller = texture.lockRect(level);
        const int count = changed.right - changed.left;
        if (count <= 0) return;

        // Beyond the left and the upper edge the edge is repeated.
        const int missing = changed.left == 0, firstX = 2 * changed.left - 1 + missing;
        const auto read = [&](int y, std::vector<uint32_t>& into) {
            into.resize(2 * size_t(count) + 1);
            readTexels(format, larger.bytes + std::max(y, 0) * larger.pitch + firstX * texelBytes,
                       &into[missing], int(into.size()) - missing);
            into[0] = into[missing];
        };
        words.resize(count);
        read(2 * changed.top - 1, below);
        for (int y = changed.top; y < changed.bottom; ++y) {
            above.swap(below);
            read(2 * y, row);
            read(2 * y + 1, below);
            halveRow(above.data(), row.data(), below.data(), words.data(), count);
            writeTexels(format, smaller.bytes + y * smaller.pitch + changed.left * texelBytes,
                        words.data(), count);
        }
        texture.unlockRect(level);
    }
}

std::vector<uint8_t> readTextureToImage(DeviceTexture& texture) {
    std::vector<uint8_t> pixels;
    pixels.reserve(static_cast<size_t>(texture.width()) * texture.height() * 4);
    const LockedRect level = texture.lockRect(0);
    const uint32_t opaque = hasWordTexels(texture.format()) ? 0xff000000 : 0;
    std::vector<uint32_t> words(texture.width());
    for (int y = 0; y < texture.height(); ++y) {
        readTexels(texture.format(), level.bytes + y * level.pitch, words.data(), texture.width());
        for (const uint32_t word : words)
            for (const int shift : {16, 8, 0, 24})
                pixels.push_back(static_cast<uint8_t>((word | opaque) >> shift));
    }
    return pixels;
}

} // namespace korvane
