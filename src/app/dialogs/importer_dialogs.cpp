#include "app/dialogs/importer_dialogs.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>

#include "dialogs/file_browser.h"
#include "dialogs/file_questions.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/model_import.h"
#include "editor/editor_state.h"
#include "formats/models/model_files.h"
#include "platform/formatted.h"
#include "scene/scene.h"

namespace korvane {
namespace {

enum Control {
    fileList = 1021,
    groupList = 1026,
    allButton = 1089,
    samplesButton = 1051,
    texturesBox = 1040,
    preserveBox = 1041,
    mergeBox = 1006,
    addedBox = 1007,
    selectBox = 1008,
    alignBox = 1082,
    note = 1109,
};

// What both dialogs are made of: files, the lines of the model that was double-clicked, and boxes.
class ModelPicker {
public:
    ModelPicker(std::vector<std::string> masks, bool sortsLines)
        : browser_(browserFolder, std::move(masks), fileList), sortsLines_(sortsLines) {}

    // False when the user leaves it, or has not even selected a file.
    bool show(const std::string& title, const std::string& button, const std::string& text,
              std::vector<DialogControl> options) {
        theScene.lightingShown = false;
        constexpr int listWidth = 260, listHeight = 200;
        options.insert(options.begin(),
                       {CONTROL_MULTILIST, groupList, "Double-click a file to list its objects:", 0,
                        0, listWidth, listHeight});
        DialogGroup files = browser_.group();
        files.controls.push_back(
            {CONTROL_BUTTON, samplesButton, "Get Files from Sample Directory"});
        const DialogTemplate shown{.title = title,
                                   .groups = {files,
                                              {.controls = std::move(options), .beside = true},
                                              {.controls = {{CONTROL_TEXT, note, text}}}},
                                   .buttons = {{IDOK, button}, {IDCANCEL, "Forget"}}};
        const int ended =
            showModalDialog(shown, [this](Dialog& dialog, MessageId message, int control) {
                serve(dialog, message, control);
            });
        choice.importTextures = ticked[texturesBox];
        return ended == IDOK && hasModel();
    }

    ModelChoice choice; // its lines from the last to the first
    std::optional<std::string> selectedFile;
    std::map<int, bool> ticked;

private:
    bool hasModel() const { return !choice.path.empty(); }

    void serve(Dialog& dialog, MessageId message, int control) {
        if (browser_.serve(dialog, message, control) == BrowserEvent::fileOpened)
            read(dialog, *browser_.selectedFile(dialog));
        if (message != WM_COMMAND) return;
        if (control == IDCANCEL) return dialog.end(IDCANCEL);
        if (control == allButton) return dialog.selectAllLines(groupList);
        if (control == samplesButton) return browser_.showFolder(dialog, samplesFolder());
        if (control != IDOK) {
            ticked[control] = dialog.value(control);
            return;
        }

        if (!hasModel() && browser_.enterSelectedFolder(dialog)) return;
        selectedFile = browser_.selectedFile(dialog);
        if (!hasModel() && selectedFile) return read(dialog, *selectedFile);
        if (hasModel() && !choice.model.isFrameModel && dialog.selectedLines(groupList).empty())
            return showMessageDialog(nothingToDo("Pick objects in the right list.").reason);
        for (const int line : dialog.selectedLines(groupList)) choice.lines.push_back(order_[line]);
        if (!choice.model.isFrameModel) std::ranges::reverse(choice.lines);
        dialog.end(IDOK);
    }

    void read(Dialog& dialog, const std::string& path) {
        choice = {};
        dialog.setLines(groupList, {});
        auto model = readModelByExtension(path);
        if (!model) return showErrorDialog(model.reason());
        choice = {path, *std::move(model)};

        std::vector<std::string> names;
        if (choice.model.isFrameModel)
            for (const ModelFrame& frame : choice.model.groups[0].mesh.morphFrames)
                names.push_back(frame.name);
        else
            for (const ModelGroup& group : choice.model.groups) names.push_back(group.name);
        order_.resize(names.size());
        std::iota(order_.begin(), order_.end(), 0);
        if (sortsLines_) {
            std::ranges::stable_sort(order_, {}, [&](int number) { return names[number]; });
            std::ranges::sort(names);
        }
        dialog.setLines(groupList, names);
    }

    FileBrowser browser_;
    bool sortsLines_;
    std::vector<int> order_; // the group or frame of each line
};

Result<void> reportImport(const Result<std::string>& imported) {
    if (!imported) return imported.refusal();
    if (!imported->empty()) showMessageDialog(*imported);
    return {};
}

std::string newObjects(const std::string& kind, int before, int after) {
    if (after == before) return "";
    if (after == before + 1) return formatted("%s object %d is new.\n", kind.c_str(), before);
    return formatted("%s objects %d to %d are new.\n", kind.c_str(), before, after - 1);
}

} // namespace

Result<void> showMeshImporterDialog() {
    ModelPicker picker(modelFileMasks(ModelFiles::all), false);
    if (!picker.show("Mesh Importer", "Import",
                     "Objects from .3D files can be \"ADDED\" to dynamic object list or to fixed "
                     "object list. They can be merged into a single object, too.",
                     {{CONTROL_BUTTON, allButton, "All"},
                      {CONTROL_CHECKBOX, texturesBox, "Import Textures"},
                      {CONTROL_CHECKBOX, preserveBox, "Preserve Texture Index"},
                      {CONTROL_CHECKBOX, mergeBox, "Merge All"},
                      {CONTROL_CHECKBOX, addedBox, "Added"},
                      {CONTROL_CHECKBOX, selectBox, "Select Objects"}}))
        return notDone();
    return importAndTell([&] {
        return importModelGroups(picker.choice,
                                 {.preserveTextureIndices = picker.ticked[preserveBox],
                                  .mergeIntoOne = picker.ticked[mergeBox],
                                  .asAdded = picker.ticked[addedBox],
                                  .selectObjects = picker.ticked[selectBox]});
    });
}

Result<void> showBankImporterDialog(int place) {
    ModelPicker picker(modelFileMasks(ModelFiles::withoutFigures), true);
    if (!picker.show("Bank Importer", "Add to bank",
                     "Bank of object can help design of levels. .3D file format object are loaded "
                     "and stored in four bank, and can be used as primitives.",
                     {{CONTROL_CHECKBOX, texturesBox, "Import Textures"},
                      {CONTROL_CHECKBOX, alignBox, "Align on top"}}))
        return notDone();
    // Undo does not bring a bank object back, so it is not replaced on a guess.
    if (picker.selectedFile && picker.selectedFile != picker.choice.path) return nothingToDo();
    return reportImport(loadBankObject(place, picker.choice, picker.ticked[alignBox]));
}

Result<void> importAndTell(const std::function<Result<std::string>()>& import) {
    const int worldBefore = theScene.worldObjectCount(), addedBefore = theScene.addedObjectCount();
    const auto imported = import();
    const auto done = reportImport(imported);
    if (done)
        showViewMessage(newObjects("World", worldBefore, theScene.worldObjectCount()) +
                        newObjects("Added", addedBefore, theScene.addedObjectCount()));
    return done;
}

} // namespace korvane
