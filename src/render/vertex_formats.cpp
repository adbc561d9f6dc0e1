#include "render/vertex_formats.h"

#include <cstddef>

namespace korvane {
namespace {

constexpr int reliefFormat = 8; // a mapping, and how it lies on the surface

constexpr VertexLayout layoutOf(uint32_t fields, bool bones) {
    VertexLayout layout;
    layout.fvf = fields | (bones ? FVF_XYZB5 | FVF_LASTBETA_UBYTE4 : FVF_XYZ);
    layout.stride = vertexStride(layout.fvf);
    int next = 12;
    const auto take = [&](int bytes) { return next += bytes, next - bytes; };
    if (bones) layout.weights = take(20);
    if (fields & FVF_NORMAL) layout.normal = take(12);
    if (fields & FVF_DIFFUSE) layout.colour = take(4);
    for (uint32_t set = 0; set < fields >> 8; ++set) layout.uv[set] = take(8);
    return layout;
}

// By format code, with and without bones.
constexpr std::array<uint32_t, 10> fieldsOfCodes{FVF_DIFFUSE | FVF_TEX1,
                                                 FVF_DIFFUSE | FVF_TEX1,
                                                 FVF_DIFFUSE,
                                                 FVF_DIFFUSE | FVF_TEX1,
                                                 FVF_DIFFUSE | FVF_TEX2,
                                                 FVF_NORMAL | FVF_TEX1,
                                                 FVF_DIFFUSE | FVF_TEX2,
                                                 FVF_DIFFUSE | FVF_TEX3,
                                                 FVF_NORMAL | FVF_DIFFUSE | FVF_TEX1,
                                                 FVF_NORMAL | FVF_DIFFUSE | FVF_TEX3};

constexpr auto layoutsOf(bool bones) {
    std::array<VertexLayout, fieldsOfCodes.size()> layouts{};
    for (std::size_t code = 0; code < layouts.size(); ++code)
        layouts[code] = layoutOf(fieldsOfCodes[code], bones);
    return layouts;
}
constexpr auto layouts = layoutsOf(false), skinnedLayouts = layoutsOf(true);

} // namespace

int vertexFormatCode(uint32_t flags) {
    int code = (flags & withColour ? 2 : 0) + (flags & withUv ? 1 : 0);
    if (flags & withLightmapUv) code = twoTexturesFormat;
    // The second texture of a surface with normals is its bump map.
    const bool hasRelief = flags & withNormal && flags & (withHandedness | withSecondTexture);
    if (flags & withNormal) code = hasRelief ? reliefFormat : normalFormat;
    if (flags & withLightmap) code = lightmapFormat;
    if (flags & withSecondLightmap)
        code = flags & withNormal && flags & withHandedness ? horizonFormat : twoLightmapsFormat;
    return flags & skinned ? code + skinnedFormat : code;
}

const VertexLayout& vertexLayout(int formatCode) {
    return formatCode < skinnedFormat ? layouts[formatCode]
                                      : skinnedLayouts[formatCode - skinnedFormat];
}

} // namespace korvane
