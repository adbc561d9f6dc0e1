// A script names objects by their numbers, and these change when one is deleted.
#pragma once

#include <string>
#include <vector>

#include "scene/scene.h"

namespace korvane {

class ScriptNumbers {
public:
    explicit ScriptNumbers(const ObjectList& list);

    // After objects of the list have gone: a sentence about the first number in the script whose
    // object has another one now.
    std::string changes() const;

private:
    const ObjectList& list_;
    std::vector<const SceneObject*> before_;
};

} // namespace korvane
