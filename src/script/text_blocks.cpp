#include "script/text_blocks.h"

#include <algorithm>
#include <cstring>

namespace korvane {
namespace {

constexpr size_t maxBytes = 64u << 20;
constexpr size_t smallSize = 4096; // not worth counting

bool hasRoom(const ScriptTexts& texts, uint32_t text, size_t size) {
    if (size <= smallSize) return true;
    size_t total = size;
    for (const std::string& other : texts) total += other.size();
    return total - texts[text].size() <= maxBytes;
}

size_t limited(int32_t count, size_t size) { return std::min<size_t>(std::max(count, 0), size); }

} // namespace

bool copyText(ScriptTexts& texts, uint32_t to, uint32_t from) {
    const bool fits = hasRoom(texts, to, texts[from].size());
    if (fits)
        texts[to] = texts[from];
    else
        texts[to] = {};
    return fits;
}

bool allocateText(ScriptTexts& texts, uint32_t text, int32_t size) {
    const size_t bytes = std::max(size, 0);
    const bool fits = hasRoom(texts, text, bytes);
    if (fits && bytes <= texts[text].capacity())
        texts[text].assign(bytes, '\0');
    else
        texts[text] = std::string(fits ? bytes : 0, '\0');
    return fits;
}

void fillText(std::string& text, int32_t value, int32_t count) {
    std::memset(text.data(), value, limited(count, text.size()));
}

void copyBytes(std::string& to, const std::string& from, int32_t count) {
    std::memmove(to.data(), from.data(), limited(count, std::min(to.size(), from.size())));
}

} // namespace korvane
