#include "editing/tools/deformation.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "core/normals.h"
#include "editing/edit_meshes.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"

namespace korvane {
namespace {

struct DeformedVertex {
    uint32_t index;
    Vec3 start, shown;
    float weight = 0; // its place along the axis, 0 to 1
};

struct DeformationRun {
    const Object* object = nullptr;
    UndoableCommand step{};
    std::vector<DeformedVertex> vertices{};
    Matrix4 shown{};
    bool spaceWasDown = false;
} run;

int& modeOf(Deformation kind) {
    return kind == Deformation::curve ? editor.curveMode : editor.stretchMode;
}

void takeShape(const Object& object, int axis) {
    float low = std::numeric_limits<float>::max(), high = -low;
    run.vertices.clear();
    for (uint32_t i = 0; i < object.vertexCount(); ++i) {
        const Vertex& vertex = object.vertices[i];
        if (editor.vertexSelectionMode && !vertex.selectMark) continue;
        run.vertices.push_back({i, vertex.localPosition, vertex.localPosition});
        low = std::min(low, vertex.localPosition[axis]);
        high = std::max(high, vertex.localPosition[axis]);
    }
    if (high > low)
        for (DeformedVertex& vertex : run.vertices)
            vertex.weight = (vertex.start[axis] - low) / (high - low);
}

// Commands go on working while the mode is on.
bool isAsLeft(const Object& object) {
    if (!editor.vertexSelectionMode && run.vertices.size() != object.vertices.size()) return false;
    return std::ranges::all_of(run.vertices, [&](const DeformedVertex& vertex) {
        return vertex.index < object.vertexCount() &&
               object.vertices[vertex.index].localPosition == vertex.shown;
    });
}

// The horizontal amount goes to the lower of the two other axes.
Matrix4 matrixAt(PixelPoint at, Deformation kind, int axis, bool reversed) {
    const bool curve = kind == Deformation::curve;
    const float atEdge = (curve ? std::numbers::pi_v<float> : 5) * (reversed ? -1.0f : 1.0f);
    const float neutral = curve ? 0 : 1;
    const auto amount = [&](int place, int length, Key leavesOut) {
        const int half = std::max(length / 2, 1);
        return editor.keyStates[leavesOut] ? neutral : float(place - half) * atEdge / float(half);
    };
    Vec3 amounts{neutral, neutral, neutral};
    amounts[axis == 0 ? 1 : 0] = amount(at.x, theScene.renderDevice->width, VK_CONTROL);
    amounts[axis == 2 ? 1 : 2] = amount(at.y, theScene.renderDevice->height, VK_SHIFT);

    Matrix4 matrix;
    curve ? rotateMatrix4EulerRadians(matrix, amounts) : scaleMatrix4(matrix, amounts);
    return matrix;
}

void deform(Object& object, const Matrix4& matrix, bool reversed) {
    for (DeformedVertex& vertex : run.vertices) {
        const float share = reversed ? vertex.weight : 1 - vertex.weight;
        const Vec3 before =
            std::exchange(vertex.shown, transformPointMatrix4(vertex.start * share, matrix) +
                                            vertex.start * (1 - share));
        // The frames hold the shape: the next one that is shown, or a save, would take it back.
        for (MorphFrame& frame : object.morphFrames)
            frame.vertices[vertex.index].position += vertex.shown - before;
        object.vertices[vertex.index].localPosition = vertex.shown;
    }
    computeAllNormals(object);
}

} // namespace

Result<void> toggleDeformation(Deformation kind, int axis) {
    int& mode = modeOf(kind);
    const bool curve = kind == Deformation::curve;
    const bool switchesOff = std::abs(mode) == axis + 1;
    const SceneObject* object = currentObject();
    if (!switchesOff && (!object || !canToggle(curve ? EditMode::curve : EditMode::stretch)))
        return notDone();

    showViewMessage(std::string(curve ? "BLEND /" : "TAPER /") + "XYZ"[axis]);
    mode = switchesOff ? 0 : axis + 1;
    run = {};
    if (switchesOff) return {};
    run = {object, beginUndoableCommand(std::string(curve ? "curve " : "stretch ") + "xyz"[axis])};
    takeShape(*object, axis);
    return {};
}

void runDeformation(const PointerTurn& pointer) {
    const Deformation kind = editor.curveMode ? Deformation::curve : Deformation::stretch;
    int& mode = modeOf(kind);
    SceneObject* object = currentObject();
    if (!object || object != run.object) {
        mode = 0;
        run = {};
        editor.paintRequested = true;
        return;
    }
    const int axis = std::abs(mode) - 1;
    const bool space = editor.keyStates[VK_SPACE];
    const bool turnsOver = !std::exchange(run.spaceWasDown, space) && space;
    if (turnsOver) mode = -mode;

    orbitByDrag(pointer, pointer.left);
    if (pointer.left == Gesture::press)
        for (DeformedVertex& vertex : run.vertices) vertex.start = vertex.shown;
    if (!isHeld(pointer.right)) return;

    const Matrix4 matrix = matrixAt(pointer.at, kind, axis, mode < 0);
    const bool same = std::ranges::equal(std::exchange(run.shown, matrix).m, matrix.m);
    if (same && !turnsOver && pointer.right != Gesture::press) return;
    if (!isAsLeft(*object)) takeShape(*object, axis);
    static_cast<void>(run.step.run([&] {
        moveVertices(*object, [&](Object& mesh) { deform(mesh, matrix, mode < 0); });
        return Result<void>();
    }));
}

} // namespace korvane
