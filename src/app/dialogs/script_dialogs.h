#pragma once

#include <string>

namespace korvane {

// What the compiler has to say about the script of the scene.
void showScriptReport(const std::string& report);

// PARAMETER1 to PARAMETER4.
void showScriptParametersDialog();

} // namespace korvane
