// The dialogs that commands open, by their ids.
#pragma once

namespace korvane {

struct DialogRow {
    int id;
    void (*show)();
};

// Null for a dialog that is not there yet.
const DialogRow* findDialog(int id);

} // namespace korvane
