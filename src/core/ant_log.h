// The log of the distributed lighting tasks: one line an event, from any thread. The first
// line of a run replaces the log of the last one.
#pragma once

#include <string>

namespace korvane {

// Starts a new log, korvane.fcclog, in a folder that the user may write to.
void startFccLog(const std::string& folder);

void writeFccLogLine(const std::string& text);

} // namespace korvane
