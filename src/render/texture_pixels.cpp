#include "render/texture_pixels.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>

#include "render/colour.h"

namespace korvane {
namespace {

// A texel is a word with A, R, G, B from the top byte.
constexpr int texelBytes = 4;

void writeTexels(uint8_t* texels, const uint32_t* words, int count) {
    std::memcpy(texels, words, static_cast<size_t>(count) * texelBytes);
}

void readTexels(const uint8_t* texels, uint32_t* words, int count) {
    std::memcpy(words, texels, static_cast<size_t>(count) * texelBytes);
}

uint32_t wordOf(const uint8_t* pixel) {
    static_assert(std::endian::native == std::endian::little);
    uint32_t bytes;
    std::memcpy(&bytes, pixel, 4);
    return (bytes & 0xff00ff00) | (bytes & 0xff) << 16 | (bytes >> 16 & 0xff);
}

std::vector<uint32_t> resample(const TextureImage& image, int width, int height) {
    std::vector<uint32_t> words(static_cast<size_t>(width) * height);
    const int step = image.width * 256 / width;
    uint32_t* out = words.data();
    for (int y = 0; y < height; ++y) {
        const int row = static_cast<int>(int64_t{y} * image.height / height);
        const uint8_t* source = image.pixels.data() + static_cast<size_t>(row) * image.width * 4;
        if (step == 256) {
            for (int x = 0; x < width; ++x) out[x] = wordOf(source + x * 4);
        } else {
            for (int x = 0; x < width; ++x) out[x] = wordOf(source + (x * step >> 8) * 4);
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

// As often as the shorter side halves evenly.
int mipLevels(int width, int height) {
    const unsigned side = static_cast<unsigned>(std::min(width, height)) & ~1u;
    return side ? 1 + std::countr_zero(side) : 1;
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
    std::vector<uint32_t> words(right - left);
    for (int row = top; row < bottom; ++row) {
        const uint8_t* source =
            pixels.data() + (static_cast<size_t>(row - y) * width + (left - x)) * channels;
        if (channels == 4)
            for (size_t i = 0; i < words.size(); ++i) words[i] = wordOf(source + i * 4);
        else
            for (size_t i = 0; i < words.size(); ++i, source += 3)
                words[i] = 0xff000000 | packRgbBytes(source);
        writeTexels(texels + row * pitch + left * texelBytes, words.data(), right - left);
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
    auto texture = DeviceTexture::create(wish.width, wish.height, levels,
                                         wish.alpha ? FMT_A8R8G8B8 : FMT_X8R8G8B8);
    if (!texture) return nullptr;

    int width = wish.width, height = wish.height;
    std::vector<uint32_t> words = resample(image, width, height);
    for (int level = 0; level < levels; ++level) {
        if (level > 0) {
            words = downsampleImage2x(words, width, height);
            width /= 2;
            height /= 2;
        }
        const auto [texels, pitch] = texture->lockRect(level);
        for (int y = 0; y < height; ++y)
            writeTexels(texels + y * pitch, words.data() + static_cast<size_t>(y) * width, width);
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
    for (int y = 0; y < side; ++y) writeTexels(texels + y * pitch, row.data(), side);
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
            readTexels(larger.bytes + std::max(y, 0) * larger.pitch + firstX * texelBytes,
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
            writeTexels(smaller.bytes + y * smaller.pitch + changed.left * texelBytes, words.data(),
                        count);
        }
        texture.unlockRect(level);
    }
}

std::vector<uint8_t> readTextureToImage(DeviceTexture& texture) {
    std::vector<uint8_t> pixels;
    pixels.reserve(static_cast<size_t>(texture.width()) * texture.height() * 4);
    const LockedRect level = texture.lockRect(0);
    std::vector<uint32_t> words(texture.width());
    for (int y = 0; y < texture.height(); ++y) {
        readTexels(level.bytes + y * level.pitch, words.data(), texture.width());
        for (const uint32_t word : words)
            for (const int shift : {16, 8, 0, 24})
                pixels.push_back(static_cast<uint8_t>((word | 0xff000000) >> shift));
    }
    return pixels;
}

} // namespace korvane
