#include "formats/images/png.h"

#include <algorithm>
#include <array>
#include <utility>

#include "formats/compression/block_stream.h"
#include "formats/compression/deflate.h"
#include "formats/images/checksums.h"
#include "platform/files.h"

namespace korvane {
namespace {

enum ColourType : uint8_t { greyPixels = 0, rgbPixels = 2, rgbaPixels = 6 };

void writeBigEndian(BlockStream& out, size_t value) {
    writeBlockStreamU32(out, __builtin_bswap32(uint32_t(value)));
}

void beginChunk(BlockStream& out, size_t size, const char (&type)[5]) {
    writeBigEndian(out, size);
    for (int i = 0; i < 4; ++i) writeBlockStreamU8(out, uint8_t(type[i]));
}

void endChunk(BlockStream& out, size_t size) {
    const size_t typeAndData = 4 + size;
    writeBigEndian(out, crc32(ByteView(out.bytes).last(typeAndData)));
}

// `rows` are filtered, each behind its filter type.
Bytes packPng(const PixelImage& image, ColourType colourType, ByteView rows,
              Bytes (*compress)(ByteView data)) {
    const std::array<uint8_t, 8> signature = {137, 80, 78, 71, 13, 10, 26, 10};
    const std::array<uint8_t, 5> depthAndKind = {8, colourType, 0, 0, 0};
    const std::array<uint8_t, 2> streamHeader = {0x78, 0x9C};
    const Bytes packed = compress(rows);
    const size_t streamSize = streamHeader.size() + packed.size() + 4;

    BlockStream file;
    file.bytes.reserve(streamSize + 57);
    writeBlockStreamBytes(file, signature);
    beginChunk(file, 13, "IHDR");
    writeBigEndian(file, image.width);
    writeBigEndian(file, image.height);
    writeBlockStreamBytes(file, depthAndKind);
    endChunk(file, 13);
    beginChunk(file, streamSize, "IDAT");
    writeBlockStreamBytes(file, streamHeader);
    writeBlockStreamBytes(file, packed);
    writeBigEndian(file, adler32(rows));
    endChunk(file, streamSize);
    beginChunk(file, 0, "IEND");
    endChunk(file, 0);
    return std::move(file.bytes);
}

Bytes unfilteredRows(const PixelImage& image) {
    const size_t rowSize = size_t(image.width) * image.bytesPerPixel();
    Bytes rows((1 + rowSize) * image.height);
    for (size_t y = 0; y < image.height; ++y)
        std::copy_n(&image.pixels[y * rowSize], rowSize, &rows[y * (1 + rowSize) + 1]);
    return rows;
}

void takeRgb(const PixelImage& image, size_t y, PngColours colours, uint8_t* row) {
    const bool all = colours == PngColours::forPeople;
    const uint8_t greenBits = all ? 0xFF : 0xFC, otherBits = all ? 0xFF : 0xF8;
    const size_t step = image.bytesPerPixel();
    const size_t green = image.grey ? 0 : 1, blue = image.grey ? 0 : 2;
    const uint8_t* pixel = &image.pixels[y * image.width * step];
    for (size_t x = 0; x < image.width; ++x, pixel += step, row += 3) {
        row[0] = pixel[0] & otherBits;
        row[1] = pixel[green] & greenBits;
        row[2] = pixel[blue] & otherBits;
    }
}

// `row` and `above` stand behind three bytes of 0, which are the pixel left of the first.
void filterRow(PngFilter filterType, const uint8_t* row, const uint8_t* above, size_t size,
               uint8_t* out) {
    const uint8_t* const left = row - 3;
    switch (filterType) {
    case PngFilter::none: std::copy_n(row, size, out); break;
    case PngFilter::sub:
        for (size_t i = 0; i < size; ++i) out[i] = uint8_t(row[i] - left[i]);
        break;
    case PngFilter::up:
        for (size_t i = 0; i < size; ++i) out[i] = uint8_t(row[i] - above[i]);
        break;
    case PngFilter::average:
        for (size_t i = 0; i < size; ++i) out[i] = uint8_t(row[i] - (left[i] + above[i]) / 2);
        break;
    }
}

// Filters work on the reduced colours, so that a reader gets exactly these.
Bytes filteredRgbRows(const PixelImage& image, PngFilter filterType, PngColours colours) {
    const size_t rowSize = size_t(image.width) * 3;
    Bytes rows((1 + rowSize) * image.height);
    Bytes row(3 + rowSize), above(3 + rowSize);
    for (size_t y = 0; y < image.height; ++y) {
        uint8_t* const out = &rows[y * (1 + rowSize)];
        out[0] = uint8_t(filterType);
        takeRgb(image, y, colours, &row[3]);
        filterRow(filterType, &row[3], &above[3], rowSize, out + 1);
        row.swap(above);
    }
    return rows;
}

Bytes packQuickly(const PixelImage& image, PngFilter filterType, PngColours colours) {
    if (!image.hasPixels()) return {};
    return packPng(image, rgbPixels, filteredRgbRows(image, filterType, colours),
                   deflateCompressFast);
}

Result<void> writeEncoded(const std::string& path, const Bytes& file) {
    if (file.empty()) return refused(path + ": there is no picture to write");
    return writeFile(path, file);
}

} // namespace

Bytes encodePngRgbToMemory(PngFilter filterType, const PixelImage& image) {
    return packQuickly(image, filterType, PngColours::forTextures);
}

Bytes encodePngRgbaToMemory(const PixelImage& image) {
    if (!image.hasPixels()) return {};
    const ColourType colourType = image.grey ? greyPixels : rgbaPixels;
    return packPng(image, colourType, unfilteredRows(image), deflateCompressFast);
}

Result<void> writePngFile(PngFilter filterType, const PixelImage& image, const std::string& path,
                          PngColours colours) {
    if (!image.hasPixels()) return writeEncoded(path, {});
    if (image.hasAlpha) return writeEncoded(path, encodePngRgbaToMemory(image));
    const Bytes rows =
        image.grey ? unfilteredRows(image) : filteredRgbRows(image, filterType, colours);
    const ColourType colourType = image.grey ? greyPixels : rgbPixels;
    return writeEncoded(path, packPng(image, colourType, rows, deflateCompress));
}

Result<void> writePngFileFast(PngFilter filterType, const PixelImage& image,
                              const std::string& path, PngColours colours) {
    return writeEncoded(path, packQuickly(image, filterType, colours));
}

} // namespace korvane
