// Asks for the opacity of a mirror's texture, and makes the mirror.
#pragma once

#include "editing/reflection_commands.h"

namespace korvane {

Result<void> showPropertySetDialog(const Mirror& mirror);

inline Result<void> showFaceReflectionDialog() { return showPropertySetDialog({}); }
inline Result<void> showPlaneReflectionDialog() {
    return showPropertySetDialog(mirrorOfPlaneObjects());
}

} // namespace korvane
