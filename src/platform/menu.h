// Menus are tables. A chosen item arrives as a WM_COMMAND with its id; any id may be used, 0 too.
#pragma once

#include <string>
#include <vector>

namespace korvane {

class Window;

struct MenuItem {
    std::string caption; // empty for a line between groups
    int id = 0;
    bool enabled = true;              // a heading is an item that is not
    std::string shortcut = {};        // only shown
    std::vector<MenuItem> items = {}; // makes it a menu of its own
};

// The bar above the window's inside. Called again it replaces the bar.
void setMenu(Window& window, const std::vector<MenuItem>& menus);

// All items of the bar with that id.
void setMenuItemText(Window& window, int id, const std::string& caption);

// A menu at the pointer. It returns at once; nothing comes when the user chooses nothing.
void popUpMenu(Window& window, const std::vector<MenuItem>& items);

} // namespace korvane
