#include "app/dialogs/ant_setup_dialog.h"

#include "dialogs/modal_dialog.h"

namespace korvane {
namespace {

constexpr int activated = 1040, desactivated = 1006, warning = 1108;

const DialogTemplate antSetupTemplate{
    .title = "Ant Setup",
    .groups = {{.caption = "Ants",
                .controls = {{CONTROL_CHECKBOX, activated, "Activated"},
                             {CONTROL_CHECKBOX, desactivated, "Desactivated"}}},
               {.controls = {{.kind = CONTROL_TEXT,
                              .id = warning,
                              .caption = "Other machines of the local network take a part of the "
                                         "lighting. There is no password: while the Ants are on, "
                                         "anyone on that network can get the level's geometry.",
                              .width = 320,
                              .height = 70}}}},
    .buttons = {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};

} // namespace

AntSetup askAntSetup(bool active) {
    const int button =
        showModalDialog(antSetupTemplate, [&](Dialog& dialog, MessageId message, int control) {
            if (message == WM_COMMAND && (control == activated || control == desactivated))
                active = control == activated;
            dialog.setValue(activated, active);
            dialog.setValue(desactivated, !active);
            endByButton(dialog, message, control);
        });
    return {active, button == IDOK};
}

} // namespace korvane
