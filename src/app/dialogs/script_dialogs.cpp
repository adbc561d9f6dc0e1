#include "app/dialogs/script_dialogs.h"

#include <iterator>
#include <limits>

#include "dialogs/modal_dialog.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int reportText = 1004;
constexpr int parameterEdits[] = {1004, 1014, 1010, 1007};

DialogTemplate parametersTemplate() {
    using Limits = std::numeric_limits<int>;
    DialogGroup group{.caption = "Integer Parameters", .controls = {}};
    for (const int edit : parameterEdits)
        group.controls.push_back({CONTROL_NUMBER, edit,
                                  "PARAMETER" + std::to_string(group.controls.size() + 1),
                                  Limits::min(), Limits::max()});
    return {.title = "Script parameters",
            .groups = {group},
            .buttons = {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};
}

} // namespace

void showScriptReport(const std::string& report) {
    const DialogTemplate debugWindow{.title = "Debug windows",
                                     .groups = {{.controls = {{.kind = CONTROL_READONLY,
                                                               .id = reportText,
                                                               .width = 620,
                                                               .height = 240}}}},
                                     .buttons = {{IDOK, "Ok"}}};
    showModalDialog(debugWindow, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) dialog.setText(reportText, report);
        endByButton(dialog, message, control);
    });
}

void showScriptParametersDialog() {
    auto& parameters = theScene.scriptParameterWords;
    const auto before = parameters;
    showModalDialog(parametersTemplate(), [&](Dialog& dialog, MessageId message, int control) {
        for (size_t k = 0; k < std::size(parameterEdits); ++k) {
            if (message == WM_INITDIALOG) dialog.setValue(parameterEdits[k], parameters[k]);
            if (message == WM_COMMAND && control == IDOK)
                parameters[k] = dialog.value(parameterEdits[k]);
        }
        endByButton(dialog, message, control);
    });
    if (parameters == before) return;
    noteLastAction();
    // The end of a play takes back what the script has set, not this.
    if (editor.animationPlayState)
        playback.atEnd.emplace(playback.atEnd.begin(),
                               [chosen = parameters] { theScene.scriptParameterWords = chosen; });
}

} // namespace korvane
