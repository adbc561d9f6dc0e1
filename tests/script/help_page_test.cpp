// What the help page shows must do what the page says.
#include "run_script.h"

#include "support/fixtures.h"
#include "support/page_scripts.h"

namespace korvane::test {
namespace {

TEST(HelpPage, ScriptsRunAsTheyAreShown) {
    const auto scripts = scriptsOfPage(fixture("../../program/Tutoriaux/scripts.html"));
    ASSERT_FALSE(scripts.empty());

    // The others need a scene, and are played with the whole program.
    EXPECT_EQ(run("fleet[2].energy=5; showInt(strongest());", scripts.back()), "2\n");
}

TEST(HelpPage, TellsTrulyWhatIsNotAsInC) {
    const std::pair<const char*, const char*> cases[] = {
        {"show(8/2/2); show(6/2*3); show((6/2)*3);", "8\n1\n9\n"},
        {"show(0 && 0 || 1);", "0\n"},
        {"show(1.9==1.2); if (0.5) say(\"true\");", "1\n"},
        {"float f; f=7/2; show(f);", "3.5\n"},
        {"float speed=0.5; int n; showInt(speed*100); n=speed*100; showInt(n);", "0\n50\n"},
        {"int i; i=1; show((i/4)*1.5); i=i/4; show(i*1.5);", "0.375\n0\n"},
        {"int n; n=10/0; show(n); show(10/0);", "0\ninf\n"},
        {"int a=2+3; int b=3+a; show(a); show(b);", "2\n5\n"},
    };
    for (const auto& [statements, shown] : cases) EXPECT_EQ(run(statements), shown) << statements;
}

} // namespace
} // namespace korvane::test
