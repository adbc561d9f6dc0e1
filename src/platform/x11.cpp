#include "platform/x11.h"

#include <QGuiApplication>
#include <QKeyEvent>

// These define macros such as None and Bool, and so come last.
#include <X11/XKBlib.h>
#include <xcb/xcb.h>

namespace korvane {

void repeatKeysWithoutReleases() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (x11 && x11->display()) XkbSetDetectableAutoRepeat(x11->display(), True, nullptr);
}

bool isLayoutOfOtherScript(const QKeyEvent& event) {
    constexpr int placeOfA = 38; // a Latin letter in every layout that has them
    constexpr KeySym lastLatin = 0xFF;
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11 || !x11->display()) return false;
    XkbDescPtr layouts = XkbGetMap(x11->display(), XkbKeySymsMask, XkbUseCoreKbd);
    if (!layouts) return false;
    const int layout = XkbGroupForCoreState(event.nativeModifiers());
    const bool isOther = layout < XkbKeyNumGroups(layouts, placeOfA) &&
                         XkbKeySymEntry(layouts, placeOfA, 0, layout) > lastLatin;
    XkbFreeKeyboard(layouts, 0, True);
    return isOther;
}

bool DestroyedWindows::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
    if (type != "xcb_generic_event_t") return false;
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    if ((event->response_type & 0x7F) == XCB_DESTROY_NOTIFY)
        tell_(reinterpret_cast<const xcb_destroy_notify_event_t*>(event)->window);
    return false;
}

} // namespace korvane
