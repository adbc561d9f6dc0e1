#include "editor/editor_state.h"

#include <algorithm>

namespace korvane {

void showViewMessage(const std::string& text) {
    using std::chrono::milliseconds;
    constexpr milliseconds shortest{3333}; // 200 pictures at 60 a second
    const milliseconds toRead{50 * int64_t(text.size())};
    editor.viewMessageText = text;
    editor.messageEnd = std::chrono::steady_clock::now() + std::max(shortest, toRead);
    editor.paintRequested = true;
}

bool isViewMessageShown() { return std::chrono::steady_clock::now() < editor.messageEnd; }

void noteLastAction() { ++editor.changeCounter; }

} // namespace korvane
