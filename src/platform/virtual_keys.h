// The key codes of the system, from those of Qt.
#pragma once

#include <optional>

class QKeyEvent;

namespace korvane {

// Nothing for a key that the system has no code for.
std::optional<int> virtualKey(const QKeyEvent& event);

} // namespace korvane
