#include "app/dialogs/mesh_script_dialog.h"

#include <algorithm>

#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/tools/lasso.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr int scriptList = 1026, chosenName = 1110;

const DialogTemplate artistMeshScriptsTemplate{
    .title = "Artist mesh Scripts",
    .groups = {{.controls = {{CONTROL_LIST, scriptList, "", 0, 0, 280, 220},
                             {CONTROL_LABEL, chosenName}}}},
    .buttons = {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};

} // namespace

void showArtistMeshScriptsDialog() {
    const std::vector<std::string> names = listMeshScripts();
    std::string selectedMeshScript;
    const auto artistMeshScriptsDialogProc = [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            dialog.setLines(scriptList, names);
            if (const auto current = std::ranges::find(names, lasso.scriptName);
                current != names.end())
                dialog.setValue(scriptList, int(current - names.begin()));
        }
        if (const int line = dialog.value(scriptList);
            line >= 0 && names[line] != selectedMeshScript) {
            selectedMeshScript = names[line];
            dialog.setText(chosenName, selectedMeshScript);
        }
        endByButton(dialog, message, control);
    };
    if (showModalDialog(artistMeshScriptsTemplate, artistMeshScriptsDialogProc) == IDOK &&
        !selectedMeshScript.empty())
        chooseMeshScript(selectedMeshScript);
}

void chooseMeshScript(const std::string& name) {
    if (const auto chosen = runMeshScriptFile(name); !chosen)
        showPreparedMessageDialog(chosen.reason());
    else if (!lasso.scriptWarnings.empty())
        showViewMessage(name + ": " + lasso.scriptWarnings);
}

} // namespace korvane
