#include "formats/compression/block_stream.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace korvane {
namespace {

template <int count>
void writeLowFirst(BlockStream& stream, uint32_t value) {
    uint8_t bytes[count];
    for (int i = 0; i < count; ++i) bytes[i] = static_cast<uint8_t>(value >> (8 * i));
    writeBlockStreamBytes(stream, bytes);
}

template <int count>
uint32_t readLowFirst(BlockStreamReader& reader) {
    const ByteView bytes = readBlockStreamBytes(reader, count);
    uint32_t value = 0;
    for (size_t i = 0; i < bytes.size(); ++i) value |= uint32_t{bytes[i]} << (8 * i);
    return value;
}

} // namespace

void writeBlockStreamU8(BlockStream& stream, uint8_t value) { stream.bytes.push_back(value); }

void writeBlockStreamU16(BlockStream& stream, uint16_t value) { writeLowFirst<2>(stream, value); }

void writeBlockStreamU32(BlockStream& stream, uint32_t value) { writeLowFirst<4>(stream, value); }

void writeBlockStreamF32(BlockStream& stream, float value) {
    writeBlockStreamU32(stream, std::bit_cast<uint32_t>(value));
}

void writeBlockStreamFinite(BlockStream& stream, float value) {
    writeBlockStreamF32(stream, std::isfinite(value) ? value : 0);
}

void writeBlockStreamField(BlockStream& stream, std::string_view text, size_t size) {
    const size_t end = stream.bytes.size() + size;
    stream.bytes.insert(stream.bytes.end(), text.begin(),
                        text.begin() + std::min(text.size(), size));
    stream.bytes.resize(end);
}

void writeBlockStreamBytes(BlockStream& stream, ByteView bytes) {
    stream.bytes.insert(stream.bytes.end(), bytes.begin(), bytes.end());
}

void writeBlockStreamString(BlockStream& stream, std::string_view text) {
    stream.bytes.insert(stream.bytes.end(), text.begin(), text.end());
    stream.bytes.push_back(0);
}

uint8_t readBlockStreamU8(BlockStreamReader& reader) {
    return static_cast<uint8_t>(readLowFirst<1>(reader));
}

uint16_t readBlockStreamU16(BlockStreamReader& reader) {
    return static_cast<uint16_t>(readLowFirst<2>(reader));
}

uint32_t readBlockStreamU32(BlockStreamReader& reader) { return readLowFirst<4>(reader); }

uint32_t readBlockStreamU32BigEndian(BlockStreamReader& reader) {
    const uint32_t value = readBlockStreamU32(reader);
    return value >> 24 | (value >> 8 & 0xFF00) | (value << 8 & 0xFF0000) | value << 24;
}

float readBlockStreamF32(BlockStreamReader& reader) {
    return std::bit_cast<float>(readBlockStreamU32(reader));
}

float readBlockStreamFinite(BlockStreamReader& reader) {
    const float value = readBlockStreamF32(reader);
    if (std::isfinite(value)) return value;
    reader.repaired = true;
    return 0;
}

std::string readBlockStreamField(BlockStreamReader& reader, size_t size) {
    const ByteView field = readBlockStreamBytes(reader, size);
    return {field.begin(), std::find(field.begin(), field.end(), uint8_t{0})};
}

std::string readBlockStreamString(BlockStreamReader& reader) {
    const ByteView rest = readBlockStreamBytes(reader, reader.left());
    const auto end = std::find(rest.begin(), rest.end(), uint8_t{0});
    if (end == rest.end()) {
        reader.failed = true;
        return {};
    }
    reader.position -= static_cast<size_t>(rest.end() - end) - 1;
    return std::string(rest.begin(), end);
}

ByteView readBlockStreamBytes(BlockStreamReader& reader, size_t size) {
    if (reader.failed || size > reader.left()) {
        reader.failed = true;
        return {};
    }
    const ByteView bytes = reader.data.subspan(reader.position, size);
    reader.position += size;
    return bytes;
}

uint32_t readBlockStreamCount(BlockStreamReader& reader, size_t recordSize, uint32_t limit) {
    const uint32_t count = readBlockStreamU32(reader);
    if (count > limit || uint64_t{count} * recordSize > reader.left()) reader.failed = true;
    return reader.failed ? 0 : count;
}

} // namespace korvane
