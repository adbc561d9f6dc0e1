#include "view/object_buffers.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "editor/shown_objects.h"
#include "lighting/day_light.h"
#include "render/object_containers.h"

namespace korvane {
namespace {

constexpr Vec3 white{1, 1, 1}, red{1, 0, 0}, green{0, 1, 0}, cyan{0, 1, 1};

Vec3 selectionTint(const SceneObject& object, int number, bool added) {
    if (!areSelectionMarksShown()) return white;
    if (editor.vegetalEditMode) return object.viewTint; // the selection is among the plants
    if (editor.addedObjectMode != added) return white;
    if (editor.multipleSelectionMode && object.selected) return cyan;
    if (object.hasBones()) return white; // its wire shows it, in the colours of the bones
    // Its textures are worked on.
    const bool showsTextures = editor.texturePaintingMode || editor.mappingViewShown;
    if (number == editor.currentObjectIndex) return showsTextures ? white : red;
    return number == editor.secondObjectIndex ? green : white;
}

// Before the scene has been lit, nobody knows where the day reaches.
bool standsInDayLight(Scene& scene, const Object& added) {
    if (!scene.lightingComputed) return true;
    const auto isExterior = [](const auto& object) { return object->attribute == kindExterior; };
    return std::ranges::any_of(scene.worldObjects, isExterior) && isPointLit(scene, added.position);
}

// Light by direction: that of the day outside, and a fixed one in rooms, whose walls are seen from
// within. Bones make any object a piece of the outside, but its light stays on the side where it
// was.
Vec3 lightFor(Scene& scene, const SceneObject& object, bool added) {
    constexpr Vec3 indoors{1, 0.3f, 0.5f};
    if (added) return standsInDayLight(scene, object) ? -scene.dayLightDirection : indoors;
    if (object.hasBones() || object.attribute == kindPlain) return -indoors;
    return object.attribute == kindExterior ? scene.dayLightDirection : indoors;
}

void shade(Object& object, Vec3 light, Vec3 tint, float opacity) {
    for (Vertex& vertex : object.vertices) {
        const Vec3 colour = tint * std::clamp(dotVec3(light, vertex.worldNormal), 0.3f, 0.8f);
        vertex.colour = {colour.x, colour.y, colour.z, opacity};
    }
}

bool isGlass(const SceneObject& object, bool added) {
    return added && object.attribute == kindGlass;
}

// Glass is seen through whatever its texture, of which the lit view shows nothing.
float opacityOf(const Scene& scene, const SceneObject& object, bool added) {
    constexpr float glass = 0.35f;
    if (!isGlass(object, added) || object.faces.empty()) return 1;
    const int texture = object.faces[0].texture;
    const bool isClear =
        texture >= 0 && texture < sceneTextureCount && scene.textureSlots[texture].used &&
        (scene.textureSlots[texture].hasAlpha || scene.textureSlots[texture].opacity < 100);
    return isClear ? 1 : glass;
}

std::unique_ptr<VertexBufferContainer> buildGlass(Scene& scene, const SceneObject& object,
                                                  uint32_t flags) {
    Object glass = duplicateObject(object);
    for (Face& face : glass.faces) face.selectMark = alphaPart;
    return buildObjectRenderBuffers(*scene.renderDevice, glass, flags | withAlpha);
}

void rebuild(Scene& scene, SceneObject& object, bool added) {
    object.boundingRadius = computeBoundingRadius(object);
    computeObjectWorldGeometry(object);
    measureWorldBox(object);
    shade(object, lightFor(scene, object, added), object.viewTint, object.viewOpacity);
    if (!added) setAllFaceTags(object, 0);
    object.viewBuffer = nullptr;
    object.skinnedBuffers = {};
    playback.morphCopies.erase(&object);
    if (object.faces.empty()) return;
    const uint32_t flags =
        withUv | uvFromVertices | (object.envMapping ? environmentMapped | withNormal : withColour);
    object.viewBuffer = isGlass(object, added) && !object.envMapping
                            ? buildGlass(scene, object, flags)
                            : buildObjectRenderBuffers(*scene.renderDevice, object, flags);
}

void refreshList(Scene& scene, ObjectList& list, bool added) {
    for (int i = 0; i < int(list.size()); ++i) {
        SceneObject& object = *list[i];
        const Vec3 tint = selectionTint(object, i, added);
        const float opacity = opacityOf(scene, object, added);
        if (!object.changed && tint == object.viewTint && opacity == object.viewOpacity) continue;
        object.changed = 0;
        object.viewTint = tint;
        object.viewOpacity = opacity;
        rebuild(scene, object, added);
    }
}

} // namespace

void refreshObjectsForView(Scene& scene) {
    refreshList(scene, scene.worldObjects, false);
    refreshList(scene, scene.addedObjects, true);
}

} // namespace korvane
