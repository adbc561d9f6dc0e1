// Windows, and the one queue of messages that drives a program.
//
//     const WindowSystem windows;
//     Window window({.title = "Hello", .width = 320, .height = 200, .procedure = procedure});
//     window.show();
//     while (!quitRequested)
//         if (const auto message = takeMessage()) dispatchMessage(*message);
//
// After a press or release the next one waits until the WM_PAINT that was asked for is taken, so
// that a paint sees every click. All sizes and positions are in pixels of the desktop, which may
// show each as several of the screen, or as one and a half. Texts are Windows-1252; names of files
// may be in UTF-8.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace korvane {

enum MessageId {
    WM_PAINT,       // asked for by invalidate(); merged, after all input, 60 times a second at most
    WM_KEYDOWN,     // wParam: the key; it comes again, as `repeated`, while the key is held
    WM_KEYUP,       // wParam: the key; also when the window loses the keyboard
    WM_MOUSEMOVE,   // x, y; at -1, -1 when the pointer leaves. A press has one of these before it
    WM_LBUTTONDOWN, // x, y; `repeated` when it comes as soon as the second one of a double click
    WM_LBUTTONUP,   // x, y
    WM_RBUTTONDOWN, // x, y
    WM_RBUTTONUP,   // x, y
    WM_MOUSEWHEEL,  // x, y; wParam: whole notches of 120, positive when turned away from the user
    WM_ACTIVATE,    // wParam: 1 when the window got the keyboard, 0 when it lost it
    WM_SIZE,        // the window has a new size
    WM_COMMAND,     // wParam: the id of a menu item or of a toolbar button
    CBN_SELCHANGE,  // wParam: the entry chosen in the toolbar's box, from 0
    WM_DROPFILES,   // x, y; files
    WM_CLOSE,       // the user wants the window closed; nothing has happened yet
    WM_DESTROY,     // the window is gone from the screen without our doing
    WM_QUIT,        // postQuitMessage() was called; it belongs to no window

    // Only to the procedures of dialogs, see there.
    WM_INITDIALOG,
    WM_TIMER,
    WM_HSCROLL,
    LBN_SELCHANGE,
    LBN_DBLCLK,
};

// Letters and digits have their upper-case character as code.
enum Key {
    VK_BACK = 0x08,
    VK_TAB = 0x09,
    VK_RETURN = 0x0D,
    VK_SHIFT = 0x10,
    VK_CONTROL = 0x11,
    VK_MENU = 0x12, // Alt and AltGr
    VK_CAPITAL = 0x14,
    VK_ESCAPE = 0x1B,
    VK_SPACE = 0x20,
    VK_PRIOR = 0x21,
    VK_NEXT = 0x22,
    VK_END = 0x23,
    VK_HOME = 0x24,
    VK_LEFT = 0x25,
    VK_UP = 0x26,
    VK_RIGHT = 0x27,
    VK_DOWN = 0x28,
    VK_INSERT = 0x2D,
    VK_DELETE = 0x2E,
    VK_NUMPAD0 = 0x60, // to VK_NUMPAD0 + 9
    VK_MULTIPLY = 0x6A,
    VK_ADD = 0x6B,
    VK_SUBTRACT = 0x6D,
    VK_DECIMAL = 0x6E,
    VK_DIVIDE = 0x6F,
    VK_F1 = 0x70,     // to VK_F1 + 11
    VK_LSHIFT = 0xA0, // these two come beside VK_SHIFT
    VK_RSHIFT = 0xA1,
    VK_OEM_PLUS = 0xBB,
    VK_OEM_COMMA = 0xBC,
    VK_OEM_PERIOD = 0xBE,
    VK_OEM_2 = 0xBF, // the colon of a French keyboard
    VK_OEM_4 = 0xDB, // its closing parenthesis
    VK_OEM_8 = 0xDF, // its exclamation mark
};

enum class Cursor { arrow, hand, wait, drag, sizeNs, sizeWe, none };

class Window;
class WindowWidget;

struct Message {
    Window* window = nullptr;
    MessageId id;
    int wParam = 0;
    int x = 0, y = 0;                    // the pointer, from the upper left corner of the window
    std::vector<std::string> files = {}; // dropped
    bool repeated = false;               // a key that was down already; toggles ignore these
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

struct PixelSize {
    int width, height;

    friend bool operator==(const PixelSize&, const PixelSize&) = default;
};

struct PixelPoint {
    int x, y;
};

// One 0xRRGGBB a pixel, rows from the top. The highest byte means nothing.
struct WindowPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels = {};
};

// The part of the main screen that windows may cover.
PixelSize desktopSize();

struct WindowSetup {
    std::string title; // for the task bar
    std::string icon;  // a picture file
    int width, height;
    WindowProcedure procedure;
    // With these the window has a frame and can be resized.
    int minimumWidth = 0, minimumHeight = 0;
    bool maximised = false; // at first; the size is the one to go back to
};

// It keeps its picture: what was painted stays on the screen until it is painted again.
// Sizes are those of the inside, below a menu and with the toolbar.
class Window {
public:
    explicit Window(const WindowSetup& setup);

    // An area of `parent`, without extent at first. It only shows its picture: the parent gets all
    // input, and one WM_PAINT for itself and all its areas.
    explicit Window(Window* parent);

    ~Window();

    // In the middle of the desktop and not larger than it, with the keyboard.
    void show();

    void setTitle(const std::string& title);

    PixelSize size() const;
    PixelSize sizeOnScreen() const; // in the pixels of the screen
    void resize(int width, int height);

    // By the desktop: its size is not one that the user has given it.
    bool isMaximised() const;
    bool isFullScreen() const;

    // Places an area in its parent.
    void move(int x, int y, int width, int height);

    // Asks for a WM_PAINT.
    void invalidate();

    // The window's picture, one 0xRRGGBB a pixel, rows from the top. It may be painted at any
    // time; this answers all requests for a WM_PAINT made so far. A picture of another size than
    // the window's fills it; that of sizeOnScreen() is shown pixel by pixel.
    std::span<uint32_t> beginPaint() { return beginPaint(size()); }
    std::span<uint32_t> beginPaint(PixelSize picture);

    // Shows the picture at once.
    void endPaint();

    // What was painted last.
    WindowPicture picture() const;

    // All of the window as the user sees it, with menu, toolbar and areas, whatever covers it.
    WindowPicture grab() const;

    void setCursor(Cursor cursor);

    // It is the desktop's active window; while a dialog is open it is not.
    bool hasKeyboard() const;

    // The number by which the display knows it.
    uintptr_t nativeNumber() const;

private:
    friend WindowWidget& widgetOf(const Window& window);
    std::unique_ptr<WindowWidget> widget_;
};

// The pointer, from the upper left corner of a window or area, at the time of the message that was
// taken last. It does not run ahead of the messages.
PixelPoint cursorPosition(const Window& window);

// In coordinates of the screen. Where XWayland shows the window, only while it has no cursor; with
// Wayland alone nothing happens.
void movePointer(PixelPoint place);

// Shows over all windows and dialogs that the program is at work, until it goes out of scope.
class WaitCursor {
public:
    WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
    ~WaitCursor();
};

// A line of text beside the pointer; empty to hide it. Called again it follows the pointer.
void showTooltip(const std::string& text);

constexpr std::chrono::milliseconds noLimit = std::chrono::milliseconds::max();

// The next message; nothing when none came within the time. Waiting takes no processor. A loop
// with idle work does it when there is no message or only a WM_PAINT.
std::optional<Message> takeMessage(std::chrono::milliseconds limit = noLimit);

// These look into the queue and leave it as it is; posted jobs are run.
bool inputIsWaiting();   // any message but a WM_PAINT
bool messageIsWaiting(); // or a WM_PAINT, even if it is not due yet
bool escapeIsWaiting();  // a press of that key, for work that the user must be able to stop

void forgetEscape(); // it has stopped what it was meant for

// Calls the procedure of the message's window, now.
void dispatchMessage(const Message& message);

// Appends it to the queue.
void postMessage(const Message& message);
void postQuitMessage();

// Runs `job` in the thread of the windows, while that takes messages or shows a dialog. Any thread
// may call it.
void postJob(std::function<void()> job);

// For long steps that take no messages: brings what was shown so far onto the screen. Input waits
// in the queue; while a dialog is shown there is none.
void updateWindows();

} // namespace korvane
