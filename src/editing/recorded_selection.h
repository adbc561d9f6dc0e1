// What a replay must have selected and switched on before a line, and the words that do it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace korvane {

struct RecordedSettings {
    int style = 0, application = 0;
    int dimensionY = 0; // 0 where it has no say
    bool booleanGhosts = true, exactBooleans = false;
    bool operator==(const RecordedSettings&) const = default;
};

enum class MeshPart { none, faces, vertices };

// As a replay starts.
struct RecordedSelection {
    bool modesKnown = true; // else the settings and the modes must be set anew
    RecordedSettings settings{};
    bool added = false, multiple = false;
    int current = -1, second = -1;
    std::vector<int> objects; // of a multiple selection, ascending

    MeshPart part = MeshPart::none;
    std::optional<std::vector<uint32_t>> marks; // of the current object, ascending, when known
    bool anyFaceTagged = false;                 // of any object

    // "TAGS RESET" would take the tags of other objects too. Unless it is known that there are
    // none, this is the number of the current object's faces, which are then let go one by one.
    uint32_t facesToUntag = 0;
};

// What a replay has selected when nobody can tell.
constexpr int unknownObject = -2;
void forgetObjects(RecordedSelection& said);

RecordedSettings presentSettings();
RecordedSelection presentSelection();
RecordedSelection presentSelection(MeshPart part); // as if these were edited

// The same selection, with the shorter way to let go of old tags where that is needed and safe.
RecordedSelection allowTagsReset(RecordedSelection present, const RecordedSelection* said);

// For a command that obeys no multiple selection. In one, the words cannot reach a current object
// that is not selected; outside it they can.
RecordedSelection currentAlone(RecordedSelection wanted, const RecordedSelection* said);

// A word leaves the selection as its command does, if it found the same one. `atStart` is that of
// the editor, `said` what the lines before had reached.
RecordedSelection selectionAfterLine(const RecordedSelection& said,
                                     const RecordedSelection& atStart, bool listsChanged);

// `said` follows the lines.
std::vector<std::string> linesToSelect(RecordedSelection& said, const RecordedSelection& wanted);

} // namespace korvane
