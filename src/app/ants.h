// The modeller's link to the Ants, which is open while `fcc_active` is on.
#pragma once

#include "net/ants/ant_link.h"

namespace korvane {

// Where it listens and announces itself.
inline AntLinkOptions antLinkOptions;

// Refused when the port is taken; the lighting then runs on this machine alone.
Result<void> startAnts();
void stopAnts();

// Null while the Ants are off.
AntLink* runningAnts();

// The command "Setup".
Result<void> setUpAnts();

} // namespace korvane
