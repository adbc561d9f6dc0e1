#include "core/short_list.h"

#include <algorithm>

namespace korvane {

std::string shortList(std::span<const std::string> items, const std::string& separator) {
    constexpr size_t mostListed = 12;
    const size_t listed = std::min(items.size(), mostListed);
    std::string text;
    for (const std::string& item : items.first(listed))
        text += (text.empty() ? "" : separator) + item;
    if (listed < items.size()) text += " and " + std::to_string(items.size() - listed) + " more";
    return text;
}

} // namespace korvane
