// The scene knows nothing of the editor. These change the open one and let the editor's state
// follow, so that no number of the editor names an object or a light that is gone.
#pragma once

#include "scene/lifecycle.h"
#include "scene/object_removal.h"

namespace korvane {

// As `removeObjects` and `returnObjects`. The current and the second object are up to the caller.
ObjectRemoval removeFromOpenScene(ObjectList& list, const std::vector<SceneObject*>& objects);
void returnToOpenScene(ObjectList& list, ObjectRemoval removal);

// Without a look at the other objects: for one that no lighting knows of, or before that is
// forgotten.
void dropLastOfOpenScene(ObjectList& list);

// The scene must be lit anew.
void forgetLighting();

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
