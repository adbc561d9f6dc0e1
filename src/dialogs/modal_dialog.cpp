#include "dialogs/modal_dialog.h"

#include <utility>

#include "editor/edit_modes.h"
#include "editor/editor_state.h"

namespace korvane {

void endByButton(Dialog& dialog, MessageId message, int control) {
    if (message == WM_COMMAND && (control == IDOK || control == IDCANCEL)) dialog.end(control);
}

void runModally(const std::function<void()>& run) {
    endDrags();
    editor.mouseButtonState = false;
    editor.viewMouseMode = false;
    editor.keyStates = {};

    const int before = std::exchange(editor.viewActive, -1);
    run();
    editor.viewActive = before;
}

int showModalDialog(const DialogTemplate& dialog, const DialogProcedure& procedure) {
    int result = 0;
    runModally([&] {
        result = showDialog(dialog, [&](Dialog& shown, MessageId message, int control) {
            procedure(shown, message, control);
            servePaintRequests();
        });
    });
    return result;
}

} // namespace korvane
