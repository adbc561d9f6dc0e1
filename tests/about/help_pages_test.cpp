// The pages that come with the program: a reader meets no dead link, and can reach every one.
#include <filesystem>
#include <regex>
#include <set>

#include <gtest/gtest.h>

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

} // namespace
} // namespace korvane
