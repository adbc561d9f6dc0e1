#include "app/open_file.h"

#include <algorithm>
#include <iterator>

#include "app/commands.h"
#include "app/dialogs/importer_dialogs.h"
#include "app/editor_windows.h"
#include "app/scene_files.h"
#include "core/file_names.h"
#include "core/short_list.h"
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
    if (!isPictureFile(path)) {
        std::vector<std::string> masks = modelFileMasks(ModelFiles::all);
        std::ranges::copy(pictureFileMasks(), std::back_inserter(masks));
        return refused(path +
                       ": this is no scene, model or picture that can be opened. Models "
                       "and pictures are " +
                       shortList(masks) + '.');
    }

    theScene.lightingShown = false;
    const std::optional<int> slot = slotForNextTexture();
    if (!slot) return refused(path + ": all textures of the scene are in use");
    return loadTexture(*slot, path, {});
}

// In one step of Undo, and with one message for what is missing. Gives the last one that came in.
std::optional<std::string> openModels(const std::vector<std::string>& paths, bool figuresAsAdded) {
    std::optional<std::string> opened;
    const auto importAll = [&]() -> Result<std::string> {
        std::vector<std::string> reports;
        for (const std::string& path : paths) {
            const auto imported = importModelFile(path, figuresAsAdded && isFigureFile(path));
            if (imported) opened = path;
            if (!imported || !imported->empty())
                reports.push_back(imported ? *imported : imported.reason());
        }
        if (!opened) return refused(shortList(reports, "\n"));
        return shortList(reports, "\n");
    };
    runEdit("importer", [&] { return importAndTell(importAll); });
    return opened;
}

void openPictures(const std::vector<std::string>& paths) {
    std::vector<std::string> reports;
    for (const std::string& path : paths)
        if (const auto opened = openPicture(path); opened)
            showViewMessage("LOAD TEXTURE");
        else
            reports.push_back(opened.reason());
    if (!reports.empty()) showMessageDialog(shortList(reports, "\n"));
}

bool namesItselfInTitle(const std::string& path) {
    const std::string extension = getFileExtensionUpper(path);
    return extension == "PCB" || extension == "X";
}

} // namespace

void openFile(const std::string& path) {
    if (isScene(path) || isBank(path)) return openSceneOrBankFile(path);
    if (isModelFile(path)) return void(openModels({path}, false));
    openPictures({path});
}

void takeDroppedFiles(const std::vector<std::string>& files) {
    std::vector<std::string> scenes, banks, models, pictures;
    for (const std::string& file : files)
        (isScene(file)       ? scenes
         : isBank(file)      ? banks
         : isModelFile(file) ? models
                             : pictures)
            .push_back(file);

    if (scenes.size() > 1 || banks.size() > 1)
        return showMessageDialog("Drop one scene at a time, alone or with one bank of textures.");
    // A scene sweeps away what was there, so it comes first.
    if (!banks.empty() && !scenes.empty())
        openBankAndScene(banks[0], scenes[0]);
    else if (!banks.empty() || !scenes.empty())
        openSceneOrBankFile(banks.empty() ? scenes[0] : banks[0]);
    if (!pictures.empty()) openPictures(pictures);
    if (models.empty()) return;
    // A figure that is dropped into a level is a thing in it.
    if (const auto opened = openModels(models, true); opened && namesItselfInTitle(*opened))
        showInTitle(absolutePath(*opened));
}

} // namespace korvane
