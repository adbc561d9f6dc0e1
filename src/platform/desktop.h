// What the program asks of the user's desktop.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/result.h"

namespace korvane {

// The colour of selected things and title bars, 0xRRGGBB; none without a desktop environment.
std::optional<uint32_t> desktopColor();

// Opens a file or an address with the user's program for it.
Result<void> openPage(const std::string& fileOrAddress);

// Starts a program that stands beside ours and lives on when this one ends. `folder` is its working
// folder; empty for ours.
Result<void> startProgram(const std::string& program, const std::vector<std::string>& arguments,
                          const std::string& folder = {});

} // namespace korvane
