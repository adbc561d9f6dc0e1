#include <cctype>
#include <functional>
#include <map>
#include <regex>

#include <gtest/gtest.h>

#include "app/commands.h"
#include "app/menus.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "support/fixtures.h"
#include "view/panels/builtin_panels.h"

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

TEST(Menus, OnlyIntersectionIsGreyEverywhere) {
    std::map<std::string, bool> canBeChosen;
    for (const MenuItem& item : commandItems()) canBeChosen[item.caption] |= item.enabled;
    for (const auto& [caption, somewhere] : canBeChosen)
        EXPECT_EQ(somewhere, caption != "Intersection") << caption;
}

// A hand finds "Delete" where it was, with one object or with two.
TEST(Menus, TheLinesOfAnObjectKeepTheirPlaces) {
    const auto lines = [](PopupMenu popup) {
        std::vector<std::string> captions;
        visit(popupMenuItems(popup),
              [&](const MenuItem& item) { captions.push_back(item.caption); });
        return captions;
    };
    for (const PopupMenu popup : {PAIR, FRAMES_SINGLE, FRAMES_PAIR, MORPH_SINGLE, MORPH_PAIR})
        EXPECT_EQ(lines(popup), lines(SINGLE)) << popup;
    EXPECT_EQ(lines(ADDED), lines(ADDED_MORPH));
}

// The pages name a family by its first member: "Get Object 1" to 4, "Flip /x", y and z.
std::string firstOfFamily(std::string caption) {
    for (const auto& [member, first] :
         {std::pair{"[2-4]\\b", "1"}, {"/[yz]", "/x"}, {"/ [YZ]", "/ X"}})
        caption = std::regex_replace(caption, std::regex(member), first);
    return caption;
}

TEST(Menus, TheHelpNamesEveryCommand) {
    std::string pages;
    for (const std::string name : {"commands", "commands_objects", "toolbar"}) {
        const auto page = readFile(fixture("../../program/Tutoriaux/") + name + ".html");
        ASSERT_TRUE(page) << page.reason();
        pages.append(page->begin(), page->end());
    }
    pages = std::regex_replace(pages, std::regex("&#176;"), "\xB0");
    const auto names = [&](const std::string& caption) {
        return pages.find("<b>" + caption + "</b>") != std::string::npos;
    };
    const auto expectNamed = [&](int id, const std::string& caption) {
        if (id >= int(CommandId::recentFile1) && id <= int(CommandId::recentFile6)) return;
        EXPECT_TRUE(names(caption) || names(firstOfFamily(caption))) << caption;
    };
    for (const Command& command : allCommands()) expectNamed(int(command.id), command.caption);
    for (const MenuItem& item : commandItems()) expectNamed(item.id, item.caption);
}

// The lines of the panel "Keyboard shortcuts", without a mode and in face selection.
std::string shortcutLines() {
    std::string lines;
    for (const bool faces : {false, true}) {
        editor.faceSelectionMode = faces;
        for (PanelItem row : shortcutsRows()) {
            if (row.show) row.show(row);
            lines += row.name + '\n';
        }
    }
    resetEditorState();
    return lines;
}

std::string keyInPanel(KeyPress press) {
    if (press.held)
        return std::isdigit(press.key) ? "CTRL + 0..9:" : "CTRL-" + keyName({press.key});
    return press.key < VK_F1 ? "'" + keyName(press) + "':" : keyName(press) + ':';
}

TEST(Menus, TheHelpAndThePanelNameTheKeysOfTheCommands) {
    const auto page = readFile(fixture("../../program/Tutoriaux/keys.html"));
    ASSERT_TRUE(page) << page.reason();
    const std::string help(page->begin(), page->end()), panel = shortcutLines();
    for (const Command& command : allCommands()) {
        const std::string name = keyName(command.key);
        if (name.empty()) continue;
        EXPECT_NE(help.find("<b>" + name + "</b>"), std::string::npos) << "keys.html: " << name;
        const bool needsNoWords = command.id == CommandId::deleteSelection;
        EXPECT_TRUE(needsNoWords || panel.find(keyInPanel(command.key)) != std::string::npos)
            << "shortcuts_panel.cpp: " << name;
    }
}

TEST(Commands, HaveNumbersOfTheirOwn) {
    for (const Command& command : allCommands())
        EXPECT_EQ(&rowOfCommand(command.id), &command) << command.caption;
}

TEST(Commands, AreKnownByTheNumbersOfPanelScripts) {
    for (int number = 0; number <= 38; ++number)
        EXPECT_EQ(findCommand(commandOfNumber(number)) != nullptr, number != 35) << number;
    for (const auto& [number, id] :
         std::vector<std::pair<int64_t, CommandId>>{{10, CommandId::center},
                                                    {38, CommandId::calculateScriptAnimation},
                                                    {1'040'165, CommandId::duplicate},
                                                    {1'040'165 + 65536, CommandId::duplicate},
                                                    {-1, noCommand},
                                                    {39, noCommand},
                                                    {999'999, noCommand}})
        EXPECT_EQ(commandOfNumber(number), id) << number;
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
