// "Directories & Other Stuffs Configuration". Boxes and sliders act at once, and "Forget" takes
// back only the precision; what is typed counts at "OK".
#pragma once

#include <optional>

namespace korvane {

// What is left to do after "OK".
struct SettingsOutcome {
    bool panelColourChanged = false;
    bool save = true;
};

std::optional<SettingsOutcome> showSettingsDialog();

} // namespace korvane
