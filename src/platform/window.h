// Windows, and the one queue of messages that drives a program.
//
//     const WindowSystem windows;
//     Window window({.title = "Hello", .width = 320, .height = 200, .procedure = procedure});
//     window.show();
//     while (!quitRequested)
//         if (const auto message = takeMessage()) dispatchMessage(*message);
//
// All sizes and positions are device pixels. Texts are Windows-1252.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

namespace korvane {

enum MessageId {
    WM_PAINT,       // asked for by invalidate(); merged, after all input, 60 times a second at most
    WM_KEYDOWN,     // wParam: the key; repeated while it is held
    WM_KEYUP,       // wParam: the key; also when the window loses the keyboard
    WM_MOUSEMOVE,   // x, y
    WM_LBUTTONDOWN, // x, y; the second press of a double click is one like any other
    WM_LBUTTONUP,   // x, y
    WM_RBUTTONDOWN, // x, y
    WM_RBUTTONUP,   // x, y
    WM_MOUSEWHEEL,  // x, y; wParam: whole notches of 120, positive when turned away from the user
    WM_ACTIVATE,    // wParam: 1 when the window got the keyboard, 0 when it lost it
    WM_CLOSE,       // the user wants the window closed; nothing has happened yet
    WM_DESTROY,     // the window is gone from the screen without our doing
};

enum Key { VK_ESCAPE = 27, VK_PRIOR = 33, VK_NEXT = 34 };

enum class Cursor { arrow, hand, wait };

class Window;

struct Message {
    Window* window;
    MessageId id;
    int wParam = 0;
    int x = 0, y = 0; // the pointer, from the upper left corner of the window
};

using WindowProcedure = std::function<void(const Message&)>;

// The connection to the display. main owns the only one, and makes it before any window.
// Without a display the program ends here and says so.
class WindowSystem {
public:
    WindowSystem();
    ~WindowSystem();

private:
    std::unique_ptr<struct DisplayConnection> display_;
};

struct DesktopSize {
    int width, height;
};

// The part of the main screen that windows may cover.
DesktopSize desktopSize();

struct WindowSetup {
    std::string title; // for the task bar
    std::string icon;  // a picture file
    int width, height;
    WindowProcedure procedure;
};

// A window of fixed size without a frame. It keeps its picture: what was painted stays on the
// screen until it is painted again.
class Window {
public:
    explicit Window(const WindowSetup& setup);
    ~Window();

    // In the middle of the desktop, with the keyboard.
    void show();

    // Asks for a WM_PAINT.
    void invalidate();

    // The window's picture, one 0xRRGGBB a pixel, rows from the top. It may be painted at any
    // time; this answers all requests for a WM_PAINT made so far.
    std::span<uint32_t> beginPaint();

    // Shows the picture at once.
    void endPaint();

    void setCursor(Cursor cursor);

private:
    friend void dispatchMessage(const Message& message);
    std::unique_ptr<class WindowWidget> widget_;
};

constexpr std::chrono::milliseconds noLimit = std::chrono::milliseconds::max();

// The next message; nothing when none came within the time. Waiting takes no processor. A loop
// with idle work does it when there is no message or only a WM_PAINT.
std::optional<Message> takeMessage(std::chrono::milliseconds limit = noLimit);

// Calls the procedure of the message's window.
void dispatchMessage(const Message& message);

} // namespace korvane
