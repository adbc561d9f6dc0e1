#include "app/dialogs/bump_to_object.h"

#include "app/dialogs/mesh_questions.h"
#include "dialogs/messages.h"
#include "editing/derived_objects.h"
#include "editing/undo.h"
#include "scene/scene.h"

namespace korvane {

void bumpToObject(int texture, const HeightFieldShape& shape) {
    const Result<void> done =
        runUndoable("bump to object", [&] { return createObjectFromBumpMap(texture, shape); });
    if (done)
        showMessageDialog("An object has been created with the values of the bump map.");
    else if (!done.reason().empty())
        showMessageDialog(done.reason());
}

void showBumpToObjectDialog(int texture) {
    if (texture < 0 || texture >= sceneTextureCount || !theScene.bumpMapSlots[texture].used) return;
    if (const auto shape = askHeightFieldShape()) bumpToObject(texture, *shape);
}

} // namespace korvane
