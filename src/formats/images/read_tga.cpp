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
    bool topRowFirst = false, rightPixelFirst = false;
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
    return Header{uint32_t(width), uint32_t(height), bits / 8u, (descriptor & 32) != 0,
                  (descriptor & 16) != 0};
}

void addRow(const uint8_t* row, const Header& header, uint8_t* out) {
    for (uint32_t x = 0; x < header.width; ++x) {
        const uint32_t column = header.rightPixelFirst ? header.width - 1 - x : x;
        const uint8_t* const pixel = row + size_t(column) * header.pixelSize;
        if (header.pixelSize == 1) {
            *out++ = *pixel;
            continue;
        }
        for (const int channel : {2, 1, 0}) *out++ = pixel[channel];
        *out++ = header.pixelSize == 4 ? pixel[3] : 0;
    }
}

// Many programs write a fourth byte and leave it empty.
bool holdsAlpha(const Bytes& rgba) {
    for (size_t i = 3; i < rgba.size(); i += 4)
        if (rgba[i] != 0) return true;
    return false;
}

void addAlpha(Bytes& rgba, AlphaRule rule) {
    for (size_t i = 3; i < rgba.size(); i += 4) rgba[i] = plainAlpha(rule, 255);
    applyColourRule(rgba.data(), rgba.size() / 4, rule, KeyColour::black);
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
    const size_t outSize = size_t(image.width) * image.bytesPerPixel();
    image.pixels.resize(outSize * image.height);
    for (size_t y = 0; y < image.height; ++y)
        addRow(&rows[(header->topRowFirst ? image.height - 1 - y : y) * rowSize], *header,
               &image.pixels[y * outSize]);
    image.hasAlpha = !image.grey && holdsAlpha(image.pixels);
    if (!image.grey && !image.hasAlpha) addAlpha(image.pixels, alphaRule);
    return image;
}

Result<PixelImage> readTgaFile(const std::string& path, AlphaRule alphaRule) {
    return readImageFile(path, [&](ByteView file) { return decodeTgaFromMemory(file, alphaRule); });
}

} // namespace korvane
