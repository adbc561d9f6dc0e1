// The lines that the help page of the macro words has as examples, and the words that none of them
// uses.
#pragma once

#include <string>
#include <vector>

namespace korvane {

std::vector<std::string> macroLines(const std::string& inputFolder);

} // namespace korvane
