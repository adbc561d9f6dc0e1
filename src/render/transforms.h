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

} // namespace korvane
