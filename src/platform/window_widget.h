// What the files of the window layer share: the connection to the display, and the widget behind a
// window.
#pragma once

#include <chrono>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include <QApplication>
#include <QImage>
#include <QLabel>
#include <QPointer>
#include <QSocketNotifier>
#include <QWidget>

#include "platform/window.h"
#include "platform/x11.h"

class QMenuBar;

namespace korvane {

using Clock = std::chrono::steady_clock;

struct DisplayConnection {
    DisplayConnection();

    int argumentCount = 1;
    char* arguments[2];
    QApplication application;
    std::optional<uint32_t> desktopColor;
    std::deque<Message> input;
    std::vector<WindowWidget*> windows; // without areas
    bool interrupted = false;           // ends the wait for a message
    Window* pointerWindow = nullptr;    // as of the last message
    QPoint pointer;
    QLabel tooltip;
    DestroyedWindows destroyed;
    std::unique_ptr<QSocketNotifier> endSignals;
};

extern DisplayConnection* display;

// Qt's events only fill the queue here. No procedure runs inside one of them.
class WindowWidget : public QWidget {
public:
    WindowWidget(Window& owner, const WindowSetup& setup);
    WindowWidget(Window& owner, WindowWidget& parent);
    ~WindowWidget() override;

    const WindowProcedure procedure;
    QImage picture;
    bool paintWanted = true;
    QPointer<QWidget>
        nextFocus; // gets the keyboard as soon as no key is held that would type there

    bool isArea() const { return area_; }
    WindowWidget& mainWidget() {
        return area_ ? static_cast<WindowWidget&>(*parentWidget()) : *this;
    }
    Window& owner() { return owner_; }

    void post(MessageId id, int wParam = 0, QPointF at = {});
    // A WM_MOUSEMOVE to where the pointer is, for when it got there by other ways than moving.
    void postPointer();
    void handOnKeyboard();

    void show();
    void setInnerSize(QSize size);
    void fitPicture();
    QRect onScreen() const; // in the pixels of the screen, from the corner of the outer window
    void setMenuBar(QMenuBar* bar);
    QMenuBar* menuBar() const { return menuBar_; }

    // After a button message comes the paint that it asked for, before the pointer does anything
    // else: what lies under it is found by the paint.
    bool holdsBack(const Message& next) const;
    bool wantsPaint() const { return paintWanted && isVisible() && !window()->isMinimized(); }
    Clock::time_point paintDue() const { return paintDue_; }
    Message takePaint(Clock::time_point now);
    void noteTaken(const Message& message);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* frame, QEvent* event) override;
    // Tab is a key like any other.
    bool focusNextPrevChild(bool) override { return false; }

private:
    bool lastIs(MessageId id, int wParam = 0) const;
    void postMove(QPointF at);
    void releaseKeyAt(int place);
    void releaseKeys();
    QRect desktop() const;

    Window& owner_;
    const bool area_ = false;
    const bool startsMaximised_ = false;
    QWidget* frame_ = nullptr; // the outer window of one with a frame
    QMenuBar* menuBar_ = nullptr;
    QSize innerSize_;                  // wanted
    std::multimap<int, int> heldKeys_; // by their place on the keyboard: letting go of Shift first
                                       // gives a key another name
    Qt::MouseButtons heldButtons_;
    std::optional<uint64_t> pressTime_; // of the left button
    QPoint pointer_{-1, -1};
    QSize fittedSize_; // as of the last WM_SIZE
    qreal pixelRatio_ = 1;
    int wheel_ = 0;
    bool clickUnseen_ = false;
    Clock::time_point paintDue_; // not before
};

WindowWidget& widgetOf(const Window& window);

} // namespace korvane
