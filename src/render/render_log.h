// "lib3d_log.txt" in the program's folder: what the render device went through, one line an event.
// For finding out why a graphics card fails; it costs a file access a line. Users turn it on by
// starting the program with KORVANE_RENDER_LOG=1.
#pragma once

#include <cstdlib>
#include <string_view>

namespace korvane {

inline bool renderLogEnabled = std::getenv("KORVANE_RENDER_LOG") != nullptr;

// Nothing while the log is off. The first line of a run starts a new file.
void writeRenderLog(std::string_view text);

} // namespace korvane
