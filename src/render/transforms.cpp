#include "render/transforms.h"

#include "core/matrix_builders.h"
#include "render/primitives.h"

namespace korvane {

void setPerspectiveProjection(RenderDevice& device) {
    flushQuadBatch(device);
    const bool square =
        device.renderTarget != mainRenderTarget && device.settings.targetsLikeView == 0;
    const float height = static_cast<float>(device.height);
    const float aspect = square ? 1.0f : device.width * device.pixelAspect / height;
    const float nearPlane = device.nearPlane, farPlane = device.farPlane;

    Matrix4& projection = device.projectionMatrix;
    projection = {};
    projection[5] = 2 * device.focalLength / height;
    projection[0] = projection[5] / aspect;
    projection[10] = farPlane / (farPlane - nearPlane);
    projection[11] = 1;
    projection[14] = -nearPlane * projection[10];
    projection[15] = 0;

    Device3d& d3d = *device.d3dDevice;
    d3d.setTransform(TS_WORLD, Matrix4{}.m);
    d3d.setTransform(TS_VIEW, Matrix4{}.m);
    d3d.setTransform(TS_PROJECTION, projection.m);
}

// The scene's y axis points down, that of the 3D device up.
void setViewMatrix(RenderDevice& device, const Matrix4& view) {
    flushQuadBatch(device);
    device.viewMatrix = view;
    Matrix4 upright = view;
    for (int row = 0; row < 4; ++row) upright(row, 1) = -upright(row, 1);
    device.d3dDevice->setTransform(TS_VIEW, upright.m);
}

void setWorldMatrix(RenderDevice& device, const Matrix4& world) {
    flushQuadBatch(device);
    device.worldMatrix = world;
    device.d3dDevice->setTransform(TS_WORLD, (world * device.baseMatrix).m);
}

Matrix4 cameraMatrix(const RenderDevice& device) {
    return inverseMatrix4(Matrix4{device.d3dDevice->transform(TS_VIEW)}).value_or(Matrix4{});
}

Vec3 unprojectScreenPoint(const RenderDevice& device, float x, float y) {
    const Matrix4 projection{device.d3dDevice->transform(TS_PROJECTION)};
    const Vec3 inView{(2 * x / device.width - 1) / projection[0],
                      -(2 * y / device.height - 1) / projection[5], 1};
    return transformPointMatrix4(inView, cameraMatrix(device));
}

} // namespace korvane
