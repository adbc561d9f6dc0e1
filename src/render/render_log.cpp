#include "render/render_log.h"

#include <mutex>
#include <string>

#include "platform/files.h"
#include "platform/plain_text.h"

namespace korvane {

void writeRenderLog(std::string_view text) {
    static bool renderLogFirstOpen = true;
    static std::mutex mutex; // buffers are built side by side
    if (!renderLogEnabled) return;
    const std::lock_guard lock(mutex);
    const std::string path = programFolder() + "/lib3d_log.txt", line = std::string(text) + "\n";
    const ByteView bytes = bytesOfText(line);
    // A log that cannot be written must not stop what it tells about.
    static_cast<void>(renderLogFirstOpen ? writeFile(path, bytes) : appendToFile(path, bytes));
    renderLogFirstOpen = false;
}

} // namespace korvane
