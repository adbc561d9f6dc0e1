// How the program deals with memory that it no longer needs.
#pragma once

namespace korvane {

// Call it first in `main`. Every change of a mesh frees and asks for tens of megabytes; to return
// them to the system each time, and get fresh pages, can take longer than the change itself.
void keepFreedMemory();

} // namespace korvane
