#include "editing/journal.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <functional>
#include <optional>
#include <tuple>
#include <utility>

#include "core/text_scanners.h"
#include "editing/recorded_selection.h"
#include "scene/scene.h"

namespace korvane {
namespace {

std::vector<std::string> lines;
std::shared_ptr<const RecordedSelection> said;

using ListLengths = std::array<size_t, 2>;

ListLengths listLengths() { return {theScene.worldObjects.size(), theScene.addedObjects.size()}; }

struct JournalEntry {
    RecordedSelection atStart = allowTagsReset(presentSelection(), said.get());
    ListLengths lengthsAtStart = listLengths();
    std::optional<RecordedSelection> obeyedMarks{}; // of another mode
    bool obeysSelectedObjects = false;
    bool verticesFollow = false;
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

void sayForEntry(const RecordedSelection& wanted) {
    say(entry->obeysSelectedObjects ? wanted : currentAlone(wanted, said.get()));
}

RecordedSelection selectionAfterEntry() {
    const ListLengths before = entry->lengthsAtStart, now = listLengths();
    RecordedSelection after = selectionAfterLine(*said, entry->atStart, before != now);
    // An object that was there before is current now, with marks of which a replay knows nothing.
    if (now[0] < before[0] || now[1] < before[1]) after.marks.reset();
    return after;
}

void recordMarks(MeshPart part) {
    if (muted || !entry || entry->atStart.part == part) return;
    RecordedSelection marked = allowTagsReset(presentSelection(part), said.get());
    if (marked.marks && (!marked.marks->empty() || (said && said->anyFaceTagged)))
        entry->obeyedMarks = std::move(marked);
}

const std::string takeBackWord = "UNDO ";

const JournalMark& endOf(const JournalMark& mark) {
    return mark.edition == replacement.edition ? mark : replacement;
}

void beginEdition() {
    static uint64_t lastEdition = 0;
    replacement = {++lastEdition, lines.size(), said};
}

} // namespace

const std::vector<std::string>& macroCommands() { return lines; }

void recordMacroText(std::string line) {
    if (muted) return;
    if (!entry) {
        recordSelection();
    } else if (!std::exchange(entry->hasLine, true)) {
        entry->atStart.settings = presentSettings(); // its questions may have changed them
        if (entry->obeyedMarks) sayForEntry(*entry->obeyedMarks);
        sayForEntry(entry->atStart);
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
    if (muted) return;
    RecordedSelection present = presentSelection();
    present.marks.reset();
    say(present);
}

void endRecordedLines() {
    if (journalEntryHasLine() && !muted)
        said = std::make_shared<RecordedSelection>(selectionAfterEntry());
}

void recordSelectedObjects() {
    if (entry) entry->obeysSelectedObjects = true;
}

void recordVerticesFollow() {
    if (entry && !muted) entry->verticesFollow = true;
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
    said = nullptr;
    if (!lines.empty()) {
        RecordedSelection unknown;
        unknown.modesKnown = false;
        forgetObjects(unknown);
        said = std::make_shared<RecordedSelection>(std::move(unknown));
    }
    beginEdition();
}

Result<void> runAsJournalEntry(const std::function<Result<void>()>& edit) {
    if (entry || muted) return edit();
    entry.emplace();
    Result<void> done = edit();
    if (done && entry->hasLine) {
        RecordedSelection after = selectionAfterEntry();
        if (entry->verticesFollow && !said->multiple) {
            after.part = MeshPart::vertices;
            after.marks.reset();
        }
        said = std::make_shared<RecordedSelection>(std::move(after));
    }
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

std::function<void()> replaceJournalByReplayed(std::vector<std::string> replayed) {
    const auto before = std::tuple(lines, replacement);
    lines = std::move(replayed);
    said = std::make_shared<RecordedSelection>(presentSelection());
    beginEdition();
    return [before, after = replacement] {
        if (replacement.edition != after.edition) return; // another text has come since
        const std::vector<std::string> later(lines.begin() + ptrdiff_t(after.length), lines.end());
        std::tie(lines, replacement) = before;
        lines.insert(lines.end(), later.begin(), later.end());
    };
}

JournalMark markJournal() { return {replacement.edition, lines.size(), said}; }

void cutJournal(const JournalMark& mark) {
    const JournalMark& end = endOf(mark);
    if (end.length > lines.size()) return;
    lines.resize(end.length);
    said = end.said;
}

void takeBackJournal(const JournalMark& mark) {
    const JournalMark& end = endOf(mark);
    if (end.length > lines.size()) return;
    const auto first = lines.begin() + std::ptrdiff_t(end.length);
    const auto beginsWith = [](std::string_view word) {
        return [word](const std::string& line) { return line.starts_with(word); };
    };
    if (std::any_of(first, lines.end(), beginsWith("GETBANK"))) {
        lines.push_back(takeBackWord + std::to_string(lines.size() - end.length));
        RecordedSelection after = said ? *said : RecordedSelection();
        forgetObjects(after);
        said = std::make_shared<RecordedSelection>(std::move(after));
        return;
    }
    lines.erase(std::remove_if(first, lines.end(), std::not_fn(beginsWith("LOADBANK"))),
                lines.end());
    said = end.said;
}

size_t linesTakenBackBy(std::string_view line) {
    if (!line.starts_with(takeBackWord)) return 0;
    const auto number = scanInt(line.substr(takeBackWord.size()));
    return number && *number > 0 ? size_t(*number) : 0;
}

} // namespace korvane
