#include "editing/tools/mapping_editor.h"

#include <cmath>
#include <cstdlib>
#include <functional>
#include <vector>

#include "editing/tools/overlay_windows.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/tools/selection_tools.h"
#include "editing/undo.h"
#include "editing/uv_commands.h"
#include "editor/current_object.h"

namespace korvane {
namespace {

// In pixels.
constexpr float boxMargin = 2, handleReach = 4, smallestBox = 10, clickReach = 1.5f;
constexpr int smallestBand = 3;

using Handles = std::array<Vec2, 2>; // upper left, lower right

enum class UvDragKind { none, size, turn, move, orbit, pickFaces };

struct UvDrag {
    UvDragKind kind = UvDragKind::none;
    Handles box{}, dragged{};
    int handle = 0;
    UndoableCommand step{};

    bool isByLeftButton() const {
        return kind == UvDragKind::size || kind == UvDragKind::pickFaces;
    }
};
UvDrag drag;

Vec2 toVec2(PixelPoint point) { return {float(point.x), float(point.y)}; }

std::optional<Handles> findHandles() {
    const auto bounds = currentObject() ? boundsOfSelectedPoints(*currentObject()) : std::nullopt;
    if (!bounds) return {};
    const MappingProjection view;
    constexpr Vec2 margin{boxMargin, boxMargin};
    return Handles{view.toScreen(bounds->low) - margin, view.toScreen(bounds->high) + margin};
}

bool takeHandle(PixelPoint at, UvDragKind kind, const char* label) {
    const auto box = findHandles();
    if (!box || lengthVec2((*box)[1] - (*box)[0]) < smallestBox) return false;
    for (const int handle : {0, 1})
        if (lengthVec2((*box)[handle] - toVec2(at)) <= handleReach) {
            drag = {kind, *box, *box, handle, beginUndoableCommand(label)};
            return true;
        }
    return false;
}

// Where the drag of a handle takes a texture coordinate. A turn is made among these and not among
// the pixels, so that it does not shear when the window shows more of u than of v.
std::function<Vec2(Vec2)> handleMotion() {
    const MappingProjection view;
    const Vec2 low = view.toTexture(drag.box[0]);
    if (drag.kind == UvDragKind::size) {
        const Vec2 before = drag.box[1] - drag.box[0], after = drag.dragged[1] - drag.dragged[0];
        return [=, to = view.toTexture(drag.dragged[0])](Vec2 uv) {
            return to +
                   Vec2{(uv.x - low.x) * after.x / before.x, (uv.y - low.y) * after.y / before.y};
        };
    }
    const Vec2 middle = (drag.box[0] + drag.box[1]) / 2;
    const Vec2 a = drag.box[drag.handle] - middle, b = drag.dragged[drag.handle] - middle;
    const float angle = std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
    return [=, about = view.toTexture(middle)](Vec2 uv) { return turnAbout(about, angle, uv); };
}

void selectPoints(Object& object, PixelPoint start, PixelPoint end) {
    const bool isBand =
        std::abs(end.x - start.x) >= smallestBand || std::abs(end.y - start.y) >= smallestBand;
    const ViewRectangle band(start, end);
    if (!isBand && float(end.y) < mappingSquare().y - clickReach) return; // on the title
    const Vec2 click = toVec2({(start.x + end.x) / 2, (start.y + end.y) / 2});
    const MappingProjection view;
    const std::vector<bool> shown = verticesOfSelectedFaces(object);
    for (size_t i = 0; i < object.vertices.size(); ++i) {
        const Vec2 at = view.toScreen(object.vertices[i].uv);
        object.vertices[i].selectMark =
            shown[i] && (isBand ? band.holds(ScreenPoint{at.x, at.y, 0, 0})
                                : lengthVec2(at - click) < clickReach);
    }
}

// A band may start on the window's rim: points on the edge of the texture must get inside.
void pressLeft(const PointerTurn& pointer) {
    if (takeHandle(pointer.at, UvDragKind::size, "scale mapping")) return;
    ScreenRect window = mappingWindowLayout().frame;
    window.width += window.x;
    window.x = 0;
    if (isInside(window, pointer.at))
        startRubberBand(pointer, RubberBand::mapping);
    else if (editor.faceSelectionMode)
        drag = {UvDragKind::pickFaces};
}

void pressRight(PixelPoint at) {
    if (takeHandle(at, UvDragKind::turn, "rotate mapping")) return;
    drag = {.kind = isInside(mappingSquare(), at) ? UvDragKind::move : UvDragKind::orbit,
            .step = beginUndoableCommand("move mapping")};
}

void editPoints(UvPoints which, const std::function<Vec2(Vec2)>& move) {
    static_cast<void>(drag.step.run([&] { return movePoints(which, move); }));
}

void followHandle(const PointerTurn& pointer, Gesture button) {
    if (button != Gesture::press && pointer.hasMoved()) {
        drag.dragged[drag.handle] = toVec2(pointer.at);
        editor.paintRequested = true;
    }
    if (isLetGo(button) && drag.dragged != drag.box)
        editPoints(UvPoints::selectedOfSelectedFaces, handleMotion());
}

void followMove(const PointerTurn& pointer) {
    if (pointer.right == Gesture::press || !pointer.hasMoved()) return;
    const MappingProjection view;
    const Vec2 by = view.toTexture(toVec2(pointer.moved)) - view.toTexture({});
    editPoints(UvPoints::selected, [&](Vec2 uv) { return uv + by; });
}

void followDrag(const PointerTurn& pointer, Gesture button) {
    switch (drag.kind) {
    case UvDragKind::none: return;
    case UvDragKind::size:
    case UvDragKind::turn: return followHandle(pointer, button);
    case UvDragKind::move: return followMove(pointer);
    case UvDragKind::orbit: return orbitByDrag(pointer, button);
    case UvDragKind::pickFaces:
        if ((button == Gesture::press || pointer.hasMoved()) &&
            !isInside(mappingWindowLayout().frame, pointer.at))
            selectFacesUnderCursor();
    }
}

// `endDrags` has let the button go for the user.
bool wasDragEnded() {
    const SelectionRectState& buttons = editor.selectionRectState;
    return !(drag.isByLeftButton() ? buttons.pressed : buttons.rightPressed);
}

} // namespace

MappingProjection::MappingProjection() : low_{editor.uvRangeMin[0], editor.uvRangeMin[1]} {
    const ScreenRect square = mappingSquare();
    corner_ = {square.x, square.y};
    scale_ = {square.width / (editor.uvRangeMax[0] - low_.x),
              square.height / (editor.uvRangeMax[1] - low_.y)};
}

std::optional<std::array<Vec2, 4>> shownMappingBox() {
    const auto box = findHandles();
    if (!box) return {};
    const auto [a, b] = *box;
    std::array<Vec2, 4> corners{a, {b.x, a.y}, b, {a.x, b.y}};
    if ((drag.kind == UvDragKind::size || drag.kind == UvDragKind::turn) && !wasDragEnded()) {
        const MappingProjection view;
        const auto move = handleMotion();
        for (Vec2& corner : corners) corner = view.toScreen(move(view.toTexture(corner)));
    }
    return corners;
}

void runMappingEditor(const PointerTurn& pointer) {
    const auto button = [&] { return drag.isByLeftButton() ? pointer.left : pointer.right; };
    if (button() == Gesture::none || button() == Gesture::press) drag = {};

    if (editor.rubberBand == RubberBand::mapping) {
        if (followRubberBand(pointer) && currentObject())
            selectPoints(*currentObject(), editor.rubberBandStart, pointer.at);
        return;
    }
    if (drag.kind == UvDragKind::none && pointer.left == Gesture::press)
        pressLeft(pointer);
    else if (drag.kind == UvDragKind::none && pointer.right == Gesture::press)
        pressRight(pointer.at);

    followDrag(pointer, button());
    if (!isLetGo(button())) return;
    drag = {};
    editor.paintRequested = true;
}

} // namespace korvane
