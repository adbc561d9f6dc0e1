// Builds the scene anew from the journal.
#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

namespace korvane {

// Objects, lights and plants go first; textures and the bank stay, for no word brings them back.
Result<void> replayJournal();

// A journal from a text may hold "UNDO" behind a line. Both go, when that line is of the kind that
// such texts expect to be taken back.
std::vector<std::string> removeUndoneMacroPairs(const std::vector<std::string>& lines);

} // namespace korvane
