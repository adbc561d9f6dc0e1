#include "render/object_containers.h"

#include <compare>

#include "core/cursor_list.h"
#include "core/edge_map.h"
#include "core/texture_directions.h"

namespace korvane {
namespace {

constexpr int layerCount = 8;
constexpr int noVertex = -1;

// A part is drawn with one of each. Their order decides which blended part lies above.
struct PartKey {
    int texture, texture2, lightmapTexture, lightmapTexture2, blendMode;
    auto operator<=>(const PartKey&) const = default;
};

struct FaceGroup {
    PartKey key;
    std::array<std::vector<uint32_t>, layerCount> faces;
};

int layerOf(const Face& face, uint32_t flags) {
    return flags & withoutLayers || face.tag >= layerCount ? 0 : static_cast<int>(face.tag);
}

// Faces without texture are white.
int textureOrWhite(int texture) { return texture < 0 ? textureSlots::white : texture; }

// Entry 0 stands in for one that is not there. Nothing before the atlas has a layout.
const LightmapPageEntry* entryOf(const LightmapAtlas& atlas, uint32_t lightmap) {
    if (atlas.lightmapEntries.empty()) return nullptr;
    return &atlas.lightmapEntries[lightmap < atlas.lightmapEntries.size() ? lightmap : 0];
}

PartKey keyOf(const LightmapAtlas& atlas, const Face& face, uint32_t flags) {
    const auto pageOf = [&](uint32_t lightmap) {
        const LightmapPageEntry* entry = entryOf(atlas, lightmap);
        return entry ? entry->page : 0;
    };
    const bool second = flags & (withLightmapUv | environmentMapped | withSecondTexture);
    return {textureOrWhite(face.texture), second ? textureOrWhite(face.texture2) : 0,
            flags & withLightmap ? pageOf(face.lightmap) : 0,
            flags & withSecondLightmap ? pageOf(face.lightmapCell) : 0, face.selectMark};
}

void fillVertex(VertexBufferContainer& container, int to, const Vertex& vertex, uint32_t flags) {
    // Objects with two light pages lie in their own space and show their colours, asked or not.
    const bool lit = flags & withSecondLightmap && !(flags & withHandedness);
    const bool world = flags & inWorldSpace && !lit;
    const auto [red, green, blue, alpha] = vertex.colour;
    setContainerVertexPosition(container, to, world ? vertex.worldPosition : vertex.localPosition);
    setContainerVertexNormal(container, to, world ? vertex.worldNormal : vertex.normal);
    if (flags & withAlpha)
        setContainerVertexColorRGBA(container, to, red, green, blue, alpha);
    else if (flags & withColour || lit)
        setContainerVertexColorRGB(container, to, red, green, blue);
    else
        setContainerVertexColorRGB(container, to, 1, 1, 1);
    setContainerVertexUV(container, to, vertex.uv);
    if (flags & withLightmapUv) setContainerVertexUV(container, to, vertex.lightmapUv, 1);
    setContainerVertexBones(container, to, vertex.boneWeights, vertex.boneIndices);
}

using Sources = std::vector<int32_t>; // of each vertex of the container, that of the object

// The vertices of the container that each face has. Each layer has its own.
std::vector<Triangle> numberVertices(const Object& object, uint32_t flags, Sources& sources) {
    std::array<std::vector<int>, layerCount> map;
    for (int layer = 0; layer < layerCount; ++layer) {
        std::vector<int>& places = map[layer];
        if (flags & withoutLayers && layer == 0) places.assign(object.vertices.size(), 0);
        for (const Face& face : object.faces) {
            if (layerOf(face, flags) != layer) continue;
            places.resize(object.vertices.size(), noVertex);
            for (const uint32_t index : face.indices) places[index] = 0;
        }
        for (size_t v = 0; v < places.size(); ++v) {
            if (places[v] == noVertex) continue;
            places[v] = static_cast<int>(sources.size());
            sources.push_back(static_cast<int32_t>(v));
        }
    }

    std::vector<Triangle> triangles;
    triangles.reserve(object.faces.size());
    for (const Face& face : object.faces) {
        Triangle& corners = triangles.emplace_back();
        for (int k = 0; k < 3; ++k) corners[k] = map[layerOf(face, flags)][face.indices[k]];
    }
    return triangles;
}

struct TextureWay {
    Vec3 u;         // in which u grows
    float turn = 0; // 1 where v grows to normal x u, -1 where against it
};

// One answer for all corners, also where u and v grow in one way.
std::vector<TextureWay> textureWays(const Object& object) {
    std::vector<TextureWay> ways;
    ways.reserve(object.faces.size());
    for (const Face& face : object.faces) {
        const auto [u, v] = textureDirections(object, face);
        const float turn = dotVec3(crossVec3(object.corner(face, 0).normal, u), v);
        ways.push_back({u, turn < 0 ? -1.0f : 1.0f});
    }
    return ways;
}

// A vertex has one frame for all of its faces. Where the texture turns more than the surface bends,
// as on a round lid and around the pole of a ball, or is mirrored, the corners of a face would have
// frames that are turned to each other, and the light would fall askew. Such faces get vertices of
// their own.
void splitWhereTexturesTurn(const Object& object, const std::vector<TextureWay>& ways,
                            std::vector<Triangle>& triangles, Sources& sources) {
    struct Sum {
        Vec3 u, normal;
        float turn = 0, count = 0;
    };
    std::vector<Sum> sums(sources.size());
    for (size_t f = 0; f < triangles.size(); ++f)
        for (const uint32_t corner : triangles[f]) {
            Sum& sum = sums[corner];
            sum.u += ways[f].u;
            sum.normal += object.faces[f].normal;
            sum.turn += ways[f].turn;
            ++sum.count;
        }
    const auto hasOneFrame = [&](uint32_t corner) {
        // Up to twice the angle of the bend, but no more at sharp edges.
        constexpr float mostTurn = 4, rounding = 1e-4f, most = 0.15f;
        const Sum& sum = sums[corner];
        const auto spread = [&](Vec3 each) { return 1 - lengthVec3(each) / sum.count; };
        return std::abs(sum.turn) == sum.count &&
               spread(sum.u) < std::min(mostTurn * spread(sum.normal) + rounding, most);
    };
    for (Triangle& corners : triangles) {
        if (std::ranges::all_of(corners, hasOneFrame)) continue;
        for (uint32_t& corner : corners) {
            sources.push_back(sources[corner]);
            corner = uint32_t(sources.size()) - 1;
        }
    }
}

void copyVertices(VertexBufferContainer& container, const Object& object, uint32_t flags,
                  const Sources& sources) {
    createVertexBufferContainer(container, static_cast<int>(sources.size()),
                                static_cast<int>(object.faces.size()) * 3);
    lockContainerVertices(container);
    // Lightmapped objects show their colours only where the layers are told apart.
    const bool plain = flags & withoutLayers;
    for (size_t k = 0; k < sources.size(); ++k) {
        const Vertex& vertex = object.vertices[sources[k]];
        fillVertex(container, static_cast<int>(k), vertex, flags);
        if (plain) setContainerVertexColorRGB(container, static_cast<int>(k), 1, 1, 1);
    }
    if (flags & keepSourceMap) container.vertexSourceMap = sources;
}

void placeOnPage(VertexBufferContainer& container, int set, const LightmapPageEntry* entry,
                 const Object& object, const Face& face, const Triangle& corners) {
    for (int k = 0; k < 3; ++k) {
        Vec2 uv;
        if (entry) {
            const Vec2 corner{static_cast<float>(entry->x), static_cast<float>(entry->y)};
            uv = (corner + object.corner(face, k).lightmapUv * static_cast<float>(entry->side)) /
                 lightmapPageSize;
        }
        setContainerVertexUV(container, static_cast<int>(corners[k]), uv, set);
    }
}

// Into the colours: the way in which u grows, and whether v grows to normal x u (1) or against it
// (0). A vertex takes the mean of its faces.
void fillTextureDirections(VertexBufferContainer& container, const std::vector<Triangle>& triangles,
                           const std::vector<TextureWay>& ways) {
    std::vector<TextureWay> sums(container.vertexCount);
    for (size_t f = 0; f < triangles.size(); ++f)
        for (const uint32_t corner : triangles[f]) {
            sums[corner].u += ways[f].u;
            sums[corner].turn += ways[f].turn;
        }
    // What is no number becomes 0.
    const auto packed = [](float way) { return std::max(0.0f, way / 2 + 0.5f); };
    for (size_t i = 0; i < sums.size(); ++i) {
        const Vec3 u = normalizeVec3(sums[i].u);
        setContainerVertexColorRGBA(container, static_cast<int>(i), packed(u.x), packed(u.y),
                                    packed(u.z), sums[i].turn < 0 ? 0 : 1);
    }
}

} // namespace

std::unique_ptr<VertexBufferContainer>
buildObjectRenderBuffers(RenderDevice& device, const Object& object, uint32_t flags) {
    auto built = std::make_unique<VertexBufferContainer>();
    VertexBufferContainer& container = *built;
    container.flags = flags & ~withoutLayers;
    Sources sources;
    std::vector<Triangle> triangles = numberVertices(object, flags, sources);
    const VertexLayout& layout = vertexLayout(vertexFormatCode(container.flags));
    std::vector<TextureWay> ways;
    if (layout.normal >= 0 && layout.colour >= 0) {
        ways = textureWays(object);
        splitWhereTexturesTurn(object, ways, triangles, sources);
    }
    copyVertices(container, object, flags, sources);
    container.drawnByParts = true;
    if (!ways.empty()) fillTextureDirections(container, triangles, ways);

    const LightmapAtlas& atlas = device.lightmapAtlas;
    CursorList<FaceGroup> groups;
    for (uint32_t f = 0; f < object.faceCount(); ++f) {
        const Face& face = object.faces[f];
        const Triangle& corners = triangles[f];
        if (flags & withLightmap)
            placeOnPage(container, 1, entryOf(atlas, face.lightmap), object, face, corners);
        if (flags & withSecondLightmap)
            placeOnPage(container, 2, entryOf(atlas, face.lightmapCell), object, face, corners);
        groups.findOrInsertKeyedNode(keyOf(atlas, face, flags))
            .faces[layerOf(face, flags)]
            .push_back(f);
    }

    int triangle = 0;
    for (int g = 0; g < groups.count(); ++g) {
        const auto& [key, layers] = *groups.at(g);
        for (int layer = 0; layer < layerCount; ++layer) {
            if (layers[layer].empty()) continue;
            ContainerPart part{.texture = key.texture,
                               .texture2 = key.texture2,
                               .lightmapTexture = key.lightmapTexture,
                               .lightmapTexture2 = key.lightmapTexture2,
                               .blendMode = key.blendMode,
                               .layer = layer};
            part.firstIndex = triangle * 3;
            for (const uint32_t f : layers[layer]) {
                const auto [a, b, c] = triangles[f];
                setContainerTriangle(container, triangle++, a, b, c);
            }
            part.endIndex = triangle * 3;
            container.parts.push_back(part);
        }
    }
    unlockContainer(container);
    return built;
}

bool followObjectVertices(VertexBufferContainer& container, const Object& object) {
    const auto& sources = container.vertexSourceMap;
    const auto isGone = [&](auto source) { return size_t(source) >= object.vertices.size(); };
    if (sources.empty() || sources.size() != size_t(container.vertexCount) ||
        std::ranges::any_of(sources, isGone))
        return false;
    lockContainerVertices(container);
    for (int i = 0; i < container.vertexCount; ++i) {
        const Vertex& vertex = object.vertices[sources[i]];
        setContainerVertexPosition(container, i, vertex.localPosition);
        setContainerVertexNormal(container, i, vertex.normal);
    }
    unlockContainer(container);
    return true;
}

void buildContainerFromObject(VertexBufferContainer& container, uint32_t flags,
                              const Object& object) {
    container.flags = flags;
    createVertexBufferContainer(container, static_cast<int>(object.vertexCount()),
                                static_cast<int>(object.faceCount()) * 3,
                                flags & withNormal ? 1 : 0);
    lockContainerVertices(container);
    for (uint32_t v = 0; v < object.vertexCount(); ++v)
        fillVertex(container, static_cast<int>(v), object.vertices[v], flags);
    for (uint32_t f = 0; f < object.faceCount(); ++f) {
        const Face& face = object.faces[f];
        const auto [a, b, c] = face.indices;
        setContainerTriangle(container, static_cast<int>(f), a, b, c);
        // A vertex that faces share keeps what the last of them says.
        if (!(flags & uvFromVertices))
            for (int k = 0; k < 3; ++k)
                setContainerVertexUV(container, static_cast<int>(face.indices[k]),
                                     face.cornerUv[k]);
    }
    unlockContainer(container);
}

} // namespace korvane
