#include "script_api/morph_blend.h"

#include "animation/morph.h"
#include "editor/playback.h"
#include "lighting/render_data.h"

namespace korvane {

void showMorphBlend(SceneObject& object, int key1, int key2, float t) {
    if (object.morphFrames.empty()) return;
    keepMeshUntilPlayEnds(object);
    blendMorphFrames(object, key1, key2, t, object);
    object.changed = 1;
    refreshAddedObjectRenderData(theScene, object);
}

} // namespace korvane
