// Small text helpers that pages and their style sheets share.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "about/page_items.h"
#include "platform/plain_text.h"

namespace korvane {

// 0 to 15, or -1 for what is no digit.
int hexDigit(char c);

// One of six colour names in lower case, or "#" with hex digits, three or six as a rule.
std::optional<PageColour> parseColourValue(std::string_view value);

// The leading digits as a number; pages have no use for more than 9999 of anything.
int parseSmallNumber(std::string_view digits);

} // namespace korvane
