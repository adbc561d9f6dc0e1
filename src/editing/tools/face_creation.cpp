#include "editing/tools/face_creation.h"

#include <algorithm>
#include <span>
#include <utility>

#include "dialogs/messages.h"
#include "editing/face_commands.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/undo.h"
#include "scene/scene.h"

namespace korvane {
namespace {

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
    if (std::exchange(editor.editToolDrawFlag, found) != found) editor.paintRequested = true;
}

void takeCorner(int vertex) {
    auto& picks = editor.faceCreationPicks;
    int& count = editor.faceCreationPickCount;
    if (std::ranges::count(std::span(picks).first(count), vertex)) return; // it would have no area
    picks[count++] = vertex;
    editor.paintRequested = true;
    if (count < int(picks.size())) return;

    count = 0;
    const Result<void> done = runUndoable("create face", [&] { return createFace(picks); });
    if (done)
        showViewMessage("CREATE A FACE");
    else if (!done.reason().empty())
        showMessageDialog(done.reason());
}

} // namespace

void runFaceCreation(const PointerTurn& pointer) {
    orbitByDrag(pointer, pointer.left);
    if (isHeld(pointer.right)) editor.faceCreationPickCount = 0;
    if (pointer.left == Gesture::none) hover(pointer);
    if (pointer.left == Gesture::click)
        if (const auto vertex = vertexNear(pointer.at)) takeCorner(*vertex);
}

} // namespace korvane
