// Camera and placement.
#pragma once

#include "render/render_device.h"

namespace korvane {

// From focal length, planes and the size of the main picture. It also forgets the view and the
// world on the 3D device, so set those afterwards.
void setPerspectiveProjection(RenderDevice& device);
void setViewMatrix(RenderDevice& device, const Matrix4& view);
void setWorldMatrix(RenderDevice& device, const Matrix4& world);

// Turns places as the eye sees them into places of the scene: the last row is the eye, the third
// the way it looks.
Matrix4 cameraMatrix(const RenderDevice& device);

// --- For programs on the engine. The modeller calls none of these. ---

// The point one unit deep behind a pixel of the main picture.
Vec3 unprojectScreenPoint(const RenderDevice& device, float x, float y);

} // namespace korvane
