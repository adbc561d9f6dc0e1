// The automatic backup: one file for each scene that is worked on, in the folder "bak". It holds
// no lighting, and textures only once the work on that scene has ended.
#pragma once

#include <chrono>
#include <ctime>
#include <optional>
#include <string>

namespace korvane {

// From the year down to the second, as in 2026_03_05_14_22_07, so that names sort by time.
std::string makeDateStamp(const std::tm& time);

// The end waits for what is being written, and backs up work that is not saved.
void startBackups();
void endBackups();

// Before the open scene gives way to another, which gets a file of its own. False when it must
// stay: the backup has failed, and the user will not do without. The next start does not name work
// that is given up.
[[nodiscard]] bool keepUnsavedWork(bool isGivenUp = false);

// For the idle main loop: after every second change, and when the user has paused after a single
// one or after typing. Gives how long the loop may sleep. The disk is waited for on another thread.
std::chrono::milliseconds autoBackupScene();
inline std::chrono::milliseconds pauseBeforeBackup{3000};

void tellBackupFailure(); // the first one

// Before work that may never end: whatever is not backed up yet.
void backUpNow();
void awaitBackup(); // until it is on the disk, before work that may end the program

// When the process must end at once and can show nothing.
void saveWorkInHaste();

// The newest work that was left unsaved when a program ended, however it did. One that still runs
// is not meant.
struct UnsavedWork {
    std::string backup;
    std::string scene;                     // the file that it was to become; empty when it had none
    std::optional<int64_t> sceneTime = {}; // of that file, when the work began
};
std::optional<UnsavedWork> findUnsavedWork();

// The next call has the one before it.
void forgetUnsavedWork(const UnsavedWork& work);

// The user does not want it now, nor what is older. The files stay.
void declineUnsavedWork(const UnsavedWork& work);

// It is the open scene. It is forgotten only when it has a backup of this start, for it may be what
// ended the last one.
void takeOverUnsavedWork(const UnsavedWork& work);

// The open scene is as a file has it, and needs no backup unless that is truer to it.
void noteSceneIsSaved(bool keepsBackup = false);

} // namespace korvane
