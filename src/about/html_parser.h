// Reads HTML pages into the flat list of items that the layout walks.
#pragma once

#include <string>
#include <string_view>

#include "about/page_document.h"
#include "platform/result.h"

namespace korvane {

// Shows another page of the page folder in `page`. When the file cannot be read, the old page
// stays as it is.
Result<void> loadPageFile(PageDocument& page, const std::string& name);

// Appends the items of a page. Returns the name of the style sheet that it asks for, or "".
std::string parseHtmlText(PageDocument& page, std::string_view text);

// Character references become Windows-1252 bytes; those that nobody knows stay as written.
std::string decodeHtmlEntities(std::string_view text);

} // namespace korvane
