#include "formats/export/swf.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "formats/compression/block_stream.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr uint8_t version = 5;
constexpr uint16_t framesPerSecond = 50;
constexpr int twipsOfPixel = 20;
constexpr uint16_t stageDepth = 1;
constexpr int leastRectBits = 15, edgeBits = 16, styleIndexBits = 6, bitCountBits = 5;
constexpr int longestEdge = INT16_MAX;

enum SwfTag : uint16_t {
    tagEnd = 0,
    tagShowFrame = 1,
    tagSetBackgroundColor = 9,
    tagDefineShape2 = 22,
    tagPlaceObject2 = 26,
    tagRemoveObject2 = 28,
};
constexpr uint16_t longTagLength = 63; // the real one follows
constexpr uint8_t placeHasCharacter = 0x02, solidFill = 0;

// The first six bits of a shape's record.
enum ShapeRecord : uint32_t {
    endOfShape = 0,
    moveTo = 0x01,
    fillStyle0 = 0x02,
    newStyles = 0x10,
    straightEdge = 0x30, // with the number of bits, less two
};
constexpr int recordBits = 6;

// Bits fill a byte from its top; whole bytes begin behind the last one that was begun.
struct SwfStream : BlockStream {
    int freeBits = 0;
};

void swfWriteBits(SwfStream& out, uint32_t value, int count) {
    while (count > 0) {
        if (out.freeBits == 0) {
            out.bytes.push_back(0);
            out.freeBits = 8;
        }
        const int taken = std::min(count, out.freeBits);
        count -= taken;
        out.freeBits -= taken;
        out.bytes.back() |= uint8_t((value >> count & ((1u << taken) - 1)) << out.freeBits);
    }
}

void swfFlushBits(SwfStream& out) { out.freeBits = 0; }

int signedBitsOf(int value) {
    return int(std::bit_width(uint32_t(value < 0 ? ~value : value))) + 1;
}

void writeTag(SwfStream& out, SwfTag tag, uint16_t length) {
    writeBlockStreamU16(out, uint16_t(tag << 6 | length));
}

void writeFrameRect(SwfStream& out, PictureSize size) {
    const int right = size.width * twipsOfPixel, bottom = size.height * twipsOfPixel;
    const int bits = std::max({leastRectBits, signedBitsOf(right), signedBitsOf(bottom)});
    swfWriteBits(out, bits, bitCountBits);
    for (const int side : {0, right, 0, bottom}) swfWriteBits(out, side, bits);
    swfFlushBits(out);
}

// One fill, no line.
void writeStyles(SwfStream& out, std::array<uint8_t, 3> colour) {
    swfFlushBits(out);
    writeBlockStreamU8(out, 1);
    writeBlockStreamU8(out, solidFill);
    writeBlockStreamBytes(out, colour);
    writeBlockStreamU8(out, 0);
    writeBlockStreamU8(out, styleIndexBits << 4 | styleIndexBits);
}

struct Twips {
    int x, y;
};

Twips twipsOf(Vec2 pixel) { return {int(pixel.x * twipsOfPixel), int(pixel.y * twipsOfPixel)}; }

bool fitsEdges(const ScreenTriangle& triangle) {
    const auto fits = [](Vec2 way) {
        return std::max(std::abs(way.x), std::abs(way.y)) * twipsOfPixel < longestEdge;
    };
    const auto [a, b, c] = triangle.corners;
    return fits(a) && fits(b - a) && fits(c - b) && fits(a - c);
}

void writeEdge(SwfStream& out, Twips from, Twips to) {
    const int dx = to.x - from.x, dy = to.y - from.y;
    if (std::max(std::abs(dx), std::abs(dy)) > longestEdge) {
        // Both triangles of an edge find the same middle, whichever way they run along it.
        const Twips middle{(from.x + to.x) / 2, (from.y + to.y) / 2};
        writeEdge(out, from, middle);
        return writeEdge(out, middle, to);
    }
    swfWriteBits(out, straightEdge | (edgeBits - 2), recordBits);
    swfWriteBits(out, 1, 1); // with both x and y
    swfWriteBits(out, dx, edgeBits);
    swfWriteBits(out, dy, edgeBits);
}

void swfWriteTriangle(SwfStream& out, const ScreenTriangle& triangle) {
    swfWriteBits(out, newStyles, recordBits);
    writeStyles(out, triangle.colour);

    const Twips a = twipsOf(triangle.corners[0]), b = twipsOf(triangle.corners[1]),
                c = twipsOf(triangle.corners[2]);
    const int bits = std::max({edgeBits, signedBitsOf(a.x), signedBitsOf(a.y)});
    swfWriteBits(out, fillStyle0 | moveTo, recordBits);
    swfWriteBits(out, bits, bitCountBits);
    swfWriteBits(out, a.x, bits);
    swfWriteBits(out, a.y, bits);
    swfWriteBits(out, 1, styleIndexBits);
    writeEdge(out, a, b);
    writeEdge(out, b, c);
    writeEdge(out, c, a);
}

Bytes encodeHeader(uint32_t fileLength, uint16_t frameCount, PictureSize size) {
    SwfStream out;
    writeBlockStreamField(out, "FWS", 3);
    writeBlockStreamU8(out, version);
    writeBlockStreamU32(out, fileLength);
    writeFrameRect(out, size);
    writeBlockStreamU16(out, framesPerSecond << 8);
    writeBlockStreamU16(out, frameCount);
    constexpr std::array<uint8_t, 3> black{};
    writeTag(out, tagSetBackgroundColor, black.size());
    writeBlockStreamBytes(out, black);
    return std::move(out.bytes);
}

Bytes encodeFrame(const ScreenTriangles& triangles, uint16_t shapeId, PictureSize size) {
    SwfStream shape;
    writeBlockStreamU16(shape, shapeId);
    writeFrameRect(shape, size);
    writeStyles(shape, {255, 255, 255});
    for (const ScreenTriangle& triangle : triangles) swfWriteTriangle(shape, triangle);
    swfWriteBits(shape, endOfShape, recordBits);

    SwfStream out;
    writeTag(out, tagDefineShape2, longTagLength);
    writeBlockStreamU32(out, shape.size());
    writeBlockStreamBytes(out, shape.bytes);
    writeTag(out, tagRemoveObject2, sizeof stageDepth);
    writeBlockStreamU16(out, stageDepth);
    writeTag(out, tagPlaceObject2, sizeof placeHasCharacter + sizeof stageDepth + sizeof shapeId);
    writeBlockStreamU8(out, placeHasCharacter);
    writeBlockStreamU16(out, stageDepth);
    writeBlockStreamU16(out, shapeId);
    writeTag(out, tagShowFrame, 0);
    return std::move(out.bytes);
}

// The numbers of a file go on from those of the one before, as long as the program runs. The stage
// itself is 0.
uint16_t nextShapeId() {
    static uint16_t last = 0;
    return last = uint16_t(last % UINT16_MAX + 1);
}

} // namespace

Result<void> writeSwfAnimationFile(const std::string& path, PictureSize size,
                                   const TriangleFrames& frames) {
    if (const auto fits = checkPictureSize(size); !fits) return fits;
    Result<FileWriter> file = FileWriter::create(path);
    if (!file) return file.refusal();
    SwfStream end;
    writeTag(end, tagEnd, 0);

    uint16_t frameCount = 0;
    Result<void> written = file->append(encodeHeader(0, frameCount, size));
    while (written) {
        const auto triangles = frames();
        if (!triangles) break;
        const Bytes frame =
            encodeFrame(cutToPicture(*triangles, size, fitsEdges), nextShapeId(), size);
        if (++frameCount == 0 || file->size() + frame.size() + end.size() > UINT32_MAX)
            return refused(path + ": the animation is too long for an SWF file.");
        written = file->append(frame);
    }
    if (written) written = file->append(end.bytes);
    if (written) written = file->patch(0, encodeHeader(uint32_t(file->size()), frameCount, size));
    return written ? file->commit() : written;
}

} // namespace korvane
