// The row of buttons along the upper edge of a window's inside, with a box to choose from at its
// end. It covers the upper `toolbarHeight` pixels, whatever the width.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace korvane {

class Window;

constexpr int toolbarHeight = 28;

enum ToolbarState { TBSTATE_CHECKED = 1, TBSTATE_ENABLED = 4 };

struct ToolbarButton {
    int id; // its click arrives as a WM_COMMAND
    std::string tip;
    int state = TBSTATE_ENABLED;
    bool startsGroup = false; // stands a little apart from the button before it
};

class Toolbar {
public:
    // `pictures` is a picture file with one square a button, side by side. Without it the buttons
    // show their numbers.
    Toolbar(Window& window, const std::vector<ToolbarButton>& buttons, const std::string& pictures);
    ~Toolbar();

    // A click changes nothing here: whoever handles the command sets the state. An id without a
    // button has state 0.
    int state(int id) const;
    void setState(int id, int state);
    void setTip(int id, const std::string& tip);

    // The box. A choice arrives as a CBN_SELCHANGE, also that of the entry shown. Without entries
    // it shows only the tip.
    void setBoxEntries(const std::vector<std::string>& entries, const std::string& tip);

private:
    std::unique_ptr<class ToolbarWidget> widget_;
};

} // namespace korvane
