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

    const ScriptBuild ball = compile(scripts[0]);
    ASSERT_TRUE(ball.program) << ball.messages.front();
    runScriptFunction(*ball.program, ball.program->openFunction);
    const auto height = getScriptVariable(*ball.program, scriptGlobals, 0);
    int bounces = 0;
    for (int frame = 0; frame < 150; frame++) {
        runScriptFunction(*ball.program, ball.program->loopFunction);
        bounces += height.words->f == 0;
    }
    EXPECT_EQ(bounces, 4); // as in the picture beside it

    const std::string loop = "\nvoid LOOP()\n{\nfleet[2].energy=5;\nshowInt(strongest());\n}\n";
    EXPECT_EQ(runProgram(scripts[1] + loop), "2\n");
}

} // namespace
} // namespace korvane::test
