#include "app/backup.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include "app/scene_files.h"
#include "app/script_editor.h"
#include "dialogs/messages.h"
#include "editor/editor_state.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr int changesOfBackup = 2;

// Writes one file again and again. Of what comes while it writes, only the newest waits.
class BackgroundFile {
public:
    explicit BackgroundFile(std::string path) : path_(std::move(path)) {}
    ~BackgroundFile() { finish(); }

    void write(Bytes bytes) {
        {
            const std::lock_guard lock(mutex_);
            waiting_ = std::move(bytes);
            if (std::exchange(writing_, true)) return;
        }
        finish();
        thread_ = std::thread([this] {
            while (const std::optional<Bytes> next = takeWaiting()) note(writeFile(path_, *next));
        });
    }

    void finish() {
        if (thread_.joinable()) thread_.join();
    }

    void note(const Result<void>& result) {
        const std::lock_guard lock(mutex_);
        failure_ = result.reason();
    }

    // Of the newest attempt.
    std::string failure() {
        const std::lock_guard lock(mutex_);
        return failure_;
    }

private:
    std::optional<Bytes> takeWaiting() {
        const std::lock_guard lock(mutex_);
        writing_ = waiting_.has_value();
        return std::exchange(waiting_, std::nullopt);
    }

    const std::string path_;
    std::thread thread_;
    std::mutex mutex_; // for the three below
    std::optional<Bytes> waiting_;
    bool writing_ = false;
    std::string failure_;
};

struct Backups {
    explicit Backups(std::string path) : file(std::move(path)) {}

    BackgroundFile file;
    std::pair<int, int> objectCounts; // at the last look
    bool backedUpSinceSave = false;
    bool holdsObjects = false; // the file
    bool failureTold = false;
};
std::unique_ptr<Backups> backups;

std::pair<int, int> objectCounts() {
    return {theScene.worldObjectCount(), theScene.addedObjectCount()};
}

bool hasObjects() { return objectCounts() != std::pair(0, 0); }

// Scripts and imports make objects without an undo step.
void countNewObjects() {
    if (objectCounts() == backups->objectCounts || !hasObjects()) return;
    backups->objectCounts = objectCounts();
    noteLastAction();
}

void backUp(SceneForm form) {
    editor.changeCounter = 0;
    backups->backedUpSinceSave = true;
    backups->holdsObjects = hasObjects();
    if (auto encoded = encodeOpenScene({.form = form}))
        backups->file.write(std::move(encoded->bytes));
    else
        backups->file.note(encoded.refusal());
}

// Empty when it has not failed.
std::string failureText() {
    const std::string failure = backups->file.failure();
    return failure.empty() ? "" : "The automatic backup has failed: " + failure;
}

void tellFirstFailure() {
    const std::string text = failureText();
    if (!text.empty() && !std::exchange(backups->failureTold, true)) showMessageDialog(text);
}

// Nobody is at work now, so there is time for the textures. True when work was unsaved.
bool backUpForTheLastTime() {
    static_cast<void>(readScriptEditWindow()); // typing is a change only once it is taken
    // A run of moves counts as one change, so there may be work that is newer than the backup.
    // A script or plants alone are work too, but an emptied scene must not replace its backup.
    const bool unsaved = editor.changeCounter > 0 || backups->backedUpSinceSave;
    if (unsaved && (hasObjects() || !backups->holdsObjects)) backUp(SceneForm::plain);
    backups->file.finish();
    return unsaved;
}

// Named by the time, or by a later second when that name is taken.
std::string freeBackupPath() {
    for (std::time_t time = std::time(nullptr);; ++time) {
        const std::string path =
            programFolder() + "/bak/backup_" + makeDateStamp(*std::localtime(&time)) + ".hov";
        if (!findPath(path)) return path;
    }
}

} // namespace

std::string makeDateStamp(const std::tm& time) {
    constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                      "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    char stamp[64];
    std::snprintf(stamp, sizeof stamp, "%02d_%s_%02d_%02d_%02d", time.tm_mday, months[time.tm_mon],
                  time.tm_hour, time.tm_min, time.tm_sec);
    return stamp;
}

void startBackups() { backups = std::make_unique<Backups>(freeBackupPath()); }

void endBackups() {
    if (backups && backUpForTheLastTime()) tellFirstFailure();
    backups = nullptr;
}

bool keepUnsavedWork() {
    const bool unsaved = backUpForTheLastTime();
    const std::string failure = failureText();
    if (unsaved && !failure.empty()) {
        backups->failureTold = true;
        if (!askToLoseWork(failure)) return false;
    }
    const bool failureTold = backups->failureTold;
    startBackups();
    backups->failureTold = failureTold;
    noteSceneIsSaved();
    if (unsaved && failure.empty()) showViewMessage("UNSAVED WORK IS KEPT IN THE FOLDER bak");
    return true;
}

void autoBackupScene() {
    // A drag is backed up when it is over, and the scene of a player or a worker is not the user's.
    if (editor.mouseButtonState || editor.animationPlayState ||
        editor.lightingDone != lightingIdle || editor.pluginRunning)
        return;
    countNewObjects();
    if (editor.changeCounter >= changesOfBackup) backUp(SceneForm::backup);
    tellFirstFailure();
}

void noteSceneIsSaved() {
    editor.changeCounter = 0;
    editor.vertexUndoCounter = 0; // the next move of vertices is a change of its own
    backups->objectCounts = objectCounts();
    backups->backedUpSinceSave = false;
}

} // namespace korvane
