// "Lighting and Shadows": lights the open scene, or one of its objects again, and shows how far
// that has come.
#pragma once

#include <functional>
#include <string>

#include "lighting/split_tasks.h"

namespace korvane {

// The Ants, while they are on.
struct SharedLighting {
    SplitSharing sharing{};
    std::function<std::string()> distributionText{};
};

// A scene that has its lighting when the dialog closes is shown lit.
void showLightingDialog(const SharedLighting& ants = {});

// For a lightable world object of a lit scene.
void showSingleObjectLightingDialog(int object);

} // namespace korvane
