// The macro journal: a line of the macro language for each edit that has a word, so that a replay
// builds the work again.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

namespace korvane {

struct RecordedSelection;

const std::vector<std::string>& macroCommands();

// The line of an edit that is done. The lines that select what the edit found selected at its start
// are put before it. A command that records a line does not get that of its row.
void recordMacroText(std::string line);

// With three decimals, or as many as it takes to read back the same number.
std::string macroNumber(float value);

// Writes the words for whatever selected objects, modes and settings differ from what the journal
// has said so far. For the mouse tools, after a click. Marks of faces and vertices can be many, and
// wait for an edit that needs them.
void recordSelection();

// For an edit that goes on to select something which its lines do not. It says so before, and calls
// `recordSelection` behind.
void endRecordedLines();

// For an edit that obeys a multiple selection. The lines of others may be written outside it.
void recordSelectedObjects();

// For an edit whose line leads a replay to the vertices, though another mode keeps the user here.
void recordVerticesFollow();

// Marks outlive their mode, but are written only within it. An edit that obeys those of the current
// object in any mode says so before it changes anything.
void recordTaggedFaces();
void recordSelectedVertices();

// The whole journal as a text, and the other way. An empty text starts afresh. Nobody knows where
// any other one leads, so the next line selects everything anew.
std::string journalText();
void replaceJournal(std::string_view text);

// --- For undo and the macro language ------------------------------------------------------------

Result<void> runAsJournalEntry(const std::function<Result<void>()>& edit);
bool journalEntryHasLine();
Result<void> runUnrecorded(const std::function<Result<void>()>& edit);
bool isJournalMuted(); // within that

// After a replay: the lines lead to the present selection. What it returns is for Undo, and brings
// the journal back from before.
std::function<void()> replaceJournalByReplayed(std::vector<std::string> lines);

struct JournalMark {
    uint64_t edition = 0; // counts how often the journal was replaced
    size_t length = 0;
    std::shared_ptr<const RecordedSelection> said; // null: nothing yet
};

JournalMark markJournal();

// Drops the lines that came after the mark, but none that a later replacement brought.
void cutJournal(const JournalMark& mark);

// The same for an Undo, which does not take back what has come into the bank. When that came out of
// the scene, the lines that led there stay, and "UNDO 5" takes back what the last five have done.
void takeBackJournal(const JournalMark& mark);

// The number in such a line, else 0.
size_t linesTakenBackBy(std::string_view line);

} // namespace korvane
