// The open scene as a person would look through it after an edit.
#pragma once

#include <string>
#include <vector>

#include "findings.h"

namespace korvane {

class SceneState {
public:
    SceneState(); // as it is now

    // What differs now: each object that is another one, or whose mesh is, and the lists of lamps
    // and plants. Undo should leave nothing to note.
    void noteChanges(Findings& findings, const std::string& where) const;

private:
    struct Item {
        std::string name, values, mesh;
    };
    std::vector<Item> items_;
};

} // namespace korvane
