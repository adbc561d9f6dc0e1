#include "platform/virtual_keys.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include <QKeyEvent>

#include "platform/window.h"
#include "platform/x11.h"

namespace korvane {
namespace {

struct KeyRow {
    int qt, key;
};

constexpr KeyRow keys[] = {
    {Qt::Key_Backspace, VK_BACK},    {Qt::Key_Tab, VK_TAB},
    {Qt::Key_Backtab, VK_TAB}, // with Shift
    {Qt::Key_Return, VK_RETURN},     {Qt::Key_Enter, VK_RETURN},
    {Qt::Key_Shift, VK_SHIFT},       {Qt::Key_Control, VK_CONTROL},
    {Qt::Key_Alt, VK_MENU},          {Qt::Key_CapsLock, VK_CAPITAL},
    {Qt::Key_Escape, VK_ESCAPE},     {Qt::Key_Space, VK_SPACE},
    {Qt::Key_PageUp, VK_PRIOR},      {Qt::Key_PageDown, VK_NEXT},
    {Qt::Key_End, VK_END},           {Qt::Key_Home, VK_HOME},
    {Qt::Key_Left, VK_LEFT},         {Qt::Key_Up, VK_UP},
    {Qt::Key_Right, VK_RIGHT},       {Qt::Key_Down, VK_DOWN},
    {Qt::Key_Insert, VK_INSERT},     {Qt::Key_Delete, VK_DELETE},
    {Qt::Key_Equal, VK_OEM_PLUS},    {Qt::Key_Plus, VK_OEM_PLUS},
    {Qt::Key_Comma, VK_OEM_COMMA},   {Qt::Key_Question, VK_OEM_COMMA},
    {Qt::Key_Period, VK_OEM_PERIOD}, {Qt::Key_Semicolon, VK_OEM_PERIOD},
    {Qt::Key_Colon, VK_OEM_2},       {Qt::Key_Slash, VK_OEM_2},
    {Qt::Key_ParenRight, VK_OEM_4},  {Qt::Key_Exclam, VK_OEM_8},
    {Qt::Key_AltGr, VK_MENU},
};

constexpr KeyRow keypad[] = {
    {Qt::Key_Asterisk, VK_MULTIPLY}, {Qt::Key_Plus, VK_ADD},      {Qt::Key_Minus, VK_SUBTRACT},
    {Qt::Key_Period, VK_DECIMAL},    {Qt::Key_Comma, VK_DECIMAL}, {Qt::Key_Slash, VK_DIVIDE},
};

template <size_t count>
std::optional<int> findKey(const KeyRow (&rows)[count], int qt) {
    const auto row =
        std::find_if(rows, rows + count, [&](const KeyRow& each) { return each.qt == qt; });
    if (row == rows + count) return {};
    return row->key;
}

// The upper row of every keyboard stands for digits, whatever is printed on it.
constexpr uint32_t scanCodeOf1 = 10, scanCodeOf0 = 19;

// In other scripts a letter key has the code of the Latin letter that is printed beside its own.
std::optional<int> latinLetter(const QKeyEvent& event) {
    constexpr std::pair<uint32_t, std::string_view> rows[] = {
        {24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    const uint32_t key = uint32_t(event.key()), place = event.nativeScanCode();
    for (const auto& [first, letters] : rows) {
        if (place < first || place >= first + letters.size()) continue;
        const bool isOther = QChar::isLetter(key) ? QChar::script(key) != QChar::Script_Latin
                                                  : isLayoutOfOtherScript(event);
        if (isOther) return letters[place - first];
    }
    return {};
}

constexpr uint32_t symbolOfLeftShift = 0xFFE1, symbolOfRightShift = 0xFFE2;

} // namespace

std::optional<int> virtualKey(const QKeyEvent& event) {
    const int key = event.key();
    const bool digit = key >= Qt::Key_0 && key <= Qt::Key_9;
    if (event.modifiers() & Qt::KeypadModifier) {
        if (digit) return VK_NUMPAD0 + key - Qt::Key_0;
        if (const auto found = findKey(keypad, key)) return found;
    }
    const uint32_t scanCode = event.nativeScanCode();
    if (scanCode >= scanCodeOf1 && scanCode <= scanCodeOf0)
        return '0' + int(scanCode - scanCodeOf1 + 1) % 10;
    if (digit || (key >= Qt::Key_A && key <= Qt::Key_Z)) return key;
    if (const auto letter = latinLetter(event)) return letter;
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return VK_F1 + key - Qt::Key_F1;
    return findKey(keys, key);
}

std::optional<int> sideKey(const QKeyEvent& event) {
    if (event.nativeVirtualKey() == symbolOfLeftShift) return VK_LSHIFT;
    if (event.nativeVirtualKey() == symbolOfRightShift) return VK_RSHIFT;
    return {};
}

} // namespace korvane
