#include "platform/window.h"

#include <algorithm>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include <errno.h> // program_invocation_short_name
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <QAbstractEventDispatcher>
#include <QScreen>
#include <QTextLayout>
#include <QTimer>
#include <QToolTip>
#include <QWindow>

#include "platform/program_end.h"
#include "platform/screen_text.h"
#include "platform/tooltip.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

constexpr Qt::CursorShape shapes[] = {
    Qt::ArrowCursor,   Qt::PointingHandCursor, Qt::WaitCursor, Qt::ClosedHandCursor,
    Qt::SizeVerCursor, Qt::SizeHorCursor,      Qt::BlankCursor};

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

// Words that are too long for a line are cut, which a label would not do.
QString wrapped(const QString& text, const QFont& font, int width) {
    QStringList lines;
    for (const QString& paragraph : text.split('\n')) {
        QTextLayout layout(paragraph, font);
        QTextOption option;
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.setTextOption(option);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(width);
            lines += paragraph.mid(line.textStart(), line.textLength());
        }
        layout.endLayout();
    }
    return lines.join('\n');
}

// Qt's own reason is a page about plug-ins, and ends with the names of those that are there.
void endWithReason(QtMsgType type, const QMessageLogContext&, const QString& reason) {
    if (type != QtFatalMsg) return;
    const bool lacksPlugin =
        qEnvironmentVariableIsSet("WAYLAND_DISPLAY") && !reason.contains("wayland");
    std::fprintf(stderr, "%s: %s\n", program_invocation_short_name,
                 lacksPlugin ? "windows on a Wayland desktop need the package qt6-wayland"
                             : "there is no display to open a window on");
    std::_Exit(EXIT_FAILURE);
}

// Qt leaves by exit() when the display breaks off, in the middle of our work. What is still in use
// must not be taken down then.
void endWithDisplay() {
    if (!display) return;
    if (const auto last = std::exchange(displayIsLost, nullptr)) last();
    std::_Exit(EXIT_FAILURE);
}

// A handler may do next to nothing, so it only wakes the program by this pipe.
int endSignalPipe[2];

constexpr int endSignals[]{SIGTERM, SIGHUP, SIGINT};

void noteEndSignal(int) {
    const int error = errno;
    [[maybe_unused]] const ssize_t written = write(endSignalPipe[1], "", 1);
    errno = error;
}

void postEndOfSystem() {
    char noted[16];
    while (read(endSignalPipe[0], noted, sizeof noted) > 0) {
    }
    const auto isSame = [](const Message& m) { return m.id == WM_QUIT && m.wParam; };
    if (std::ranges::none_of(display->input, isSame)) postMessage({.id = WM_QUIT, .wParam = 1});
}

bool isEscape(const Message& message) {
    return message.id == WM_KEYDOWN && message.wParam == VK_ESCAPE;
}

bool hasPointer(MessageId id) {
    return (id >= WM_MOUSEMOVE && id <= WM_MOUSEWHEEL) || id == WM_DROPFILES;
}

WindowPicture pictureOf(const QImage& image) {
    const QImage plain = image.convertToFormat(QImage::Format_RGB32);
    const auto* pixels = reinterpret_cast<const uint32_t*>(plain.constBits());
    return {
        plain.width(), plain.height(), {pixels, pixels + size_t(plain.width()) * plain.height()}};
}

// One of Qt's events may leave another behind.
void fillQueue() {
    while (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents)) {
    }
}

} // namespace

WindowSystem::WindowSystem() {
    // On X11 Qt heeds the desktop's scale only when asked.
    const StartVariable scale("QT_ENABLE_HIGHDPI_SCALING", "1");
    // Wayland lets no program place its windows.
    const StartVariable platform("QT_QPA_PLATFORM", "xcb;wayland");
    const QtMessageHandler usual = qInstallMessageHandler(endWithReason);
    display_ = std::make_unique<DisplayConnection>();
    qInstallMessageHandler(usual);
    display = display_.get();
    [[maybe_unused]] static const int registered = std::atexit(endWithDisplay);
    // Qt takes over the user's locale, but numbers in files never follow it.
    std::setlocale(LC_NUMERIC, "C");
}

WindowSystem::~WindowSystem() { display = nullptr; }

PixelSize desktopSize() {
    const QSize size = QGuiApplication::primaryScreen()->availableSize();
    return {size.width(), size.height()};
}

Window::Window(const WindowSetup& setup) : widget_(std::make_unique<WindowWidget>(*this, setup)) {}

Window::Window(Window* parent) : widget_(std::make_unique<WindowWidget>(*this, *parent->widget_)) {}

Window::~Window() = default;

void Window::show() { widget_->show(); }

void Window::setTitle(const std::string& title) {
    widget_->window()->setWindowTitle(screenText(title));
}

PixelSize Window::size() const { return {widget_->width(), widget_->height()}; }

PixelSize Window::sizeOnScreen() const {
    const QSize size = widget_->onScreen().size();
    return {size.width(), size.height()};
}

void Window::resize(int width, int height) { widget_->setInnerSize({width, height}); }

void Window::move(int x, int y, int width, int height) {
    widget_->setGeometry(x, y, width, height);
    widget_->fitPicture();
}

bool Window::isMaximised() const { return widget_->window()->isMaximized(); }
bool Window::isFullScreen() const { return widget_->window()->isFullScreen(); }

void Window::invalidate() { widget_->mainWidget().paintWanted = true; }

std::span<uint32_t> Window::beginPaint(PixelSize size) {
    widget_->paintWanted = false;
    QImage& picture = widget_->picture;
    if (const QSize wanted(size.width, size.height); picture.size() != wanted)
        picture = picture.isNull() ? QImage(wanted, QImage::Format_RGB32) : picture.scaled(wanted);
    return {reinterpret_cast<uint32_t*>(picture.bits()),
            size_t(picture.width()) * picture.height()};
}

void Window::endPaint() { widget_->repaint(); }

void Window::setCursor(Cursor cursor) {
    WindowWidget& widget = widget_->mainWidget();
    if (widget.cursor().shape() != shapes[int(cursor)]) widget.setCursor(shapes[int(cursor)]);
}

WindowPicture Window::picture() const { return pictureOf(widget_->picture); }

WindowPicture Window::grab() const { return pictureOf(widget_->window()->grab().toImage()); }

bool Window::hasKeyboard() const { return QApplication::activeWindow() == widget_->window(); }

uintptr_t Window::nativeNumber() const { return widget_->window()->winId(); }

WindowWidget& widgetOf(const Window& window) { return *window.widget_; }

PixelPoint cursorPosition(const Window& window) {
    WindowWidget& widget = widgetOf(window);
    if (display->pointerWindow != &widget.mainWidget().owner()) return {-1, -1};
    const QPoint point = display->pointer - (widget.isArea() ? widget.pos() : QPoint());
    return {point.x(), point.y()};
}

void movePointer(PixelPoint place) { QCursor::setPos(place.x, place.y); }

WaitCursor::WaitCursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }

WaitCursor::~WaitCursor() { QGuiApplication::restoreOverrideCursor(); }

void showTooltip(const std::string& text, PixelPoint fromPointer) {
    constexpr int mostWidth = 300;
    QLabel& tip = display->tooltip;
    if (text.empty()) return tip.hide();
    const int frame = 2 * (tip.margin() + tip.frameWidth());
    tip.setText(wrapped(screenText(text), tip.font(), mostWidth - frame));
    tip.adjustSize();
    const QPoint pointer = QCursor::pos();
    const QPoint place = pointer + QPoint(fromPointer.x, fromPointer.y);
    const QRect screen = QGuiApplication::primaryScreen()->virtualGeometry();
    QRect box({std::min(place.x(), screen.right() - tip.width()),
               std::min(place.y(), screen.bottom() - tip.height())},
              tip.size());
    if (box.contains(pointer)) box.moveBottom(pointer.y() - 1); // there it would take the clicks
    tip.move(box.topLeft());
    tip.show();
}

void showTooltip(const std::string& text) { showTooltip(text, {12, 20}); }

void setAreaTip(const Window& area, const std::string& text) {
    const QString tip =
        text.empty() ? QString() : "<qt>" + screenText(text).toHtmlEscaped() + "</qt>";
    if (widgetOf(area).toolTip() == tip) return;
    widgetOf(area).setToolTip(tip);
    QToolTip::hideText();
}

std::optional<Message> takeMessage(std::chrono::milliseconds limit) {
    const auto end = limit == noLimit ? Clock::time_point::max() : Clock::now() + limit;
    for (;;) {
        QCoreApplication::processEvents();
        if (std::exchange(display->interrupted, false)) return {};
        const auto now = Clock::now();
        if (!display->input.empty()) {
            Message& next = display->input.front();
            WindowWidget* widget = next.window ? &widgetOf(*next.window) : nullptr;
            if (widget && widget->holdsBack(next)) return widget->takePaint(now);
            if (widget) widget->noteTaken(next);
            const Message message = std::move(next);
            display->input.pop_front();
            return message;
        }

        auto wake = end;
        WindowWidget* next = nullptr;
        for (WindowWidget* window : display->windows) {
            if (!window->wantsPaint() || window->paintDue() >= wake) continue;
            next = window;
            wake = window->paintDue();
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

bool inputIsWaiting() {
    fillQueue();
    return !display->input.empty();
}

bool messageIsWaiting() {
    return inputIsWaiting() || std::ranges::any_of(display->windows, &WindowWidget::wantsPaint);
}

bool escapeIsWaiting() {
    QCoreApplication::processEvents();
    return std::ranges::any_of(display->input, [](const Message& message) {
        return message.id == WM_QUIT || isEscape(message);
    });
}

void forgetEscape() { std::erase_if(display->input, isEscape); }

void dispatchMessage(const Message& message) {
    if (!message.window) return;
    if (hasPointer(message.id)) {
        display->pointerWindow = message.window;
        display->pointer = {message.x, message.y};
    }
    widgetOf(*message.window).procedure(message);
}

void postMessage(const Message& message) { display->input.push_back(message); }

void postQuitMessage() { postMessage({nullptr, WM_QUIT}); }

void heedEndSignals() {
    if (!endSignalPipe[1] && pipe2(endSignalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
    display->endSignals =
        std::make_unique<QSocketNotifier>(endSignalPipe[0], QSocketNotifier::Read);
    QObject::connect(display->endSignals.get(), &QSocketNotifier::activated, postEndOfSystem);
    struct sigaction action {};
    action.sa_handler = noteEndSignal;
    action.sa_flags = SA_RESTART;
    for (const int signal : endSignals) {
        struct sigaction given {};
        sigaction(signal, nullptr, &given);
        // Who starts a program may want it to outlive the terminal.
        if (given.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
    }
}

EndSignalWatch::EndSignalWatch() {
    if (!endSignalPipe[1] || pipe2(end_, O_CLOEXEC) != 0) return;
    thread_ = std::thread([this] {
        pollfd pipes[]{{end_[0], POLLIN, 0}, {endSignalPipe[0], POLLIN, 0}};
        while (poll(pipes, 2, -1) < 0 && errno == EINTR) {
        }
        if (pipes[0].revents || !pipes[1].revents) return;
        for (const int number : endSignals) signal(number, SIG_DFL); // the next one waits no more
        endWithDisplay();
    });
}

EndSignalWatch::~EndSignalWatch() {
    if (!thread_.joinable()) return;
    close(end_[1]);
    thread_.join();
    close(end_[0]);
}

void postJob(std::function<void()> job) {
    QMetaObject::invokeMethod(&display->application, std::move(job), Qt::QueuedConnection);
}

void updateWindows() {
    // A window that was just shown is not on the screen before the display has answered.
    const auto hidden = [](const QWindow* window) {
        return window->isVisible() && !window->isExposed() &&
               window->windowState() != Qt::WindowMinimized;
    };
    const auto end = Clock::now() + std::chrono::milliseconds(200);
    do {
        QCoreApplication::processEvents();
        const QWindowList windows = QGuiApplication::topLevelWindows();
        if (std::none_of(windows.begin(), windows.end(), hidden)) return;
    } while (Clock::now() < end);
}

} // namespace korvane
