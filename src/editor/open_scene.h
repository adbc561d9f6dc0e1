// The scene knows nothing of the editor. These change the open one and let the editor's state
// follow, so that no number of the editor names an object or a light that is gone.
#pragma once

#include "scene/lifecycle.h"

namespace korvane {

// As `removeObject`. The current and the second object are up to the caller.
std::unique_ptr<SceneObject> removeFromOpenScene(ObjectList& list, int number);

// As `resetScene`.
void emptyOpenScene(const NewSceneParts& parts = {});

// After these parts of the open scene were emptied or replaced.
void forgetSceneParts(const NewSceneParts& parts = {});

// `startWorld` and `endWorld`, with the editor's state as at a fresh start.
void startEditor();
void endEditor();

} // namespace korvane
