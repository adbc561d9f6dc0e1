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

TEST(Menus, OfferOnlyCommandsThatRun) {
    std::vector<std::vector<MenuItem>> menus{mainMenuItems()};
    for (unsigned popup = NOTHING; popup <= LIT_ADDED; popup <<= 1)
        menus.push_back(popupMenuItems(PopupMenu(popup)));
    for (const auto& items : menus) {
        EXPECT_FALSE(items.empty());
        visit(items, [](const MenuItem& item) {
            const bool runs = item.items.empty() ? canRunCommand(CommandId(item.id)) : true;
            EXPECT_EQ(item.enabled, runs) << item.caption;
        });
    }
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
