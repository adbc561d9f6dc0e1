// The four letters and other fixed texts by which sound files tell what they are.
#pragma once

#include <string>
#include <string_view>

#include "formats/compression/block_stream.h"
#include "platform/plain_text.h"

namespace korvane {

inline std::string_view readFileText(BlockStreamReader& in, size_t size) {
    return textOfBytes(readBlockStreamBytes(in, size));
}

// A name in a field that it may fill; blanks and NULs behind it are no part of it.
inline std::string readFileName(BlockStreamReader& in, size_t size) {
    std::string_view name = readFileText(in, size);
    name = name.substr(0, name.find('\0'));
    return std::string(name.substr(0, name.find_last_not_of(' ') + 1));
}

inline bool hasTextAt(ByteView file, size_t offset, std::string_view text) {
    BlockStreamReader in{file};
    readBlockStreamBytes(in, offset);
    return readFileText(in, text.size()) == text;
}

} // namespace korvane
