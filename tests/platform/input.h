// Scripted input, and the messages that come of it.
#pragma once

#include <sstream>

#include <QApplication>
#include <QMouseEvent>
#include <QWheelEvent>
#include <QWidget>

#include "platform/window.h"

namespace korvane {

constexpr const char* messageNames[] = {
    "paint",    "key",  "key up",  "move",  "left", "left up", "right",   "right up", "wheel",
    "activate", "size", "command", "entry", "drop", "close",   "destroy", "quit"};

inline std::string describe(const Message& message) {
    std::ostringstream text;
    text << messageNames[message.id];
    if (message.wParam || message.id == WM_ACTIVATE) text << ' ' << message.wParam;
    if (message.repeated) text << " again";
    if (message.x || message.y) text << " at " << message.x << ',' << message.y;
    return text.str();
}

inline std::vector<std::string> waiting() {
    std::vector<std::string> messages;
    while (messageIsWaiting())
        if (const auto message = takeMessage()) messages.push_back(describe(*message));
    return messages;
}

inline QWidget* shownWidget() {
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (widget->isVisible()) return widget;
    return nullptr;
}

// Input as Qt delivers it.
class Hand {
public:
    explicit Hand(QWidget* widget) : widget_(widget) {}

    void key(QEvent::Type type, int key, bool repeated = false) {
        send(QKeyEvent(type, key, Qt::NoModifier, QString(), repeated));
    }
    void press(int code) { key(QEvent::KeyPress, code); }
    void release(int code) { key(QEvent::KeyRelease, code); }
    void mouse(QEvent::Type type, int x, int y, Qt::MouseButton button = Qt::NoButton) {
        send(QMouseEvent(type, QPointF(x, y), QPointF(x, y), button, button, Qt::NoModifier));
    }
    void click(int x, int y, Qt::MouseButton button = Qt::LeftButton) {
        mouse(QEvent::MouseButtonPress, x, y, button);
        mouse(QEvent::MouseButtonRelease, x, y, button);
    }
    void wheel(int turned) {
        send(QWheelEvent({5, 6}, {5, 6}, {}, {0, turned}, Qt::NoButton, Qt::NoModifier,
                         Qt::NoScrollPhase, false));
    }
    void event(QEvent::Type type) { send(QEvent(type)); }
    void close() { widget_->close(); }

private:
    template <class Event>
    void send(Event event) {
        QCoreApplication::sendEvent(widget_, &event);
    }

    QWidget* widget_;
};

} // namespace korvane
