// Every dialog of the modeller opens here.
#pragma once

#include <algorithm>
#include <functional>

#include "platform/dialog.h"

namespace korvane {

// The main loop rests while a dialog is open. The program sets what must go on meanwhile: the
// pictures that the dialog's work asks for.
inline std::function<void()> servePaintRequests = [] {};

// The two buttons that most dialogs have. Escape is IDCANCEL too.
constexpr int IDOK = 1, IDCANCEL = 2;

// The whole procedure of a dialog that has no more than these.
void endByButton(Dialog& dialog, MessageId message, int control);

// Of a number control. What is negative, or no number, counts as 0.
inline int unsignedValue(const Dialog& dialog, int control) {
    return std::max(dialog.value(control), 0);
}

// Before whatever runs windows of its own. They get the releases of the keys and buttons held now.
void releaseHeldInput();

// Returns what the procedure ended the dialog with. A dialog may open another one.
int showModalDialog(const DialogTemplate& dialog, const DialogProcedure& procedure);

} // namespace korvane
