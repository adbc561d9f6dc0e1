#include "render/vertex_buffer_container.h"

namespace korvane {

void createVertexBufferContainer(VertexBufferContainer& container, int vertexCount, int indexCount,
                                 int morphBufferCount) {
    container.formatCode = vertexFormatCode(container.flags);
    container.layout = vertexLayout(container.formatCode);
    container.vertexCount = container.drawVertexCount = vertexCount;
    container.indexCount = container.drawIndexCount = indexCount;
    container.drawnByParts = false;

    const size_t bytes = static_cast<size_t>(vertexCount) * container.layout.stride;
    container.vertexBuffer = std::make_shared<DeviceBuffer>(bytes);
    container.indexBuffer = std::make_shared<DeviceBuffer>(indexCount * sizeof(uint32_t));
    container.morphBuffers.clear();
    if (container.flags & morphing)
        for (int i = 0; i < morphBufferCount; ++i)
            container.morphBuffers.push_back(std::make_shared<DeviceBuffer>(bytes));
}

void lockContainerVertices(VertexBufferContainer& container) {
    container.lockedVertices = container.vertexBuffer->lock().data();
    container.lockedIndices = reinterpret_cast<uint32_t*>(container.indexBuffer->lock().data());
}

void lockContainerMorphVertices(VertexBufferContainer& container, int morphIndex) {
    if (morphIndex < 0 || morphIndex >= int(container.morphBuffers.size())) return;
    lockContainerVertices(container);
    container.lockedMorphIndex = morphIndex;
    container.lockedVertices = container.morphBuffers[morphIndex]->lock().data();
}

void unlockContainer(VertexBufferContainer& container) {
    if (container.lockedMorphIndex >= 0)
        container.morphBuffers[container.lockedMorphIndex]->unlock();
    else
        container.vertexBuffer->unlock();
    container.indexBuffer->unlock();
    container.lockedMorphIndex = -1;
    container.lockedVertices = nullptr;
    container.lockedIndices = nullptr;
}

} // namespace korvane
