#include "editing/reflection_commands.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "core/object_planes.h"
#include "core/selection.h"
#include "editing/edit_objects.h"
#include "editing/picture_commands.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

Vec4 worldPlaneOf(const Object& object, const Face& face) {
    const Placement placement = composePlacement(object);
    const Vec3 normal = transformDirectionMatrix4(face.normal, placement.normals);
    const Vec3 point =
        transformPointMatrix4(object.corner(face, 0).localPosition, placement.positions);
    return {normal.x, normal.y, normal.z, -dotVec3(normal, point)};
}

// Mirrors are drawn with the first plane alone, so a new one takes its place.
void makeMirror(SceneObject& object, Vec4 worldPlane, bool allFaces) {
    for (Face& face : changeMesh(object).faces)
        if (allFaces || isSelected(face)) face.selectMark = 1;
    object.planes[0] = planeOnObject(object, worldPlane);
    object.planeCount = 1;
}

} // namespace

Mirror mirrorOfPlaneObjects() {
    Mirror mirror{.wholeObjects = true};
    for (const auto& object : theScene.worldObjects)
        if (object->selected || !editor.multipleSelectionMode)
            mirror.others.push_back(object.get());
    return mirror;
}

std::optional<int> findMirrorTexture(const Mirror& mirror) {
    const SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!object || object->faces.empty()) return std::nullopt;
    const auto& faces = object->faces;
    const auto face =
        mirror.wholeObjects ? faces.end() - 1 : std::ranges::find_if(faces, isSelected);
    if (face == faces.end() || face->texture < 0 || face->texture >= sceneTextureCount ||
        !theScene.textureSlots[face->texture].used)
        return std::nullopt;
    return face->texture;
}

Result<void> setReflection(const Mirror& mirror, int opacityPercent) {
    const auto texture = findMirrorTexture(mirror);
    if (!texture) return nothingToDo();
    SceneObject& object = *currentObject();
    const Face& last = mirror.wholeObjects
                           ? object.faces.back()
                           : *std::find_if(object.faces.rbegin(), object.faces.rend(), isSelected);
    const Vec4 plane = worldPlaneOf(object, last);
    makeMirror(object, plane, mirror.wholeObjects);
    for (SceneObject* other : mirror.others) makeMirror(*other, plane, true);

    // Last, because Undo does not take it back.
    TextureLook look = lookOf(theScene.textureSlots[*texture]);
    look.opacity = opacityPercent;
    return changeTextureLook(*texture, look);
}

} // namespace korvane
