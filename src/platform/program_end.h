// How a program is ended from outside.
#pragma once

#include <functional>
#include <thread>

namespace korvane {

// From now on the signals by which a desktop, a terminal or the user asks a program to end come as
// a WM_QUIT with wParam 1. It ends open dialogs, and stops work as Escape does.
void heedEndSignals();

// When the display breaks off, the process ends in the middle of whatever it does, and calls this
// before. Nothing can be shown or asked any more.
inline std::function<void()> displayIsLost;

// Lives around foreign code, which takes no messages and may never come back. An end signal then
// ends the process as a lost display does, but calls `displayIsLost` on a thread of its own.
class EndSignalWatch {
public:
    EndSignalWatch();
    EndSignalWatch(const EndSignalWatch&) = delete;
    EndSignalWatch& operator=(const EndSignalWatch&) = delete;
    ~EndSignalWatch();

private:
    int end_[2]{-1, -1}; // a pipe that wakes the thread
    std::thread thread_;
};

} // namespace korvane
