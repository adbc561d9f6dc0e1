// A picture on the desktop while the program starts.
#pragma once

#include <memory>

#include "platform/window.h"

namespace korvane {

// On the screen when it returns. Null without the picture.
std::unique_ptr<Window> showSplashWindow();

} // namespace korvane
