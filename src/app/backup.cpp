#include "app/backup.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include "app/loading_bar.h"
#include "app/scene_files.h"
#include "app/script_editor.h"
#include "dialogs/messages.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "editor/scene_path.h"
#include "editor/work_number.h"
#include "platform/files.h"
#include "platform/shared_files.h"
#include "platform/watched_work.h"
#include "platform/window.h"
#include "player/player.h"

namespace korvane {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int changesOfBackup = 2;

// A backup of work that no scene file holds has a note beside it, with the name of that file, and
// the time that this had when the work began. The note goes when the work is saved or given up.
constexpr const char* noteEnding = ".unsaved";

struct BackupFile {
    std::string path;
    Bytes bytes;
};

std::atomic<bool> failureTold = false; // since the last backup that has succeeded

// Writes files one after the other. Of what comes while it writes, only the newest waits.
class BackgroundWriter {
public:
    ~BackgroundWriter() { finish(); }

    void write(BackupFile file) {
        {
            const std::lock_guard lock(mutex_);
            waiting_ = std::move(file);
            if (std::exchange(writing_, true)) return;
        }
        finish();
        thread_ = std::thread([this] {
            while (const auto next = takeWaiting()) {
                writeThrough(next->path + noteEnding); // it tells where the textures are
                const Result<void> written = writeFile(next->path, next->bytes);
                if (written) timeOfFile_ = fileTime(next->path);
                note(written);
            }
        });
    }

    void finish() {
        if (thread_.joinable()) thread_.join();
    }

    void note(const Result<void>& result) {
        const std::lock_guard lock(mutex_);
        failure_ = result.reason();
        if (result) failureTold = false;
    }

    // Of the newest attempt.
    std::string failure() {
        const std::lock_guard lock(mutex_);
        return failure_;
    }

    // When the last file was written, of which all must be finished.
    std::optional<int64_t> timeOfFile() const { return timeOfFile_; }

private:
    std::optional<BackupFile> takeWaiting() {
        const std::lock_guard lock(mutex_);
        writing_ = waiting_.has_value();
        return std::exchange(waiting_, std::nullopt);
    }

    std::thread thread_;
    std::optional<int64_t> timeOfFile_;
    std::mutex mutex_; // for the three below
    std::optional<BackupFile> waiting_;
    bool writing_ = false;
    std::string failure_;
};

std::string backupFolder() { return programFolder() + "/bak"; }

// One name for all backups of a scene. It says when the work began, or a later second when another
// program has that name: the note keeps it from the others before there is a file.
class BackupName {
public:
    const std::string& take() {
        if (note_) return path_;
        const std::string& scene = currentScenePath;
        const bool isOurs = !path_.empty() && findPath(path_);
        for (std::time_t time = begun_; !note_; ++time) {
            if (!isOurs) {
                path_ =
                    backupFolder() + "/backup_" + makeDateStamp(*std::localtime(&time)) + ".hov";
                if (findPath(path_) || findPath(path_ + noteEnding)) continue;
            }
            note_ = std::make_unique<LockedFile>(
                path_ + noteEnding,
                pathToKeep(scene) + '\n' + std::to_string(timeOfOpenSceneFile().value_or(0)));
            if (isOurs || note_->isMade() || !findPath(path_ + noteEnding)) break;
            note_ = nullptr; // somebody was quicker
        }
        return path_;
    }

    void dropNote() {
        if (note_ && note_->isMade()) static_cast<void>(deleteFile(path_ + noteEnding));
        note_ = nullptr;
    }

    // Somebody may have saved a scene under this name since we wrote the file. The next backup gets
    // another one.
    void leave(std::optional<int64_t> written, bool keepsFile) {
        if (!keepsFile && written && fileTime(path_) == written)
            static_cast<void>(deleteFile(path_));
        path_.clear();
    }

private:
    const std::time_t begun_ = std::time(nullptr);
    std::string path_;
    std::unique_ptr<LockedFile> note_;
};

// What tells one state of the work from the next.
struct WorkState {
    int changes = 0; // since the backup
    int typed = 0;

    friend bool operator==(const WorkState&, const WorkState&) = default;
};

WorkState workState() { return {editor.changeCounter, typedRevision()}; }

using ObjectCounts = std::pair<int, int>;

ObjectCounts objectCounts() { return {theScene.worldObjectCount(), theScene.addedObjectCount()}; }

// Scripts and imports make objects without an undo step.
struct Work {
    int number = workNumber;
    ObjectCounts objects = objectCounts();

    friend bool operator==(const Work&, const Work&) = default;
};

struct Backups {
    BackupName name;
    BackgroundWriter writer;
    WorkState backedUp, seen;
    Clock::time_point seenAt;
    ObjectCounts objectCounts; // at the last look
    Work saved;
    bool holdsObjects = false; // the file
};
std::unique_ptr<Backups> backups;

bool hasObjects() { return objectCounts() != ObjectCounts(); }

void countNewObjects() {
    if (objectCounts() == backups->objectCounts || !hasObjects()) return;
    backups->objectCounts = objectCounts();
    ++editor.changeCounter;
}

// The open scene is as a file has it, or as it began.
void takeAsSaved() {
    editor.changeCounter = 0;
    editor.vertexUndoCounter = 0; // the next move of vertices is a change of its own
    backups->backedUp = workState();
    backups->objectCounts = objectCounts();
    backups->saved = {};
    backups->holdsObjects = false;
    backups->name.dropNote();
}

bool hasUnsavedWork() {
    static_cast<void>(readScriptEditWindow()); // typing is a change only once it is taken
    if (Work() != backups->saved) return true;
    takeAsSaved(); // what was backed up since has been taken back
    return false;
}

void backUp(SceneForm form, LoadingBar* bar = nullptr) {
    if (!hasUnsavedWork()) return;
    editor.changeCounter = 0;
    backups->backedUp = workState();
    backups->holdsObjects = hasObjects();
    if (auto encoded = encodeOpenScene({.form = form, .thumbnail = sceneUserBlock}, bar))
        backups->writer.write({backups->name.take(), std::move(encoded->bytes)});
    else
        backups->writer.note(encoded.refusal());
}

// Empty when it has not failed.
std::string failureText() {
    const std::string failure = backups->writer.failure();
    return failure.empty() ? "" : "The automatic backup has failed: " + failure;
}

// Nobody is at work now, so there is time for the textures.
void backUpForTheLastTime(LoadingBar* bar = nullptr) {
    // A run of moves counts as one change, so there may be work that is newer than the backup.
    // A script or plants alone are work too, but an emptied scene must not replace its backup.
    if (hasObjects() || !backups->holdsObjects) backUp(SceneForm::plain, bar);
    runWatched([] { backups->writer.finish(); });
}

struct LeftBackup {
    std::string path;
    int64_t time;
};

// That no scene has, and on which no program works.
std::vector<LeftBackup> leftBackups() {
    std::vector<LeftBackup> left;
    for (const std::string& name : listFiles(backupFolder(), std::string("*") + noteEnding)) {
        const std::string note = backupFolder() + '/' + name;
        if (isLocked(note)) continue;
        const std::string backup = note.substr(0, note.size() - std::strlen(noteEnding));
        if (const auto time = fileTime(backup))
            left.push_back({backup, *time});
        else
            static_cast<void>(deleteFile(note));
    }
    return left;
}

} // namespace

std::string makeDateStamp(const std::tm& time) {
    char stamp[64];
    std::strftime(stamp, sizeof stamp, "%Y_%m_%d_%H_%M_%S", &time);
    return stamp;
}

void tellBackupFailure() {
    const std::string text = failureText();
    if (!text.empty() && !failureTold.exchange(true)) showMessageDialog(text);
}

void startBackups() { backups = std::make_unique<Backups>(); }

void endBackups() {
    if (backups && hasUnsavedWork()) {
        backUpForTheLastTime();
        tellBackupFailure();
    }
    backups = nullptr;
    failureTold = false;
}

bool keepUnsavedWork(bool isGivenUp) {
    const bool unsaved = hasUnsavedWork();
    if (unsaved) {
        LoadingBar bar("Keeping your work...");
        backUpForTheLastTime(&bar);
    }
    const std::string failure = failureText();
    if (unsaved && !failure.empty()) {
        failureTold = true;
        if (!askToLoseWork(failure)) return false;
    }
    const auto typed = readScriptEditWindow(); // one that is too long is in no backup
    if (!typed && !askToLoseWork(typed.reason(), "the script that you typed")) return false;
    if (isGivenUp) backups->name.dropNote();
    startBackups();
    noteSceneIsSaved();
    if (unsaved && failure.empty()) showViewMessage("UNSAVED WORK IS KEPT IN THE FOLDER bak");
    return true;
}

std::chrono::milliseconds autoBackupScene() {
    if (!backups) return noLimit;
    // A drag is backed up when it is over, and the scene of a script or a worker is not the user's.
    const bool isPlaying = editor.animationPlayState;
    if (editor.mouseButtonState || (isPlaying && (animationScript() || playback.exporting)) ||
        editor.lightingDone != lightingIdle || editor.pluginRunning)
        return noLimit;
    countNewObjects();
    const WorkState now = workState();
    if (now == backups->backedUp) return noLimit;
    if (now != std::exchange(backups->seen, now)) backups->seenAt = Clock::now();
    const auto left = backups->seenAt + pauseBeforeBackup - Clock::now();
    if (now.changes < changesOfBackup && left > Clock::duration::zero())
        return std::chrono::ceil<std::chrono::milliseconds>(left);
    // Keys that play alone leave the scene at key 0, and go on from here.
    const float time = playback.animationTime;
    if (isPlaying) poseSceneAtTime(0);
    backUp(SceneForm::backup);
    if (isPlaying) poseSceneAtTime(time);
    return pauseBeforeBackup; // then it is known whether the disk has taken it
}

void backUpNow() {
    if (backups && workState() != backups->backedUp) backUp(SceneForm::backup);
}

void awaitBackup() {
    if (backups) backups->writer.finish();
}

void saveWorkInHaste() {
    if (!backups) return;
    dropPlay();
    // A process that leaves has already taken down what this thread keeps for itself, such as the
    // memory of the packer.
    std::thread([] {
        if (hasUnsavedWork()) backUpForTheLastTime();
    }).join();
    if (const std::string text = failureText(); !text.empty())
        std::fprintf(stderr, "korvane: %s\n", text.c_str());
}

std::optional<UnsavedWork> findUnsavedWork() {
    const std::vector<LeftBackup> left = leftBackups();
    const auto newest = std::ranges::max_element(left, {}, &LeftBackup::time);
    if (newest == left.end()) return std::nullopt;
    const Result<Bytes> bytes = readFile(newest->path + noteEnding);
    const std::string text = bytes ? std::string(bytes->begin(), bytes->end()) : "";
    const size_t lineEnd = std::min(text.rfind('\n'), text.size());
    return UnsavedWork{newest->path, keptPath(text.substr(0, lineEnd)),
                       std::strtoll(text.c_str() + lineEnd, nullptr, 10)};
}

void forgetUnsavedWork(const UnsavedWork& work) {
    const std::string note = work.backup + noteEnding;
    if (!isLocked(note)) static_cast<void>(deleteFile(note));
}

void declineUnsavedWork(const UnsavedWork& work) {
    const auto time = fileTime(work.backup);
    for (const LeftBackup& left : leftBackups())
        if (left.time <= time) static_cast<void>(deleteFile(left.path + noteEnding));
}

void takeOverUnsavedWork(const UnsavedWork& work) {
    backUp(SceneForm::plain);
    backups->writer.finish();
    if (failureText().empty()) forgetUnsavedWork(work);
}

void noteSceneIsSaved(bool keepsBackup) {
    takeAsSaved();
    backups->writer.finish();
    backups->name.leave(backups->writer.timeOfFile(), keepsBackup);
}

} // namespace korvane
