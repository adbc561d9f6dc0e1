// The scene knows nothing of the editor. These change the open one and let the editor's state
// follow, so that no number of the editor names an object or a light that is gone.
#pragma once

#include "scene/lifecycle.h"

namespace korvane {

// As `removeObject`. The current and the second object are up to the caller.
std::unique_ptr<SceneObject> removeFromOpenScene(ObjectList& list, int number);

// The reverse: the object that has the number goes back to the end of the list.
void returnToOpenScene(ObjectList& list, int number, std::unique_ptr<SceneObject> object);

// What the mouse tools found lies on objects that may be gone now.
void forgetPicks();

// As `resetScene`.
void emptyOpenScene(const NewSceneParts& parts = {});

// After these parts of the open scene were emptied or replaced.
void forgetSceneParts(const NewSceneParts& parts = {});

// `startWorld` and `endWorld`, with the editor's state as at a fresh start.
void startEditor();
void endEditor();

} // namespace korvane
