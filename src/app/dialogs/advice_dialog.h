// "Advises...": one hint at a time, from Ad/advises.txt of the program folder.
#pragma once

#include <string>
#include <vector>

namespace korvane {

// Each stands behind a line with "[ADVISE]"; the last one ends at "[END]".
std::vector<std::string> readAdvices(const std::string& text);

// Begins with the advice that the settings name, and stores there where the user stopped. False
// when there is none to show.
bool showAdvicesDialog();

} // namespace korvane
