#include "dialogs/modal_dialog.h"

#include "dialogs/shown_dialogs.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "platform/watched_work.h"

namespace korvane {
namespace {

int dialogCount = 0;

} // namespace

void endByButton(Dialog& dialog, MessageId message, int control) {
    if (message == WM_COMMAND && (control == IDOK || control == IDCANCEL)) dialog.end(control);
}

void releaseHeldInput() {
    endDrags();
    showTooltip(""); // it would stay in front
    editor.mouseButtonState = false;
    editor.viewMouseMode = false;
    editor.keyStates = {};
}

int shownDialogs() { return dialogCount; }

int showModalDialog(const DialogTemplate& dialog, const DialogProcedure& procedure) {
    releaseHeldInput();
    ++dialogCount;
    const WorkWatcher nobody({}); // who waits now is the user
    return showDialog(dialog, [&](Dialog& shown, MessageId message, int control) {
        procedure(shown, message, control);
        servePaintRequests();
    });
}

} // namespace korvane
