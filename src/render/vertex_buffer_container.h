// The GPU mesh: objects, guide shapes, particles, plants and shadow volumes are all drawn from
// one of these.
//
//     VertexBufferContainer container;
//     container.flags = withColour | withUv;
//     createVertexBufferContainer(container, 3, 3);
//     lockContainerVertices(container);
//     setContainerVertexPosition(container, 0, x, y, z); ...
//     setContainerTriangle(container, 0, 0, 1, 2);
//     unlockContainer(container);
//
// Buffers lie in memory and keep their content, so any thread can fill a container, and changing a
// single field leaves the rest as it was.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/vector.h"
#include "platform/device3d/buffer.h"
#include "platform/device3d/effect.h"
#include "render/colour.h"
#include "render/vertex_formats.h"

namespace korvane {

struct RenderDevice;

enum PartBlendMode { opaquePart, alphaPart, additivePart };

// A range of the indices that is drawn with textures of its own.
struct ContainerPart {
    uint32_t firstIndex = 0, endIndex = 0;
    int texture = 0, texture2 = 0;
    int lightmapTexture = 0, lightmapTexture2 = 0; // pages of the atlas
    int blendMode = opaquePart;
    int layer = 0;
};

// What the textures of a part are for an effect.
enum TextureRole {
    textureRole = 1,
    texture2Role,
    lightmapRole,
    lightmap2Role,
    bumpRole,
    stage0Role, // what the stages show
    stage1Role,
    textureRoleCount
};

struct VertexBufferContainer {
    uint32_t flags = 0;
    int formatCode = 0;
    int vertexCount = 0, indexCount = 0;
    int drawVertexCount = 0, drawIndexCount = 0; // lower them to draw only the beginning
    std::shared_ptr<DeviceBuffer> vertexBuffer, indexBuffer;

    bool drawnByParts = false;
    std::vector<ContainerPart> parts;

    // Where the vertices came from: a vertex of the object, and the face whose normal they have.
    // -1 - f stands for face f seen from behind.
    std::vector<int32_t> vertexSourceMap, normalSourceMap;

    // Containers may share one effect. The names are those of its texture parameters; an empty
    // name leaves the role out.
    RenderDevice* device = nullptr; // that of the effect, which has its textures
    std::shared_ptr<DeviceEffect> effect;
    std::array<std::string, textureRoleCount> textureParamNames;
    bool handsOnAlpha = false; // of the texture: blended parts are seen through

    // Of a shadow volume. The chained one is drawn after it, and follows the object with it.
    int lightIndex = -1;
    float shadowLength = 0;
    std::shared_ptr<VertexBufferContainer> chainedContainer;

    // With the flag `morphing`: other poses of the vertices, and how far the first is reached.
    std::vector<std::shared_ptr<DeviceBuffer>> morphBuffers;
    float tweenFactor = 0;

    // What shines on an environment map, below 0 for nothing. Else the nearest enabled lights do.
    std::optional<std::array<int, 2>> environmentLights;
    Vec3 referencePosition;      // environment maps are seen from here
    Vec3 lightDirection;         // left by a draw with an environment map: towards that point
    std::array<int, 3> lights{}; // those that darken what is near them

    // Between lock and unlock.
    uint8_t* lockedVertices = nullptr;
    uint32_t* lockedIndices = nullptr;
    int lockedMorphIndex = -1;
    VertexLayout layout;
};

// The layout follows from the flags. Counts may be 0. Morph buffers come with the flag `morphing`.
void createVertexBufferContainer(VertexBufferContainer& container, int vertexCount, int indexCount,
                                 int morphBufferCount = 0);

// Vertices and indices can be written between these two.
void lockContainerVertices(VertexBufferContainer& container);
void unlockContainer(VertexBufferContainer& container);

// Fields that the layout does not have are passed over.

inline void writeContainerField(VertexBufferContainer& container, int vertex, int offset,
                                const void* bytes, size_t size) {
    if (offset >= 0)
        std::memcpy(container.lockedVertices +
                        static_cast<size_t>(vertex) * container.layout.stride + offset,
                    bytes, size);
}

inline void setContainerVertexPosition(VertexBufferContainer& container, int vertex, Vec3 p) {
    writeContainerField(container, vertex, 0, &p, sizeof p);
}
inline void setContainerVertexNormal(VertexBufferContainer& container, int vertex, Vec3 n) {
    writeContainerField(container, vertex, container.layout.normal, &n, sizeof n);
}
// Set 0 to 3 of the texture coordinates.
inline void setContainerVertexUV(VertexBufferContainer& container, int vertex, Vec2 uv,
                                 int set = 0) {
    writeContainerField(container, vertex, container.layout.uv[set], &uv, sizeof uv);
}
inline void setContainerVertexColorRGBA(VertexBufferContainer& container, int vertex, float red,
                                        float green, float blue, float alpha) {
    const uint32_t colour = packColour(red, green, blue, alpha);
    writeContainerField(container, vertex, container.layout.colour, &colour, sizeof colour);
}
inline void setContainerVertexColorRGB(VertexBufferContainer& container, int vertex, float red,
                                       float green, float blue) {
    setContainerVertexColorRGBA(container, vertex, red, green, blue, 1);
}
inline void setContainerVertexBones(VertexBufferContainer& container, int vertex,
                                    const std::array<float, 4>& weights,
                                    const std::array<uint8_t, 4>& indices) {
    const int offset = container.layout.weights;
    if (offset < 0) return;
    writeContainerField(container, vertex, offset, weights.data(), 16);
    writeContainerField(container, vertex, offset + 16, indices.data(), 4);
}
inline void setContainerTriangle(VertexBufferContainer& container, int triangle, uint32_t a,
                                 uint32_t b, uint32_t c) {
    uint32_t* indices = container.lockedIndices + static_cast<size_t>(triangle) * 3;
    indices[0] = a;
    indices[1] = b;
    indices[2] = c;
}

// --- For programs on the engine. The modeller calls none of these. ---

// Instead of lockContainerVertices: the same fields of another pose.
void lockContainerMorphVertices(VertexBufferContainer& container, int morphIndex);

} // namespace korvane
