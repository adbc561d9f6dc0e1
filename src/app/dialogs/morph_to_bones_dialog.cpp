#include "app/dialogs/morph_to_bones_dialog.h"

#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/skeleton_commands.h"

namespace korvane {

Result<void> showConvertMorphToBonesDialog() {
    const DialogTemplate question{
        "Convert morph object to bones...",
        {{.controls = {{CONTROL_TEXT, 0,
                        "This intended to convert Avatars in morph streams to tree object "
                        "with animations. Possibly loss of informations."},
                       {CONTROL_TEXT, 0,
                        "The frames do not become keys: all keys hold one pose."}}}},
        {{IDOK, "Convert"}, {IDCANCEL, "Forget"}}};
    if (showModalDialog(question, endByButton) != IDOK) return notDone();
    const WaitCursor waiting;
    return convertCurrentMorphToBones();
}

} // namespace korvane
