#include "core/ant_log.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <thread>
#include <vector>

namespace korvane {
namespace {

std::string contents(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

TEST(AntLog, KeepsEveryLineOfTheRunAndNoneOfTheLast) {
    const std::string folder = testing::TempDir();
    startFccLog(folder);
    writeFccLogLine("last run");
    startFccLog(folder + "/missing");
    writeFccLogLine("dropped");

    startFccLog(folder);
    std::vector<std::thread> ants;
    for (int ant = 0; ant < 4; ++ant)
        ants.emplace_back([] {
            for (int i = 0; i < 50; ++i) writeFccLogLine("task");
        });
    for (std::thread& ant : ants) ant.join();
    std::string expected;
    for (int i = 0; i < 200; ++i) expected += "task\n";
    EXPECT_EQ(contents(folder + "/korvane.fcclog"), expected);
}

} // namespace
} // namespace korvane
