// The settings file korvane.cfg in the program folder: 27 lines, known by their position.
#pragma once

#include "platform/result.h"

namespace korvane {

inline bool firstRunFlag = false; // there was no file

// Fills `settings`. Without a file it writes one, and is refused when that fails.
Result<void> readConfigFile();

Result<void> writeConfigFile();

// Tells the user about a failure of these two, but only about the first one.
void reportSettingsFailure(const Result<void>& result);

} // namespace korvane
