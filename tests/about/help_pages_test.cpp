// The pages that come with the program: a reader meets no dead link, and can reach every one.
#include <filesystem>
#include <regex>
#include <set>

#include <gtest/gtest.h>

#include "about/html_parser.h"
#include "about/page_layout.h"
#include "about/page_renderer.h"
#include "platform/files.h"

namespace korvane {
namespace {

namespace fs = std::filesystem;

void follow(const fs::path& file, std::set<fs::path>& reached) {
    if (!reached.insert(file).second || file.extension() != ".html") return;
    const Bytes bytes = *readFile(file);
    const std::string page(bytes.begin(), bytes.end());
    static const std::regex link("(?:href|src)=\"([^\"]*)\"");
    for (std::sregex_iterator found(page.begin(), page.end(), link), end; found != end; ++found) {
        const fs::path target = (file.parent_path() / found->str(1)).lexically_normal();
        if (fs::is_regular_file(target))
            follow(target, reached);
        else
            ADD_FAILURE() << file << " names " << found->str(1);
    }
}

TEST(HelpPages, EveryLinkLeadsToAFileAndEveryFileIsLinked) {
    const fs::path tutorials = fs::canonical(programFolder()) / "Tutoriaux";
    std::set<fs::path> reached;
    for (const char* first : {"index.html", "about.html"}) follow(tutorials / first, reached);
    for (const auto& file : fs::directory_iterator(tutorials))
        EXPECT_TRUE(reached.contains(file.path())) << file.path();
}

// A sign that ends a word stays behind it.
TEST(HelpPages, NoLineTearsASignFromItsWord) {
    PageRenderer page(600);
    page.folder = programFolder() + "/Tutoriaux/";
    for (const auto& file : fs::directory_iterator(page.folder)) {
        if (file.path().extension() != ".html") continue;
        ASSERT_TRUE(loadPageFile(page, file.path().filename().string()));
        page.bindFontsAndStyles();
        std::string_view before = " ";
        int end = 0;
        for (const PageStep& step : layoutPage(page, 600).steps) {
            const auto* piece = std::get_if<PageStep::Text>(&step.content);
            if (!piece) continue;
            if (step.x < end - 20 && !piece->text.starts_with(' ')) { // a new line
                const std::string_view word = piece->text.substr(0, piece->text.find(' '));
                EXPECT_TRUE(word.find_first_not_of(".,;:!)") != word.npos && !before.ends_with('('))
                    << file.path().filename() << ": " << before << " / " << piece->text;
            }
            before = piece->text;
            end = step.x + step.width;
        }
    }
}

} // namespace
} // namespace korvane
