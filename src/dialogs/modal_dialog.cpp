#include "dialogs/modal_dialog.h"

#include <utility>

#include "editor/editor_state.h"

namespace korvane {

void endByButton(Dialog& dialog, MessageId message, int control) {
    if (message == WM_COMMAND && (control == IDOK || control == IDCANCEL)) dialog.end(control);
}

int showModalDialog(const DialogTemplate& dialog, const DialogProcedure& procedure) {
    // The dialog gets the releases of what is held now.
    editor.mouseButtonState = false;
    editor.viewMouseMode = false;
    editor.keyStates = {};

    const int before = std::exchange(editor.viewActive, -1);
    const int result = showDialog(dialog, [&](Dialog& shown, MessageId message, int control) {
        procedure(shown, message, control);
        servePaintRequests();
    });
    editor.viewActive = before;
    return result;
}

} // namespace korvane
