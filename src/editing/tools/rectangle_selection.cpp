#include "editing/tools/rectangle_selection.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

Vec3 middleOf(const TriangleCorners& corners) {
    return (corners[0] + corners[1] + corners[2]) * (1.0f / 3);
}

// By the corners of the cube around its bounding sphere.
bool liesClearOf(const Object& object, const ScreenProjection& toScreen,
                 const ViewRectangle& rectangle) {
    if (object.changed || object.boundingRadius < 0) return false;
    const float r = object.boundingRadius;
    int left = 0, right = 0, above = 0, below = 0, behind = 0;
    for (int corner = 0; corner < 8; ++corner) {
        const auto at = toScreen({corner & 1 ? r : -r, corner & 2 ? r : -r, corner & 4 ? r : -r});
        behind += !at;
        if (!at) continue;
        left += at->x < rectangle.left;
        right += at->x > rectangle.right;
        above += at->y < rectangle.top;
        below += at->y > rectangle.bottom;
    }
    return std::max({left, right, above, below, behind}) == 8;
}

// A large face may reach in without a vertex, so four points on each are tried too.
bool reachesInto(const Object& object, const ViewRectangle& rectangle) {
    const ScreenProjection toScreen = projectionOf(object);
    if (liesClearOf(object, toScreen, rectangle)) return false;
    const auto isInside = [&](Vec3 point) { return rectangle.holds(toScreen(point)); };
    return std::ranges::any_of(object.vertices, isInside, &Vertex::localPosition) ||
           std::ranges::any_of(object.faces, [&](const Face& face) {
               const TriangleCorners corners = cornersOfFace(object, face, &Vertex::localPosition);
               const Vec3 middle = middleOf(corners);
               return isInside(middle) || std::ranges::any_of(corners, [&](Vec3 corner) {
                          return isInside(middle * 0.75f + corner * 0.25f);
                      });
           });
}

bool reachesAcross(const Object& object, const ViewRectangle& rectangle) {
    const ScreenProjection toScreen = projectionOf(object);
    bool left = false, right = false, above = false, below = false;
    for (const Vertex& vertex : object.vertices) {
        const auto at = toScreen(vertex.localPosition);
        if (!at) continue;
        left |= at->x < rectangle.left;
        right |= at->x > rectangle.right;
        above |= at->y < rectangle.top;
        below |= at->y > rectangle.bottom;
    }
    return (left && right) || (above && below);
}

void setSelectedInRectangle(const ViewRectangle& rectangle, bool selected) {
    for (const auto& object : editedObjects())
        if (object->selected != selected && reachesInto(*object, rectangle))
            object->selected = selected;
}

std::optional<int> findLastVertex(const Object* object, const ViewRectangle& rectangle) {
    if (!object) return std::nullopt;
    const ScreenProjection toScreen = projectionOf(*object);
    for (int i = int(object->vertexCount()) - 1; i >= 0; --i)
        if (rectangle.holds(toScreen(object->vertices[i].localPosition))) return i;
    return std::nullopt;
}

} // namespace

ViewRectangle::ViewRectangle(PixelPoint a, PixelPoint b)
    : left(float(std::min(a.x, b.x))), top(float(std::min(a.y, b.y))),
      right(float(std::max(a.x, b.x))), bottom(float(std::max(a.y, b.y))) {}

ScreenProjection projectionOf(const Object& object) {
    return ScreenProjection(*theScene.renderDevice, composePlacement(object).positions);
}

void selectVerticesInRectangle(const ViewRectangle& rectangle) {
    SceneObject* object = currentObject();
    if (!object) return;
    const ScreenProjection toScreen = projectionOf(*object);
    for (Vertex& vertex : object->vertices)
        vertex.selectMark = rectangle.holds(toScreen(vertex.localPosition));
}

void markFacesInRectangle(const ViewRectangle& rectangle, bool select) {
    SceneObject* object = currentObject();
    if (!object) return;
    const ScreenProjection toScreen = projectionOf(*object);
    const Vec3 eye =
        transformDirectionMatrix4(editor.cameraEye - object->position,
                                  setMatrix4Transposed(composePlacement(*object).normals));
    const bool seenFromFront = isSeenFromFront(*object, editor.addedObjectMode);
    for (Face& face : object->faces) {
        const TriangleCorners corners = cornersOfFace(*object, face, &Vertex::localPosition);
        const Vec3 front = crossVec3(corners[2] - corners[0], corners[1] - corners[0]);
        const bool isSeen = (dotVec3(front, eye - corners[0]) > 0) == seenFromFront;
        const bool inside =
            (isSeen || !editor.cullInSelection) && rectangle.holds(toScreen(middleOf(corners)));
        if (select || inside) face.group = select && inside;
    }
}

void selectObjectsInRectangle(const ViewRectangle& rectangle) {
    setSelectedInRectangle(rectangle, true);
}

void deselectObjectsInRectangle(const ViewRectangle& rectangle) {
    setSelectedInRectangle(rectangle, false);
}

const SceneObject* findSelectedAround(const ViewRectangle& rectangle) {
    const SceneObject* largest = nullptr;
    for (const auto& object : editedObjects())
        if (object->selected && reachesAcross(*object, rectangle) &&
            (!largest || object->boundingRadius > largest->boundingRadius))
            largest = object.get();
    return largest;
}

std::optional<int> findPairVertexInRectangle(const ViewRectangle& rectangle) {
    if (const auto own = findLastVertex(currentObject(), rectangle)) return own;
    if (const auto other = findLastVertex(secondObject(), rectangle)) return -1 - *other;
    return std::nullopt;
}

} // namespace korvane
