#include "platform/window_widget.h"

#include <errno.h> // program_invocation_short_name

#include <algorithm>
#include <cmath>
#include <utility>

#include <QBoxLayout>
#include <QCloseEvent>
#include <QFile>
#include <QHelpEvent>
#include <QIcon>
#include <QMenuBar>
#include <QMimeData>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

#include "platform/look.h"
#include "platform/screen_text.h"
#include "platform/virtual_keys.h"

namespace korvane {
namespace {

constexpr auto refresh = std::chrono::duration_cast<Clock::duration>(std::chrono::seconds(1)) / 60;
constexpr int wheelNotch = 120;
constexpr int titleBarHeight = 30;
constexpr int reservedHeight = 70; // with what desktops keep along the lower edge
constexpr int reservedWidth = 16;  // the frame at both sides

bool isButton(MessageId id) { return id >= WM_LBUTTONDOWN && id <= WM_RBUTTONUP; }

// A file that was taken as moved may be deleted where it came from.
void acceptCopy(QDropEvent& event) {
    event.setDropAction(Qt::CopyAction);
    event.accept();
}

int placeOf(const QKeyEvent& event) {
    return event.nativeScanCode() ? int(event.nativeScanCode()) : -event.key();
}

} // namespace

DisplayConnection* display = nullptr;

DisplayConnection::DisplayConnection()
    : arguments{program_invocation_short_name, nullptr}, application(argumentCount, arguments),
      tooltip(nullptr, Qt::ToolTip), destroyed([this](uint32_t id) {
          for (WindowWidget* window : windows)
              if (window->window()->internalWinId() == id) window->post(WM_DESTROY);
      }) {
    desktopColor = application.palette().highlight().color().rgb() & 0xFFFFFF;
    setLook(application);
    tooltip.setTextFormat(Qt::PlainText);
    tooltip.setMargin(5);
    tooltip.setFrameStyle(QFrame::Box);
    tooltip.setBackgroundRole(QPalette::ToolTipBase);
    application.installNativeEventFilter(&destroyed);
    repeatKeysWithoutReleases();
}

WindowWidget::WindowWidget(Window& owner, const WindowSetup& setup)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint), procedure(setup.procedure),
      owner_(owner), startsMaximised_(setup.maximised), innerSize_(setup.width, setup.height) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setAcceptDrops(true);
    if (setup.minimumWidth) {
        frame_ = new QWidget;
        frame_->installEventFilter(this);
        auto* column = new QVBoxLayout(frame_);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(this);
        setMinimumSize(QSize(setup.minimumWidth, setup.minimumHeight).boundedTo(desktop().size()));
    } else {
        fittedSize_ = innerSize_;
        picture = QImage(innerSize_, QImage::Format_RGB32);
        picture.fill(Qt::black);
    }
    setInnerSize(innerSize_);
    window()->setWindowTitle(screenText(setup.title));
    window()->setWindowIcon(QIcon(QFile::decodeName(setup.icon.c_str())));
    display->windows.push_back(this);
}

WindowWidget::WindowWidget(Window& owner, WindowWidget& parent)
    : QWidget(&parent), owner_(owner), area_(true) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setGeometry(0, 0, 0, 0);
    QWidget::show();
}

WindowWidget::~WindowWidget() {
    if (frame_) {
        frame_->hide();
        setParent(nullptr);
        delete frame_;
    }
    // Last, because hiding it still gave messages.
    std::erase(display->windows, this);
    std::erase_if(display->input, [&](const Message& m) { return m.window == &owner_; });
    if (display->pointerWindow == &owner_) display->pointerWindow = nullptr;
}

void WindowWidget::post(MessageId id, int wParam, QPointF at) {
    display->input.push_back({&owner_, id, wParam, int(at.x()), int(at.y())});
}

void WindowWidget::postPointer() { postMove(mapFromGlobal(QCursor::pos())); }

void WindowWidget::postMove(QPointF at) {
    if (pointer_ == QPoint(int(at.x()), int(at.y()))) return;
    pointer_ = {int(at.x()), int(at.y())};
    if (lastIs(WM_MOUSEMOVE)) display->input.pop_back();
    post(WM_MOUSEMOVE, 0, at);
}

void WindowWidget::show() {
    QWidget& outer = *window();
    // A title bar above the screen could not be reached.
    const QSize least(0, frame_ ? titleBarHeight : 0);
    const QSize margin = ((desktop().size() - outer.size()) / 2).expandedTo(least);
    outer.move(desktop().x() + margin.width(), desktop().y() + margin.height());
    if (startsMaximised_) outer.setWindowState(Qt::WindowMaximized);
    outer.show();
    outer.activateWindow();
    setFocus();
}

// What the window may cover.
QRect WindowWidget::desktop() const {
    return screen()->availableGeometry().adjusted(0, 0, frame_ ? -reservedWidth : 0,
                                                  frame_ ? -reservedHeight : 0);
}

void WindowWidget::setInnerSize(QSize size) {
    innerSize_ = size;
    if (!frame_) return setFixedSize(size);
    const QSize bar(0, menuBar_ ? menuBar_->heightForWidth(size.width()) : 0);
    frame_->resize((size + bar).boundedTo(desktop().size()));
    resize(frame_->size() - bar); // the layout would do it only when the window is shown
    fitPicture();
}

void WindowWidget::setMenuBar(QMenuBar* bar) {
    frame_->layout()->setMenuBar(bar);
    delete std::exchange(menuBar_, bar);
    if (!frame_->isVisible()) setInnerSize(innerSize_);
}

Message WindowWidget::takePaint(Clock::time_point now) {
    paintWanted = clickUnseen_ = false;
    paintDue_ += refresh;
    if (paintDue_ <= now || paintDue_ > now + refresh) paintDue_ = now + refresh;
    return {&owner_, WM_PAINT};
}

bool WindowWidget::holdsBack(const Message& next) const {
    return (isButton(next.id) || next.id == WM_MOUSEMOVE) && clickUnseen_ && wantsPaint();
}

void WindowWidget::noteTaken(const Message& message) {
    if (isButton(message.id)) clickUnseen_ = true;
}

QRect WindowWidget::onScreen() const {
    const qreal ratio = devicePixelRatio();
    const QRectF place(mapTo(window(), QPoint()), size());
    const QPoint first = (place.topLeft() * ratio).toPoint();
    const QPoint end = (place.bottomRight() * ratio).toPoint();
    return {first, QSize(end.x() - first.x(), end.y() - first.y())};
}

void WindowWidget::paintEvent(QPaintEvent*) {
    const qreal ratio = devicePixelRatio();
    if (std::exchange(mainWidget().pixelRatio_, ratio) != ratio) mainWidget().post(WM_SIZE);
    QPainter painter(this);
    if (picture.size() == onScreen().size()) {
        const QTransform toScreen = painter.deviceTransform();
        const QPointF corner(std::round(toScreen.dx()), std::round(toScreen.dy()));
        painter.setTransform(QTransform::fromTranslate(corner.x(), corner.y()) *
                             toScreen.inverted());
        painter.drawImage(0, 0, picture);
    } else {
        painter.setRenderHint(QPainter::SmoothPixmapTransform, ratio != std::floor(ratio));
        painter.drawImage(rect(), picture);
    }
}

void WindowWidget::resizeEvent(QResizeEvent*) { fitPicture(); }

// Until the next paint the old picture fills the new size.
void WindowWidget::fitPicture() {
    if (std::exchange(fittedSize_, size()) == size()) return;
    if (picture.isNull()) {
        picture = QImage(size(), QImage::Format_RGB32);
        picture.fill(palette().window().color());
    }
    mainWidget().paintWanted = true;
    if (!area_ && !lastIs(WM_SIZE)) post(WM_SIZE);
}

void WindowWidget::keyPressEvent(QKeyEvent* event) {
    const auto key = virtualKey(*event);
    if (!key) return;
    const int place = placeOf(*event);
    if (heldKeys_.contains(place)) {
        // Repeats that pile up would keep a slow program busy long after the key is up.
        if (lastIs(WM_KEYDOWN, *key)) return;
        display->input.push_back(
            {.window = &owner_, .id = WM_KEYDOWN, .wParam = *key, .repeated = true});
        return;
    }
    for (const auto code : {sideKey(*event), key}) {
        if (!code) continue;
        heldKeys_.emplace(place, *code);
        post(WM_KEYDOWN, *code);
    }
}

void WindowWidget::keyReleaseEvent(QKeyEvent* event) {
    if (!event->isAutoRepeat()) releaseKeyAt(placeOf(*event));
}

// A code that two keys share stays down until both are up.
void WindowWidget::releaseKeyAt(int place) {
    while (const auto held = heldKeys_.extract(place)) {
        const auto same = [&](const auto& other) { return other.second == held.mapped(); };
        if (std::ranges::none_of(heldKeys_, same)) post(WM_KEYUP, held.mapped());
    }
    handOnKeyboard();
}

void WindowWidget::handOnKeyboard() {
    if (heldKeys_.empty() && nextFocus) std::exchange(nextFocus, nullptr)->setFocus();
}

void WindowWidget::releaseKeys() {
    while (!heldKeys_.empty()) releaseKeyAt(heldKeys_.begin()->first);
}

// A menu takes the keyboard too, while the window stays active.
void WindowWidget::focusOutEvent(QFocusEvent*) { releaseKeys(); }

void WindowWidget::mouseMoveEvent(QMouseEvent* event) { postMove(event->position()); }

void WindowWidget::mousePressEvent(QMouseEvent* event) {
    postMove(event->position());
    heldButtons_ |= event->button();
    if (event->button() == Qt::LeftButton) {
        post(WM_LBUTTONDOWN, 0, event->position());
        const auto before = std::exchange(pressTime_, event->timestamp());
        display->input.back().repeated =
            before && event->timestamp() - *before < uint64_t(QApplication::doubleClickInterval());
    }
    if (event->button() == Qt::RightButton) post(WM_RBUTTONDOWN, 0, event->position());
}

// The release of a click that closed a menu belongs to no press here.
void WindowWidget::mouseReleaseEvent(QMouseEvent* event) {
    if (!heldButtons_.testFlag(event->button())) return;
    heldButtons_ &= ~Qt::MouseButtons(event->button());
    if (event->button() == Qt::LeftButton) post(WM_LBUTTONUP, 0, event->position());
    if (event->button() == Qt::RightButton) post(WM_RBUTTONUP, 0, event->position());
}

// Fine wheels and touchpads report parts of a notch.
void WindowWidget::wheelEvent(QWheelEvent* event) {
    const int turned = event->angleDelta().y();
    if ((turned < 0) != (wheel_ < 0)) wheel_ = 0;
    wheel_ += turned;
    const int notches = wheel_ / wheelNotch;
    wheel_ %= wheelNotch;
    if (notches) post(WM_MOUSEWHEEL, notches * wheelNotch, event->position());
}

void WindowWidget::enterEvent(QEnterEvent* event) { postMove(event->position()); }

void WindowWidget::leaveEvent(QEvent*) { postMove({-1, -1}); }

void WindowWidget::dragEnterEvent(QDragEnterEvent* event) {
    if (!area_ && event->mimeData()->hasUrls()) acceptCopy(*event);
}

void WindowWidget::dropEvent(QDropEvent* event) {
    Message message{&owner_, WM_DROPFILES, 0, int(event->position().x()),
                    int(event->position().y())};
    for (const QUrl& url : event->mimeData()->urls())
        if (url.isLocalFile())
            message.files.push_back(QFile::encodeName(url.toLocalFile()).toStdString());
    acceptCopy(*event);
    window()->activateWindow();
    display->input.push_back(std::move(message));
}

void WindowWidget::closeEvent(QCloseEvent* event) {
    event->ignore();
    post(WM_CLOSE);
}

bool WindowWidget::event(QEvent* event) {
    if (!area_ && event->type() == QEvent::WindowActivate) post(WM_ACTIVATE, 1);
    if (!area_ && event->type() == QEvent::WindowDeactivate) {
        post(WM_ACTIVATE, 0); // first, so that the releases can be told from the user's
        releaseKeys();
    }
    if (!area_ && event->type() == QEvent::ToolTip) // areas get no events of the pointer
        for (QObject* child : children())
            if (auto* area = dynamic_cast<WindowWidget*>(child);
                area && area->geometry().contains(static_cast<QHelpEvent*>(event)->pos()))
                return area->event(event);
    return QWidget::event(event);
}

bool WindowWidget::eventFilter(QObject*, QEvent* event) {
    // A dialog gets the release of what was pressed before it opened.
    if (event->type() == QEvent::WindowBlocked) heldButtons_ = {};
    if (event->type() != QEvent::Close) return false;
    event->ignore();
    post(WM_CLOSE);
    return true;
}

bool WindowWidget::lastIs(MessageId id, int wParam) const {
    if (display->input.empty()) return false;
    const Message& last = display->input.back();
    return last.window == &owner_ && last.id == id && last.wParam == wParam;
}

} // namespace korvane
