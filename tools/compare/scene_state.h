// The open scene as a person would look through it after an edit.
#pragma once

#include <string>
#include <vector>

#include "findings.h"

namespace korvane {

class SceneState {
public:
    SceneState(); // as it is now

    // What differs now, object by object. Undo should leave nothing of the scene to note.
    void noteChanges(Findings& findings, const std::string& where) const;

private:
    struct Item {
        std::string name, values, mesh;
    };
    std::vector<Item> items_;
};

} // namespace korvane
