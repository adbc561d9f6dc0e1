#include "render/draw_container.h"

#include <set>

#include "core/matrix_builders.h"
#include "core/normals.h"
#include "render/container_effects.h"
#include "render/four_layer_quad.h"
#include "render/lights.h"
#include "render/object_containers.h"
#include "render/screen_projection.h"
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
        createSquareTextureFromPixels(device, alphaTexture, 4, slot, texelsOf(colour, alpha), 4);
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
    texture(2, packed(bump));
    device.bumpTextureOffset = 1;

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
        RenderPreset mode = lightmapsBumped;
    };
    for (const auto& [what, pixelShader, dot3, stages, factor, mode] :
         {Case{"pixel program", 0x104, true, 8, 2 * facing},
          Case{"two passes", 0, true, 8, 2 * facing}, Case{"without bumps", 0, false, 8, 2},
          Case{"one stage", 0, false, 1, 2},
          Case{"flat by choice", 0x104, true, 8, 2, lightmapsFlat}}) {
        setRenderMode(device, mode);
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
    device.bumpTextureOffset = 1;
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
    for (const RenderPreset mode : {horizonsFirst, horizonsFiltered, horizonsWithoutShadows}) {
        float dark = 0;
        for (int k = 0; k < 4 && mode != horizonsWithoutShadows; ++k)
            dark += 0.15f * (directions[k] >= horizon[k] ? 1 : shade[k]);
        Colour3 expected;
        for (int k = 0; k < 3; ++k)
            expected[k] =
                2 * Colour3{0.5f, 0.4f, 0.3f}[k] * 0.5f * light.z * (1 - dark) + shade[k] * dark;
        setRenderMode(device, mode);
        begin();
        draw(*container);
        EXPECT_LE(colourDistance(pixel(90, 70), wordOf(expected)), 5) << mode.value;
    }
}

TEST_F(DrawTest, EnvironmentMapsAddToTheLight) {
    const Colour3 map{0.5f, 0.3f, 0.2f}, environment{0.2f, 0.4f, 0.3f};
    texture(1, map);
    texture(2, environment);
    VertexBufferContainer container;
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
        EXPECT_LT(lengthVec3(container.lightDirection - normalizeVec3(container.referencePosition)),
                  1e-5f);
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

struct ShadowTest : DrawTest {
    static constexpr float floorSize = 19;
    VertexBufferContainer floor;

    ShadowTest() {
        Object ground = wall();
        for (Vertex& vertex : ground.vertices)
            vertex.localPosition = {vertex.localPosition.x, 0, vertex.localPosition.y};
        buildContainerFromObject(floor, withColour, ground);
    }

    void lookFrom(Vec3 eye) {
        setViewMatrix(device, buildViewMatrix4(eye, normalizeVec3({0, 8, 14}), -90));
    }

    // Where the stencil is marked on the floor, a cube must stand before the light, and nowhere
    // else. Either will do at the edges.
    void compareShadows(Vec3 eye, Vec3 light, const std::vector<Vec3>& cubes,
                        const std::string& what) {
        const auto stencil = device.d3dDevice->readStencil();
        const auto isHidden = [&](Vec3 from, Vec3 to, float half) {
            return std::ranges::any_of(
                cubes, [&](Vec3 centre) { return isBlocked(from, to, cubeAround(centre, half)); });
        };
        int marked = 0, wrong = 0;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const Vec3 ray = unprojectScreenPoint(device, float(x), float(y)) - eye;
                const Vec3 place = eye + ray * (-eye.y / ray.y);
                if (ray.y <= 0 || std::abs(place.x) > floorSize || std::abs(place.z) > floorSize ||
                    isHidden(eye, place, 1.1f))
                    continue;
                const bool dark = isHidden(place, light, 1), isMarked = stencil[y * width + x] != 0;
                marked += isMarked;
                wrong += dark != isMarked && dark == isHidden(place, light, 0.95f) &&
                         dark == isHidden(place, light, 1.05f);
            }
        EXPECT_GT(marked, 200) << what;
        EXPECT_EQ(wrong, 0) << what;
    }
};

TEST_F(ShadowTest, VolumesMarkWhatTheLightDoesNotReach) {
    const Vec3 centre{0, -3, 0}, light{2, -9, 1.5f};
    const Object cube = box(centre, 1);
    VertexBufferContainer solid;
    buildContainerFromObject(solid, withColour, cube);
    setPointLight(device, 4, light, {1, 1, 1}, 1, 100);

    for (const bool twoSided : {true, false}) {
        deviceCaps().twoSidedStencil = twoSided;
        device.builtinEffects = {};
        VertexBufferContainer volume;
        volume.lightIndex = 4;
        volume.shadowLength = 30;
        buildShadowVolumeContainer(volume, cube, withNormal | withUv | shadowVolume);

        for (const Vec3 eye : {Vec3{1, -9, -14}, Vec3{-0.8f, -0.7f, -0.6f}}) {
            // An eye in the shadow needs walls that end at the near plane.
            lookFrom(eye);
            begin();
            setRenderMode(device, passOpaque);
            draw(floor);
            draw(solid);
            draw(volume);
            compareShadows(eye, light, {centre}, twoSided ? "two-sided" : "in two passes");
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

// Also when the next pass comes without a change of the blending.
TEST_F(DrawTest, ColoursComeBackWithTheNextPass) {
    Object object = wall();
    texture(0, {0, 1, 0});
    const auto container = buildObjectRenderBuffers(device, object, withNormal | withUv);
    for (const RenderPreset next : {passOpaque, passStencilTested, passStencilTestedWithDepth}) {
        begin();
        setRenderMode(device, passStencilOnly);
        setRenderMode(device, stencilWriteOne);
        draw(*container);
        EXPECT_EQ(pixel(50, 50) & 0xffffff, 0u);
        setRenderMode(device, next);
        setRenderMode(device, stencilWhereOne);
        draw(*container);
        EXPECT_EQ(pixel(50, 50) & 0xffffff, 0x00ff00u) << next.value;
    }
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
        setRenderMode(device, passDepthOnly);
        draw(*container);
        EXPECT_EQ(pixel(50, 50) & 0xffffff, 0xff0000u) << flags;

        // Behind the wall nothing shows any more.
        begin();
        setRenderMode(device, passDepthOnly);
        draw(*container);
        setRenderMode(device, blendOff);
        drawScreenTexturedRect(device, {.x = 0, .y = 0, .width = 200, .height = 150}, {});
        EXPECT_EQ(pixel(50, 50) & 0xffffff, 0u) << flags;
        setRenderMode(device, passOpaque);
    }
}

TEST_F(DrawTest, ThePassCanBeSetByItsNameToo) {
    Object object = wall();
    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1, {}).ok());
    const auto lit =
        buildObjectRenderBuffers(device, object, withLightmap | withSecondLightmap | withUv);
    for (const RenderPreset pass : {passStencilOnly, passOpaque}) {
        begin();
        drawScreenQuadColored(device, {.x = 0, .y = 0, .width = 200, .height = 150}, {1, 0, 0, 1});
        device.d3dDevice->clear(CLEAR_ZBUFFER);
        getRenderSettingRef(device.settings, "J") = pass.value;
        draw(*lit);
        EXPECT_EQ((pixel(50, 50) & 0xffffff) == 0xff0000, pass == passStencilOnly) << pass.value;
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

TEST_F(DrawTest, BlendedPartsLeaveTheAlphaTestAsItIs) {
    texture(1, {1, 1, 1}, 0.4f);
    Object object = wall();
    for (Face& face : object.faces) face.texture = 1, face.selectMark = 1;
    const auto container = buildObjectRenderBuffers(device, object, withColour | withUv);
    begin();
    setRenderMode(device, partsAll);
    for (const int value : {int{modeOn}, int{modeGreater}, 128})
        setRenderMode(device, alphaTestReference(value));
    for (int i = 0; i < 2; ++i) draw(*container);
    EXPECT_EQ(pixel(90, 70) & 0xffffff, 0u);
}

TEST_F(DrawTest, EffectsOfTheirOwnGetTheTexturesOfEachPart) {
    VertexBufferContainer holder;
    EXPECT_FALSE(loadContainerEffect(device, holder, "[PASS0] nothing").ok());
    const auto created = loadContainerEffect(device, holder, R"([VERTEXFORMAT] XYZ DIFFUSE TEX0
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
    ASSERT_TRUE(loadContainerEffect(device, holder, R"([VERTEXFORMAT] XYZ DIFFUSE TEX0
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
    setTextureStage0(
        device, createSquareTextureInNewSlot(device, opaqueTexture, 8, texelsOf({1, 0.5f, 1}), 4));
    Object object = wall();
    object.faces[0].colour = {0, 1, 1, 1};
    drawFaceTriangle(device, object, object.faces[0]);
    const auto drawn = picture();
    int shown = 0;
    for (const uint32_t colour : drawn) shown += colourDistance(colour, 0x0080ff) < 2;
    EXPECT_GT(shown, width * height / 3);
    EXPECT_LT(shown, width * height * 2 / 3);
}

TEST_F(DrawTest, TexturesFollowTheSettings) {
    constexpr int side = 64;
    std::vector<uint8_t> texels; // columns of black and white
    for (int i = 0; i < side * side * 4; ++i) texels.push_back(i / 4 % 2 ? 255 : 0);
    setRenderMode(device, texturesWithMips);
    createTextureFromPixels(device, opaqueTexture, 1, side, side, {texels, side, side});
    const auto greyAt = [&](float texel) { // of a picture that is far too small for them
        const float u = (texel + 0.5f) / side;
        begin();
        setTextureStage0(device, 1);
        drawScreenQuadColored(device,
                              {.x = 0, .y = 0, .width = 4, .height = 4, .ua = u, .ub = 1 + u}, {});
        return int(pixel(1, 1) & 255);
    };
    for (const auto& [mode, isCalm] : {std::pair{mipFilterOn, true}, {mipFilterOff, false}}) {
        setRenderMode(device, mode);
        EXPECT_EQ(std::abs(greyAt(0) - greyAt(1)) < 5, isCalm) << mode.value;
    }

    const std::vector<uint8_t> even(side * side * 4, 98); // between two steps of 5 bits
    for (const auto& [bits32, flag] :
         {std::pair{1, opaqueTexture}, {0, opaqueTexture}, {0, ditheredTexture}}) {
        getRenderSettingRef(device.settings, "T32") = bits32;
        createTextureFromPixels(device, flag, 1, side, side, {even, side, side});
        begin();
        setTextureStage0(device, 1);
        drawScreenQuadColored(device, {.x = 0, .y = 0, .width = 2 * side, .height = 2 * side}, {});
        const auto drawn = picture();
        std::set<uint32_t> found;
        for (int y = 8; y < side; ++y)
            for (int x = 8; x < side; ++x) found.insert(drawn[y * width + x] & 0xffffff);
        EXPECT_EQ(found.size() > 1, flag == ditheredTexture) << bits32;
        EXPECT_EQ(found.contains(0x626262), bits32 == 1) << flag;
    }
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

// A second volume that hangs on the first is counted with it, unless volumes stay open at the eye.
// Those that morph are halfway to their second pose.
TEST_F(ShadowTest, ChainedVolumesAreCountedWithTheirOwner) {
    const Vec3 eye{0, -9, -14}, light{0, -12, 0}, step{0, 0, 2};
    const std::array<Vec3, 2> centres{{{-3, -2, 0}, {3, -2, 0}}};
    setPointLight(device, 4, light, {1, 1, 1}, 1, 100);
    lookFrom(eye);
    for (const uint32_t morphs : {0u, uint32_t(morphing)})
        for (const auto& [method, counts] :
             {std::pair{volumesBefore, 2}, {volumesBehind, 2}, {volumesUnclamped, 1}}) {
            begin();
            setRenderMode(device, passOpaque);
            draw(floor);
            std::vector<std::shared_ptr<VertexBufferContainer>> volumes;
            std::vector<Vec3> casters;
            for (const Vec3 centre : centres) {
                const Vec3 first = morphs ? centre - step : centre;
                volumes.push_back(std::make_shared<VertexBufferContainer>());
                VertexBufferContainer& volume = *volumes.back();
                volume.lightIndex = 4;
                volume.shadowLength = 30;
                volume.tweenFactor = 0.5f;
                buildShadowVolumeContainer(volume, box(first, 1),
                                           withNormal | withUv | shadowVolume | morphs);
                if (morphs) {
                    ASSERT_TRUE(refreshContainerFromObject(volume, box(centre + step, 1), 1).ok());
                }
                VertexBufferContainer solid;
                buildContainerFromObject(solid, withColour, box(centre, 1));
                draw(solid);
                if (int(casters.size()) < counts) casters.push_back(centre);
            }
            volumes[0]->chainedContainer = volumes[1];
            setRenderMode(device, method);
            draw(*volumes[0]);
            compareShadows(eye, light, casters,
                           "method " + std::to_string(method.value) + (morphs ? ", morphing" : ""));
        }
}

// An object behind the eye, farther than its light, can shade nothing that is seen. What counts is
// where it is placed: this one has its mesh far from there.
TEST_F(ShadowTest, VolumesBehindTheEyeMayBeSkipped) {
    constexpr float back = 40;
    lookFrom({0, -9, -14});
    setPointLight(device, 4, {2, -9, 1.5f}, {1, 1, 1}, 1, 100);
    VertexBufferContainer volume;
    volume.lightIndex = 4;
    volume.shadowLength = 30;
    buildShadowVolumeContainer(volume, box({0, -3, back}, 1), withNormal | withUv | shadowVolume);
    for (const auto& [mode, isCounted] :
         {std::pair{volumesKeepBehindEye, true}, {volumesSkipBehindEye, false}}) {
        begin();
        setRenderMode(device, passOpaque);
        setWorldMatrix(device, {});
        draw(floor);
        Matrix4 placement;
        translateMatrix4(placement, {0, 0, -back});
        setWorldMatrix(device, placement);
        setRenderMode(device, mode);
        draw(volume);
        const auto stencil = device.d3dDevice->readStencil();
        EXPECT_EQ(std::ranges::any_of(stencil, [](int mark) { return mark != 0; }), isCounted);
    }
}

// Half of the way, a strip stands in the middle between its two poses.
TEST_F(DrawTest, MeshesAreDrawnBetweenTwoPoses) {
    constexpr float side = 4;
    const auto strip = [](float centre) {
        Object object = wall();
        for (Vertex& vertex : object.vertices)
            vertex.localPosition.x = centre + std::copysign(1.0f, vertex.localPosition.x);
        return object;
    };
    VertexBufferContainer container, holder;
    buildContainerFromObject(container, withNormal | withUv | morphing, strip(-side));
    lockContainerMorphVertices(container, 0);
    const Object second = strip(side);
    for (int i = 0; i < int(second.vertices.size()); ++i)
        setContainerVertexPosition(container, i, second.vertices[i].localPosition);
    unlockContainer(container);

    const auto made = loadContainerEffect(device, holder, R"([VERTEXFORMAT] MORPH
        [DEFINES] MATRIX VIEWPROJ; VECTOR t;
        [TECHNIQUE] any [PASS0]
        [POSITION] place = iPos + t.x * (iPos2 - iPos); oPos = place *4 VIEWPROJ;)");
    ASSERT_TRUE(made.ok()) << made.reason();
    setContainerEffectViewProj(holder, "VIEWPROJ");
    const ScreenProjection toScreen(device);
    for (VertexBufferContainer* effect : {static_cast<VertexBufferContainer*>(nullptr), &holder})
        for (const float t : {0.0f, 0.5f, 1.0f}) {
            device.effectSourceOverride = effect;
            container.tweenFactor = t;
            setContainerEffectScalar(holder, "t", t);
            begin();
            draw(container);
            const auto drawn = picture();
            for (const float place : {0.0f, 0.5f, 1.0f}) {
                const auto at = toScreen({(2 * place - 1) * side, 0, 0});
                EXPECT_EQ((drawn[int(at->y) * width + int(at->x)] & 0xffffff) != 0, place == t)
                    << t << " at " << place << (effect ? ", with an effect" : "");
            }
        }
    device.effectSourceOverride = nullptr;
}

TEST_F(DrawTest, EffectsOfTheirOwnShowTheTextureOfEachRole) {
    const std::vector<std::pair<TextureRole, Colour3>> roles{
        {textureRole, {1, 0, 0}},     {texture2Role, {0, 1, 0}}, {lightmapRole, {0, 0, 1}},
        {lightmap2Role, {1, 1, 0}},   {bumpRole, {0, 1, 1}},     {stage0Role, {1, 0, 1}},
        {stage1Role, {0.5f, 1, 0.5f}}};
    VertexBufferContainer holder;
    ASSERT_TRUE(loadContainerEffect(device, holder, R"([VERTEXFORMAT] XYZ DIFFUSE TEX0
        [DEFINES] MATRIX VIEWPROJ; TEXTURE Shown;
        [TECHNIQUE] any [PASS0]
        [POSITION] oPos = iPos *4 VIEWPROJ;
        [MAPPING0] oTexture0 = iTexture0;
        [RENDER_STATE] Texture[0] Shown ColorOp[0] SelectArg1 ColorArg1[0] Texture)")
                    .ok());
    setContainerEffectViewProj(holder, "VIEWPROJ");
    const auto container = buildObjectRenderBuffers(device, wall(), withColour | withUv);
    for (ContainerPart& part : container->parts) {
        part.texture = 1;
        part.texture2 = 2;
        part.lightmapTexture = 0;
        part.lightmapTexture2 = 1;
    }
    for (const auto& [slot, role] : {std::pair{1, textureRole},
                                     {2, texture2Role},
                                     {1 + textureSlots::bumpMaps, bumpRole},
                                     {3, stage0Role},
                                     {4, stage1Role}})
        texture(slot, roles[role - 1].second);
    const auto pageColour = [&](TextureRole role) {
        const Colour3& c = roles[role - 1].second;
        return LightmapColour{c[0], c[1], c[2]};
    };
    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1,
                                         {pageColour(lightmapRole), pageColour(lightmap2Role)})
                    .ok());
    device.effectSourceOverride = &holder;
    for (const auto& [role, colour] : roles) {
        holder.textureParamNames = {};
        holder.textureParamNames[role] = "Shown";
        begin();
        setTextureStage0(device, 3);
        setTextureStage1(device, 4);
        draw(*container);
        EXPECT_LE(colourDistance(pixel(90, 70), wordOf(colour)), 1) << role;
    }
    device.effectSourceOverride = nullptr;
}

// What a scene chooses looks as if it stood in the usual place.
TEST_F(DrawTest, ScenesChooseATextureForEachPurpose) {
    const auto pattern = [&](int slot) { // smooth waves, of which no two are alike
        std::vector<uint8_t> texels;
        for (int i = 0; i < 64 * 64 * 4; ++i)
            texels.push_back(uint8_t(
                128 + 120 * std::sin(0.1f * float(i / 4 % 64) + float(slot * (i % 4 + 1)))));
        createTextureFromPixels(device, alphaTexture, slot, 64, 64, {texels, 64, 64});
    };
    constexpr int chosenSlot = 9, chosenPage = 2;
    for (const int slot : {1, 2, 1 + textureSlots::bumpMaps, 1 + textureSlots::displacementMaps,
                           1 + textureSlots::horizonMaps, chosenSlot})
        pattern(slot);
    ASSERT_TRUE(
        resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1,
                                 {{{0.4f, 0.5f, 0.6f}, {0.7f, 0.35f, 0.9f}, {0.4f, 0.6f, 0.9f}}})
            .ok());
    setAmbientLight(device, {0.5f, 0.5f, 0.5f});
    setRenderMode(device, mirrorSecondTexture);

    constexpr uint32_t bumped = withLightmap | withSecondLightmap | withNormal | withHandedness;
    constexpr PartTexture withoutChoice = partTextureCount;
    using D = RenderDevice;
    struct Case {
        uint32_t flags;
        PartTexture purpose;
        int usualSlot; // 0: a light page
        int D::*offset = nullptr;
    };
    for (const auto& [flags, purpose, usualSlot, offset] :
         {Case{withColour | withUv, lightPage, 1, &D::partTextureBase},
          Case{withColour | withUv | withLightmapUv, colourTexture, 2},
          Case{withColour | withUv | withLightmap, lightPage, 0},
          Case{withColour | withUv | withLightmap, colourTexture, 1, &D::partTextureBase},
          Case{withNormal | withUv | environmentMapped, colourTexture, 1, &D::partTextureBase},
          Case{withNormal | withUv | environmentMapped, withoutChoice, 2, &D::partTexture2Base},
          Case{bumped, lightPage, 0}, Case{bumped, colourTexture, 1, &D::partTextureBase},
          Case{bumped, lightVectors, 0},
          Case{bumped, bumpMap, 1 + textureSlots::bumpMaps, &D::bumpTextureOffset},
          Case{bumped, displacementMap, 1 + textureSlots::displacementMaps,
               &D::displaceTextureOffset},
          Case{bumped, horizonMap, 1 + textureSlots::horizonMaps, &D::horizonTextureOffset}}) {
        const auto container = buildObjectRenderBuffers(device, wall(), flags);
        ContainerPart& part = container->parts[0];
        part.texture = 1;
        part.texture2 = 2;
        part.lightmapTexture = 0;
        part.lightmapTexture2 = 1;
        const auto drawn = [&] {
            begin();
            draw(*container);
            return picture();
        };
        const std::string what =
            "purpose " + std::to_string(purpose) + ", flags " + std::to_string(flags);
        const auto usual = drawn();
        auto& slots = device.textureTable.slots;
        int& page = purpose == lightPage ? part.lightmapTexture : part.lightmapTexture2;
        const int usualPage = page;
        if (usualSlot == 0)
            page = chosenPage;
        else
            std::swap(slots[usualSlot], slots[chosenSlot]);
        const auto expected = drawn();
        page = usualPage;
        if (usualSlot != 0) std::swap(slots[usualSlot], slots[chosenSlot]);
        EXPECT_FALSE(expected == usual) << what;

        if (purpose != withoutChoice) {
            device.partTextureSelectors[purpose] = [isPage = usualSlot == 0](const ContainerPart&) {
                return isPage ? chosenPage : chosenSlot;
            };
            EXPECT_TRUE(drawn() == expected) << "chosen, " << what;
            device.partTextureSelectors[purpose] = nullptr;
        }
        if (offset) {
            device.*offset += chosenSlot - usualSlot;
            EXPECT_TRUE(drawn() == expected) << "counted, " << what;
            device.*offset -= chosenSlot - usualSlot;
        }
    }
}

TEST_F(DrawTest, NamedLightsDarkenWhatIsNear) {
    constexpr float far = 1000, variable = 300;
    texture(1, {0.6f, 0.6f, 0.6f});
    texture(1 + textureSlots::bumpMaps, {0.5f, 0.5f, 1});
    texture(1 + textureSlots::displacementMaps, {0.5f, 0.5f, 0.5f}, 0.5f);
    texture(1 + textureSlots::horizonMaps, {0, 0, 0}, 0);
    ASSERT_TRUE(resetLightmapAtlasTriple(device.lightmapAtlas, 16, 1,
                                         {{{0.6f, 0.6f, 0.6f}, {0.5f, 0.5f, 1}, {}}})
                    .ok());
    setPointLight(device, 7, {0, 0, -far}, {1, 1, 1}, 1, 1);
    constexpr uint32_t bumped = withLightmap | withSecondLightmap;
    for (const auto& [flags, mode, left] :
         {std::tuple{bumped | withColour, lightmapsDoNotDarken, 1.0f},
          {bumped | withColour, lightmapsDarken, 1 - variable / far},
          {bumped | withNormal | withHandedness, lightmapsDoNotDarken, 1 - variable / far},
          {bumped | withNormal | withHandedness | noDarkening, lightmapsDoNotDarken, 1.0f}}) {
        setRenderMode(device, mode);
        const auto container = buildObjectRenderBuffers(device, wall(), flags);
        container->lights = {7, -1, -1};
        for (ContainerPart& part : container->parts) {
            part.texture = 1;
            part.lightmapTexture = 0;
            part.lightmapTexture2 = 1;
        }
        std::array<float, 2> grey;
        for (const bool darkens : {false, true}) {
            device.renderLights[7].variable = darkens ? variable : 0;
            begin();
            draw(*container);
            grey[darkens] = float(pixel(90, 70) >> 8 & 255);
        }
        EXPECT_GT(grey[0], 100) << flags;
        EXPECT_NEAR(grey[1], grey[0] * left, 4) << flags << ' ' << mode.value;
    }
}

// Programs draw triangles of their own without making a buffer first.
TEST_F(DrawTest, DevicesHaveContainersForImmediateUse) {
    texture(1, {1, 1, 1});
    setTextureStage0(device, 1);
    setTextureStage1(device, 1);
    ASSERT_TRUE(beginRenderFrame(device));
    for (VertexBufferContainer& container : device.basicContainers) {
        clearFrame(device);
        EXPECT_EQ(container.vertexCount, 20000);
        lockContainerVertices(container);
        int vertex = 0;
        for (const Vec3 corner : {Vec3{-20, -20, 0}, {20, -20, 0}, {0, 40, 0}}) {
            setContainerVertexPosition(container, vertex, corner);
            setContainerVertexColorRGB(container, vertex++, 0, 1, 0);
        }
        setContainerTriangle(container, 0, 0, 1, 2);
        unlockContainer(container);
        container.drawVertexCount = container.drawIndexCount = 3;
        draw(container);
        EXPECT_EQ(device.d3dDevice->readTarget()[75 * width + 100] & 0xffffff, 0x00ff00u)
            << &container - device.basicContainers.data();
    }
    EXPECT_EQ(device.frameVertexCount, 12);
    EXPECT_EQ(device.frameTriangleCount, 4);
    EXPECT_EQ(device.scratchContainer, &device.basicContainers[2]);
}

} // namespace
} // namespace korvane
