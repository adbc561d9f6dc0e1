#include <functional>

#include <gtest/gtest.h>

#include "app/commands.h"
#include "app/menus.h"
#include "editor/settings.h"

namespace korvane {
namespace {

// Every item of the menus, also those of menus inside menus.
void visit(const std::vector<MenuItem>& items, const std::function<void(const MenuItem&)>& look) {
    for (const MenuItem& item : items) {
        look(item);
        visit(item.items, look);
    }
}

std::vector<MenuItem> commandItems() {
    std::vector<MenuItem> found;
    const auto take = [&](const MenuItem& item) {
        if (item.id >= 0) found.push_back(item);
    };
    visit(mainMenuItems(), take);
    for (unsigned popup = NOTHING; popup <= LIT_ADDED; popup <<= 1)
        visit(popupMenuItems(PopupMenu(popup)), take);
    return found;
}

TEST(Menus, OnlyIntersectionIsGrey) {
    for (const MenuItem& item : commandItems())
        EXPECT_EQ(item.enabled, item.id != int(CommandId::intersection)) << item.caption;
}

TEST(Menus, ShowTheRecentFiles) {
    settings.recentFiles = {"/scenes/level.hov"};
    const auto items = recentFileItems();
    EXPECT_EQ(items[1].caption, "/scenes/level.hov");
    EXPECT_EQ(items[6].caption, "<none>");
    settings = {};
}

} // namespace
} // namespace korvane
