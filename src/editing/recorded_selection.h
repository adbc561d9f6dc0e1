// What a replay must have selected and switched on before a line, and the words that do it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace korvane {

struct RecordedSettings {
    int style = 0, application = 0;
    bool booleanGhosts = true, exactBooleans = false;
};

enum class MeshPart { none, faces, vertices };

// As a replay starts.
struct RecordedSelection {
    RecordedSettings settings;
    bool added = false, multiple = false;
    int current = -1, second = -1;
    bool indexesDiffer = false; // the words could not reach them
    std::vector<int> objects;   // of a multiple selection, ascending

    MeshPart part = MeshPart::none;
    std::optional<std::vector<uint32_t>> marks; // of the current object, ascending, when known
    bool anyFaceTagged = false;                 // of any object

    // "TAGS RESET" would take the tags of other objects too. Unless it is known that there are
    // none, this is the number of the current object's faces, which are then let go one by one.
    uint32_t facesToUntag = 0;
};

RecordedSettings presentSettings();
RecordedSelection presentSelection();
RecordedSelection presentSelection(MeshPart part); // as if these were edited

// The same selection, with the shorter way to let go of old tags where that is needed and safe.
RecordedSelection allowTagsReset(RecordedSelection present, const RecordedSelection* said);

// A word leaves the selection as its command does.
RecordedSelection selectionAfterLine(const RecordedSelection* before);

// `said` follows the lines.
std::vector<std::string> linesToSelect(RecordedSelection& said, const RecordedSelection& wanted);

} // namespace korvane
