// The four letters and other fixed texts by which sound files tell what they are.
#pragma once

#include <string_view>

#include "formats/compression/block_stream.h"

namespace korvane {

inline std::string_view readFileText(BlockStreamReader& in, size_t size) {
    const ByteView bytes = readBlockStreamBytes(in, size);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline bool hasTextAt(ByteView file, size_t offset, std::string_view text) {
    BlockStreamReader in{file};
    readBlockStreamBytes(in, offset);
    return readFileText(in, text.size()) == text;
}

} // namespace korvane
