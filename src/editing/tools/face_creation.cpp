#include "editing/tools/face_creation.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "core/object_geometry.h"
#include "dialogs/messages.h"
#include "editing/face_commands.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/undo.h"
#include "editor/current_object.h"
#include "editor/tool_state.h"
#include "render/primitives.h"
#include "render/textures.h"
#include "render/transforms.h"
#include "scene/scene.h"

namespace korvane {
namespace {

struct Picks {
    std::vector<int> corners;         // as `findPairVertexInRectangle` numbers them
    std::optional<int> hoveredVertex; // by the pointer
};
ToolState<Picks> picks;

std::optional<int> vertexNear(PixelPoint at) {
    constexpr int reach = 10;
    return findPairVertexInRectangle({{at.x - reach, at.y - reach}, {at.x + reach, at.y + reach}});
}

void hover(const PointerTurn& pointer) {
    static Matrix4 lastView;
    const Matrix4& view = theScene.renderDevice->viewMatrix;
    const bool cameraMoved = !std::ranges::equal(std::exchange(lastView, view).m, view.m);
    if (!cameraMoved && !pointer.hasMoved()) return;
    const auto found = editor.cursorArea == areaView ? vertexNear(pointer.at) : std::nullopt;
    if (std::exchange(picks->hoveredVertex, found) != found) editor.paintRequested = true;
}

void takeCorner(int vertex) {
    std::vector<int>& corners = picks->corners;
    if (std::ranges::count(corners, vertex)) return; // it would have no area
    corners.push_back(vertex);
    editor.paintRequested = true;
    if (corners.size() < 3) return;

    const std::array face{corners[0], corners[1], corners[2]};
    corners.clear();
    const Result<void> done = runUndoable("create face", [&] { return createFace(face); });
    if (done)
        showViewMessage("CREATE A FACE");
    else if (!done.reason().empty())
        showMessageDialog(done.reason());
}

void drawPick(RenderDevice& device, int pick) {
    constexpr Colour blue{0, 0, 1};
    constexpr float size = 5;
    const SceneObject* object = pick >= 0 ? currentObject() : secondObject();
    const size_t vertex = pick >= 0 ? pick : -1 - pick;
    if (!object || vertex >= object->vertices.size()) return;
    const Vec3 place = object->vertices[vertex].localPosition;
    setWorldMatrix(device, composePlacement(*object).positions);
    setTextureStage0(device, textureSlots::white);
    if (const auto at = projectionOf(*object)(place))
        drawScreenQuadUV(device, 2 * at->depth - 1, // before the mesh
                         {at->x - size / 2, at->y - size / 2, size, size}, blue);
    drawPointCross(device, place, 0.2f, blue);
}

} // namespace

void runFaceCreation(const PointerTurn& pointer) {
    orbitByDrag(pointer, pointer.left);
    if (isHeld(pointer.right)) picks->corners.clear();
    if (pointer.left == Gesture::none) hover(pointer);
    if (pointer.left == Gesture::click)
        if (const auto vertex = vertexNear(pointer.at)) takeCorner(*vertex);
}

void drawFaceCreation(RenderDevice& device) {
    for (const int corner : picks->corners) drawPick(device, corner);
    if (picks->hoveredVertex) drawPick(device, *picks->hoveredVertex);
}

} // namespace korvane
