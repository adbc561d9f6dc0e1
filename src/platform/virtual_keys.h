// The key codes of the system, from those of Qt.
#pragma once

#include <optional>

class QKeyEvent;

namespace korvane {

// Nothing for a key that the system has no code for.
std::optional<int> virtualKey(const QKeyEvent& event);

// The second code of a key that stands on both sides of the keyboard.
std::optional<int> sideKey(const QKeyEvent& event);

} // namespace korvane
