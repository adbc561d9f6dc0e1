#include "core/short_list.h"

#include <algorithm>

#include "platform/plain_text.h"

namespace korvane {

std::string shortList(std::span<const std::string> items, const std::string& separator) {
    constexpr size_t mostListed = 12;
    const size_t listed = std::min(items.size(), mostListed);
    std::string text = joinTexts(items.first(listed), separator);
    if (listed < items.size()) text += " and " + std::to_string(items.size() - listed) + " more";
    return text;
}

} // namespace korvane
