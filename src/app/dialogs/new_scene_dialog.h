// "New...": asks what of the open scene is to go.
#pragma once

#include <optional>

#include "scene/lifecycle.h"

namespace korvane {

struct NewSceneChoice {
    NewSceneParts parts;
    bool resetScript = true;
};

// Nothing after "Forget".
std::optional<NewSceneChoice> askForNewScene();

} // namespace korvane
