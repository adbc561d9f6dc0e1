#include "editor/editor_state.h"

namespace korvane {

void showViewMessage(const std::string& text) {
    editor.viewMessageText = text;
    editor.messageEnd = std::chrono::steady_clock::now() + std::chrono::milliseconds(3333);
    editor.paintRequested = true;
}

bool isViewMessageShown() { return std::chrono::steady_clock::now() < editor.messageEnd; }

void noteLastAction(const std::string& label) {
    editor.lastActionLabel = label;
    ++editor.changeCounter;
}

} // namespace korvane
