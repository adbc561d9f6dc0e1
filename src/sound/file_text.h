// The four letters and other fixed texts by which sound files tell what they are.
#pragma once

#include <string_view>

#include "formats/compression/block_stream.h"
#include "platform/plain_text.h"

namespace korvane {

inline std::string_view readFileText(BlockStreamReader& in, size_t size) {
    return textOfBytes(readBlockStreamBytes(in, size));
}

inline bool hasTextAt(ByteView file, size_t offset, std::string_view text) {
    BlockStreamReader in{file};
    readBlockStreamBytes(in, offset);
    return readFileText(in, text.size()) == text;
}

} // namespace korvane
