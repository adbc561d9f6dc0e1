// The pictures of a page, read from the page folder.
#pragma once

#include <string>

#include "about/page_items.h"

namespace korvane {

// False when there is no such picture or it cannot be read; the page then shows nothing there.
bool loadPageImage(ImageItem& item, const std::string& folder);

} // namespace korvane
