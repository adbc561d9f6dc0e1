// Selects by a rectangle of the 3D view, as the last picture shows the scene. What is hidden behind
// other things counts, what lies behind the eye does not.
#pragma once

#include <optional>

#include "platform/window.h"
#include "render/screen_projection.h"

namespace korvane {

struct Object;
struct SceneObject;

// Between two opposite corners. Its edges are outside.
class ViewRectangle {
public:
    ViewRectangle(PixelPoint a, PixelPoint b);

    bool holds(const std::optional<ScreenPoint>& point) const {
        return point && left < point->x && point->x < right && top < point->y && point->y < bottom;
    }

    float left, top, right, bottom;
};

// Of the object's local positions.
ScreenProjection projectionOf(const Object& object);

// Of the current object, in place of the others.
void selectVerticesInRectangle(const ViewRectangle& rectangle);

// Those of the current object whose middle is inside; with `cullInSelection` only those that face
// the viewer. They are selected in place of the others, or else taken from them.
void markFacesInRectangle(const ViewRectangle& rectangle, bool select);

// Those of the edited list that reach into it, shown or not. The others stay as they are.
void selectObjectsInRectangle(const ViewRectangle& rectangle);
void deselectObjectsInRectangle(const ViewRectangle& rectangle);

// The largest selected object that reaches out of it on opposite sides, as the ground below a
// quarter of a town does. Null: there is none.
const SceneObject* findSelectedAround(const ViewRectangle& rectangle);

// The highest one of the current object, else of the second: -1 - v is its vertex v.
std::optional<int> findPairVertexInRectangle(const ViewRectangle& rectangle);

} // namespace korvane
