#include "app/file_commands.h"

#include <chrono>
#include <utility>

#include "app/backup.h"
#include "app/configuration.h"
#include "app/dialogs/scene_file_dialogs.h"
#include "app/dialogs/settings_dialog.h"
#include "app/editor_textures.h"
#include "app/editor_windows.h"
#include "app/main_window.h"
#include "app/scene_files.h"
#include "dialogs/messages.h"
#include "editing/objects_log.h"
#include "editor/editor_state.h"
#include "platform/files.h"
#include "platform/window.h"
#include "player/player.h"
#include "script/script.h"
#include "view/panels/panel_images.h"
#include "view/wallpaper.h"
#include "view/window_capture.h"

namespace korvane {
namespace {

void showPanelColour() {
    buildPanelBackgroundTexture(theRenderDevice);
    if (!editor.panelsVisible) return;
    if (const auto loaded = loadPanelImages(); !loaded) showMessageDialog(loaded.reason());
}

} // namespace

void chooseAndLoadScene() {
    if (const auto chosen = askSceneToLoad()) openSceneOrBankFile(chosen->path, chosen->options);
}

void chooseAndSaveScene() {
    stopAnimationPlayback();
    askToSaveScene(
        currentScenePath, theScene.lightingComputed,
        [](const std::string& path, SaveOptions options) {
            options.thumbnail = makeSaveThumbnail(windows->viewWindow);
            Result<void> saved = saveOpenScene(path, options);
            if (saved) showViewMessage("Saved: " + path);
            return saved;
        },
        isSceneFileOfOthers);
}

void editSceneComment() {
    const std::string before = theScene.sceneComment;
    const auto take = [](const std::string& comment) {
        if (std::exchange(theScene.sceneComment, comment) != comment) noteLastAction();
    };
    const auto comment = askSceneComment(before, take);
    if (comment)
        take(*comment);
    else if (!escapeIsWaiting()) // the end of the program is no "Forget"
        take(before);
}

void editSettings() {
    const auto outcome = showSettingsDialog();
    freeBackgroundImage(theRenderDevice); // its file may show another picture by now
    if (!outcome) return;
    if (outcome->panelColourChanged) showPanelColour();
    if (!outcome->save) return;
    if (const auto written = writeConfigFile(); !written) showMessageDialog(written.reason());
}

void quitForSystem() {
    constexpr auto longestEnd = std::chrono::seconds(1);
    const auto deadline = std::chrono::steady_clock::now() + longestEnd;
    const auto ask = std::exchange(scriptHost.mayContinue,
                                   [=] { return std::chrono::steady_clock::now() < deadline; });
    stopAnimationPlayback();
    scriptHost.mayContinue = ask;
    askToQuit();
}

void askToQuit() {
    stopAnimationPlayback();
    // A play that cannot end at once leaves the backup to the end of the program.
    if (editor.animationPlayState || keepUnsavedWork()) postQuitMessage();
}

void takeScreenshot() {
    static std::string told;
    if (isViewMessageShown() && editor.viewMessageText == told) {
        editor.messageEnd = {}; // what the last one has told is no part of this picture
        mainWindowProc({.id = WM_PAINT});
    }
    const auto path = saveScreenshot(windows->mainWindow, programFolder() + "/captures");
    if (!path) return showMessageDialog(path.reason());
    showViewMessage(told = "Saved: " + *path);
}

void writeObjectsLog() {
    const auto written = dumpObjectsLog(theScene, programFolder() + "/objects_log.txt");
    if (!written) showMessageDialog(written.reason());
}

} // namespace korvane
