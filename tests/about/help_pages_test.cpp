// The pages that come with the program: a reader meets no dead link, and can reach every one.
#include <filesystem>
#include <regex>
#include <set>

#include <gtest/gtest.h>

#include "about/html_parser.h"
#include "about/page_layout.h"
#include "about/page_renderer.h"
#include "platform/files.h"
#include "support/page_scripts.h"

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

// The viewer copies no text, so whoever has no browser needs the files.
TEST(HelpPages, ScriptsToCopyAreThoseThatThePagesShow) {
    const struct {
        std::string page;
        size_t box;
        std::string file;
    } copies[] = {{"scripts", 0, "turn.txt"},       {"scripts", 1, "catch.txt"},
                  {"physics", 0, "fall.txt"},       {"sound", 0, "bell.txt"},
                  {"panel_files", 0, "mine.panel"}, {"road_game", 0, "road_game.txt"}};
    for (const auto& [page, box, file] : copies) {
        const auto copy = readFile(programFolder() + "/Data/Samples/" + file);
        ASSERT_TRUE(copy) << copy.reason();
        EXPECT_EQ(scriptsOfPage(programFolder() + "/Tutoriaux/" + page + ".html").at(box),
                  '\n' + std::string(copy->begin(), copy->end()))
            << file;
    }
}

// What cannot be shown is left out without a word, and a sign that ends a word stays behind it.
TEST(HelpPages, ShowEveryPictureAndTearNoSignFromItsWord) {
    PageRenderer page(600);
    page.folder = programFolder() + "/Tutoriaux/";
    for (const auto& file : fs::directory_iterator(page.folder)) {
        if (file.path().extension() != ".html") continue;
        ASSERT_TRUE(loadPageFile(page, file.path().filename().string()));
        page.bindFontsAndStyles();
        for (const auto& item : page.items) {
            const auto* picture = dynamic_cast<const ImageItem*>(item.get());
            EXPECT_TRUE(!picture || picture->image.hasPixels()) << picture->path;
        }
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
