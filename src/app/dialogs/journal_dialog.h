// The macro journal as a text, to be read, changed and saved.
#pragma once

namespace korvane {

void showJournalDialog();

} // namespace korvane
