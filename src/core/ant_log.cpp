#include "core/ant_log.h"

#include <fstream>
#include <mutex>

namespace korvane {
namespace {

std::mutex fccLogMutex;
std::string fccLogPath;
bool fccLogFirstWrite = true;

} // namespace

void startFccLog(const std::string& folder) {
    const std::lock_guard lock(fccLogMutex);
    fccLogPath = folder + "/korvane.fcclog";
    fccLogFirstWrite = true;
}

void writeFccLogLine(const std::string& text) {
    const std::lock_guard lock(fccLogMutex);
    std::ofstream file(fccLogPath, fccLogFirstWrite ? std::ios::trunc : std::ios::app);
    if (!file) return;
    fccLogFirstWrite = false;
    file << text << '\n';
}

} // namespace korvane
