// An area of a window in which the user writes a script: letters of one width, numbered lines, no
// wrapping.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace korvane {

class Window;

// It has no extent at first, and must end before its parent.
class TextEdit {
public:
    // While it has the keyboard, the parent gets no key but these.
    TextEdit(Window& parent, std::vector<int> parentKeys);
    ~TextEdit();

    void move(int x, int y, int width, int height);

    // What there is to tell about the text stands below it, in the same area. Empty: nothing.
    void setReport(const std::string& report);

    // Hidden, it keeps its text, its place in it, and what the user can take back. The keyboard
    // goes back to the parent.
    void setShown(bool shown);

    // Gives it the keyboard once no key is held, until the user clicks elsewhere.
    void setFocus();
    bool dropFocus(); // back to the parent. False when it had no keyboard

    // Lines end in a line feed alone.
    std::string text() const;
    void setText(const std::string& text);

    // Whether the user has changed the text since it was set or marked.
    bool edited() const;
    int revision() const; // another one after every change; each also wakes takeMessage()
    void markUnedited();

private:
    std::unique_ptr<class TextEditWidget> widget_;
};

} // namespace korvane
