#include "formats/export/tri.h"

#include <algorithm>
#include <cmath>

#include "formats/compression/block_stream.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr size_t tagSize = 4;
constexpr float uvScale = 256;

bool fitsCorners(const ScreenTriangle& triangle) {
    return std::all_of(triangle.corners.begin(), triangle.corners.end(), [](Vec2 corner) {
        return std::abs(corner.x) <= INT16_MAX && std::abs(corner.y) <= INT16_MAX;
    });
}

uint32_t fixedPointOf(float coordinate) {
    const float scaled = coordinate * uvScale;
    return std::abs(scaled) < float(INT32_MAX) ? uint32_t(int32_t(scaled)) : 0;
}

Bytes encodeHeader(uint32_t frameCount, PictureSize size) {
    BlockStream out;
    writeBlockStreamField(out, "TRI", tagSize);
    writeBlockStreamField(out, "HDR", tagSize);
    writeBlockStreamU32(out, frameCount);
    writeBlockStreamU32(out, uint32_t(size.width));
    writeBlockStreamU32(out, uint32_t(size.height));
    return std::move(out.bytes);
}

Bytes encodeFrame(const ScreenTriangles& triangles) {
    BlockStream out;
    writeBlockStreamField(out, "FRM", tagSize);
    writeBlockStreamU32(out, uint32_t(triangles.size()));
    for (auto triangle = triangles.rbegin(); triangle != triangles.rend(); ++triangle) {
        for (const Vec2 corner : triangle->corners) {
            writeBlockStreamU16(out, uint16_t(int16_t(corner.x)));
            writeBlockStreamU16(out, uint16_t(int16_t(corner.y)));
        }
        writeBlockStreamBytes(out, triangle->colour);
        for (const Vec2 uv : triangle->uvs) {
            writeBlockStreamU32(out, fixedPointOf(uv.x));
            writeBlockStreamU32(out, fixedPointOf(uv.y));
        }
        writeBlockStreamU8(out, uint8_t(triangle->texture));
    }
    return std::move(out.bytes);
}

} // namespace

Result<void> writeTriFile(const std::string& path, PictureSize size, const TriangleFrames& frames) {
    if (const auto fits = checkPictureSize(size); !fits) return fits;
    Result<FileWriter> file = FileWriter::create(path);
    if (!file) return file.refusal();

    uint32_t frameCount = 0;
    Result<void> written = file->append(encodeHeader(frameCount, size));
    for (; written; ++frameCount) {
        const auto triangles = frames();
        if (!triangles) break;
        written = file->append(encodeFrame(cutToPicture(*triangles, size, fitsCorners)));
    }
    if (written) written = file->patch(0, encodeHeader(frameCount, size));
    return written ? file->commit() : written;
}

} // namespace korvane
