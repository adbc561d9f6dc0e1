#include "view/draw_clones.h"

#include <algorithm>
#include <array>

#include "editor/editor_state.h"
#include "lighting/draw/skinned_objects.h"
#include "lighting/draw/stencil_shadows.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/clones.h"
#include "view/draw_morphed.h"

namespace korvane {
namespace {

void drawAddedClone(RenderDevice& device, const SceneObject& object, const Matrix4& placement) {
    if (!object.viewBuffer) return;
    setCulling(device, false);
    setWorldMatrix(device, placement);
    object.viewBuffer->referencePosition = editor.cameraEye;
    device.d3dDevice->setRenderState(RS_FILLMODE,
                                     editor.wireframeMode ? FILL_WIREFRAME : FILL_SOLID);
    drawContainer(device, object.viewBuffer.get());
    device.d3dDevice->setRenderState(RS_FILLMODE, FILL_SOLID);
}

BonePalette poseOf(const SceneObject& object, const Clone& clone) {
    if (!object.skeleton) return {};
    return composeBoneMatrices(*object.skeleton, clone.key1, clone.key2, clone.t);
}

void placeAddedClone(SceneImage& image, const SceneObject& object, const Clone& clone) {
    const int cell = std::max(findCameraCell(image.scene, clone.position), noCell);
    image.added.push_back(placeAddedObject(image.scene, object, placementOfClone(clone), cell));
    image.added.back().castsShadow = clone.castsShadows;
}

void drawPosedClone(const SceneImage& image, SceneObject& object, const Clone& clone,
                    bool withShadows) {
    const Matrix4 placement = placementOfClone(clone);
    const bool withShadow = withShadows && clone.castsShadows && !image.drawingReflection;
    if (clone.mode == CloneMode::skeleton)
        drawSkinnedObject(image, object, placement, poseOf(object, clone), withShadow);
    else
        drawMorphedObject(image, object, placement, {clone.key1, clone.key2, clone.t}, withShadow);
    setBaseState(image);
}

void drawClone(Scene& scene, SceneObject& object, const Clone& clone) {
    RenderDevice& device = *scene.renderDevice;
    const Matrix4 placement = placementOfClone(clone);
    switch (clone.mode) {
    case CloneMode::skeleton:
        drawSkinnedObject(scene, object, placement, poseOf(object, clone));
        break;
    case CloneMode::morph:
        drawMorphedObject(device, object, placement, {clone.key1, clone.key2, clone.t});
        break;
    case CloneMode::added: drawAddedClone(device, object, placement); break;
    }
}

// The effects of figures know no blending, so these are drawn whole.
bool hasPanes(const SceneObject& object, const Clone& clone) {
    return clone.mode != CloneMode::skeleton && hasBlendedParts(object.viewBuffer.get());
}

} // namespace

void drawClones(Scene& scene) {
    for (const Clone& clone : cloneSettings)
        if (SceneObject* object = findClonedObject(scene, clone)) {
            setRenderMode(*scene.renderDevice, hasPanes(*object, clone) ? partsOpaque : partsAll);
            drawClone(scene, *object, clone);
        }
    setRenderMode(*scene.renderDevice, partsAll);
}

std::vector<ClonePanes> panesOfClones(Scene& scene) {
    std::vector<ClonePanes> panes;
    for (const Clone& clone : cloneSettings)
        if (SceneObject* object = findClonedObject(scene, clone);
            object && hasPanes(*object, clone))
            panes.push_back(
                {*object, placementOfClone(clone), [&scene, object, &clone](RenderPreset parts) {
                     setRenderMode(*scene.renderDevice, parts);
                     drawClone(scene, *object, clone);
                     setRenderMode(*scene.renderDevice, partsAll);
                 }});
    return panes;
}

void placeClones(SceneImage& image, bool withShadows) {
    for (const Clone& clone : cloneSettings) {
        SceneObject* object = findClonedObject(image.scene, clone);
        if (!object) continue;
        if (clone.mode == CloneMode::added)
            placeAddedClone(image, *object, clone);
        else
            image.figures.push_back(
                {clone.position, [&clone, object, withShadows](const SceneImage& shown) {
                     drawPosedClone(shown, *object, clone, withShadows);
                 }});
    }
}

} // namespace korvane
