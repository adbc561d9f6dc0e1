// What stands in the menus: in the bar of the main window, and in those that a right click opens
// in the view.
#pragma once

#include <vector>

#include "platform/menu.h"

namespace korvane {

std::vector<MenuItem> mainMenuItems();

// The captions of the six recent files, as the menu shows them.
std::vector<MenuItem> recentFileItems();

// The right-click menus, by what is selected.
enum PopupMenu : unsigned {
    NOTHING = 1 << 0,
    SINGLE = 1 << 1,        // a world object
    PAIR = 1 << 2,          // with a second one
    FRAMES_SINGLE = 1 << 3, // all world objects are alike and could be frames of one
    FRAMES_PAIR = 1 << 4,
    MORPH_SINGLE = 1 << 5, // the object has such frames
    MORPH_PAIR = 1 << 6,
    ADDED = 1 << 7, // an added object
    ADDED_MORPH = 1 << 8,
    VEGETALS = 1 << 9,
    LIGHTS = 1 << 10,
    LIT_WORLD = 1 << 11,
    LIT_ADDED = 1 << 12,
};

std::vector<MenuItem> popupMenuItems(PopupMenu popup);

} // namespace korvane
