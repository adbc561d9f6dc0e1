// The whole program begins and ends here, any number of times in one process.
//
//     if (const auto started = startModeller(file); !started) return fail(started.reason());
//     runMainLoop();
//     endModeller();
#pragma once

#include <string>

#include "platform/result.h"

namespace korvane {

// Ends with the main window on the screen. `file` is opened in it, or empty.
Result<void> startModeller(const std::string& file);

void endModeller();

} // namespace korvane
