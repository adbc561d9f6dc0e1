#include "editor/typed_key.h"

#include <utility>

#include "platform/window.h"

namespace korvane {
namespace {

constexpr int lastFunctionKey = 0x86;

// 0: no character.
constexpr signed char shiftedDigits[] = {-32, 0, -23, '"', '\'', '(', '-', -24, 0, -25};

struct Punctuation {
    int key, plain, shifted;
};
constexpr Punctuation punctuation[] = {
    {VK_OEM_4, VK_OEM_4, ')'}, {VK_OEM_2, ':', '/'},      {VK_OEM_PLUS, '=', '+'},
    {VK_OEM_8, '!', '!'},      {VK_OEM_PERIOD, '.', ';'}, {VK_DECIMAL, '.', ';'},
    {VK_OEM_COMMA, ',', '?'},
};

bool isSilent(int key) {
    return key == VK_TAB || key == VK_CAPITAL || key == VK_LSHIFT || key == VK_RSHIFT ||
           (key >= VK_SHIFT && key <= VK_MENU) || (key >= VK_PRIOR && key <= VK_DOWN) ||
           (key >= VK_MULTIPLY && key <= lastFunctionKey);
}

std::optional<int> characterOf(int key, bool shift, bool capsLock) {
    for (const Punctuation& row : punctuation)
        if (row.key == key) return shift ? row.shifted : row.plain;
    if (isSilent(key)) return {};
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9) return '0' + key - VK_NUMPAD0;
    const bool upper = shift || capsLock;
    if (key >= 'A' && key <= 'Z' && !upper) return key - 'A' + 'a';
    if (key < '0' || key > '9' || !upper) return key;
    if (!shiftedDigits[key - '0']) return {};
    return shiftedDigits[key - '0'];
}

} // namespace

void TypedKey::press(int virtualKey, bool shift, bool repeated) {
    constexpr size_t mostWaiting = 8; // a slow game does not go on for long after its player
    if (virtualKey == VK_CAPITAL) capsLockOn_ = !capsLockOn_;
    if (!wasAsked_) waiting_.clear();
    const auto character = characterOf(virtualKey, shift, capsLockOn_);
    if (!character || (repeated && !waiting_.empty())) return;
    if (waiting_.size() == mostWaiting) waiting_.pop_front();
    waiting_.push_back(*character);
}

std::optional<int> TypedKey::take() {
    isAsked_ = true;
    if (waiting_.empty()) return {};
    const int first = waiting_.front();
    waiting_.pop_front();
    return first;
}

void TypedKey::forget() {
    waiting_.clear();
    isAsked_ = wasAsked_ = false;
}

void TypedKey::endPicture() {
    wasAsked_ = std::exchange(isAsked_, false);
    if (!wasAsked_ && waiting_.size() > 1) waiting_ = {waiting_.back()};
}

} // namespace korvane
