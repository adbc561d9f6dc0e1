// Whoever copies an example from the help page must get what it promises.
#include "core/text_scanners.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/macro_language.h"
#include "editing/replay.h"
#include "editing_test.h"
#include "platform/files.h"

namespace korvane {
namespace {

using MacroExamples = EditingTest;

// The lines of each box, but for those that hold a script or need a file of the reader's.
std::vector<std::vector<std::string>> examplesOf(const std::string& page) {
    const std::string opening = "<div class=\"section\">\n<p>";
    std::vector<std::vector<std::string>> examples;
    for (size_t at = 0; (at = page.find(opening, at)) != std::string::npos;) {
        at += opening.size();
        const std::string box = page.substr(at, page.find("</p>", at) - at);
        if (containsSubstring(box, "LOOP()") || containsSubstring(box, " OPEN (")) continue;
        examples.emplace_back();
        size_t position = 0;
        while (const auto line = readTextLine(box, position))
            examples.back().push_back(line->substr(0, line->find("<br>")));
    }
    return examples;
}

TEST_F(MacroExamples, EveryLineOfTheHelpPageActs) {
    const auto page = readFile(programFolder() + "/Tutoriaux/macros.html");
    ASSERT_TRUE(page) << page.reason();
    const auto examples = examplesOf({page->begin(), page->end()});
    ASSERT_FALSE(examples.empty());
    for (const std::vector<std::string>& lines : examples) {
        freeUndoSlots();
        resetEditorState();
        emptyOpenScene();
        generatedObjectParams = {};
        for (const std::string& line : lines)
            EXPECT_TRUE(executeMacroLine(line)) << line << " after " << lines[0];
    }
}

// What follows such a line hits another object than its author meant.
TEST_F(MacroExamples, AReplayTellsAllLinesThatDidNotDoWhatTheySay) {
    EXPECT_EQ(replayJournal().reason(), "The journal is empty.");
    replaceJournal("ADD CUBE 4 4 4\r\n\r\nHELLO THERE\r\nADD CUBE 2 x 2\r\nTNEGX  SPACE\r\n"
                   "TEXTURE 300\r\nTNEGX SPACE \r\nSELECTED 77\r\nDUPLICATE\r\nCENTERED");
    ASSERT_TRUE(replayJournal());
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(
        takePartialRefusal(),
        "Line 3, \"HELLO THERE\", did nothing: no such word\n"
        "Line 4, \"ADD CUBE 2 x 2\", did nothing: a number is missing or wrong\n"
        "Line 5, \"TNEGX  SPACE\". Two blanks in a row part it in the wrong place\n"
        "Line 6, \"TEXTURE 300\", did nothing: there is no texture 300, only 0 to 127\n"
        "Line 8, \"SELECTED 77\", did nothing: there is no object 77\n"
        "Line 9, \"DUPLICATE\", did nothing: a number is missing, or there is nothing to work on");
    EXPECT_EQ(executeMacroLine("ADD OBJ1").reason(), "the bank is empty");
}

// Numbers that a generator has got wrong would else build something near to what was meant.
TEST_F(MacroExamples, AReplayTellsWhatALineLeftOut) {
    const std::pair<const char*, const char*> cases[]{
        {"ROT Y 22.5", "of the number 22.5 only the beginning counts"},
        {"ADD CUBE 1,5 1 1", "of the number 1,5 only the beginning counts"},
        {"FACES TEXTURE 3 0 12", "there is no face 12"},
        {"FACES SELECT\nTAG 0 -1", "there is no face -1"},
        {"VERTICES SELECT\nTAG 24 0", "there is no vertex 24"},
        {"TAG 0", "neither faces nor vertices are edited"},
        {"VERTICES SELECT\nUNTAG 0", "no faces are edited"},
        {"ADD CYLINDRE 4 1 0", "The object would have no faces."},
        {"LOADBANK TEX", "a replay loads no textures of models"},
        {"ROT Y 45.000\nSCALE MUL +1.5\nSCALE MUL 1e-1\nFACES TEXTURE 3 0 11", ""}};
    for (const auto& [lines, told] : cases) {
        replaceJournal("ADD CUBE 4 4 4\n" + std::string(lines));
        ASSERT_TRUE(replayJournal());
        const std::string faults = takePartialRefusal();
        EXPECT_TRUE(*told ? faults.ends_with(told) : faults.empty()) << lines << ": " << faults;
    }
}

} // namespace
} // namespace korvane
