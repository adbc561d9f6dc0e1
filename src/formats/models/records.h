// For the binary formats of this room: records whose struct is laid out as the file has them.
#pragma once

#include <bit>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

#include "core/quaternion.h"
#include "formats/compression/block_stream.h"
#include "platform/plain_text.h"

namespace korvane {

static_assert(std::endian::native == std::endian::little);

template <class Record>
concept FileRecord = std::is_trivially_copyable_v<Record>;

// None when the bytes left cannot hold them, which fails the reader.
template <FileRecord Record>
std::vector<Record> readRecords(BlockStreamReader& reader, size_t count) {
    if (count > reader.left() / sizeof(Record)) reader.failed = true;
    if (reader.failed || count == 0) return {};
    const ByteView bytes = readBlockStreamBytes(reader, count * sizeof(Record));
    std::vector<Record> records(count);
    std::memcpy(static_cast<void*>(records.data()), bytes.data(), bytes.size());
    return records;
}

template <FileRecord Record>
Record readRecord(BlockStreamReader& reader) {
    Record record{};
    const ByteView bytes = readBlockStreamBytes(reader, sizeof(Record));
    if (!reader.failed) std::memcpy(static_cast<void*>(&record), bytes.data(), sizeof(Record));
    return record;
}

template <FileRecord Record>
void writeRecord(BlockStream& stream, const Record& record) {
    writeBlockStreamBytes(stream, {reinterpret_cast<const uint8_t*>(&record), sizeof(Record)});
}

inline void skipBytes(BlockStreamReader& reader, size_t size) {
    readBlockStreamBytes(reader, size);
}

// Without a NUL.
inline void writeTag(BlockStream& stream, std::string_view tag) {
    writeBlockStreamField(stream, tag, tag.size());
}

// No rotation for one without length.
inline Quaternion normalized(Quaternion rotation) {
    const float length = lengthQuaternion(rotation);
    return length > 0 ? (1 / length) * rotation : Quaternion();
}

inline Refusal modelIsCut() { return refused("the file is cut short or damaged"); }

} // namespace korvane
