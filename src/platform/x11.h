// What Qt leaves undone on X11.
#pragma once

#include <cstdint>
#include <functional>

#include <QAbstractNativeEventFilter>

class QKeyEvent;

namespace korvane {

// A held key repeats as presses alone. Otherwise each repeat brings a release too, and Qt cannot
// always tell it from the real one.
void repeatKeysWithoutReleases();

// Whether the layout in which a key was pressed has no Latin letters. Where another script has
// fewer letters than keys, the key alone does not tell.
bool isLayoutOfOtherScript(const QKeyEvent& event);

// Tells when a window was destroyed by another program, which Qt does not notice.
class DestroyedWindows : public QAbstractNativeEventFilter {
public:
    explicit DestroyedWindows(std::function<void(uint32_t window)> tell) : tell_(std::move(tell)) {}
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

private:
    std::function<void(uint32_t window)> tell_;
};

} // namespace korvane
