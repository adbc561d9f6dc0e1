#pragma once

namespace korvane {

// The script of a new scene: its functions, still empty, and its parameters, which are 0.
void writeAnimationScriptTemplate();

} // namespace korvane
