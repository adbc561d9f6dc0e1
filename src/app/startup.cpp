#include "app/startup.h"

#include "app/ants.h"
#include "app/backup.h"
#include "app/configuration.h"
#include "app/dialogs/advice_dialog.h"
#include "app/dialogs/mesh_script_dialog.h"
#include "app/editor_textures.h"
#include "app/editor_windows.h"
#include "app/main_loop.h"
#include "app/main_window.h"
#include "app/menus.h"
#include "app/open_file.h"
#include "app/plugin_modules.h"
#include "app/scene_files.h"
#include "app/scene_script.h"
#include "app/side_panels.h"
#include "app/splash_window.h"
#include "app/texture_strip.h"
#include "core/ant_log.h"
#include "dialogs/file_browser.h"
#include "dialogs/file_questions.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/journal.h"
#include "editing/tools/lasso.h"
#include "editing/undo.h"
#include "editor/copied_skeleton.h"
#include "editor/editor_state.h"
#include "editor/file_at_work.h"
#include "editor/open_scene.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "platform/program_end.h"
#include "platform/window.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "render/bitmap_font.h"
#include "scene/scene_device.h"
#include "scene/texture_loading.h"
#include "script/script.h"
#include "script_api/scene_builtins.h"
#include "view/main_view.h"
#include "view/panels/builtin_panels.h"

namespace korvane {
namespace {

bool startupComplete = false;

void openWindows() {
    windows = std::make_unique<EditorWindows>(mainWindowProc);
    setMenu(windows->mainWindow, mainMenuItems());
    windows->toolbar.setBoxEntries(listedModuleNames(), "Modules");
    layoutChildWindows();
}

Result<void> openViewDevice() {
    theRenderDevice.window = &windows->viewWindow;
    const auto [width, height] = windows->viewWindow.size();
    if (const auto made = openSceneDevice(theRenderDevice, width, height); !made) return made;
    createEditorTextures(theRenderDevice);
    setAlternatePixelCenter(settings.alternatePixelCenter != 0);
    return buildViewFonts(theRenderDevice);
}

Result<void> openDevices() {
    if (const auto opened = openViewDevice(); !opened) return opened;
    return editor.panelsVisible ? openPanelDevice() : Result<void>();
}

// Backups, screenshots and saved scenes go there; whoever writes them tells about a failure.
void makeFolders() {
    for (const char* folder : {"/bak", "/captures", "/modelisation"})
        if (const std::string path = programFolder() + folder; !isFolder(path))
            (void)makeFolder(path);
    for (const char* folder : {"", "/bak"}) deleteInterruptedSaves(programFolder() + folder);
}

// What the user misses for want of a file of the program, or of a port.
void reportMissing(const Result<void>& loaded) {
    if (!loaded) showMessageDialog(loaded.reason());
}

void reportModules(const std::vector<std::string>& failures) {
    std::vector<std::string> lines;
    for (const std::string& reason : failures) lines.push_back("Module not loaded: " + reason);
    for (const std::string& name : takeInterruptedFiles())
        lines.push_back("Module " + name + " was running when the program ended.");
    if (!lines.empty()) showMessageDialog(joinTexts(lines));
}

bool askToOpen(const UnsavedWork& work) {
    constexpr int text = 1109;
    const std::string scene = work.scene.empty() ? "Work on a new scene" : "Work on " + work.scene;
    const DialogTemplate question{
        "Unsaved work",
        {{.controls = {{CONTROL_TEXT, text,
                        scene + "\nwas not saved. It is kept in\n" + work.backup +
                            "\nYou can open it now, or at any time with \"Load\".\n"
                            "After a crash it lacks the textures that no saved scene has."}}}},
        {{IDOK, "Open it"}, {IDCANCEL, "Not now"}}};
    return showModalDialog(question, endByButton) == IDOK;
}

void greetUser(const std::string& file) {
    const auto unsaved = findUnsavedWork();
    const bool opensUnsaved = unsaved && askToOpen(*unsaved);
    if (unsaved && !opensUnsaved && !escapeIsWaiting()) // the end of the program is no "Not now"
        declineUnsavedWork(*unsaved);
    if (opensUnsaved) {
        openUnsavedWork(*unsaved);
    } else if (!file.empty()) {
        openFile(absolutePath(file)); // pictures keep their path, which an exported .3d names
        showInTitle(absolutePath(file));
    }
    const bool advised = settings.adviceIndex >= 0 && showAdvicesDialog();
    if (advised || firstRunFlag) reportSettingsFailure(writeConfigFile());
    if (opensUnsaved && !file.empty() && absolutePath(file) != unsaved->scene)
        showViewMessage(fileNameOf(file) +
                        " was not opened. \"Load\" in the menu \"Files\" does it.");
}

} // namespace

Result<void> startModeller(const std::string& file) {
    startEditor();
    const auto configuration = readConfigFile();
    if (firstRunFlag) {
        adoptDesktopPanelColor();
        static_cast<void>(writeConfigFile()); // the end of the program tells of a failure
    }
    writeAnimationScriptTemplate();

    makeFolders();
    const auto failedModules = scanPluginModules(programFolder() + "/modules");
    openWindows();
    auto splash = showSplashWindow();
    const auto environment = loadEnvironment();
    startBackups();
    beforePlay = backUpNow;
    displayIsLost = [] {
        saveWorkInHaste();
        endPluginModules();
    };
    heedEndSignals();
    resetBrowserFolders();
    samplesMode = false;
    startFccLog(programFolder());
    servePaintRequests = [] {
        invalidateOnRequest();
        autoBackupScene();
    };
    texturesChanged = rebuildTextureThumbnails;
    textureScriptDoubted = showMessageDialog;
    hostScriptsInView();
    const auto panels = defineBuiltinPanels();
    if (const auto opened = openDevices(); !opened) return opened;
    resetScene(theScene);
    splash = nullptr;

    startupComplete = true;
    editor.paintRequested = true;
    windows->mainWindow.show();
    reportSettingsFailure(configuration);
    reportMissing(environment);
    reportMissing(panels);
    chooseMeshScript(defaultMeshScript);
    reportModules(failedModules);
    if (settings.fccActive) reportMissing(startAnts());
    greetUser(file);
    return {};
}

void endModeller() {
    freeAnimationScript();
    copiedSkeleton.reset();
    endBackups();
    beforePlay = displayIsLost = nullptr;
    textureScriptDoubted = nullptr;
    if (startupComplete) {
        saveWindowSize();
        reportSettingsFailure(writeConfigFile());
    }
    startupComplete = firstPaintDone = false;
    scriptHost = {};
    lasso = {};
    stopAnts();
    endPluginModules();
    releasePanels();
    releaseMainView();
    freeUndoSlots();
    endEditor();
    replaceJournal("");
    currentScenePath.clear();
    titlePath.clear();
    sceneUserBlock.clear();
    windows = nullptr;
}

} // namespace korvane
