// What the passes of one picture of the lit scene share. Camera, target and `baseMatrix` are those
// of the device.
//
// Every pass begins and ends in the base state, so they can follow each other in any order.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <vector>

#include "lighting/cells.h"
#include "lighting/view_tests.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "scene/scene.h"

namespace korvane {

// An added object where it is now. A clone is the same object at another place.
struct PlacedObject {
    const SceneObject* object = nullptr;
    Matrix4 placement{};
    Vec3 position{};
    float radius = 0;
    int cell = noCell;
    bool sunLit = false;
    bool castsShadow = true;
};

struct PlacedCell {
    const SceneObject* object = nullptr;
    Matrix4 placement{};
    bool isHidden = false;
    bool isShown = false;  // by the scene draw: not hidden, no projector, without bones and frames
    bool isInView = false; // and shown
};

struct SceneImage;

// What moves by bones or frames draws itself, with all else that is solid.
struct PlacedFigure {
    Vec3 position;
    std::function<void(const SceneImage&)> draw;
};

struct SceneImage {
    Scene& scene;
    RenderDevice& device;
    Vec3 eye;
    bool drawingReflection = false; // through `baseMatrix`, and only where the stencil is 1
    ViewFrustum frustum{};
    std::vector<PlacedCell> cells{};   // by the numbers of the world objects
    std::vector<PlacedObject> added{}; // those that are shown, also out of view
    std::vector<PlacedFigure> figures{};
    std::function<void(const SceneImage&)> drawSky{}; // what a lake mirrors behind all else
    bool withBackdrop = true;   // mirrors that show nothing else keep what was drawn without depth
    bool withParticles = false; // those behind a pane are tinted by it; see particles.h

    // For programs on the engine, the modeller leaves them alone: what glass mirrors where it sees
    // no world object, whether mirrors show anything, and whether the picture that carried lights
    // throw, `textureSlots::bumpFalloff`, is dark at its rim, so that most faces take nothing.
    Vec3 backgroundColor{};
    int backgroundTexture = textureSlots::white;
    bool withMirrors = true;
    bool spotsFade = true;

    bool isInView(const PlacedObject& placed) const {
        return isPointInViewFrustum(frustum, placed.position, placed.radius);
    }
};

// `hidden` marks the world objects, then the added objects, that the user has taken out of the
// view. It may be empty, or end with the world objects: then they take with them what they hold, as
// a room does that is not `visible`. Measures anew what has moved since the last picture.
SceneImage prepareSceneImage(Scene& scene, Vec3 eye, const std::vector<bool>& hidden = {});

// The same scene as it is seen through the `baseMatrix` of the device.
SceneImage mirroredSceneImage(const SceneImage& direct);

PlacedObject placeAddedObject(Scene& scene, const SceneObject& object, const Matrix4& placement,
                              int cell);

// What the effects take as "Attenuation".
inline float strengthOf(float attenuation) {
    constexpr float leastAttenuation = 1e-5f;
    return 1 / std::max(attenuation, leastAttenuation);
}

// Opaque, all parts, with depth, and without lighting, bias and alpha test.
void setBaseState(const SceneImage& image);

// Leaves out the faces that look away, or with `isReversed` the others.
void setCulling(RenderDevice& device, bool isReversed);

void drawContainer(RenderDevice& device, VertexBufferContainer* container);

inline bool hasBlendedParts(const VertexBufferContainer* container) {
    return container && std::ranges::any_of(container->parts, &ContainerPart::blendMode);
}

// Rooms from within, all others from without. One that was made after the lighting is drawn from
// the `viewBuffer` that the editor gives it; elsewhere it shows once lightScene has lit it as its
// `singleObject`, and an added object after buildAddedObjectRenderData. `mirror` lies between its
// placement and the base matrix.
void drawWorldObject(const SceneImage& image, const PlacedCell& cell,
                     const std::optional<Matrix4>& mirror = {},
                     VertexBufferContainer* instead = nullptr);

// Where faces coincide, that of a room shows before the body that touches it from behind. So bodies
// are drawn two hairs behind their place, and what lies on a surface one hair before the surface.
enum class Layer { surface, onSurface };
void drawAtDepthOf(const SceneImage& image, const PlacedCell& cell, Layer layer);
void drawAtTrueDepth(const SceneImage& image);

// What is laid on surfaces comes twice: before the panes, which tint it, and then on these.
enum class Receivers { opaque, panes };
inline void chooseParts(RenderDevice& device, Receivers receivers) {
    setRenderMode(device, receivers == Receivers::panes ? partsAsPanes : partsOpaque);
}

// Over the whole target.
ScreenRect wholeTarget(const RenderDevice& device);

// How many pixels a unit has at a distance of 1.
float pixelsOfUnit(const RenderDevice& device);

} // namespace korvane
