#include "view/draw_object.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/selection.h"
#include "editor/editor_state.h"
#include "render/draw_container.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/screen_projection.h"
#include "render/textures.h"
#include "render/transforms.h"
#include "view/draw_bones.h"

namespace korvane {
namespace {

constexpr Colour white{}, black{0, 0, 0}, blue{0, 0, 1}, red{1, 0, 0}, yellow{1, 1, 0};

// Larger meshes are drawn without their wire.
constexpr uint32_t worldWireLimit = 4096, addedWireLimit = 1900;

// Tells which edges of neighbouring faces have been drawn. It may forget one, which is then drawn
// again.
class DrawnEdges {
public:
    bool add(uint32_t a, uint32_t b) { // false for one that is known
        const uint64_t edge = uint64_t(std::min(a, b)) << 32 | std::max(a, b);
        return std::exchange(places_[edge * 0x9E3779B97F4A7C15u >> (64 - bits)], edge) != edge;
    }

private:
    static constexpr int bits = 16;
    std::vector<uint64_t> places_ = std::vector<uint64_t>(size_t(1) << bits); // 0 is no edge
};

struct ObjectDrawing {
    RenderDevice& device;
    const SceneObject& object;
    RenderPreset ownCulling;

    void mesh(bool wireframe, RenderPreset parts = partsOpaque) const;
    void wire() const;
    void wireAndVertices() const;
    void selectedVertices() const;
    void taggedFaces(Colour edges) const;
    void glow() const;

private:
    float wireStrength() const;
    ScreenProjection toScreen() const { return ScreenProjection(device, device.worldMatrix); }
    void markVertices(bool onlySelected, float size, float nearer, Colour colour) const;
};

// Lines that lie on a mesh are seen when they come closer to the eye by a small part of the way.
void drawNearer(RenderDevice& device, float part) {
    flushQuadBatch(device);
    Matrix4 projection = device.projectionMatrix;
    projection[10] += (projection[10] - 1) * part;
    projection[14] += projection[14] * part;
    device.d3dDevice->setTransform(TS_PROJECTION, projection.m);
}

void ObjectDrawing::mesh(bool wireframe, RenderPreset parts) const {
    setRenderMode(device, ownCulling);
    if (!object.viewBuffer) return;
    setRenderMode(device, parts);
    device.d3dDevice->setRenderState(RS_FILLMODE, wireframe ? FILL_WIREFRAME : FILL_SOLID);
    object.viewBuffer->referencePosition = editor.cameraEye;
    device.currentContainer = object.viewBuffer.get();
    // As in the lit view, a floor shows before the ground that it lies on.
    const bool isGround =
        ownCulling.value == cullClockwise.value && object.attribute == kindExterior;
    if (isGround) drawNearer(device, -5e-5f);
    drawCurrentContainer(device);
    if (isGround) drawNearer(device, 0);
    device.d3dDevice->setRenderState(RS_FILLMODE, FILL_SOLID);
    setRenderMode(device, partsAll);
}

// Lines that nearly touch are faint, or they would hide a fine mesh.
float ObjectDrawing::wireStrength() const {
    constexpr float clearSpacing = 8; // pixels
    const float distance = lengthVec3(object.position - editor.cameraEye);
    const float radius = device.focalLength * object.boundingRadius / std::max(distance, 0.1f);
    const float spacing = 3.5f * radius / std::sqrt(float(object.faces.size()));
    return std::clamp(spacing / clearSpacing, 0.1f, 1.0f);
}

// The near walls of a room are not drawn, and the wire in their place does not hide its inside.
void ObjectDrawing::wire() const {
    constexpr float nearWall = 0.12f;
    const bool isRoom = object.attribute == kindInterior;
    const Vec3 eye = transformPointMatrix4(editor.cameraEye,
                                           inverseMatrix4(device.worldMatrix).value_or(Matrix4{}));
    const float strength = wireStrength();
    drawNearer(device, 0.004f);
    setRenderMode(device, stageUntextured);
    setRenderMode(device, blendAdditive);
    for (const Face& face : object.faces) {
        const Vec3 a = object.corner(face, 0).localPosition;
        const Vec3 normal = crossVec3(object.corner(face, 1).localPosition - a,
                                      object.corner(face, 2).localPosition - a);
        const bool isCulled = isRoom && dotVec3(normal, eye - a) > 0;
        const float light = isCulled ? strength * nearWall : strength;
        const Colour colour = object.boneNodes.empty() ? white : boneColourOf(object, face);
        drawFaceEdges(device, object, face,
                      {colour.red * light, colour.green * light, colour.blue * light});
    }
    setRenderMode(device, blendOff);
    drawNearer(device, 0);
}

// By squares that lie before their places, by this part of the way to the eye.
void ObjectDrawing::markVertices(bool onlySelected, float size, float nearer, Colour colour) const {
    setTextureStage0(device, textureSlots::white);
    setRenderMode(device, cullNone);
    setRenderMode(device, quadBatchOpen);
    const ScreenProjection project = toScreen();
    for (const Vertex& vertex : object.vertices)
        if (const auto at = project(vertex.localPosition);
            at && (!onlySelected || vertex.selectMark))
            drawScreenQuadUV(device, at->depth - nearer * (1 - at->depth),
                             {at->x - size / 2, at->y - size / 2, size, size}, colour);
    flushQuadBatch(device);
    setRenderMode(device, quadBatchClosed);
    setRenderMode(device, ownCulling);
}

void ObjectDrawing::wireAndVertices() const {
    wire();
    if (wireStrength() == 1 || editor.vertexSelectionMode || editor.faceCreationMode)
        markVertices(false, 3, 0.005f, white);
}

// Those behind the object show too.
void ObjectDrawing::selectedVertices() const {
    markVertices(true, 5, 1, blue);
    for (const Vertex& vertex : object.vertices)
        if (vertex.selectMark) drawPointCross(device, vertex.localPosition, 0.1f, blue);
}

void ObjectDrawing::taggedFaces(Colour edges) const {
    std::vector<Vec3> corners;
    corners.reserve(3 * std::ranges::count_if(object.faces, isSelected));
    for (const Face& face : object.faces)
        for (int k = 0; isSelected(face) && k < 3; ++k)
            corners.push_back(object.corner(face, k).localPosition);
    if (corners.empty()) return;
    setRenderMode(device, stageUntextured);
    drawNearer(device, 0.005f); // before the wire
    const bool textureIsDragged = editor.translationMappingMode || editor.rotationMappingMode;
    if (!textureIsDragged) drawTriangles3D(device, corners, yellow);
    drawNearer(device, 0.008f);
    DrawnEdges drawn;
    for (const Face& face : object.faces)
        for (int k = 0; isSelected(face) && k < 3; ++k) {
            const uint32_t a = face.indices[k], b = face.indices[(k + 1) % 3];
            if (drawn.add(a, b))
                drawLine3D(device, object.vertices[a].localPosition,
                           object.vertices[b].localPosition, edges);
        }
    drawNearer(device, 0);
}

// Behind the object, seen from where its faces look on the whole.
void ObjectDrawing::glow() const {
    Vec3 sum;
    for (const Face& face : object.faces) sum += face.normal;
    const auto at = toScreen()(-normalizeVec3(sum));
    if (!at) return;
    setRenderMode(device, cullCounterClockwise);
    setRenderMode(device, blendAlpha);
    setRenderMode(device, depthOff);
    setTextureStage0(device, textureSlots::halo);
    drawScreenQuadUV(device, at->depth, {at->x - 15, at->y - 15, 30, 30}, red);
    setRenderMode(device, blendOff);
    setRenderMode(device, depthOn);
}

ObjectDrawing begin(RenderDevice& device, const SceneObject& object, bool added) {
    setWorldMatrix(device, drawnPlacement(object));
    return {device, object, isSeenFromFront(object, added) ? cullCounterClockwise : cullClockwise};
}

bool isWorkedOn(bool added) { return editor.addedObjectMode == added && !editor.vegetalEditMode; }

// What the user works on stays solid.
bool isWireframe(int index, bool added) {
    const bool selected = index == editor.currentObjectIndex || index == editor.secondObjectIndex;
    return editor.wireframeMode && !(selected && isWorkedOn(added));
}

bool showsTexture() { return editor.texturePaintingMode || editor.mappingViewShown; }

} // namespace

Matrix4 drawnPlacement(const Object& object) {
    const bool byMatrix = editor.animationPlayState && object.matrixMode == placedByWorldMatrix;
    return byMatrix ? object.worldMatrix : composePlacement(object).positions;
}

void drawEditorObject(RenderDevice& device, const SceneObject& object, int index, bool withMarks) {
    const ObjectDrawing drawing = begin(device, object, false);
    const bool current = isWorkedOn(false) && index == editor.currentObjectIndex;
    if (object.attribute == kindProjector) drawing.glow();
    drawing.mesh(isWireframe(index, false));
    if (!withMarks) return;
    if (current && !showsTexture()) {
        if (object.faces.size() < worldWireLimit) drawing.wireAndVertices();
        drawing.taggedFaces(black);
    }
    if (current && editor.vertexSelectionMode) drawing.selectedVertices();
}

void drawAddedEditorObject(RenderDevice& device, const SceneObject& object, int index,
                           bool withMarks) {
    const ObjectDrawing drawing = begin(device, object, true);
    const bool current = isWorkedOn(true) && index == editor.currentObjectIndex;
    drawing.mesh(isWireframe(index, true));
    if (!withMarks) return;
    if (current && object.faces.size() < addedWireLimit) drawing.wire();
    if (current && !showsTexture()) drawing.taggedFaces(white);
    if (current && editor.vertexSelectionMode) drawing.selectedVertices();
}

void drawEditorPanes(RenderDevice& device, const SceneObject& object, int index, bool added,
                     RenderPreset parts) {
    begin(device, object, added).mesh(isWireframe(index, added), parts);
}

} // namespace korvane
