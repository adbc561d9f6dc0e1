#include "dialogs/modal_dialog.h"

#include "editor/edit_modes.h"
#include "editor/editor_state.h"

namespace korvane {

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

int showModalDialog(const DialogTemplate& dialog, const DialogProcedure& procedure) {
    releaseHeldInput();
    return showDialog(dialog, [&](Dialog& shown, MessageId message, int control) {
        procedure(shown, message, control);
        servePaintRequests();
    });
}

} // namespace korvane
