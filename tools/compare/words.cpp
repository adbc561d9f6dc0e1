// Every macro word on random scenes, each from a fresh one, and an Undo after it. The help page of
// the words names all of them, and its examples have their arguments.
#include <algorithm>
#include <vector>

#include "../must.h"
#include "editing/macro_language.h"
#include "editing/undo.h"
#include "macro_lines.h"
#include "modeller.h"
#include "parts.h"
#include "platform/files.h"
#include "random_scene.h"
#include "scene_state.h"

namespace korvane {
namespace {

std::vector<std::string> textsBetween(const std::string& page, const std::string& opening,
                                      const std::string& closing) {
    std::vector<std::string> texts;
    for (size_t at = 0; (at = page.find(opening, at)) != page.npos;) {
        at += opening.size();
        texts.push_back(page.substr(at, page.find(closing, at) - at));
    }
    return texts;
}

} // namespace

std::vector<std::string> macroLines(const std::string& inputFolder) {
    const Bytes file = must(readFile(inputFolder + "/Tutoriaux/macros.html"));
    const std::string page(file.begin(), file.end());
    std::vector<std::string> lines;
    const auto add = [&](const std::string& line) {
        if (std::ranges::find(lines, line) == lines.end()) lines.push_back(line);
    };
    for (const std::string& box : textsBetween(page, "<div class=\"section\">\n<p>", "</p>"))
        if (!box.starts_with("void ")) // a script around them
            for (const std::string& line : textsBetween('\n' + box, "\n", "\n"))
                add(line.substr(0, line.find("<br>")));
    const size_t examples = lines.size();
    for (const std::string& word : textsBetween(page, "<b>", "</b>"))
        if (std::none_of(lines.begin(), lines.begin() + long(examples),
                         [&](const std::string& line) { return line.starts_with(word); }))
            add(word);
    return lines;
}

void compareWords(Findings& findings, int slice) {
    const std::vector<std::string> lines = macroLines(findings.inputFolder());
    RunningModeller modeller;
    for (const std::string& line : lines)
        for (int seed = slice * scenesOfSlice; seed < (slice + 1) * scenesOfSlice; ++seed) {
            const auto kind = SceneKind(seed % int(SceneKind::count));
            const std::string scene =
                std::string(", ") + nameOf(kind) + " scene " + std::to_string(seed);
            if (!findings.begin(line + scene)) continue;
            Dice dice = diceFor(line, seed);
            openRandomScene(kind, dice);
            selectAtRandom(dice);
            const SceneState before;
            (void)executeMacroLine(line);
            before.noteChanges(findings, line + scene);
            if (undoLastCommand()) before.noteChanges(findings, "Undo of " + line + scene);
        }
}

} // namespace korvane
