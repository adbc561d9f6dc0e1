// What the help page shows must do what the page says.
#include "run_script.h"

#include <regex>

#include "platform/files.h"

namespace korvane::test {
namespace {

// The scripts in the boxes of the page, as a reader would copy them.
std::vector<std::string> scriptsOfPage() {
    const auto file = readFile(FIXTURES "/../../program/Tutoriaux/scripts.html");
    EXPECT_TRUE(file) << file.reason();
    if (!file) return {};
    const std::string page(file->begin(), file->end());
    std::vector<std::string> scripts;
    const std::regex box("<div class=\"section\">([^]*?)</div>");
    for (std::sregex_iterator one(page.begin(), page.end(), box), end; one != end; ++one) {
        std::string text = std::regex_replace((*one)[1].str(), std::regex("<[^>]*>"), "");
        for (const auto& [name, letter] : {std::pair{"&nbsp;", " "}, {"&lt;", "<"}, {"&gt;", ">"}})
            text = std::regex_replace(text, std::regex(name), letter);
        scripts.push_back(text);
    }
    return scripts;
}

TEST(HelpPage, ScriptsRunAsTheyAreShown) {
    const auto scripts = scriptsOfPage();
    ASSERT_EQ(scripts.size(), 2u);

    // The first is a panel, which the room of the panels runs.
    const std::string loop = "\nvoid LOOP()\n{\nfleet[2].energy=5;\nshowInt(strongest());\n}\n";
    EXPECT_EQ(runProgram(scripts[1] + loop), "2\n");
}

} // namespace
} // namespace korvane::test
