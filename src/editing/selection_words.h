// The macro words that select objects, faces and vertices, and set the modes that edits depend on.
#pragma once

#include "editing/macro_language.h"

namespace korvane {

MacroWords selectionWords();

// As a replay starts. Words that toggle count on it.
void resetRecordedModes();

} // namespace korvane
