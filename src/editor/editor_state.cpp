#include "editor/editor_state.h"

namespace korvane {

void showViewMessage(const std::string& text) {
    constexpr std::chrono::milliseconds shownFor{3333}; // 200 pictures at 60 a second
    editor.viewMessageText = text;
    editor.messageEnd = std::chrono::steady_clock::now() + shownFor;
    editor.paintRequested = true;
}

bool isViewMessageShown() { return std::chrono::steady_clock::now() < editor.messageEnd; }

void noteLastAction() { ++editor.changeCounter; }

} // namespace korvane
