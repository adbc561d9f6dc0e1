#include "platform/window.h"

#include <algorithm>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <utility>
#include <vector>

#include <errno.h> // program_invocation_short_name

#include <QApplication>
#include <QCloseEvent>
#include <QFile>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <QWidget>

#include "platform/windows1252.h"
#include "platform/x11.h"

namespace korvane {
namespace {

using Clock = std::chrono::steady_clock;

constexpr auto refresh = std::chrono::duration_cast<Clock::duration>(std::chrono::seconds(1)) / 60;
constexpr int wheelNotch = 120;

struct KeyRow {
    int qt;
    Key key;
};

constexpr KeyRow keys[] = {
    {Qt::Key_Escape, VK_ESCAPE}, {Qt::Key_PageUp, VK_PRIOR}, {Qt::Key_PageDown, VK_NEXT}};

constexpr Qt::CursorShape shapes[] = {Qt::ArrowCursor, Qt::PointingHandCursor, Qt::WaitCursor};

QString screenText(const std::string& text) {
    QString result;
    for (const char letter : text) result += QChar(char16_t(fromWindows1252(uint8_t(letter))));
    return result;
}

// Sets a variable for the start of Qt only, since programs that we start inherit them all.
class StartVariable {
public:
    StartVariable(const char* name, const char* value) : name_(name), old_(qgetenv(name)) {
        if (old_.isNull()) qputenv(name, value);
    }
    ~StartVariable() {
        if (old_.isNull()) qunsetenv(name_);
    }

private:
    const char* name_;
    QByteArray old_;
};

// Qt's own reason is a page about plug-ins.
void endWithReason(QtMsgType type, const QMessageLogContext&, const QString&) {
    if (type != QtFatalMsg) return;
    std::fprintf(stderr, "%s: there is no display to open a window on\n",
                 program_invocation_short_name);
    std::_Exit(EXIT_FAILURE);
}

} // namespace

struct DisplayConnection {
    int argumentCount = 1;
    char* arguments[2] = {program_invocation_short_name, nullptr};
    QApplication application{argumentCount, arguments};
    std::deque<Message> input;
    std::vector<WindowWidget*> windows;
    DestroyedWindows destroyed;

    DisplayConnection();
};

namespace {

DisplayConnection* display = nullptr;

} // namespace

// Qt's events only fill the queue here. No procedure runs inside one of them.
class WindowWidget : public QWidget {
public:
    WindowWidget(Window& owner, const WindowSetup& setup)
        : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint), procedure(setup.procedure),
          picture(setup.width, setup.height, QImage::Format_RGB32), owner_(owner) {
        picture.fill(Qt::black);
        setWindowTitle(screenText(setup.title));
        setWindowIcon(QIcon(QFile::decodeName(setup.icon.c_str())));
        setFixedSize(picture.size());
        setAttribute(Qt::WA_OpaquePaintEvent);
        setMouseTracking(true);
        setFocusPolicy(Qt::StrongFocus);
        display->windows.push_back(this);
    }

    ~WindowWidget() override {
        std::erase(display->windows, this);
        std::erase_if(display->input, [&](const Message& m) { return m.window == &owner_; });
    }

    const WindowProcedure procedure;
    QImage picture;
    bool paintWanted = true;
    Clock::time_point paintDue; // not before

    void post(MessageId id, int wParam = 0, QPointF at = {}) {
        display->input.push_back({&owner_, id, wParam, int(at.x()), int(at.y())});
    }

    Message takePaint(Clock::time_point now) {
        paintWanted = false;
        paintDue += refresh;
        if (paintDue <= now) paintDue = now + refresh;
        return {&owner_, WM_PAINT};
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        QPainter(this).drawImage(event->rect(), picture, event->rect());
    }

    void keyPressEvent(QKeyEvent* event) override {
        const auto key = keyOf(*event);
        if (!key) return;
        const bool repeated = std::find(held_.begin(), held_.end(), *key) != held_.end();
        // Repeats that pile up would keep a slow program busy long after the key is up.
        if (repeated && lastIs(WM_KEYDOWN, *key)) return;
        if (!repeated) held_.push_back(*key);
        post(WM_KEYDOWN, *key);
    }

    void keyReleaseEvent(QKeyEvent* event) override {
        const auto key = keyOf(*event);
        if (key && !event->isAutoRepeat() && std::erase(held_, *key)) post(WM_KEYUP, *key);
    }

    void mouseMoveEvent(QMouseEvent* event) override {
        if (lastIs(WM_MOUSEMOVE)) display->input.pop_back();
        post(WM_MOUSEMOVE, 0, event->position());
    }

    void mousePressEvent(QMouseEvent* event) override {
        postButton(*event, WM_LBUTTONDOWN, WM_RBUTTONDOWN);
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseReleaseEvent(QMouseEvent* event) override {
        postButton(*event, WM_LBUTTONUP, WM_RBUTTONUP);
    }

    // Fine wheels and touchpads report parts of a notch.
    void wheelEvent(QWheelEvent* event) override {
        const int turned = event->angleDelta().y();
        if ((turned < 0) != (wheel_ < 0)) wheel_ = 0;
        wheel_ += turned;
        const int notches = wheel_ / wheelNotch;
        wheel_ %= wheelNotch;
        if (notches) post(WM_MOUSEWHEEL, notches * wheelNotch, event->position());
    }

    void closeEvent(QCloseEvent* event) override {
        event->ignore();
        post(WM_CLOSE);
    }

    bool event(QEvent* event) override {
        if (event->type() == QEvent::WindowActivate) post(WM_ACTIVATE, 1);
        if (event->type() == QEvent::WindowDeactivate) {
            for (const Key key : std::exchange(held_, {})) post(WM_KEYUP, key);
            post(WM_ACTIVATE, 0);
        }
        return QWidget::event(event);
    }

private:
    static std::optional<Key> keyOf(const QKeyEvent& event) {
        for (const KeyRow& row : keys)
            if (row.qt == event.key()) return row.key;
        return {};
    }

    bool lastIs(MessageId id, int wParam = 0) const {
        if (display->input.empty()) return false;
        const Message& last = display->input.back();
        return last.window == &owner_ && last.id == id && last.wParam == wParam;
    }

    void postButton(const QMouseEvent& event, MessageId left, MessageId right) {
        if (event.button() == Qt::LeftButton) post(left, 0, event.position());
        if (event.button() == Qt::RightButton) post(right, 0, event.position());
    }

    Window& owner_;
    std::vector<Key> held_;
    int wheel_ = 0;
};

DisplayConnection::DisplayConnection()
    : destroyed([this](uint32_t id) {
          for (WindowWidget* window : windows)
              if (window->internalWinId() == id) window->post(WM_DESTROY);
      }) {
    application.installNativeEventFilter(&destroyed);
    repeatKeysWithoutReleases();
}

WindowSystem::WindowSystem() {
    const StartVariable pixels("QT_ENABLE_HIGHDPI_SCALING", "0");
    // Wayland lets no program place its windows.
    const StartVariable platform("QT_QPA_PLATFORM", "xcb;wayland");
    const QtMessageHandler usual = qInstallMessageHandler(endWithReason);
    display_ = std::make_unique<DisplayConnection>();
    qInstallMessageHandler(usual);
    display = display_.get();
    // Qt takes over the user's locale, but numbers in files never follow it.
    std::setlocale(LC_NUMERIC, "C");
}

WindowSystem::~WindowSystem() { display = nullptr; }

PixelSize desktopSize() {
    const QSize size = QGuiApplication::primaryScreen()->availableSize();
    return {size.width(), size.height()};
}

Window::Window(const WindowSetup& setup) : widget_(std::make_unique<WindowWidget>(*this, setup)) {}

Window::~Window() = default;

void Window::show() {
    const QRect desktop = widget_->screen()->availableGeometry();
    const QSize margin = (desktop.size() - widget_->size()).expandedTo({0, 0}) / 2;
    widget_->move(desktop.x() + margin.width(), desktop.y() + margin.height());
    widget_->show();
    widget_->activateWindow();
}

void Window::invalidate() { widget_->paintWanted = true; }

std::span<uint32_t> Window::beginPaint() {
    widget_->paintWanted = false;
    QImage& picture = widget_->picture;
    return {reinterpret_cast<uint32_t*>(picture.bits()),
            size_t(picture.width()) * picture.height()};
}

void Window::endPaint() { widget_->repaint(); }

void Window::setCursor(Cursor cursor) { widget_->setCursor(shapes[int(cursor)]); }

std::optional<Message> takeMessage(std::chrono::milliseconds limit) {
    const auto end = limit == noLimit ? Clock::time_point::max() : Clock::now() + limit;
    for (;;) {
        QCoreApplication::processEvents();
        if (!display->input.empty()) {
            const Message message = display->input.front();
            display->input.pop_front();
            return message;
        }

        const auto now = Clock::now();
        auto wake = end;
        WindowWidget* next = nullptr;
        for (WindowWidget* window : display->windows) {
            if (!window->paintWanted || !window->isVisible() || window->paintDue >= wake) continue;
            next = window;
            wake = window->paintDue;
        }
        if (next && wake <= now) return next->takePaint(now);
        if (end <= now) return {};

        QTimer alarm;
        if (wake != Clock::time_point::max()) {
            alarm.setTimerType(Qt::PreciseTimer);
            alarm.start(std::chrono::ceil<std::chrono::milliseconds>(wake - now));
        }
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}

WindowWidget& widgetOf(const Window& window) { return *window.widget_; }

void dispatchMessage(const Message& message) { widgetOf(*message.window).procedure(message); }

} // namespace korvane
