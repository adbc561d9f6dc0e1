// The vertex layouts of containers. The flags of a container choose one; every field has its
// place here and nowhere else.
#pragma once

#include <array>
#include <cstdint>

#include "platform/device3d/states.h"

namespace korvane {

// What a container holds, and how it is drawn.
enum ContainerFlags : uint32_t {
    withColour = 0x2,
    withUv = 0x4,
    withNormal = 0x8,
    withAlpha = 0x20, // the colour has one
    withLightmapUv = 0x40,
    uvFromVertices = 0x80, // instead of the face corners
    inWorldSpace = 0x100,  // positions and normals of the world
    withLightmap = 0x200,
    withSecondLightmap = 0x400,
    environmentMapped = 0x800,
    shadowVolume = 0x1000,
    keepSourceMap = 0x2000,
    ownEffect = 0x4000,
    skinned = 0x8000,
    withSecondTexture = 0x10000,
    noDarkening = 0x20000, // with horizon maps: near no light, and never transparent
    withHandedness = 0x40000,
    morphing = 0x80000, // between two poses
    withoutLayers = 0x800000,
};

// Byte offsets within a vertex; the position is at 0. -1: the layout has no such field.
struct VertexLayout {
    uint32_t fvf = 0; // 0: there is no such layout
    int stride = 0;
    int weights = -1; // four floats, then four bone numbers of a byte each
    int normal = -1;
    int colour = -1;
    std::array<int, 4> uv{-1, -1, -1, -1};
};

// Below these, 1 stands for a mapping and 2 for a colour.
enum VertexFormatCode {
    twoTexturesFormat = 4,
    normalFormat = 5,
    lightmapFormat = 6,
    twoLightmapsFormat = 7,
    horizonFormat = 9,
};
constexpr int skinnedFormat = 32; // added to the code of the same layout without bones

int vertexFormatCode(uint32_t containerFlags);
const VertexLayout& vertexLayout(int formatCode);

} // namespace korvane
