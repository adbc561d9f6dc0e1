#include "lighting/draw/mirrors.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/light.h"
#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/object_planes.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/halo.h"
#include "lighting/links.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {
namespace {

using Surfaces = std::vector<int>; // numbers of world objects

Vec4 mirrorOf(const PlacedCell& cell) {
    return unitPlane(planeInWorld(*cell.object, cell.object->planes[0]));
}

Surfaces surfacesInView(const SceneImage& image, WorldKind kind) {
    Surfaces found;
    if (!image.device.hasStencil || !image.withMirrors) return found;
    for (int i = 0; i < int(image.cells.size()); ++i) {
        const PlacedCell& cell = image.cells[i];
        if (cell.isInView && cell.object->attribute == kind && hasMirror(*cell.object))
            found.push_back(i);
    }
    return found;
}

void drawSurfaces(const SceneImage& image, const Surfaces& surfaces,
                  const std::optional<Matrix4>& mirror = {}) {
    setRenderMode(image.device, partsAsMirrors);
    for (const int number : surfaces) drawWorldObject(image, image.cells[number], mirror);
    setRenderMode(image.device, partsAll);
}

// Afterwards only the mark can be drawn into, and all that it showed is black and far away.
void markAndEmpty(const SceneImage& image, const Surfaces& surfaces) {
    RenderDevice& device = image.device;
    setRenderMode(device, passStencilOnly);
    setRenderMode(device, stencilWriteOne);
    drawSurfaces(image, surfaces);

    setRenderMode(device, blendOff);
    setRenderMode(device, passStencilTestedWithDepth);
    setRenderMode(device, stencilWhereOne);
    setRenderMode(device, image.withBackdrop ? depthGreater : depthAlways);
    setRenderMode(device, stageUntextured);
    setCulling(device, false);
    drawScreenTexturedRect(device, wholeTarget(device), {0, 0, 0});
    setRenderMode(device, depthLessEqual);
}

// --- Rooms --------------------------------------------------------------------------------------

struct MirrorGroup {
    Vec4 plane;
    Surfaces members;
};

// Whichever way they look.
bool isSamePlane(Vec4 p, Vec4 q) {
    const float cosine = dotVec3({p.x, p.y, p.z}, {q.x, q.y, q.z});
    return std::abs(cosine) > 0.999f && std::abs(cosine > 0 ? p.w - q.w : p.w + q.w) < 0.001f;
}

std::vector<MirrorGroup> groupByPlane(const SceneImage& image) {
    std::vector<MirrorGroup> groups;
    for (const int number : surfacesInView(image, kindInterior)) {
        const Vec4 plane = mirrorOf(image.cells[number]);
        const auto same = std::find_if(groups.rbegin(), groups.rend(), [&](const MirrorGroup& g) {
            return isSamePlane(g.plane, plane);
        });
        if (same != groups.rend())
            same->members.push_back(number);
        else
            groups.push_back({plane, {number}});
    }
    // Of two rooms with a mirror between them, that of the eye is seen.
    for (MirrorGroup& group : groups)
        if (const auto [a, b, c, d] = group.plane; planeSide(group.plane, image.eye) < 0)
            group.plane = {-a, -b, -c, -d};
    return groups;
}

bool liesBefore(Vec4 plane, const Object& cell) {
    const Box box = worldBoxOf(cell);
    return planeSide(plane, {cell.position.x, (3 * box.high.y + box.low.y) / 4, cell.position.z}) >
           0;
}

void drawMirroredCells(const SceneImage& image, const MirrorGroup& group, const Matrix4& mirror) {
    constexpr int depth = 2; // links
    const std::vector<int> floodMarks = floodVisibleCells(image.scene, group.members, depth);
    const ViewFrustum frustum = currentViewFrustum(image.device, mirror);
    for (int i = 0; i < int(image.cells.size()); ++i) {
        const SceneObject& object = *image.cells[i].object;
        if (!floodMarks[i] || !image.cells[i].isShown || object.attribute > kindPlain ||
            !liesBefore(group.plane, object) ||
            !isWorldObjectBoxVisible(frustum, worldBoxOf(object)))
            continue;
        const bool isClipped =
            hasMirror(object) && isSamePlane(mirrorOf(image.cells[i]), group.plane);
        setRenderMode(image.device, hasMirror(object) ? partsAllWithMirrors : partsAll);
        drawWorldObject(image, image.cells[i], mirror,
                        isClipped ? object.litBuffers.reflection.get() : nullptr);
    }
}

void drawMirroredFigures(const SceneImage& image, Vec4 plane, const Matrix4& mirror) {
    if (image.figures.empty()) return;
    SceneImage mirrored = image;
    mirrored.drawingReflection = true;
    image.device.baseMatrix = mirror;
    setBaseState(mirrored);
    for (const PlacedFigure& figure : image.figures)
        if (planeSide(plane, figure.position) > 0) figure.draw(mirrored);
    image.device.baseMatrix = {};
}

void drawMirroredHalos(const SceneImage& image, Vec4 plane, const Matrix4& mirror) {
    RenderDevice& device = image.device;
    const float radius = pixelsOfUnit(device) * 0.75f;
    setCulling(device, false);
    setRenderMode(device, blendAdditive);
    setRenderMode(device, depthReadOnly);
    for (const Light& light : image.scene.lights) {
        if (planeSide(plane, light.position) <= 0) continue;
        for (int twice = 0; twice < 2; ++twice)
            drawHalo(device, transformPointMatrix4(light.position, mirror), radius, 0.5f);
    }
}

// --- Exteriors ----------------------------------------------------------------------------------

// What lies under a lake, its own bed too, would be mirrored upwards and hide all else. So the
// mirror takes the place of the near plane: depth counts from it, and stays below 1.
void clipBefore(RenderDevice& device, Vec4 plane) {
    constexpr float deepest = 0.99f, gap = 1e-3f;
    const Matrix4 camera = cameraMatrix(device);
    std::array<float, 4> seen; // the plane, as the eye sees it
    for (int row = 0; row < 4; ++row)
        seen[row] =
            dotVec3({camera(row, 0), camera(row, 1), camera(row, 2)}, {plane.x, plane.y, plane.z});
    seen[3] += plane.w - gap;
    Matrix4 projection = device.projectionMatrix;
    const float steepest = std::abs(seen[0] / projection(0, 0)) +
                           std::abs(seen[1] / projection(1, 1)) + std::abs(seen[2]);
    for (int row = 0; row < 4; ++row) projection(row, 2) = seen[row] * deepest / steepest;
    device.d3dDevice->setTransform(TS_PROJECTION, projection.m);
}

// So that nothing is drawn that lies behind the surfaces.
void writeSurfaceDepth(const SceneImage& image, const Surfaces& surfaces, bool isFromBelow) {
    RenderDevice& device = image.device;
    setBaseState(image);
    setRenderMode(device, depthAlways);
    setRenderMode(device, passDepthOnly);
    // A mirror that moves nothing turns only the culling round.
    drawSurfaces(image, surfaces, isFromBelow ? std::optional(Matrix4{}) : std::nullopt);
    clearStencil(device);
    setBaseState(image);
}

} // namespace

void drawRoomMirrors(const SceneImage& image) {
    for (const MirrorGroup& group : groupByPlane(image)) {
        const Matrix4 mirror = reflectionMatrix4(group.plane);
        markAndEmpty(image, group.members);
        drawMirroredCells(image, group, mirror);
        drawMirroredFigures(image, group.plane, mirror);
        drawMirroredHalos(image, group.plane, mirror);
        setBaseState(image);
        clearStencil(image.device);
        drawSurfaces(image, group.members);
        setBaseState(image);
    }
}

bool renderReflectionPass(const SceneImage& image) {
    const Surfaces surfaces = surfacesInView(image, kindExterior);
    if (surfaces.empty()) return false;
    setBaseState(image);
    // The normals of an exterior look into it.
    const Vec4 plane = mirrorOf(image.cells[surfaces[0]]);
    if (planeSide(plane, image.eye) > 0) {
        if (!image.withBackdrop) markAndEmpty(image, surfaces);
        writeSurfaceDepth(image, surfaces, true);
        return false;
    }
    markAndEmpty(image, surfaces);
    image.device.baseMatrix = reflectionMatrix4(plane);
    clipBefore(image.device, plane);
    return true;
}

void renderReflectiveSurfaces(const SceneImage& image) {
    image.device.baseMatrix = {};
    image.device.d3dDevice->setTransform(TS_PROJECTION, image.device.projectionMatrix.m);
    writeSurfaceDepth(image, surfacesInView(image, kindExterior), false);
}

} // namespace korvane
