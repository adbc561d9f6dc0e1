#include "app/open_file.h"

#include "app/commands.h"
#include "app/dialogs/importer_dialogs.h"
#include "app/editor_windows.h"
#include "app/scene_files.h"
#include "core/file_names.h"
#include "dialogs/messages.h"
#include "editing/model_import.h"
#include "editing/picture_commands.h"
#include "editor/editor_state.h"
#include "formats/models/model_files.h"
#include "platform/files.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

bool isScene(const std::string& path) { return getFileExtensionUpper(path) == "HOV"; }
bool isBank(const std::string& path) { return getFileExtensionUpper(path) == "BANK"; }

Result<void> openPicture(const std::string& path) {
    if (!isPictureFile(path))
        return refused(path + ": this is no scene, model or picture that can be opened.");

    theScene.lightingShown = false;
    const std::optional<int> slot = slotForNextTexture();
    if (!slot) return refused(path + ": all textures of the scene are in use");
    return loadTexture(*slot, path, {});
}

bool openModel(const std::string& path, bool asAdded) {
    bool opened = false;
    runEdit("importer", [&] {
        Result<void> done = reportImport(importModelFile(path, asAdded));
        opened = done.ok();
        return done;
    });
    return opened;
}

} // namespace

void openFile(const std::string& path) {
    if (isScene(path) || isBank(path)) return openSceneOrBankFile(path);
    if (isModelFile(path)) return void(openModel(path, false));
    const auto opened = openPicture(path);
    opened ? showViewMessage("LOAD TEXTURE") : showMessageDialog(opened.reason());
}

void takeDroppedFiles(const std::vector<std::string>& files) {
    if (files.size() == 2)
        for (const int bank : {0, 1})
            if (isBank(files[bank]) && isScene(files[1 - bank]))
                return openBankAndScene(files[bank], files[1 - bank]);
    if (files.size() != 1 && files.size() != 2) return;
    // A figure that is dropped into a level is a thing in it.
    if (isFigureFile(files[0])) return void(openModel(files[0], true));
    const std::string extension = getFileExtensionUpper(files[0]);
    if (extension != "PCB" && extension != "X") return openFile(files[0]);
    if (openModel(files[0], false)) showInTitle(absolutePath(files[0]));
}

} // namespace korvane
