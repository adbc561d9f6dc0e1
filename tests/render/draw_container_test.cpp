#include "render/draw_container.h"

#include "core/matrix_builders.h"
#include "core/normals.h"
#include "render/container_effects.h"
#include "render/four_layer_quad.h"
#include "render/lights.h"
#include "render/object_containers.h"
#include "render/shadow_volume.h"
#include "render/textures.h"
#include "render_test.h"
#include "support/geometry.h"

namespace korvane {
namespace {

using Colour3 = std::array<float, 3>;

uint32_t wordOf(Colour3 c) {
    uint32_t word = 0;
    for (const float channel : c)
        word = word << 8 | uint32_t(std::lround(255 * std::clamp(channel, 0.0f, 1.0f)));
    return word;
}

std::vector<uint8_t> texelsOf(Colour3 c, float alpha = 1) {
    std::vector<uint8_t> texels;
    for (int i = 0; i < 16; ++i)
        for (const float value : {c[0], c[1], c[2], alpha})
            texels.push_back(static_cast<uint8_t>(std::lround(value * 255)));
    return texels;
}

// A wall that fills the picture, 10 in front of the eye.
Object wall() {
    Object object;
    for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
        Vertex vertex;
        vertex.localPosition = {x * 20.0f, y * 20.0f, 0};
        vertex.uv = vertex.lightmapUv = {(x + 1) / 2.0f, (y + 1) / 2.0f};
        object.vertices.push_back(vertex);
    }
    for (const auto& indices : {std::array<uint32_t, 3>{0, 1, 2}, {0, 2, 3}})
        object.faces.push_back({.indices = indices});
    computeObjectNormals(object);
    return object;
}

struct DrawTest : RenderTest {
    const DeviceCaps all = deviceCaps();
    ~DrawTest() override { deviceCaps() = all; }

    void SetUp() override {
        device.focalLength = height;
        setPerspectiveProjection(device);
        setViewMatrix(device, buildViewMatrix4({0, 0, -10}, {0, 0, 1}, -90));
        setWorldMatrix(device, {});
        setRenderMode(device, cullNone);
    }
    void texture(int slot, Colour3 colour, float alpha = 1) {
        createTextureFromPixels(device, alphaTexture, slot, 4, 4, {texelsOf(colour, alpha), 4, 4});
    }
    void draw(VertexBufferContainer& container) {
        device.currentContainer = &container;
        drawCurrentContainer(device);
    }
};

TEST_F(DrawTest, TwoTexturesMixByArithmetic) {
    const Colour3 a{0.5f, 0.25f, 0.75f}, b{0.25f, 0.5f, 0.8f};
    texture(1, a);
    texture(2, b);
    Object object = wall();
    for (Face& face : object.faces) {
        face.texture = 1;
        face.texture2 = 2;
    }
    const auto parts =
        buildObjectRenderBuffers(device, object, withLightmapUv | withUv | withColour);
    VertexBufferContainer whole;
    whole.device = &device;
    buildContainerFromObject(whole, withLightmapUv | withUv | uvFromVertices | withColour, object);
    for (const int stages : {8, 1})
        for (VertexBufferContainer* container : {parts.get(), &whole}) {
            deviceCaps().maxSimultaneousTextures = stages;
            device.builtinEffects = {};
            begin();
            setTextureStage0(device, 1);
            setTextureStage1(device, 2);
            draw(*container);
            const Colour3 expected{a[0] * b[0], a[1] * b[1], a[2] * b[2]};
            EXPECT_LE(colourDistance(pixel(90, 70), wordOf(expected)), 3)
                << stages << ' ' << container->drawnByParts;
        }
}

// Light page, colour texture, direction of the light and bump meet in one pixel.
TEST_F(DrawTest, LightmapsAndBumpsFollowTheirEquation) {
    const Colour3 colour{0.6f, 0.4f, 0.8f}, light{0.5f, 0.7f, 0.4f};
    const auto packed = [](Vec3 v) {
        return Colour3{v.x / 2 + 0.5f, v.y / 2 + 0.5f, v.z / 2 + 0.5f};
    };
    const Vec3 towardsLight = normalizeVec3({0.3f, 0.2f, 0.9f}), bump = normalizeVec3({0, 0.3f, 1});
    const float facing = dotVec3(towardsLight, bump);
    texture(1, colour);
    texture(2, packed(bump)); // one above: bumpTextureOffset

    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1, {}).ok());
    const auto addPage = [&](Colour3 c) {
        const int entry = *allocateLightmapCellBlock(device.lightmapAtlas);
        std::vector<uint8_t> pixels;
        for (int i = 0; i < 16 * 16; ++i)
            for (const float value : c) pixels.push_back(uint8_t(std::lround(value * 255)));
        setLightmapEntryPixelsRGB(device.lightmapAtlas, entry, pixels);
        return uint32_t(entry);
    };
    Object object = wall();
    for (Face& face : object.faces) {
        face.texture = 1;
        face.lightmap = addPage(light);
        face.lightmapCell = addPage(packed(towardsLight));
    }

    struct Case {
        const char* what;
        int pixelShader;
        bool dot3;
        int stages;
        float factor;
    };
    for (const auto& [what, pixelShader, dot3, stages, factor] :
         {Case{"pixel program", 0x104, true, 8, 2 * facing},
          Case{"two passes", 0, true, 8, 2 * facing}, Case{"without bumps", 0, false, 8, 2},
          Case{"one stage", 0, false, 1, 2}}) {
        deviceCaps().pixelShaderVersion = pixelShader;
        deviceCaps().dotProduct3 = dot3;
        deviceCaps().maxSimultaneousTextures = stages;
        const auto container = buildObjectRenderBuffers(
            device, object, withLightmap | withSecondLightmap | withUv | withColour);
        device.builtinEffects = {};
        begin();
        draw(*container);
        Colour3 expected;
        for (int k = 0; k < 3; ++k) expected[k] = colour[k] * light[k] * factor;
        EXPECT_LE(colourDistance(pixel(100, 75), wordOf(expected)), 5) << what;
    }
}

// The horizon map darkens where the light stands lower than what is around.
TEST_F(DrawTest, HorizonsCastShadowsOnBumps) {
    const Vec3 light = normalizeVec3({0.3f, -0.2f, 0.9f});
    const Colour3 vectors{light.x / 2 + 0.5f, light.y / 2 + 0.5f, light.z / 2 + 0.5f};
    texture(1, {0.5f, 0.4f, 0.3f});
    texture(2, {0.5f, 0.5f, 1});          // straight up
    texture(3, {0.5f, 0.5f, 0.5f}, 0.5f); // no height
    texture(4, {0.1f, 0.1f, 0.1f}, 0.9f); // free in three directions of four
    device.displaceTextureOffset = 2;
    device.horizonTextureOffset = 3;
    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1, {}).ok());
    Object object = wall();
    for (Face& face : object.faces) {
        face.texture = 1;
        face.lightmapCell = *allocateLightmapCellBlock(device.lightmapAtlas);
        std::vector<uint8_t> pixels;
        for (int i = 0; i < 16 * 16; ++i)
            for (const float value : vectors) pixels.push_back(uint8_t(std::lround(value * 255)));
        setLightmapEntryPixelsRGB(device.lightmapAtlas, face.lightmapCell, pixels);
    }
    setLightmapEntryPixelsRGB(device.lightmapAtlas, 0, std::vector<uint8_t>(16 * 16 * 3, 128));
    const auto container = buildObjectRenderBuffers(
        device, object, withLightmap | withSecondLightmap | withNormal | withHandedness);
    // The light comes from (-x, -y, x, y): above 0.1 only in y and x, and never above 0.9.
    const std::array<float, 4> directions{-light.x, -light.y, light.x, light.y},
        horizon{0.1f, 0.1f, 0.1f, 0.9f}, shade{0, 0, 0.08f, 0};
    float dark = 0;
    for (int k = 0; k < 4; ++k) dark += 0.15f * (directions[k] >= horizon[k] ? 1 : shade[k]);
    Colour3 expected;
    for (int k = 0; k < 3; ++k)
        expected[k] =
            2 * Colour3{0.5f, 0.4f, 0.3f}[k] * 0.5f * light.z * (1 - dark) + shade[k] * dark;
    draw(*container);
    EXPECT_LE(colourDistance(pixel(90, 70), wordOf(expected)), 5);
}

TEST_F(DrawTest, EnvironmentMapsAddToTheLight) {
    const Colour3 map{0.5f, 0.3f, 0.2f}, environment{0.2f, 0.4f, 0.3f};
    texture(1, map);
    texture(2, environment);
    VertexBufferContainer container;
    container.device = &device;
    const Object object = wall();
    buildContainerFromObject(container, withNormal | withUv | environmentMapped, object);
    const Vec3 normal = object.vertices[0].normal;
    container.referencePosition = normal * 3 + Vec3{4, 0, 0};
    setAmbientLight(device, {0.1f, 0.1f, 0.1f});
    setPointLight(device, 0, normal * 3 + Vec3{0, 4, 0}, {1, 1, 1}, 1, 100);
    setPointLight(device, 1, -normal * 9, {1, 1, 1}, 1, 100);
    enableLight(device, 0);
    enableLight(device, 1);
    for (const int stages : {8, 1}) {
        deviceCaps().maxSimultaneousTextures = stages;
        device.builtinEffects = {};
        begin();
        setTextureStage0(device, 2);
        setTextureStage1(device, 1);
        draw(container);
        Colour3 expected;
        for (int k = 0; k < 3; ++k)
            // One light 3 up and 4 aside; the second one stands behind the wall.
            expected[k] =
                stages == 1 ? map[k] + environment[k] : map[k] * (0.6f + 0.1f) + environment[k];
        EXPECT_LE(colourDistance(pixel(90, 70), wordOf(expected)), 3) << stages;
    }
}

TEST_F(DrawTest, ASteadyFrameBuildsNoShader) {
    const auto container = buildObjectRenderBuffers(device, wall(), withNormal | withUv);
    int builds = 0;
    for (int frame = 0; frame < 3; ++frame) {
        if (frame == 1) builds = device.d3dDevice->counters().shaderBuilds;
        begin();
        setRenderMode(device, lightingOn);
        draw(*container);
        setRenderMode(device, lightingOff);
        drawScreenLine(device, {0, 0}, {9, 9}, {});
        endRenderFrame(device);
    }
    EXPECT_EQ(device.d3dDevice->counters().shaderBuilds, builds);
}

// --- Shadow volumes ---------------------------------------------------------------------------

Object box(Vec3 centre, float half) {
    Object object;
    for (int i = 0; i < 8; ++i)
        object.vertices.push_back(
            {.localPosition =
                 centre + Vec3{i & 1 ? half : -half, i & 2 ? half : -half, i & 4 ? half : -half}});
    for (const auto& [a, b, c, d] : {std::array<uint32_t, 4>{0, 1, 3, 2},
                                     {4, 5, 7, 6},
                                     {0, 1, 5, 4},
                                     {2, 3, 7, 6},
                                     {0, 2, 6, 4},
                                     {1, 3, 7, 5}})
        for (const auto& indices : {std::array{a, b, c}, {a, c, d}})
            object.faces.push_back({.indices = indices});
    computeObjectNormals(object);
    for (Face& face : object.faces)
        if (dotVec3(face.normal, object.corner(face, 0).localPosition - centre) < 0)
            std::swap(face.indices[1], face.indices[2]);
    computeObjectNormals(object);
    return object;
}

Box cubeAround(Vec3 centre, float half) { return Box{centre, centre}.grown(half); }

// A cube above a floor: where the stencil is marked, the light must not be seen.
TEST_F(DrawTest, ShadowVolumesMarkWhatTheLightDoesNotReach) {
    const Vec3 centre{0, -3, 0}, light{2, -9, 1.5f};
    const Object cube = box(centre, 1);
    VertexBufferContainer solid, floor;
    solid.device = floor.device = &device;
    buildContainerFromObject(solid, withColour, cube);
    Object ground = wall();
    for (Vertex& vertex : ground.vertices)
        vertex.localPosition = {vertex.localPosition.x, 0, vertex.localPosition.y};
    buildContainerFromObject(floor, withColour, ground);
    setPointLight(device, 4, light, {1, 1, 1}, 1, 100);

    for (const bool twoSided : {true, false}) {
        deviceCaps().twoSidedStencil = twoSided;
        device.builtinEffects = {};
        VertexBufferContainer volume;
        volume.device = &device;
        volume.lightIndex = 4;
        volume.shadowLength = 30;
        buildShadowVolumeContainer(volume, cube, withNormal | withUv | shadowVolume);

        for (const Vec3 eye : {Vec3{1, -9, -14}, Vec3{-0.8f, -0.7f, -0.6f}}) {
            // An eye in the shadow needs walls that end at the near plane.
            setViewMatrix(device, buildViewMatrix4(eye, normalizeVec3({0, 8, 14}), -90));
            begin();
            setRenderMode(device, passOpaque);
            draw(floor);
            draw(solid);
            draw(volume);
            const auto stencil = device.d3dDevice->readStencil();

            int marked = 0, wrong = 0;
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x) {
                    const Vec3 ray = unprojectScreenPoint(device, float(x), float(y)) - eye;
                    const Vec3 place = eye + ray * (-eye.y / ray.y);
                    if (ray.y <= 0 || std::abs(place.x) > 19 || std::abs(place.z) > 19 ||
                        isBlocked(eye, place, cubeAround(centre, 1.1f)))
                        continue;
                    const bool dark = isBlocked(place, light, cubeAround(centre, 1));
                    marked += stencil[y * width + x] != 0;
                    wrong += dark != (stencil[y * width + x] != 0) &&
                             dark == isBlocked(place, light, cubeAround(centre, 0.95f)) &&
                             dark == isBlocked(place, light, cubeAround(centre, 1.05f));
                }
            EXPECT_GT(marked, 200) << twoSided;
            EXPECT_EQ(wrong, 0) << twoSided << ' ' << eye.x;
        }
    }
}

// A fence hides only what stands behind its bars.
TEST_F(DrawTest, DepthOnlyDrawingKeepsTheAlphaTestAndMarksTheStencil) {
    Object object = wall();
    const auto container = buildObjectRenderBuffers(device, object, withNormal | withUv);
    for (const bool isClear : {false, true}) {
        texture(0, {1, 1, 1}, isClear ? 0 : 1);
        begin();
        setRenderMode(device, passStencilOnly);
        setRenderMode(device, stencilWriteOne);
        for (const int value : {int{modeOn}, int{modeGreater}, 128})
            setRenderMode(device, alphaTestReference(value));
        draw(*container);
        endRenderFrame(device);
        EXPECT_EQ(device.d3dDevice->readStencil()[50 * width + 50] == 0, isClear);
    }
}

TEST_F(DrawTest, WaitingLinesKeepTheLightThatTheyWereDrawnIn) {
    const auto drawn = [&](Vec3 laterLight) {
        begin();
        setRenderMode(device, lightingOn);
        setAmbientLight(device, {1, 0, 0});
        drawLine3D(device, {-2, 0, 0}, {2, 1, 0}, {});
        setAmbientLight(device, laterLight);
        return picture();
    };
    EXPECT_TRUE(drawn({0, 1, 0}) == drawn({1, 0, 0}));
}

TEST_F(DrawTest, DepthOnlyDrawingLeavesTheColours) {
    Object object = wall();
    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1, {}).ok());
    for (const uint32_t flags :
         {withColour | withUv, withLightmap | withUv, withLightmap | withSecondLightmap | withUv,
          withNormal | withUv, withNormal | withUv | environmentMapped,
          withLightmap | withSecondLightmap | withNormal | withHandedness}) {
        const auto container = buildObjectRenderBuffers(device, object, flags);
        begin();
        drawScreenQuadColored(device, {.x = 0, .y = 0, .width = 200, .height = 150}, {1, 0, 0, 1});
        device.d3dDevice->clear(CLEAR_ZBUFFER);
        setRenderMode(device, passStencilOnly);
        setRenderMode(device, passStencilTestedWithDepth);
        draw(*container);
        EXPECT_EQ(pixel(50, 50) & 0xffffff, 0xff0000u) << flags;

        // Behind the wall nothing shows any more.
        begin();
        setRenderMode(device, passStencilOnly);
        setRenderMode(device, passStencilTestedWithDepth);
        draw(*container);
        setRenderMode(device, blendOff);
        drawScreenTexturedRect(device, {.x = 0, .y = 0, .width = 200, .height = 150}, {});
        EXPECT_EQ(pixel(50, 50) & 0xffffff, 0u) << flags;
        setRenderMode(device, passOpaque);
    }
}

TEST_F(DrawTest, PartsAreBlendedAfterTheOpaqueOnes) {
    texture(1, {1, 0, 0}, 0.5f);
    texture(2, {0, 0, 1});
    for (const auto& [blendMode, expected] : {std::pair{1, 0x7f0080u}, {2, 0x8000ffu}}) {
        // The blended wall comes first in the list.
        Object object = wall();
        const Object behind = wall();
        for (Vertex vertex : behind.vertices) {
            vertex.localPosition.z = 1;
            object.vertices.push_back(vertex);
        }
        for (Face& face : object.faces) {
            face.texture = 1;
            face.selectMark = static_cast<uint8_t>(blendMode);
        }
        for (Face face : behind.faces) {
            for (uint32_t& index : face.indices) index += 4;
            face.texture = 2;
            object.faces.push_back(face);
        }
        const auto container = buildObjectRenderBuffers(device, object, withColour | withUv);
        begin();
        setRenderMode(device, partsAll);
        draw(*container);
        EXPECT_LE(colourDistance(pixel(90, 70), expected), 2) << blendMode;
        begin();
        setRenderMode(device, partsOpaque);
        draw(*container);
        EXPECT_EQ(pixel(90, 70) & 0xffffff, 0x0000ffu) << "only the opaque ones";
    }
}

TEST_F(DrawTest, EffectsOfTheirOwnGetTheTexturesOfEachPart) {
    VertexBufferContainer holder;
    holder.device = &device;
    EXPECT_FALSE(loadContainerEffect(holder, "[PASS0] nothing").ok());
    const auto created = loadContainerEffect(holder, R"([VERTEXFORMAT] XYZ DIFFUSE TEX0
        [DEFINES] MATRIX WORLD; MATRIX VIEWPROJ; VECTOR Tint; TEXTURE Tex;
        [TECHNIQUE] All Cards
        [PASS0]
        [POSITION] tmp = iPos *4 WORLD; oPos = tmp *4 VIEWPROJ;
        [DIFFUSE] oDiffuse = Tint;
        [MAPPING0] oTexture0 = iTexture0;
        [RENDER_STATE] Texture[0] Tex Blend False)");
    ASSERT_TRUE(created.ok()) << created.reason();
    holder.textureParamNames[textureRole] = "Tex";

    texture(1, {1, 1, 0});
    texture(2, {0, 1, 1});
    Object object = wall();
    object.faces[0].texture = 1;
    object.faces[1].texture = 2;
    const auto container = buildObjectRenderBuffers(device, object, withColour | withUv);
    device.effectSourceOverride = &holder;
    setContainerEffectWorld(holder, "WORLD");
    setContainerEffectViewProj(holder, "VIEWPROJ");
    setContainerEffectVector3(holder, "Tint", {1, 0.5f, 0});
    setContainerEffectScalar(holder, "NotThere", 1);
    draw(*container);
    device.effectSourceOverride = nullptr;
    const auto drawn = picture();
    EXPECT_LE(colourDistance(drawn[20 * width + 180], 0xff7f00), 1);
    EXPECT_LE(colourDistance(drawn[130 * width + 20], 0x007f00), 1);
}

// Such as leaves, whose texture repeats, after a sky, whose texture does not.
TEST_F(DrawTest, EffectsSampleEachTextureAsItWants) {
    VertexBufferContainer holder;
    holder.device = &device;
    ASSERT_TRUE(loadContainerEffect(holder, R"([VERTEXFORMAT] XYZ DIFFUSE TEX0
        [DEFINES] MATRIX VIEWPROJ; TEXTURE First; TEXTURE Second;
        [TECHNIQUE] Shaders
        [PASS0]
        [POSITION] oPos = iPos *4 VIEWPROJ;
        [MAPPING0] oTexture0 = iTexture0;
        [SHADER] Out = sample(0, Tex0); other = sample(1, Tex0); Out = Out * other;
        [RENDER_STATE] Texture[0] First Texture[1] Second Blend False)")
                    .ok());
    std::vector<uint8_t> texels = texelsOf({1, 1, 1});
    std::fill_n(texels.end() - 4, 4, 0); // the corner that an edge would spread
    createTextureFromPixels(device, opaqueTexture, 1, 4, 4, {texels, 4, 4});
    setRenderMode(device, texturesClamped);
    texture(2, {1, 1, 1});

    Object object = wall();
    for (Vertex& vertex : object.vertices) vertex.uv = {2.375f, 2.375f};
    const auto container = buildObjectRenderBuffers(device, object, withColour | withUv);
    setTextureStage0(device, 2);
    setTextureStage1(device, 2);
    device.effectSourceOverride = &holder;
    setContainerEffectViewProj(holder, "VIEWPROJ");
    for (const char* name : {"First", "Second"}) setContainerEffectTexture(holder, name, 1);
    draw(*container);
    device.effectSourceOverride = nullptr;
    EXPECT_EQ(pixel(90, 70) & 0xffffff, 0xffffffu);
    EXPECT_EQ(device.d3dDevice->samplerState(1, SAMP_ADDRESSU), uint32_t{TADDRESS_CLAMP});
}

TEST_F(DrawTest, MeshesWithoutTheirEffectStayVisible) {
    texture(1, {0, 1, 0});
    Object object = wall();
    for (Face& face : object.faces) face.texture = 1;
    for (const uint32_t flags :
         {withColour | withUv | ownEffect, withNormal | withUv | ownEffect}) {
        const auto container = buildObjectRenderBuffers(device, object, flags);
        begin();
        draw(*container);
        EXPECT_EQ(pixel(90, 70) & 0xffffff, 0x00ff00u);
    }
    begin();
    VertexBufferContainer empty;
    draw(empty);
    EXPECT_EQ(pixel(90, 70) & 0xffffff, 0u);
}

TEST_F(DrawTest, FourLayersAddTheirWindows) {
    // Four quarters of one colour each, spread over the whole rectangle.
    std::vector<uint8_t> texels;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            for (const int value : {x < 32 ? 40 : 0, y < 32 ? 80 : 0, 20, 0})
                texels.push_back(static_cast<uint8_t>(value));
    createTextureFromPixels(device, opaqueTexture, 1, 64, 64, {texels, 64, 64});
    for (const int pixelShader : {0x104, 0}) {
        deviceCaps().pixelShaderVersion = pixelShader;
        device.blendPixelShader = nullptr;
        begin();
        setTextureStage0(device, 1);
        setRenderMode(device, depthOff);
        setRenderMode(device, blendAdditive);
        drawFourLayerQuadPs14(device, 10, 10, 100, 100, 0.5f, {1, 0.5f, 1, 1});
        EXPECT_LE(colourDistance(pixel(60, 60), 80u << 16 | 80 << 8 | 80), 3) << pixelShader;
    }
}

// --- For programs on the engine ---------------------------------------------------------------

TEST_F(DrawTest, TexturesHaveMaterialsAndScenesChooseTextures) {
    texture(1, {1, 1, 1});
    texture(2, {0, 0, 1});
    Object object = wall();
    for (Face& face : object.faces) face.texture = 1;
    const auto parts = buildObjectRenderBuffers(device, object, withColour | withUv);
    device.partTextureSelectors[lightPage] = [](const ContainerPart& part) {
        return part.texture + 1;
    };
    draw(*parts);
    EXPECT_EQ(pixel(90, 70) & 0xffffff, 0x0000ffu);

    VertexBufferContainer lit;
    lit.device = &device;
    buildContainerFromObject(lit, withNormal | withUv, object);
    getTextureMaterial(device, 1)->ambient = {0, 1, 0, 1};
    EXPECT_EQ(getTextureMaterial(device, 900), nullptr);
    setAmbientLight(device, {1, 1, 1});
    setRenderMode(device, lightingOn);
    for (const auto& [slot, colour] : {std::pair{1, 0x00ff00u}, {2, 0x0000ffu}}) {
        begin();
        setTextureStage0(device, slot);
        draw(lit);
        EXPECT_EQ(pixel(90, 70) & 0xffffff, colour);
    }
}

TEST_F(DrawTest, HooksHearOfEachValueAndPart) {
    std::string heard;
    PartDrawHooks hooks;
    hooks.values = {7, 8};
    hooks.onValueA = [&](VertexBufferContainer&, uint32_t value, int texture) {
        heard += std::to_string(value) + "a" + std::to_string(texture) + " ";
    };
    hooks.onValueD = [&](VertexBufferContainer&, uint32_t value, int texture) {
        heard += std::to_string(value) + "d" + std::to_string(texture) + " ";
    };
    hooks.onPartDone = [&](VertexBufferContainer&, int, int, int layer) {
        heard += "done " + std::to_string(layer);
    };
    VertexBufferContainer container;
    runPartDrawHooks(hooks, container, {.texture = 3, .texture2 = 4, .layer = 5});
    EXPECT_EQ(heard, "7a3 7d4 8a3 8d4 done 5");
}

TEST_F(DrawTest, AFaceShowsItsColourOnTheTexture) {
    texture(1, {1, 0.5f, 1});
    setTextureStage0(device, 1);
    Object object = wall();
    object.faces[0].colour = {0, 1, 1, 1};
    drawFaceTriangle(device, object, object.faces[0]);
    const auto drawn = picture();
    int shown = 0;
    for (const uint32_t colour : drawn) shown += colourDistance(colour, 0x0080ff) < 2;
    EXPECT_GT(shown, width * height / 3);
    EXPECT_LT(shown, width * height * 2 / 3);
}

TEST_F(DrawTest, TexturesGoWithTheirOwner) {
    texture(1, {1, 1, 1});
    device.textureTable.nameTag = "car";
    texture(2, {1, 1, 1});
    releaseAllTextureSlots(device.textureTable);
    EXPECT_TRUE(getGpuTexture(device.textureTable, 1));
    EXPECT_FALSE(getGpuTexture(device.textureTable, 2));
    device.textureTable.nameTag.clear();
    releaseAllTextureSlots(device.textureTable);
    EXPECT_FALSE(getGpuTexture(device.textureTable, 1));
}

TEST_F(DrawTest, TheAtlasOfADeviceHasTheLanesOfItsMode) {
    setRenderMode(device, lightmapLanes(3));
    ASSERT_TRUE(resetLightmapAtlas(device, 16, {1, 0, 0}).ok());
    for (const int page : {2, 3, 1, 2})
        EXPECT_EQ(
            device.lightmapAtlas.lightmapEntries[*allocateLightmapCellBlock(device.lightmapAtlas)]
                .page,
            page);
}

} // namespace
} // namespace korvane
