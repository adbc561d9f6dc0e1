#include <map>

#include "../core/closed_shapes.h"
#include "core/normals.h"
#include "render/object_containers.h"
#include "render/shadow_volume.h"
#include "render_test.h"

namespace korvane {
namespace {

Object meshWithNormals(const std::vector<Vec3>& places,
                       const std::vector<std::array<uint32_t, 3>>& triangles) {
    Object object = meshOf(places, triangles);
    computeObjectNormals(object);
    return object;
}

const std::vector<Vec3> corners{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
const std::vector<std::array<uint32_t, 3>> tetrahedron{{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {1, 3, 2}};

template <class T>
T fieldOf(const VertexBufferContainer& container, int vertex, int offset) {
    T value;
    std::memcpy(&value,
                container.vertexBuffer->lock().data() + vertex * container.layout.stride + offset,
                sizeof value);
    return value;
}

std::span<const uint32_t> indicesOf(const VertexBufferContainer& container) {
    return {reinterpret_cast<const uint32_t*>(container.indexBuffer->lock().data()),
            static_cast<size_t>(container.indexCount)};
}

TEST(VertexFormats, FlagsChooseTheLayout) {
    struct Case {
        uint32_t flags;
        int code, stride;
    };
    for (const auto& [flags, code, stride] :
         {Case{withColour | withUv, 3, 24}, Case{withColour, 2, 16}, Case{withLightmapUv, 4, 32},
          Case{withNormal | withUv, 5, 32}, Case{withNormal | withHandedness, 8, 36},
          Case{withLightmap | withUv, 6, 32}, Case{withSecondLightmap | withNormal, 7, 40},
          Case{withSecondLightmap | withNormal | withSecondTexture, 7, 40},
          Case{withSecondLightmap | withNormal | withHandedness, 9, 52},
          Case{skinned | withNormal, 37, 52},
          Case{skinned | withSecondLightmap | withNormal | withHandedness, 41, 72}}) {
        EXPECT_EQ(vertexFormatCode(flags), code);
        EXPECT_EQ(vertexLayout(code).stride, stride);
    }
}

TEST(VertexBufferContainers, FieldsDoNotTouchEachOther) {
    for (const uint32_t flags : {uint32_t{withColour}, skinned | withNormal | withUv,
                                 skinned | withSecondLightmap | withNormal | withHandedness}) {
        VertexBufferContainer container;
        container.flags = flags;
        createVertexBufferContainer(container, 3, 0);
        lockContainerVertices(container);
        for (int vertex = 0; vertex < 3; ++vertex) {
            for (int set = 0; set < 4; ++set)
                setContainerVertexUV(container, vertex, {set + 0.5f, 9}, set);
            setContainerVertexColorRGBA(container, vertex, 2, 0.5f, -1, 1);
            setContainerVertexNormal(container, vertex, {4, 5, 6});
            setContainerVertexBones(container, vertex, {1, 2, 3, 4}, {5, 6, 7, 8});
            setContainerVertexPosition(container, vertex, {1, 2, 3});
        }
        unlockContainer(container);
        const VertexLayout& layout = container.layout;
        EXPECT_EQ(fieldOf<Vec3>(container, 1, 0), (Vec3{1, 2, 3}));
        if (layout.normal >= 0) {
            EXPECT_EQ(fieldOf<Vec3>(container, 1, layout.normal), (Vec3{4, 5, 6}));
        }
        if (layout.colour >= 0) {
            EXPECT_EQ(fieldOf<uint32_t>(container, 1, layout.colour), 0xffff7f00u) << "clamped";
        }
        if (layout.weights >= 0) {
            EXPECT_EQ(fieldOf<uint32_t>(container, 1, layout.weights + 16), 0x08070605u);
        }
        for (int set = 0; set < 4; ++set)
            if (layout.uv[set] >= 0) {
                EXPECT_EQ(fieldOf<Vec2>(container, 1, layout.uv[set]), (Vec2{set + 0.5f, 9}));
            }
    }
}

TEST_F(RenderTest, FacesAreSortedIntoParts) {
    Object object = meshWithNormals(corners, tetrahedron);
    const int textures[]{5, 3, -1, 5};
    const uint32_t tags[]{0, 2, 0, 400};
    for (int f = 0; f < 4; ++f) {
        object.faces[f].texture = static_cast<int16_t>(textures[f]);
        object.faces[f].tag = tags[f];
        object.faces[f].selectMark = f == 3;
    }
    const auto built =
        buildObjectRenderBuffers(device, object, withColour | withUv | keepSourceMap);
    const auto indices = indicesOf(*built);
    // Texture, layer, blend mode and the faces of each part, in drawing order.
    struct Expected {
        int texture, layer, blendMode;
        std::vector<int> faces;
    };
    const std::vector<Expected> expected{
        {5, 0, 0, {0}}, {3, 2, 0, {1}}, {1023, 0, 0, {2}}, {5, 0, 1, {3}}};
    ASSERT_EQ(built->parts.size(), expected.size());
    uint32_t next = 0;
    for (size_t p = 0; p < expected.size(); ++p) {
        const ContainerPart& part = built->parts[p];
        EXPECT_EQ(part.texture, expected[p].texture);
        EXPECT_EQ(part.layer, expected[p].layer);
        EXPECT_EQ(part.blendMode, expected[p].blendMode);
        EXPECT_EQ(part.firstIndex, next);
        for (const int f : expected[p].faces)
            for (const uint32_t index : object.faces[f].indices) {
                EXPECT_EQ(built->vertexSourceMap[indices[next++]], int32_t(index));
            }
        EXPECT_EQ(part.endIndex, next);
    }
    EXPECT_EQ(built->vertexCount, 4 + 3) << "layer 2 has vertices of its own";
    EXPECT_EQ(buildObjectRenderBuffers(device, {}, withColour)->vertexCount, 0);

    for (Vertex& vertex : object.vertices) vertex.worldPosition = vertex.localPosition * 3;
    const auto plain =
        buildObjectRenderBuffers(device, object, withColour | inWorldSpace | withoutLayers);
    EXPECT_EQ(plain->vertexCount, 4);
    EXPECT_EQ(plain->parts[1].layer, 0);
    EXPECT_EQ(fieldOf<Vec3>(*plain, 1, 0), object.vertices[1].worldPosition);
}

TEST_F(RenderTest, LightmapsLieWhereTheAtlasPutsThem) {
    Object object = meshWithNormals(corners, {{0, 1, 2}});
    object.vertices[1].lightmapUv = {1, 1};
    object.faces[0].lightmap = 1;
    const uint32_t flags = withLightmap | withUv | withColour;
    const auto uvOf = [&](int vertex) {
        const auto built = buildObjectRenderBuffers(device, object, flags);
        return fieldOf<Vec2>(*built, vertex, built->layout.uv[1]);
    };
    EXPECT_EQ(uvOf(1), Vec2{}) << "no atlas yet";
    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1, {}).ok());
    ASSERT_TRUE(allocateLightmapCellBlock(device.lightmapAtlas));
    EXPECT_EQ(uvOf(0), (Vec2{0.125f, 0}));
    EXPECT_EQ(uvOf(1), (Vec2{0.25f, 0.125f}));
    object.faces[0].lightmap = 99;
    EXPECT_EQ(uvOf(1), (Vec2{0.125f, 0.125f})) << "entry 0 stands in";
}

TEST(ShadowVolumes, EdgesOpenBetweenTheirFaces) {
    for (const bool open : {false, true}) {
        const Object object =
            meshWithNormals(corners, open ? std::vector{tetrahedron[0]} : tetrahedron);
        const int edges = open ? 3 : 6, faces = open ? 1 : 4;
        VertexBufferContainer volume;
        buildShadowVolumeContainer(volume, object, withNormal | withUv | shadowVolume);
        ASSERT_EQ(volume.vertexCount, 4 * edges + 3 * faces);
        ASSERT_EQ(volume.indexCount, 3 * (2 * edges + faces));
        for (int edge = 0; edge < edges; ++edge) {
            const Vec3 near = fieldOf<Vec3>(volume, edge * 4, volume.layout.normal);
            const Vec3 far = fieldOf<Vec3>(volume, edge * 4 + 2, volume.layout.normal);
            EXPECT_LT(dotVec3(near, far), 0.99f);
            EXPECT_EQ(fieldOf<Vec2>(volume, edge * 4, volume.layout.uv[0]), (Vec2{1, 0}));
            EXPECT_EQ(fieldOf<Vec2>(volume, edge * 4 + 2, volume.layout.uv[0]),
                      (Vec2{open ? 0.0f : 1.0f, 0}));
            if (open) {
                EXPECT_EQ(near, -far);
            }
        }
        // Closed like the surface of a solid: every directed edge has its reverse.
        std::map<std::pair<int, int>, int> balance;
        const auto indices = indicesOf(volume);
        for (size_t i = 0; i < indices.size(); ++i) {
            const size_t next = i % 3 == 2 ? i - 2 : i + 1;
            const int a = volume.vertexSourceMap[indices[i]],
                      b = volume.vertexSourceMap[indices[next]];
            if (a != b) balance[std::minmax(a, b)] += a < b ? 1 : -1;
        }
        for (const auto& [edge, sum] : balance) EXPECT_TRUE(open || sum == 0);
    }
}

// A face without a wall on one side tears the shadow open as far as it reaches.
TEST(ShadowVolumes, EachFaceHasAWallOnEachSide) {
    const std::vector<std::vector<std::array<uint32_t, 3>>> meshes{
        tetrahedron,
        {{0, 1, 2}, {1, 0, 3}, {0, 1, 4}},                       // three at one edge
        {{0, 1, 2}, {0, 1, 3}, {0, 1, 4}, {1, 0, 5}, {1, 0, 2}}, // the first three look one way
    };
    for (const auto& triangles : meshes) {
        const Object object = meshWithNormals(
            {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, -1, 0}, {0, -1, -1}}, triangles);
        VertexBufferContainer volume;
        buildShadowVolumeContainer(volume, object, withNormal | withUv | shadowVolume);
        std::map<std::array<int, 3>, int> walls; // face and side
        for (int v = 0; v < volume.vertexCount - 3 * int(object.faceCount()); v += 2) {
            const auto [a, b] =
                std::minmax(volume.vertexSourceMap[v], volume.vertexSourceMap[v + 1]);
            if (const int face = volume.normalSourceMap[v]; face >= 0) ++walls[{face, a, b}];
        }
        EXPECT_EQ(walls.size(), 3 * triangles.size());
        for (const auto& [side, count] : walls) EXPECT_EQ(count, 1) << side[0];
    }
}

TEST(ShadowVolumes, FollowTheirObject) {
    Object object = meshWithNormals(corners, tetrahedron);
    VertexBufferContainer volume;
    buildShadowVolumeContainer(volume, object, withNormal | withUv | morphing | skinned);
    volume.chainedContainer = std::make_shared<VertexBufferContainer>(volume);
    buildShadowVolumeContainer(*volume.chainedContainer, object, volume.flags);
    object.vertices[2].localPosition = {7, 8, 9};
    computeObjectNormals(object);
    for (const int buffer : {0, 1}) {
        ASSERT_TRUE(refreshContainerFromObject(volume, object, buffer).ok());
        for (const VertexBufferContainer* each : {&volume, volume.chainedContainer.get()}) {
            const uint8_t* bytes =
                (buffer ? each->morphBuffers[0] : each->vertexBuffer)->lock().data();
            for (int v = 0; v < each->vertexCount; ++v) {
                Vec3 place;
                std::memcpy(&place, bytes + v * each->layout.stride, sizeof place);
                EXPECT_EQ(place, object.vertices[each->vertexSourceMap[v]].localPosition);
            }
        }
    }
    EXPECT_FALSE(refreshContainerFromObject(volume, object, 2).ok());
    VertexBufferContainer plain;
    buildContainerFromObject(plain, withNormal, object);
    EXPECT_FALSE(refreshContainerFromObject(plain, object).ok());
    object.faces.pop_back();
    EXPECT_FALSE(refreshContainerFromObject(volume, object).ok());
}

} // namespace
} // namespace korvane
