#include "app/dialogs/bank_dialogs.h"

#include "app/dialogs/mesh_questions.h"
#include "app/dialogs/reflection_dialog.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/bank_commands.h"
#include "editing/generated_objects.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr int reachEdits[] = {1115, 1006, 1005}, spaceEdit = 1008, reachNote = 1109;

const DialogTemplate gridParameters{
    "Grid parameters",
    {{"Number of elements",
      {{CONTROL_NUMBER, reachEdits[0], "X", 0, maxSceneObjects / 2},
       {CONTROL_NUMBER, reachEdits[1], "Y", 0, maxSceneObjects / 2},
       {CONTROL_NUMBER, reachEdits[2], "Z", 0, maxSceneObjects / 2}},
      3},
     {{},
      {{CONTROL_TEXT, reachNote, "So many to each side of the middle one: 4 gives a row of 9."}}},
     {"Spaces (% of object size)", {{CONTROL_NUMBER, spaceEdit, "", 0, 10'000}}}},
    {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};

} // namespace

Result<void> showBankDetailsDialog(int place) {
    if (editor.multipleSelectionMode || !currentObject()) return nothingToDo();
    if (!findBankObject(place)) return notDone();
    const auto choice = askBankDetails();
    if (!choice) return notDone();
    return addBankDetails(place, choice->sliderPosition, choice->keepActualMapping);
}

Result<void> showBankGridDialog(int place) {
    const Object* tile = findBankObject(place);
    if (!tile) return notDone();
    BankGrid grid;
    const auto procedure = [&](Dialog& dialog, MessageId message, int control) {
        const auto exchange = [&](int edit, int& value) {
            if (message == WM_INITDIALOG) dialog.setValue(edit, value);
            if (message == WM_COMMAND) value = unsignedValue(dialog, edit);
        };
        for (int axis = 0; axis < 3; ++axis) exchange(reachEdits[axis], grid.reach[axis]);
        exchange(spaceEdit, grid.spacePercent);
        endByButton(dialog, message, control);
    };
    if (showModalDialog(gridParameters, procedure) != IDOK) return notDone();
    const auto corner = askGeneratedObjectPlacement(numbersOfCopies(*tile));
    return corner ? createBankGrid(place, grid, *corner) : notDone();
}

Result<void> askAndReplaceByBankGrid() {
    if (editor.multipleSelectionMode || editor.addedObjectMode || !currentObject())
        return nothingToDo();
    const Object* tile = findBankObject(0);
    if (!tile) return notDone();
    const auto corner = askGeneratedObjectPlacement(numbersOfCopies(*tile));
    if (!corner) return notDone();
    const auto tiles = replaceByBankGrid(*corner);
    if (!tiles) return tiles.refusal();

    // The grid stays whatever becomes of the mirror.
    const Mirror mirror{.wholeObjects = true, .others = *tiles};
    if (!findMirrorTexture(mirror)) return {};
    if (const auto made = showPropertySetDialog(mirror); !made.reason().empty())
        showMessageDialog(made.reason());
    return {};
}

} // namespace korvane
