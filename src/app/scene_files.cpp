#include "app/scene_files.h"

#include <functional>
#include <optional>
#include <set>
#include <span>
#include <utility>

#include "app/backup.h"
#include "app/configuration.h"
#include "app/editor_windows.h"
#include "app/loading_bar.h"
#include "app/recent_files.h"
#include "app/script_editor.h"
#include "app/texture_check.h"
#include "core/object_kinds.h"
#include "core/short_list.h"
#include "dialogs/file_browser.h"
#include "dialogs/messages.h"
#include "editing/journal.h"
#include "editing/object_attributes.h"
#include "editing/pose_commands.h"
#include "editing/settle_scene.h"
#include "editing/undo.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "editor/paint_history.h"
#include "editor/scene_path.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "platform/heap.h"
#include "platform/plain_text.h"
#include "platform/shared_files.h"
#include "player/player.h"
#include "render/textures.h"
#include "scene/file/open_scene_file.h"
#include "script_api/script_media.h"

namespace korvane {
namespace {

// Of the progress bar. The lighting has what lies between the first two.
constexpr float readingEnds = 0.4f, lightingEnds = 0.8f;

constexpr float nearestStoredCamera = 1, cameraInPlaceOfNearer = 5;

using Warnings = std::vector<std::string>;

// When the file of the open scene was last as it is here.
std::optional<int64_t> timeOfSceneFile;

void showWarnings(const Warnings& warnings) {
    const std::string text = joinTexts(warnings);
    if (!text.empty()) showMessageDialog(text);
}

StoredEditorState editorStateToStore() {
    const bool objects = !editor.vegetalEditMode; // else the numbers are those of plants
    return {.currentObjectIndex = objects ? editor.currentObjectIndex : -1,
            .secondObjectIndex = objects ? editor.secondObjectIndex : -1,
            .lightSetMode = editor.lightSetMode,
            .faceSelectionMode = editor.faceSelectionMode,
            .cameraYaw = editor.cameraYaw,
            .cameraPitch = editor.cameraPitch,
            .cameraDistance = editor.cameraDistance,
            .addedObjectMode = editor.addedObjectMode};
}

// The modes are not taken: a scene opens in the plain one.
void restoreEditorState(const StoredEditorState& state) {
    editor.currentObjectIndex = state.currentObjectIndex;
    editor.secondObjectIndex = state.secondObjectIndex;
    editor.addedObjectMode = state.addedObjectMode.value_or(false);
    editor.cameraYaw = state.cameraYaw.value_or(editor.cameraYaw);
    editor.cameraPitch = state.cameraPitch.value_or(editor.cameraPitch);
    editor.cameraDistance = state.cameraDistance.value_or(editor.cameraDistance);
    if (editor.cameraDistance < nearestStoredCamera) editor.cameraDistance = cameraInPlaceOfNearer;
    editor.cameraPanOffset = {};
}

void takeOverScene(const std::string& path, LoadedScene& loaded) {
    forgetSceneParts();
    if (loaded.editorState) restoreEditorState(*loaded.editorState);
    editor.emptyObjectsVisible = editor.exteriorObjectsVisible = true;
    if (loaded.lit && editor.currentObjectIndex < 0 && findObject(editedObjects(), 0))
        editor.currentObjectIndex = 0;
    editor.currentBoneKey = shownBoneKey();
    if (loaded.journal) replaceJournal(*loaded.journal);
    setMainWindowTitle(absolutePath(path));
    unchosenFolder = browserFolder;
    sceneUserBlock = std::move(loaded.thumbnail);
    showSceneScriptInEdit();
    startLoadedSceneAnimation(loaded.lacksCameraKeys);
    noteSceneIsSaved();
}

// The new world objects are selected, the new added objects get a "!" where their names allow it.
void markAddedFile(int firstWorldObject, int firstAddedObject) {
    editor.multipleSelectionMode = true;
    for (int i = 0; i < theScene.worldObjectCount(); ++i)
        theScene.worldObjects[i]->selected = i >= firstWorldObject;
    for (int i = firstAddedObject; i < theScene.addedObjectCount(); ++i) {
        Object& object = *theScene.addedObjects[i];
        if (!isTagObject(object) && object.name.size() < longestObjectName) object.name += '!';
    }
    noteLastAction();
}

// What is added brings no pictures.
void tellOfMissingTextures(int firstWorldObject, int firstAddedObject) {
    std::set<int> missing;
    const auto look = [&](const ObjectList& list, int first) {
        for (const auto& object : std::span(list).subspan(size_t(first)))
            for (const Face& face : object->faces)
                if (!findTexture(theRenderDevice, face.texture)) missing.insert(face.texture);
    };
    look(theScene.worldObjects, firstWorldObject);
    look(theScene.addedObjects, firstAddedObject);
    if (missing.empty()) return;
    std::vector<std::string> numbers;
    for (const int number : missing) numbers.push_back(std::to_string(number));
    showViewMessage("What was added uses textures that are not here: " + shortList(numbers) +
                    ". Load their pictures under these numbers.");
}

void tellStage(LoadingBar& bar, const std::string& stage, float fraction) {
    bar.setProgress("HOV File Format : " + stage + "...",
                    readingEnds + fraction * (lightingEnds - readingEnds));
}

Warnings finishLighting(const LoadedScene& loaded, LoadingBar& bar) {
    Warnings warnings =
        finishLoadedScene(theScene, loaded, std::bind_front(tellStage, std::ref(bar)));
    bar.setProgress("", lightingEnds);
    return warnings;
}

struct ReadFile {
    std::string path;
    std::optional<int64_t> time;
    SceneFile scene;
};

Result<void> install(ReadFile file, LoadingBar& bar, Warnings& warnings) {
    const std::string& path = file.path;
    const bool adding = file.scene.options.addObjectsOnLoad;
    const int worldObjectsBefore = theScene.worldObjectCount(),
              addedObjectsBefore = theScene.addedObjectCount();
    settlePaintedTextures();
    // Whoever opens the file of this very scene goes back to it.
    const bool isGivenUp = absolutePath(path) == currentScenePath;
    if (!adding && !keepUnsavedWork(isGivenUp)) return notDone();
    Result<LoadedScene> loaded = installSceneFile(theScene, std::move(file.scene));
    if (!loaded) return refused(path + ": " + loaded.reason());
    for (const std::string& warning : loaded->warnings) warnings.push_back(path + ": " + warning);

    freeUndoSlots();
    resetEditModes();
    editor.poseAddedObject = nullptr;
    editor.poseVegetalIndex = -1;
    cleanObjectNames();
    tellStage(bar, "script processing", 0);
    if (adding) {
        markAddedFile(worldObjectsBefore, addedObjectsBefore);
        tellOfMissingTextures(worldObjectsBefore, addedObjectsBefore);
    } else {
        takeOverScene(path, *loaded);
        timeOfSceneFile = file.time;
    }
    if (sceneHasInvalidTextures()) theScene.lightingShown = false;
    for (const std::string& warning : finishLighting(*loaded, bar))
        warnings.push_back(path + ": " + warning);
    updateRecentFilesMenu(path);
    return {};
}

// All are read before the first is installed.
Result<Warnings> openFiles(const std::vector<std::string>& paths, const LoadOptions& options) {
    const WaitCursor busy;
    LoadingBar bar("Loading...");
    std::vector<ReadFile> files;
    for (const std::string& path : paths) {
        const auto time = fileTime(path);
        auto file =
            bar.wait([&] { return readSceneFile(path, options, bar.reporter(0, readingEnds)); });
        if (!file) return file.refusal();
        files.push_back({path, time, *std::move(file)});
    }
    Warnings warnings;
    for (ReadFile& file : files)
        if (const auto done = install(std::move(file), bar, warnings); !done) return done.refusal();
    return warnings;
}

void openAndTell(const std::vector<std::string>& paths, const LoadOptions& options) {
    stopAnimationPlayback();
    if (editor.animationPlayState) return showAnimationBusyMessage();
    const Result<Warnings> opened = openFiles(paths, options);
    returnFreedMemory(); // of the scene before, too
    editor.frameClock = {};
    editor.paintRequested = true;
    showWarnings(opened ? *opened : Warnings{opened.reason()});
}

// The steps of Undo make room for the work itself.
template <class Save>
auto saveWithinMemory(const Save& save) {
    auto saved = save();
    return saved.reason() == noMemoryToSave && dropOlderSteps() ? save() : std::move(saved);
}

Result<Warnings> writeWithProgress(const std::string& path, const SaveOptions& options) {
    const WaitCursor busy;
    LoadingBar bar("Saving...");
    return saveWithinMemory([&] {
        return bar.wait([&] {
            return writeSceneFile(theScene, path, options, editorStateToStore(),
                                  bar.reporter(0, 1));
        });
    });
}

} // namespace

void openSceneOrBankFile(const std::string& path, const LoadOptions& options) {
    openAndTell({path}, options);
}

void openBankAndScene(const std::string& bankPath, const std::string& scenePath) {
    openAndTell({bankPath, scenePath}, {});
}

void openUnsavedWork(const UnsavedWork& work) {
    if (isRegularFile(work.scene)) openSceneOrBankFile(work.scene);
    openSceneOrBankFile(work.backup);
    if (currentScenePath != absolutePath(work.backup)) return; // it was refused
    setMainWindowTitle(work.scene);
    timeOfSceneFile = work.sceneTime;
    noteLastAction();
    takeOverUnsavedWork(work);
}

std::optional<int64_t> timeOfOpenSceneFile() { return timeOfSceneFile; }

bool isSceneFileOfOthers(const std::string& path) {
    return path == currentScenePath && fileTime(path) != timeOfSceneFile;
}

Result<void> saveOpenScene(const std::string& path, const SaveOptions& options) {
    stopAnimationPlayback();
    // Inside a function of the script a play goes on, and the scene is not the user's.
    if (editor.animationPlayState) return refused("The scene cannot be saved while it is played.");
    if (const auto taken = readScriptEditWindow(); !taken) return taken;
    flushPaintedTextures();
    // A backup that is still being written may have this very name.
    if (folderOf(absolutePath(path)) == absolutePath(programFolder() + "/bak")) awaitBackup();
    const Result<Warnings> saved = writeWithProgress(path, options);
    if (!saved) return saved.refusal();
    Warnings warnings = *saved;
    const std::string pathBefore = currentScenePath;
    const bool replacesScene = absolutePath(path) == pathBefore;
    // A bank holds no object, and so is not the scene's file. The objects alone lack the paint.
    if (options.content != SceneContent::textureBank) {
        const std::string newPath = absolutePath(path);
        const auto left = copyScriptMedia(theScene.sceneScript, currentScenePath, newPath);
        if (!left.empty())
            warnings.push_back("These files of the script stay in " + folderOf(currentScenePath) +
                               ": " + joinTexts(left, ", "));
        setMainWindowTitle(newPath);
    }
    if (absolutePath(path) == currentScenePath) timeOfSceneFile = fileTime(path);
    if (options.content == SceneContent::everything) {
        sceneUserBlock = options.thumbnail;
        noteSceneIsSaved(options.form != SceneForm::plain); // "Pack!" moves the corners
        // It may be a backup, opened by hand.
        if (!pathBefore.empty()) forgetUnsavedWork({pathBefore, ""});
    } else if (replacesScene) {
        noteLastAction(); // no file holds all of the scene now
    }
    updateRecentFilesMenu(path);
    settings.loadStyleFlag = true;
    reportSettingsFailure(writeConfigFile());
    showWarnings(warnings);
    return {};
}

Result<EncodedScene> encodeOpenScene(const SaveOptions& options, LoadingBar* bar) {
    static_cast<void>(readScriptEditWindow()); // the last text that fitted is better than no backup
    if (options.form != SceneForm::backup) flushPaintedTextures(); // it has none, and must be quick
    const auto encode = [&] {
        return encodeSceneFile(theScene, options, editorStateToStore(),
                               bar ? bar->reporter(0, 1) : FileProgress());
    };
    return saveWithinMemory([&] { return bar ? bar->wait(encode) : encode(); });
}

} // namespace korvane
