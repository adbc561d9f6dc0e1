// The macro journal as a text, to be read, changed and saved.
#pragma once

#include "platform/result.h"

namespace korvane {

void showJournalDialog();

// Asks first when that would take away what the journal has not made.
Result<void> askAndReplay();

} // namespace korvane
