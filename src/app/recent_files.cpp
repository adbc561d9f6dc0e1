#include "app/recent_files.h"

#include <algorithm>

#include "app/editor_windows.h"
#include "app/menus.h"
#include "app/scene_files.h"
#include "editor/settings.h"
#include "platform/files.h"

namespace korvane {

void updateRecentFilesMenu(const std::string& path) {
    auto& recent = settings.recentFiles;
    const std::string whole = absolutePath(path);
    // The lines of the settings file are known by their position.
    const bool fitsOneLine = whole.find_first_of("\r\n") == std::string::npos;
    if (!fitsOneLine || std::ranges::count(recent, whole) > 0) return;
    std::shift_right(recent.begin(), recent.end(), 1);
    recent.front() = whole;
    for (const MenuItem& item : recentFileItems())
        if (item.id > 0) setMenuItemText(windows->mainWindow, item.id, item.caption);
}

void openRecentFile(int place) {
    const std::string path = settings.recentFiles[place];
    if (path.size() > 1) openSceneOrBankFile(path);
}

} // namespace korvane
