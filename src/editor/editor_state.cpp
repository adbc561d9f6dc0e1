#include "editor/editor_state.h"

#include <algorithm>

#include "editor/work_number.h"

namespace korvane {

void showViewMessage(const std::string& text, const std::string& rest) {
    using std::chrono::milliseconds;
    constexpr milliseconds shortest{3333}; // 200 pictures at 60 a second
    constexpr size_t mostLetters = 1000;   // that the view has room for
    const milliseconds toRead{50 * int64_t(std::min(text.size(), mostLetters))};
    editor.viewMessageText = text;
    editor.messageRest = rest;
    editor.messageEnd = std::chrono::steady_clock::now() + std::max(shortest, toRead);
    editor.paintRequested = true;
}

bool isViewMessageShown() { return std::chrono::steady_clock::now() < editor.messageEnd; }

void noteLastAction() {
    static int newest = 0;
    ++editor.changeCounter;
    workNumber = ++newest;
}

} // namespace korvane
