#include "render/vertex_buffer_container.h"

#include "render/render_device.h"

namespace korvane {

void createVertexBufferContainer(VertexBufferContainer& container, int vertexCount,
                                 int indexCount) {
    if (!container.device) container.device = &theRenderDevice;
    container.formatCode = vertexFormatCode(container.flags);
    container.layout = vertexLayout(container.formatCode);
    container.vertexCount = vertexCount;
    container.indexCount = container.drawIndexCount = indexCount;
    container.drawnByParts = false;

    const size_t bytes = static_cast<size_t>(vertexCount) * container.layout.stride;
    container.vertexBuffer = std::make_shared<DeviceBuffer>(bytes);
    container.indexBuffer = std::make_shared<DeviceBuffer>(indexCount * sizeof(uint32_t));
}

void lockContainerVertices(VertexBufferContainer& container) {
    container.lockedVertices = container.vertexBuffer->lock().data();
    container.lockedIndices = reinterpret_cast<uint32_t*>(container.indexBuffer->lock().data());
}

void unlockContainer(VertexBufferContainer& container) {
    container.vertexBuffer->unlock();
    container.indexBuffer->unlock();
    container.lockedVertices = nullptr;
    container.lockedIndices = nullptr;
}

} // namespace korvane
