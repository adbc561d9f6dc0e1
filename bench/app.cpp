#include <cstdlib>
#include <filesystem>

#include "app/main_loop.h"
#include "app/main_window.h"
#include "app/startup.h"
#include "compare.h"
#include "platform/files.h"

namespace korvane::bench {
namespace {

// A copy of the program folder, without the advices and the unsaved work, which wait for a click.
std::string quietFolder() {
    namespace fs = std::filesystem;
    const std::string folder = fs::temp_directory_path() / "korvane-bench";
    fs::remove_all(folder);
    fs::copy(programFolder(), folder, fs::copy_options::recursive);
    for (const char* asked : {"/Ad", "/bak"}) fs::remove_all(folder + asked);
    return folder;
}

const Group app("app", [] {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    setenv("KORVANE_FOLDER", quietFolder().c_str(), 1);
    measure("start of the modeller, to its first picture", [] {
        const WindowSystem windowSystem;
        const auto started = startModeller("");
        while (started && !firstPaintDone) runLoopTurn(noLimit);
        endModeller();
    });
});

} // namespace
} // namespace korvane::bench
