#include "script_api/morph_blend.h"

#include "animation/morph.h"
#include "editor/playback.h"
#include "lighting/render_data.h"

namespace korvane {

void showMorphBlend(SceneObject& object, int key1, int key2, float t) {
    if (object.morphFrames.empty()) return;
    keepMeshUntilPlayEnds(object);
    blendMorphFrames(object, key1, key2, t, object);
    // The shadow's outline is found by these.
    for (Face& face : object.faces) {
        const Vec3 a = object.corner(face, 0).localPosition;
        face.normal = normalizeVec3(crossVec3(object.corner(face, 2).localPosition - a,
                                              object.corner(face, 1).localPosition - a));
    }
    object.changed = 1;
    refreshAddedObjectRenderData(theScene, object);
}

} // namespace korvane
