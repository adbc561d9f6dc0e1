// PNG files as other programs write and read them, by way of libpng.
#pragma once

#include <cstring>
#include <stdexcept>
#include <vector>

#include <png.h>

#include "formats/images/pixel_image.h"

namespace korvane {

// libpng only warns about a wrong checksum or surplus data; other readers do not go on then.
[[noreturn]] inline void failInLibpng(png_structp, png_const_charp message) {
    throw std::runtime_error(message);
}

struct PngStyle {
    int colourType = PNG_COLOR_TYPE_RGB;
    bool interlaced = false;
    size_t chunkSize = 8192;
    int paletteSize = 256; // number i is the colour (i, 255 - i, 7) with the alpha i
    int level = -1;        // of zlib, which has a default for -1
    int filters = PNG_ALL_FILTERS;
    int clearLevel = -1; // of grey and RGB pictures, the value of all channels that is clear
};

// `pixels` has as many bytes a pixel as the colour type. RGB may come with a fourth, which is
// left out.
inline Bytes writeWithLibpng(uint32_t width, uint32_t height, const Bytes& pixels, PngStyle style) {
    Bytes file;
    png_structp png =
        png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, failInLibpng, failInLibpng);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp writer, png_bytep data, size_t size) {
            auto& bytes = *static_cast<Bytes*>(png_get_io_ptr(writer));
            bytes.insert(bytes.end(), data, data + size);
        },
        nullptr);
    png_set_compression_buffer_size(png, style.chunkSize);
    png_set_IHDR(png, info, width, height, 8, style.colourType,
                 style.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_set_check_for_invalid_index(png, 0);
    png_set_compression_level(png, style.level);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, style.filters);

    // Chunks that painting programs put before the image data.
    png_color_16 background{};
    png_set_bKGD(png, info, &background);
    png_set_gAMA(png, info, 0.45455);
    png_color palette[256];
    png_byte alphas[256];
    if (style.colourType == PNG_COLOR_TYPE_PALETTE) {
        for (int i = 0; i < 256; ++i) {
            palette[i] = {png_byte(i), png_byte(255 - i), 7};
            alphas[i] = png_byte(i);
        }
        png_set_PLTE(png, info, palette, style.paletteSize);
        png_set_tRNS(png, info, alphas, style.paletteSize, nullptr);
    }
    if (const auto level = png_uint_16(style.clearLevel); style.clearLevel >= 0) {
        const png_color_16 clear{0, level, level, level, level};
        png_set_tRNS(png, info, nullptr, 0, &clear);
    }
    png_write_info(png, info);
    const size_t rowSize = pixels.size() / height;
    if (style.colourType == PNG_COLOR_TYPE_RGB && rowSize == size_t(width) * 4)
        png_set_filler(png, 0, PNG_FILLER_AFTER);
    std::vector<png_bytep> rows(height);
    for (size_t y = 0; y < height; ++y) rows[y] = const_cast<png_bytep>(&pixels[rowSize * y]);
    png_write_image(png, rows.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

// The pixels as they stand in the file, or RGB ones with an opaque alpha.
inline Bytes readWithLibpng(ByteView file, bool addAlpha = false) {
    png_structp png =
        png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, failInLibpng, failInLibpng);
    png_infop info = png_create_info_struct(png);
    png_set_read_fn(png, &file, [](png_structp reader, png_bytep to, size_t size) {
        auto& from = *static_cast<ByteView*>(png_get_io_ptr(reader));
        if (size > from.size()) png_error(reader, "the file is too short");
        std::memcpy(to, from.data(), size);
        from = from.subspan(size);
    });
    png_read_info(png, info);
    if (addAlpha) png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
    png_read_update_info(png, info);
    const size_t rowSize = png_get_rowbytes(png, info);
    Bytes pixels(rowSize * png_get_image_height(png, info));
    for (size_t at = 0; at < pixels.size(); at += rowSize) png_read_row(png, &pixels[at], nullptr);
    png_read_end(png, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
    if (!file.empty()) throw std::runtime_error("bytes after the end of the picture");
    return pixels;
}

} // namespace korvane
