// The automatic backup: one file for each scene that is worked on, in the folder "bak". It holds
// no lighting, and textures only once the work on that scene has ended.
#pragma once

#include <ctime>
#include <string>

namespace korvane {

// The day, the month in English and the time, as in 05_Mar_14_22_07.
std::string makeDateStamp(const std::tm& time);

// The end waits for what is being written, and backs up work that is not saved.
void startBackups();
void endBackups();

// Before the open scene gives way to another, which gets a file of its own. False when it must
// stay: the backup has failed, and the user will not do without.
[[nodiscard]] bool keepUnsavedWork();

// For the idle main loop: after every second change. The disk is waited for on another thread.
void autoBackupScene();

// The open scene is as a file has it.
void noteSceneIsSaved();

} // namespace korvane
