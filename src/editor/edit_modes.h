#pragma once

namespace korvane {

// Back to the plain mode, in which a click selects an object.
void resetEditModes();

} // namespace korvane
