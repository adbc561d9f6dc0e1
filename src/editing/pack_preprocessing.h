#pragma once

namespace korvane {

// Moves the vertices of all objects onto the steps that a packed scene file has for them, so that
// the user sees before saving what packing does.
void snapSceneForPacking();

} // namespace korvane
