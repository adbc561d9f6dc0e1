// Whether the user has been asked or told something meanwhile.
#pragma once

namespace korvane {

int shownDialogs(); // since the program's start

} // namespace korvane
