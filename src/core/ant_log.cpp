#include "core/ant_log.h"

#include <fstream>
#include <mutex>

namespace korvane {
namespace {

std::mutex fccLogMutex;
std::string fccLogPath;
std::ofstream fccLog; // opened by the first line, and kept: a run writes thousands

} // namespace

void startFccLog(const std::string& folder) {
    const std::lock_guard lock(fccLogMutex);
    fccLogPath = folder + "/korvane.fcclog";
    fccLog.close();
}

void writeFccLogLine(const std::string& text) {
    const std::lock_guard lock(fccLogMutex);
    if (!fccLog.is_open()) fccLog.open(fccLogPath);
    fccLog << text << std::endl;
}

} // namespace korvane
