// Names the state of the user's work. Each change gives it a new number, and who takes back all
// that he has done since comes to the old one again.
#pragma once

namespace korvane {

inline int workNumber = 0;

} // namespace korvane
