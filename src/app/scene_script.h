#pragma once

namespace korvane {

// The script of a new scene: its functions, still empty.
void writeAnimationScriptTemplate();

} // namespace korvane
