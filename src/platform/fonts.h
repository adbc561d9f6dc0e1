// The font files behind the names that the system's pages and texts ask for.
#pragma once

#include <string>

#include "platform/result.h"

namespace korvane {

// fontPath("tahoma.ttf") is the file of the free face that stands in for it. Any other face is
// better than none: this fails only when the machine has no outline font at all.
Result<std::string> fontPath(const std::string& name);

} // namespace korvane
