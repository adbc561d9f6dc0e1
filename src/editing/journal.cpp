#include "editing/journal.h"

#include <array>
#include <charconv>
#include <optional>
#include <utility>

#include "core/text_scanners.h"
#include "editing/recorded_selection.h"

namespace korvane {
namespace {

std::vector<std::string> lines;
std::shared_ptr<const RecordedSelection> said;

struct JournalEntry {
    RecordedSelection atStart = allowTagsReset(presentSelection(), said.get());
    std::optional<RecordedSelection> obeyedMarks{}; // of another mode
    bool hasLine = false;
};

JournalMark replacement; // the journal as it was last replaced
std::optional<JournalEntry> entry;
bool muted = false;

void say(const RecordedSelection& wanted) {
    RecordedSelection now = said ? *said : RecordedSelection();
    for (std::string& line : linesToSelect(now, wanted)) lines.push_back(std::move(line));
    said = std::make_shared<RecordedSelection>(std::move(now));
}

void takeSelectionAsSaid() {
    said = std::make_shared<RecordedSelection>(selectionAfterLine(said.get()));
}

void recordMarks(MeshPart part) {
    if (muted || !entry || entry->atStart.part == part) return;
    RecordedSelection marked = allowTagsReset(presentSelection(part), said.get());
    if (marked.marks && (!marked.marks->empty() || (said && said->anyFaceTagged)))
        entry->obeyedMarks = std::move(marked);
}

void beginEdition() { replacement = {replacement.edition + 1, lines.size(), said}; }

} // namespace

const std::vector<std::string>& macroCommands() { return lines; }

void recordMacroText(std::string line) {
    if (muted) return;
    if (!entry) {
        recordSelection();
    } else if (!std::exchange(entry->hasLine, true)) {
        entry->atStart.settings = presentSettings(); // its questions may have changed them
        if (entry->obeyedMarks) say(*entry->obeyedMarks);
        say(entry->atStart);
    }
    lines.push_back(std::move(line));
}

std::string macroNumber(float value) {
    std::array<char, 64> room;
    const auto write = [&](auto... decimals) {
        return std::string(room.data(), std::to_chars(room.data(), room.data() + room.size(), value,
                                                      std::chars_format::fixed, decimals...)
                                            .ptr);
    };
    const std::string rounded = write(3);
    return scanFloat(rounded) == value ? rounded : write();
}

void recordSelection() {
    if (!muted) say(allowTagsReset(presentSelection(), said.get()));
}

void recordTaggedFaces() { recordMarks(MeshPart::faces); }
void recordSelectedVertices() { recordMarks(MeshPart::vertices); }

std::string journalText() {
    std::string text;
    for (const std::string& line : lines) text += line + '\n';
    return text;
}

void replaceJournal(std::string_view text) {
    lines.clear();
    size_t position = 0;
    while (auto line = readTextLine(text, position))
        lines.push_back(stripTabsAndLineBreaks(std::move(*line)));
    // An edited journal most likely still ends where the old one did.
    if (lines.empty()) said = nullptr;
    beginEdition();
}

Result<void> runAsJournalEntry(const std::function<Result<void>()>& edit) {
    if (entry || muted) return edit();
    entry.emplace();
    Result<void> done = edit();
    if (done && entry->hasLine) takeSelectionAsSaid();
    entry.reset();
    return done;
}

bool journalEntryHasLine() { return entry && entry->hasLine; }

Result<void> runUnrecorded(const std::function<Result<void>()>& edit) {
    const bool before = std::exchange(muted, true);
    Result<void> done = edit();
    muted = before;
    return done;
}

bool isJournalMuted() { return muted; }

void replaceJournalByReplayed(std::vector<std::string> replayed) {
    lines = std::move(replayed);
    said = std::make_shared<RecordedSelection>(presentSelection());
    beginEdition();
}

JournalMark markJournal() { return {replacement.edition, lines.size(), said}; }

void cutJournal(const JournalMark& mark) {
    const JournalMark& end = mark.edition == replacement.edition ? mark : replacement;
    if (end.length > lines.size()) return;
    lines.resize(end.length);
    said = end.said;
}

} // namespace korvane
