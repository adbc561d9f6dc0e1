#include "editing/uv_commands.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/box.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/selection.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr float rangeStep = 0.05f, shortestRange = 0.01f;

Vec2 uvStoredPoint;

std::vector<uint32_t> findPoints(const Object& object, UvPoints which) {
    const std::vector<bool> ofFaces = verticesOfSelectedFaces(object);
    std::vector<uint32_t> points;
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        if ((which == UvPoints::selected || ofFaces[i]) &&
            (which == UvPoints::ofSelectedFaces || object.vertices[i].selectMark))
            points.push_back(i);
    return points;
}

std::optional<UvBounds> boundsOf(const Object& object, UvPoints which) {
    std::optional<UvBounds> bounds;
    for (const uint32_t point : findPoints(object, which)) {
        const Vec2 uv = object.vertices[point].uv;
        const auto [low, high] = bounds.value_or(UvBounds{uv, uv});
        bounds = {{std::min(low.x, uv.x), std::min(low.y, uv.y)},
                  {std::max(high.x, uv.x), std::max(high.y, uv.y)}};
    }
    return bounds;
}

std::vector<uint32_t> findCurrentPoints(UvPoints which) {
    return currentObject() ? findPoints(*currentObject(), which) : std::vector<uint32_t>();
}

std::optional<Vec2> meanOfSelectedPoints() {
    const std::vector<uint32_t> points = findCurrentPoints(UvPoints::selected);
    if (points.empty()) return {};
    double u = 0, v = 0;
    for (const uint32_t i : points) {
        u += currentObject()->vertices[i].uv.x;
        v += currentObject()->vertices[i].uv.y;
    }
    return Vec2{float(u / double(points.size())), float(v / double(points.size()))};
}

Result<void> putSelectedPointsAt(Vec2 place) {
    return movePoints(UvPoints::selected, [&](Vec2) { return place; });
}

// How much the view runs along each axis of the object, or against it. The camera starts on a
// diagonal, and rounding must not decide between its axes.
Vec3 viewAlongAxes(const Object& object) {
    constexpr float steps = 1024;
    const Matrix4 turn = composePlacement(object).normals;
    const Vec3 view = normalizeVec3(editor.cameraTarget - editor.cameraEye);
    Vec3 along;
    for (int axis = 0; axis < 3; ++axis)
        along[axis] =
            std::round(dotVec3(view, {turn(axis, 0), turn(axis, 1), turn(axis, 2)}) * steps);
    return along;
}

// How much of the selected faces is seen along each axis of the object. Here, too, rounding must
// not decide.
Vec3 areaAlongAxes(const Object& object) {
    constexpr float steps = 1024;
    Vec3 area{};
    for (const Face& face : object.faces) {
        if (!isSelected(face)) continue;
        const auto corner = [&](int k) { return object.corner(face, k).localPosition; };
        const Vec3 normal = crossVec3(corner(1) - corner(0), corner(2) - corner(0));
        for (int axis = 0; axis < 3; ++axis) area[axis] += std::abs(normal[axis]);
    }
    const float largest = std::max({area.x, area.y, area.z});
    for (int axis = 0; axis < 3 && largest > 0; ++axis)
        area[axis] = std::round(area[axis] / largest * steps);
    return area;
}

// `map` gets a vertex's place in the box of the selected faces, from 0 to 1, and `viewAlongAxes`.
Result<void> projectSelectedFaces(const std::function<Vec2(Vec3 place, Vec3 view)>& map) {
    const std::vector<uint32_t> points = findCurrentPoints(UvPoints::ofSelectedFaces);
    if (points.empty()) return notDone();
    Object& object = changeMesh(*currentObject());
    const Vec3 first = object.vertices[points[0]].localPosition, view = viewAlongAxes(object);
    Box box{first, first};
    for (const uint32_t i : points) box.include(object.vertices[i].localPosition);
    const Vec3 size = box.high - box.low;
    for (const uint32_t i : points) {
        Vec3 place = object.vertices[i].localPosition - box.low;
        for (int axis = 0; axis < 3; ++axis)
            place[axis] = size[axis] > 0 ? place[axis] / size[axis] : 0.5f;
        object.vertices[i].uv = map(place, view);
    }
    return {};
}

void setRange(int axis, float low, float high) {
    const float missing = std::max(shortestRange - (high - low), 0.0f);
    editor.uvRangeMin[axis] = low - missing / 2;
    editor.uvRangeMax[axis] = high + missing / 2;
    editor.paintRequested = true;
}

} // namespace

std::optional<UvBounds> boundsOfSelectedPoints(const Object& object) {
    return boundsOf(object, UvPoints::selected);
}

std::vector<bool> verticesOfSelectedFaces(const Object& object) {
    std::vector<bool> used(object.vertices.size());
    for (const Face& face : object.faces)
        if (isSelected(face))
            for (const uint32_t vertex : face.indices) used[vertex] = true;
    return used;
}

Result<void> movePoints(UvPoints which, const std::function<Vec2(Vec2)>& move) {
    const std::vector<uint32_t> points = findCurrentPoints(which);
    if (points.empty()) return notDone();
    Object& object = changeMesh(*currentObject());
    for (const uint32_t i : points) object.vertices[i].uv = move(object.vertices[i].uv);
    return {};
}

Vec2 turnAbout(Vec2 middle, float angle, Vec2 point) {
    const auto [u, v] = point - middle;
    const float cosine = std::cos(angle), sine = std::sin(angle);
    return middle + Vec2{u * cosine - v * sine, v * cosine + u * sine};
}

Result<void> mergeSelectedPoints() {
    const auto mean = meanOfSelectedPoints();
    return mean ? putSelectedPointsAt(*mean) : notDone();
}

Result<void> storeSelectedPoint() {
    const auto mean = meanOfSelectedPoints();
    if (!mean) return notDone();
    uvStoredPoint = *mean;
    return {};
}

Result<void> readStoredPoint() { return putSelectedPointsAt(uvStoredPoint); }

Result<void> gatherFacesAtStoredPoint() {
    constexpr Vec2 corners[] = {{0, -0.05f}, {0.05f, 0.05f}, {-0.05f, 0.05f}};
    if (findCurrentPoints(UvPoints::ofSelectedFaces).empty()) return notDone();
    Object& object = changeMesh(*currentObject());
    for (const Face& face : object.faces)
        for (int k = 0; isSelected(face) && k < 3; ++k)
            object.corner(face, k).uv = uvStoredPoint + corners[k];
    return {};
}

Result<void> projectSelectedFacesFlat() {
    if (!currentObject()) return notDone();
    return projectSelectedFaces([area = areaAlongAxes(*currentObject())](Vec3 place, Vec3 view) {
        // What runs to the right of the texture runs to the left for who stands on the other side.
        const auto toRight = [](float along, bool isMirrored) {
            return isMirrored ? 1 - along : along;
        };
        // On a diagonal, the axis along which a wall is only a line is not meant.
        const auto isNearer = [&](int axis, int other) {
            const float mine = std::abs(view[axis]), its = std::abs(view[other]);
            return mine != its ? mine > its : area[axis] >= area[other];
        };
        if (isNearer(0, 1) && isNearer(0, 2)) return Vec2{toRight(place.z, view.x > 0), place.y};
        if (isNearer(2, 1)) return Vec2{toRight(place.x, view.z < 0), place.y};
        return Vec2{toRight(place.z, view.y < 0), place.x};
    });
}

Result<void> projectSelectedFacesRound() {
    return projectSelectedFaces([](Vec3 place, Vec3 view) {
        const float angle = std::abs(view.x) <= std::abs(view.z) ? std::atan2(place.x, place.z)
                                                                 : std::atan2(place.z, place.x);
        return Vec2{angle / std::numbers::pi_v<float> + 0.5f, place.y};
    });
}

Result<void> detachSelectedMapping() {
    if (!currentObject()) return notDone();
    const Object& before = *currentObject();
    const std::vector<bool> selected = verticesOfSelectedFaces(before);
    std::vector<uint32_t> shared, copyOf(before.vertices.size()); // 0: it needs none
    for (const Face& face : before.faces)
        for (const uint32_t vertex : face.indices)
            if (!isSelected(face) && selected[vertex] && !copyOf[vertex]) {
                copyOf[vertex] = before.vertexCount() + uint32_t(shared.size());
                shared.push_back(vertex);
            }
    if (shared.empty()) return notDone();
    if (auto fits = checkMeshSize(before.vertices.size() + shared.size(), before.faces.size());
        !fits)
        return fits;

    Object& object = changeMesh(*currentObject());
    for (const uint32_t vertex : shared) {
        object.vertices.push_back(Vertex(object.vertices[vertex]));
        object.vertices[vertex].selectMark = 0; // or the neighbours would still come along
        for (MorphFrame& frame : object.morphFrames)
            frame.vertices.push_back(MorphVertex(frame.vertices[vertex]));
    }
    for (Face& face : object.faces)
        for (uint32_t& vertex : face.indices)
            if (isSelected(face) && copyOf[vertex]) vertex = copyOf[vertex];
    return {};
}

void showWholeTexture() {
    for (const int axis : {0, 1}) setRange(axis, 0, 1);
}

void showSelectedPoints() {
    if (!currentObject()) return;
    // The faces may lie far beside the picture, where no point of them could be selected.
    auto bounds = boundsOf(*currentObject(), UvPoints::selected);
    if (!bounds) bounds = boundsOf(*currentObject(), UvPoints::ofSelectedFaces);
    if (!bounds) return;
    setRange(0, bounds->low.x, bounds->high.x);
    setRange(1, bounds->low.y, bounds->high.y);
}

void widenMappingRange() {
    for (const int axis : {0, 1})
        setRange(axis, editor.uvRangeMin[axis] - rangeStep, editor.uvRangeMax[axis] + rangeStep);
}

void narrowMappingRange() {
    for (const int axis : {0, 1})
        if (const float low = editor.uvRangeMin[axis] + rangeStep,
            high = editor.uvRangeMax[axis] - rangeStep;
            high - low > shortestRange)
            setRange(axis, low, high);
}

} // namespace korvane
