// The 3D device of a scene, with all that drawing a lit scene asks of it. A device has the
// textures and lightmaps of its scene, so each scene needs one of its own. It is opened after
// startWorld, which renews `theRenderDevice`, and before the scene: see
// scene/file/open_scene_file.h.
#pragma once

#include "render/render_device.h"

namespace korvane {

struct Scene;

// Nearer, and depths would not tell a shadow from the ground under it.
constexpr float sceneNearPlane = 0.5f;

// The sky that shiny objects reflect, from the program's folder; a plain one when its picture is
// missing. Without this call it is plain too.
Result<void> loadEnvironment();

// Draws into the window that the record names, or without one into a picture of its own, which
// readDevicePicture gives. The reason of a refusal is for the user.
Result<void> openSceneDevice(RenderDevice& device, int width, int height);

// The device gets the lamps of the scene under their own numbers, and leaves those beyond them to
// whoever set them. Every lit picture begins with it.
void giveLightsToDevice(const Scene& scene);

} // namespace korvane
