// The one writer and the one bounded reader of binary data: scene files, packed blocks,
// model files, pictures and network messages. Little-endian unless a name says otherwise.
#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// A growing array of written bytes.
struct BlockStream {
    Bytes bytes;

    uint32_t size() const { return static_cast<uint32_t>(bytes.size()); }
};

void writeBlockStreamU8(BlockStream& stream, uint8_t value);
void writeBlockStreamU16(BlockStream& stream, uint16_t value);
void writeBlockStreamU32(BlockStream& stream, uint32_t value);
void writeBlockStreamF32(BlockStream& stream, float value);
// Writes 0 for what is infinite or no number.
void writeBlockStreamFinite(BlockStream& stream, float value);
// Exactly `size` bytes: the text, cut off or filled up with zeros.
void writeBlockStreamField(BlockStream& stream, std::string_view text, size_t size);
void writeBlockStreamBytes(BlockStream& stream, ByteView bytes);
// The characters and a terminating NUL.
void writeBlockStreamString(BlockStream& stream, std::string_view text);

// A serialized block: u32 packed size, u32 unpacked size, raw DEFLATE data.
void writePackedBlock(BlockStream& out, ByteView content);
// The same with the fast coder, for data that lives briefly.
void writePackedBlockFast(BlockStream& out, ByteView content);
// The same for data that would hardly shrink: the bytes as they are.
void writeStoredBlock(BlockStream& out, ByteView content);

// Reads forward through bytes that somebody else owns and never past their end. The first
// value that does not fit sets `failed`; it and all later ones read as 0 or empty, so a
// reader of a format may read a whole record and ask once.
struct BlockStreamReader {
    ByteView data;
    size_t position = 0;
    bool failed = false;
    bool repaired = false; // a value that cannot be was read as one that can

    size_t left() const { return data.size() - position; }
};

uint8_t readBlockStreamU8(BlockStreamReader& reader);
uint16_t readBlockStreamU16(BlockStreamReader& reader);
uint32_t readBlockStreamU32(BlockStreamReader& reader);
uint32_t readBlockStreamU32BigEndian(BlockStreamReader& reader);
float readBlockStreamF32(BlockStreamReader& reader);
// What is infinite or no number reads as 0, and sets `repaired`.
float readBlockStreamFinite(BlockStreamReader& reader);
// The text in a field of `size` bytes, up to its first NUL if it has one.
std::string readBlockStreamField(BlockStreamReader& reader, size_t size);
// Up to the next NUL, which is consumed. A text without one fails.
std::string readBlockStreamString(BlockStreamReader& reader);
// A view of the next `size` bytes.
ByteView readBlockStreamBytes(BlockStreamReader& reader, size_t size);

// A u32 count of records that follow, each at least `recordSize` bytes long. A count above
// `limit`, or one that the bytes left cannot hold, fails and reads as 0: call it before
// taking memory.
uint32_t readBlockStreamCount(BlockStreamReader& reader, size_t recordSize, uint32_t limit);

// The content of a serialized block; the reader then stands behind it.
Result<Bytes> unpackObjectBlock(BlockStreamReader& reader);

} // namespace korvane
