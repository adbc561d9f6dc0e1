#include "formats/images/tga.h"

#include <algorithm>

#include "formats/compression/block_stream.h"
#include "formats/images/alpha_rule.h"
#include "formats/images/image_file.h"

namespace korvane {
namespace {

struct Header {
    uint32_t width = 0, height = 0;
    uint32_t pixelSize = 0;
    bool topRowFirst = false;
};

// The reader then stands before the first pixel.
Result<Header> readHeader(BlockStreamReader& in) {
    const uint8_t identificationSize = readBlockStreamU8(in);
    const bool hasColourMap = readBlockStreamU8(in) != 0;
    const uint8_t type = readBlockStreamU8(in);
    readBlockStreamU16(in); // first entry of the colour map
    const uint16_t colourMapEntries = readBlockStreamU16(in);
    const uint8_t colourMapBits = readBlockStreamU8(in);
    readBlockStreamU32(in); // place on the screen
    const auto width = int16_t(readBlockStreamU16(in));
    const auto height = int16_t(readBlockStreamU16(in));
    const uint8_t bits = readBlockStreamU8(in);
    const uint8_t descriptor = readBlockStreamU8(in);
    readBlockStreamBytes(in, identificationSize);
    if (hasColourMap) readBlockStreamBytes(in, colourMapEntries * ((colourMapBits + 7u) / 8));

    constexpr uint8_t trueColour = 2, grey = 3;
    if (in.failed) return refused("the TGA picture is cut short");
    if (type != trueColour && type != grey)
        return refused("TGA pictures are read in true colour or grey, and uncompressed. "
                       "Save this one so, or as PNG");
    if (width <= 0 || height <= 0) return refused("the TGA picture has no size");
    if (type == grey ? bits != 8 : bits != 24 && bits != 32)
        return refused("TGA pictures with " + std::to_string(bits) +
                       " bits a pixel are not supported");
    return Header{uint32_t(width), uint32_t(height), bits / 8u, (descriptor & 32) != 0};
}

void addColours(const uint8_t* row, const Header& header, AlphaRule alphaRule, uint8_t* out) {
    const uint8_t alpha = plainAlpha(alphaRule, 255);
    for (uint32_t x = 0; x < header.width; ++x, row += header.pixelSize, out += 4) {
        out[0] = row[2];
        out[1] = row[1];
        out[2] = row[0];
        out[3] = header.pixelSize == 4 ? row[3] : alpha;
    }
}

} // namespace

Result<PixelImage> decodeTgaFromMemory(ByteView file, AlphaRule alphaRule) {
    BlockStreamReader in{file};
    const Result<Header> header = readHeader(in);
    if (!header) return header.refusal();
    const size_t rowSize = size_t(header->width) * header->pixelSize;
    const ByteView rows = readBlockStreamBytes(in, rowSize * header->height);
    if (in.failed) return refused("the TGA picture is cut short");

    PixelImage image;
    image.width = header->width;
    image.height = header->height;
    image.grey = header->pixelSize == 1;
    image.hasAlpha = header->pixelSize == 4;
    const size_t outSize = size_t(image.width) * image.bytesPerPixel();
    image.pixels.resize(outSize * image.height);
    for (size_t y = 0; y < image.height; ++y) {
        const uint8_t* const row =
            &rows[(header->topRowFirst ? image.height - 1 - y : y) * rowSize];
        uint8_t* const out = &image.pixels[y * outSize];
        if (image.grey)
            std::copy_n(row, rowSize, out);
        else
            addColours(row, *header, alphaRule, out);
    }
    if (!image.grey && !image.hasAlpha)
        applyColourRule(image.pixels.data(), image.pixels.size() / 4, alphaRule, KeyColour::black);
    return image;
}

Result<PixelImage> readTgaFile(const std::string& path, AlphaRule alphaRule) {
    return readImageFile(path, [&](ByteView file) { return decodeTgaFromMemory(file, alphaRule); });
}

} // namespace korvane
