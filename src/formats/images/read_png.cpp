#include "formats/images/png.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <string_view>

#include "formats/compression/block_stream.h"
#include "formats/compression/deflate.h"
#include "formats/images/alpha_rule.h"
#include "formats/images/checksums.h"
#include "formats/images/image_file.h"
#include "formats/images/png_filters.h"

namespace korvane {
namespace {

enum ColourType : uint8_t { greyPixels = 0, rgbPixels = 2, palettePixels = 3, rgbaPixels = 6 };

struct Header {
    uint32_t width = 0, height = 0;
    ColourType colourType = greyPixels;
    bool interlaced = false;

    uint32_t channels() const {
        return colourType == rgbaPixels ? 4 : colourType == rgbPixels ? 3 : 1;
    }
};

struct Chunk {
    std::string_view type;
    ByteView data;
    bool intact = false; // the checksum is right
};

Chunk readChunk(BlockStreamReader& in) {
    const size_t length = readBlockStreamU32BigEndian(in);
    const ByteView typeAndData = readBlockStreamBytes(in, 4 + length);
    const uint32_t checksum = readBlockStreamU32BigEndian(in);
    if (in.failed) return {};
    return {{reinterpret_cast<const char*>(typeAndData.data()), 4},
            typeAndData.subspan(4),
            crc32(typeAndData) == checksum};
}

Result<Header> readHeader(BlockStreamReader& in) {
    constexpr std::array<uint8_t, 8> signature = {137, 80, 78, 71, 13, 10, 26, 10};
    const ByteView start = readBlockStreamBytes(in, signature.size());
    if (!std::equal(start.begin(), start.end(), signature.begin(), signature.end()))
        return refused("not a PNG picture");
    const Chunk chunk = readChunk(in);
    if (chunk.type != "IHDR" || chunk.data.size() != 13 || !chunk.intact)
        return refused("the header of the PNG picture is damaged");

    BlockStreamReader fields{chunk.data};
    Header header;
    header.width = readBlockStreamU32BigEndian(fields);
    header.height = readBlockStreamU32BigEndian(fields);
    const uint8_t depth = readBlockStreamU8(fields);
    const uint8_t colourType = readBlockStreamU8(fields);
    const uint8_t compression = readBlockStreamU8(fields);
    const uint8_t filter = readBlockStreamU8(fields);
    const uint8_t interlace = readBlockStreamU8(fields);

    if (colourType == 4)
        return refused("grey PNG pictures with alpha are not read. Save this one in true colour");
    if (colourType != greyPixels && colourType != rgbPixels && colourType != palettePixels &&
        colourType != rgbaPixels)
        return refused("unknown PNG colour type " + std::to_string(colourType));
    if (depth != 8)
        return refused(
            "PNG pictures need 8 bits a channel, not " + std::to_string(depth) +
            ". Save this one in true colour with 8 bits"); // also when it has few colours
    if (compression != 0 || filter != 0 || interlace > 1)
        return refused("unknown kind of PNG picture");
    if (header.width == 0 || header.height == 0) return refused("the PNG picture is empty");
    if (uint64_t(header.width) * header.height > maxImagePixels)
        return refused("the PNG picture is too large");
    header.colourType = ColourType(colourType);
    header.interlaced = interlace == 1;
    return header;
}

uint32_t toRgba(const uint8_t* rgb, uint8_t alpha) {
    return uint32_t(rgb[0] | rgb[1] << 8 | rgb[2] << 16) | uint32_t(alpha) << 24;
}

uint32_t greyToRgba(uint8_t value) { return value * 0x010101u | 0xFF000000u; }

struct ImageData {
    std::array<uint32_t, 256> palette; // as RGBA pixels
    bool hasPalette = false;
    ByteView transparency; // alphas of the palette, or the one colour that is clear
    ByteView firstChunk;
    Bytes joined;           // when there are more
    size_t claimedSize = 0; // with the damaged chunks
    bool damaged = false;

    ByteView packed() const { return joined.empty() ? firstChunk : ByteView(joined); }
};

// What follows a damaged chunk cannot be decoded without it.
void addImageData(ImageData& image, const Chunk& chunk, size_t fileSize) {
    image.claimedSize += chunk.data.size();
    if (!chunk.intact) image.damaged = true;
    if (image.damaged) return;
    if (image.firstChunk.empty()) {
        image.firstChunk = chunk.data;
        return;
    }
    if (image.joined.empty()) {
        image.joined.reserve(fileSize);
        image.joined.assign(image.firstChunk.begin(), image.firstChunk.end());
    }
    image.joined.insert(image.joined.end(), chunk.data.begin(), chunk.data.end());
}

// Numbers beyond the palette are black.
void readPalette(ImageData& image, ByteView colours) {
    constexpr uint8_t black[3] = {};
    image.palette.fill(toRgba(black, 255));
    const size_t count = std::min(colours.size() / 3, image.palette.size());
    for (size_t i = 0; i < count; ++i) image.palette[i] = toRgba(&colours[i * 3], 255);
    image.hasPalette = true;
}

void addAlphasToPalette(ImageData& image) {
    const size_t count = std::min(image.transparency.size(), image.palette.size());
    for (size_t i = 0; i < count; ++i)
        image.palette[i] = (image.palette[i] & 0xFFFFFF) | uint32_t(image.transparency[i]) << 24;
}

// Of a grey or RGB picture. It is told in 16 bits a channel.
std::optional<uint32_t> clearColour(const Header& header, ByteView told) {
    if (header.colourType == greyPixels && told.size() == 2) return greyToRgba(told[1]);
    if (header.colourType == rgbPixels && told.size() == 6) {
        const uint8_t rgb[] = {told[1], told[3], told[5]};
        return toRgba(rgb, 255);
    }
    return {};
}

ImageData readImageData(BlockStreamReader& in) {
    ImageData image;
    for (;;) {
        const Chunk chunk = readChunk(in);
        if (in.failed || chunk.type == "IEND") break;
        if (chunk.type == "IDAT") addImageData(image, chunk, in.data.size());
        if (chunk.type == "PLTE") readPalette(image, chunk.data);
        if (chunk.type == "tRNS" && chunk.intact) image.transparency = chunk.data;
    }
    return image;
}

// An interlaced picture comes as seven smaller ones, each with every so many pixels of it.
struct Pass {
    uint32_t left, top, stepX, stepY;

    size_t columns(const Header& header) const { return steps(header.width, left, stepX); }
    // Without columns there are no rows either, not even their filter types.
    size_t rows(const Header& header) const {
        return columns(header) > 0 ? steps(header.height, top, stepY) : 0;
    }

private:
    static size_t steps(uint32_t size, uint32_t start, uint32_t step) {
        return size > start ? (size - start + step - 1) / step : 0;
    }
};
constexpr Pass passes[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                           {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};

size_t sizeOfRows(const Header& header) {
    const size_t channels = header.channels();
    if (!header.interlaced) return header.height * (1 + header.width * channels);
    size_t size = 0;
    for (const Pass& pass : passes)
        size += pass.rows(header) * (1 + pass.columns(header) * channels);
    return size;
}

// The rows as they would be without interlacing and filters.
Bytes joinPasses(const Header& header, Bytes interlaced) {
    const size_t channels = header.channels(), rowSize = 1 + header.width * channels;
    Bytes joined(header.height * rowSize);
    uint8_t* from = interlaced.data();
    for (const Pass& pass : passes) {
        const size_t rows = pass.rows(header), columns = pass.columns(header);
        undoPngFilters(header.channels(), from, rows, columns);
        for (size_t y = 0; y < rows; ++y) {
            uint8_t* to = &joined[(pass.top + y * pass.stepY) * rowSize + 1 + pass.left * channels];
            ++from;
            for (size_t x = 0; x < columns; ++x, from += channels, to += pass.stepX * channels)
                std::copy_n(from, channels, to);
        }
    }
    return joined;
}

// Both go through the bytes in place, as a second large buffer costs more than the work:
// pixels that keep their size close the gaps from the front, those that grow begin at the end.
void dropFilterTypes(Bytes& rows, size_t rowSize) {
    const size_t count = rows.size() / (1 + rowSize);
    for (size_t y = 0; y < count; ++y)
        std::memmove(&rows[y * rowSize], &rows[y * (1 + rowSize) + 1], rowSize);
    rows.resize(count * rowSize);
}

template <class PixelOf>
bool hasClearTexel(const Bytes& rows, const Header& header, const PixelOf& pixelOf) {
    const size_t channels = header.channels(), rowSize = 1 + header.width * channels;
    for (size_t row = 0; row < rows.size(); row += rowSize)
        for (size_t i = 1; i < rowSize; i += channels)
            if (pixelOf(&rows[row + i]) >> 24 < 255) return true;
    return false;
}

template <class PixelOf>
void growToRgba(Bytes& rows, const Header& header, const PixelOf& pixelOf) {
    rows.resize(size_t(header.width) * header.height * 4);
    const size_t channels = header.channels(), rowSize = 1 + header.width * channels;
    uint8_t* to = rows.data() + rows.size();
    for (size_t y = header.height; y-- > 0;) {
        const uint8_t* from = &rows[y * rowSize] + rowSize;
        for (size_t x = header.width; x-- > 0;) {
            from -= channels;
            to -= 4;
            const uint32_t pixel = pixelOf(from);
            std::memcpy(to, &pixel, 4);
        }
    }
}

} // namespace

Result<PixelImage> decodePngFromMemory(ByteView file, AlphaRule alphaRule,
                                       uint8_t defaultImageAlpha) {
    BlockStreamReader in{file};
    const Result<Header> header = readHeader(in);
    if (!header) return header.refusal();
    ImageData data = readImageData(in);
    const bool hasNumbers = header->colourType == palettePixels;
    if (hasNumbers && !data.hasPalette) return refused("the PNG picture has no palette");
    if (hasNumbers) addAlphasToPalette(data);
    const std::optional<uint32_t> clear = clearColour(*header, data.transparency);

    constexpr size_t streamHeader = 2;
    const size_t size = sizeOfRows(*header);
    if (data.packed().size() <= streamHeader || size / maxInflateRatio > data.claimedSize)
        return refused("the image data of the PNG picture is missing or damaged");
    const bool isGrey = header->colourType == greyPixels;
    const size_t finalSize = size_t(header->width) * header->height * (isGrey && !clear ? 1 : 4);
    // Room for the pixels at once, so that the rows can become them in place.
    Bytes rows =
        inflateUntilDamage(data.packed().subspan(streamHeader), std::max(size, finalSize)).bytes;
    if (rows.size() < size && !data.damaged)
        return refused("the image data of the PNG picture is damaged or cut short");
    rows.resize(size);
    if (header->interlaced)
        rows = joinPasses(*header, std::move(rows));
    else
        undoPngFilters(header->channels(), rows.data(), header->height, header->width);

    const auto pixelOf = [&](const uint8_t* texel) {
        if (hasNumbers) return data.palette[*texel];
        const uint32_t pixel = isGrey ? greyToRgba(*texel) : toRgba(texel, 255);
        return pixel == clear ? pixel & 0xFFFFFF : pixel;
    };
    PixelImage image;
    image.width = header->width;
    image.height = header->height;
    image.hasClearColours = header->colourType != rgbaPixels && !data.transparency.empty() &&
                            hasClearTexel(rows, *header, pixelOf);
    image.hasAlpha = header->colourType == rgbaPixels || image.hasClearColours;
    image.grey = isGrey && !image.hasClearColours;
    if (data.damaged) image.damage = "the lower part of the PNG picture is damaged";
    if (hasNumbers || image.hasClearColours) {
        growToRgba(rows, *header, pixelOf);
    } else if (header->colourType == rgbPixels) {
        const uint8_t alpha = plainAlpha(alphaRule, defaultImageAlpha);
        growToRgba(rows, *header, [&](const uint8_t* colour) { return toRgba(colour, alpha); });
        applyColourRule(rows.data(), rows.size() / 4, alphaRule, KeyColour::nearMagenta);
    } else {
        dropFilterTypes(rows, header->width * header->channels());
    }
    image.pixels = std::move(rows);
    return image;
}

Result<PixelImage> readPngFile(const std::string& path, AlphaRule alphaRule,
                               uint8_t defaultImageAlpha) {
    return readImageFile(path, [&](ByteView file) {
        return decodePngFromMemory(file, alphaRule, defaultImageAlpha);
    });
}

} // namespace korvane
