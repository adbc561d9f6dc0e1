#include "render/builtin_effects.h"

#include "../effects/effect_pictures.h"

namespace korvane {
namespace {

// Half a wall, of which the second pose stands in the other half of the picture.
struct BuiltinEffects : EffectPictures {
    const DeviceCaps all = deviceCaps();
    ~BuiltinEffects() override { deviceCaps() = all; }

    struct Vertex {
        float x, y, z = 0, nx = 0, ny = 0, nz = -1;
        uint32_t colour = colourOf({1, 0.75f, 0.5f});
        float u0 = 1, v0 = 0, uvs[6] = {};
    };
    static std::shared_ptr<DeviceBuffer> wall(float left) {
        return filled(std::vector<Vertex>{{.x = left, .y = -1},
                                          {.x = left + 1, .y = -1},
                                          {.x = left + 1, .y = 1},
                                          {.x = left, .y = 1}});
    }

    void draw(DeviceEffect& effect) {
        device->setTransform(TS_PROJECTION, toScreen);
        for (const char* name : {"matWorld", "matView", "matProjNearPlane", "matLight"})
            setParameter(effect, name, unmoved);
        setParameter(effect, "matViewProj", toScreen);
        const float far = 1000;
        for (const auto& [name, value] : {std::pair{"vecLight", Vec3{0, 0, 0.5f}},
                                          {"vecLight1", {0, 0, -far}},
                                          {"vecLight2", {0, 0, 0.25f}}, // a place in effect 7 and 8
                                          {"vecLight3", {0, 0, far}},
                                          {"vecVar1", Vec3{1, 1, 1} * (0.3f * far)},
                                          {"ambient", {0.1f, 0.1f, 0.1f}},
                                          {"posCamera", {0, 0, -far}},
                                          {"Eye", {0, 0, -far}},
                                          {"Light", {0, 0, -far}},
                                          {"Len", {0.1f, 0.1f, 0.1f}},
                                          {"ZNear", {0, 0, -1}},
                                          {"Interpolant", {1, 1, 1}}})
            setParameter(effect, name, value);
        for (const auto& [name, colour] : {std::pair{"tex1", colourOf(surface)},
                                           {"texMap", colourOf(surface)},
                                           {"lightmap", colourOf(surface)},
                                           {"tex2", colourOf(light)},
                                           {"texEnvMap", colourOf(light)},
                                           {"tex", colourOf(light)},
                                           {"bump", 0xff8080ff},
                                           {"vectors", 0xff8080ff},
                                           {"displace", 0x80808080},
                                           {"horizon", 0xffffffff}})
            setParameter(effect, name, colour);
        effect.setInt(effect.parameterByName("coord1"), 1);

        device->setFVF(FVF_XYZ | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX4);
        device->setStreamSource(wall(-1), wall(0));
        device->setIndices(filled(std::vector<uint32_t>{0, 1, 2, 0, 2, 3}));
        drawPasses(effect, [&] { device->drawIndexedPrimitive(0, 2); });
    }

    const Vec3 surface{0.8f, 0.6f, 0.4f}, light{0.4f, 0.5f, 0.6f}, before{0.1f, 0.2f, 0.3f};
};

TEST_F(BuiltinEffects, DrawWhatTheyAreFor) {
    const Vec3 vertex{1, 0.75f, 0.5f}, half{0.5f, 0.5f, 0.5f}, black;
    const Vec3 lit = surface * light * 2;
    constexpr float left = 0.7f; // near the first light
    enum Kind { plainly, morphs, behind };
    struct Case {
        int number;
        std::vector<Vec3> colours; // by technique
        Kind kind = plainly;
    };
    for (const auto& [number, colours, kind] : std::vector<Case>{
             {environmentOneLightEffect, {light * 0.5f + surface, light * 0.5f + surface}},
             {environmentEffect, {surface * 0.75f + light, surface + light}},
             {twoTexturesEffect, {surface * vertex * light, surface * vertex * light}},
             {twoTexturesEffect + 1, {surface * vertex + light - half, surface * vertex + light}},
             {twoTexturesEffect + 2, {Vec3{1, 1, 0.9f} * light, surface * vertex * light}},
             {twoTexturesEffect + 3, {surface + vertex + light, surface + vertex + light}},
             {lightmapEffect, {lit, lit, lit, lit, surface, before}},
             {darkenedLightmapEffect,
              {lit * left, lit * left, lit * left, lit * vertex, surface * vertex}},
             {horizonEffect,
              {lit * left, lit * left, lit * left, lit * left, lit * left, lit * left, lit,
               surface}},
             {shadowVolumeEffect, {black, black}},
             {shadowVolumeEffect + 1, {black, black}},
             {openVolumeEffect, {black, black}},
             {morphVolumeEffect, {black, black}, morphs},
             {morphVolumeEffect + 1, {black, black}, morphs},
             {depthFailVolumeEffect, {black}, behind},
             {depthFailVolumeEffect + 1, {black}, behind},
             {depthFailMorphVolumeEffect, {black}, Kind(morphs | behind)},
             {depthFailMorphVolumeEffect + 1, {black}, Kind(morphs | behind)}}) {
        const auto effect = DeviceEffect::create(device, builtinEffectText(number));
        ASSERT_TRUE(effect.ok()) << number << ": " << effect.reason();
        for (size_t i = 0; i < colours.size(); ++i) {
            const int technique = (*effect)->techniqueByName("T" + std::to_string(i));
            ASSERT_GE(technique, 0) << number << ", T" << i;
            (*effect)->setTechnique(technique);
            startWith(before, kind & behind ? 0.2f : 1.0f);
            draw(**effect);
            darken();
            for (const bool right : {false, true})
                EXPECT_LE(distance(middleOfHalf(right),
                                   colourOf(right == bool(kind & morphs) ? colours[i] : before)),
                          5)
                    << number << ", T" << i << (right ? ", right" : ", left");
        }
    }
}

// Whatever the graphics card lacks, each effect has a technique for it.
TEST_F(BuiltinEffects, RunOnEveryDevice) {
    for (int missing = 0; missing < 16; ++missing) {
        deviceCaps() = all;
        if (missing & 1) deviceCaps().pixelShaderVersion = 0;
        if (missing & 2) deviceCaps().dotProduct3 = false;
        if (missing & 4) deviceCaps().maxSimultaneousTextures = 1;
        if (missing & 8) deviceCaps().twoSidedStencil = false;
        for (int number = 0; number < builtinEffectCount; ++number) {
            if (number == 12) continue; // there is none
            const auto effect = DeviceEffect::create(device, builtinEffectText(number));
            ASSERT_TRUE(effect.ok()) << number << ": " << effect.reason();
            EXPECT_GE((*effect)->findValidTechnique(), 0) << number << " without " << missing;
        }
    }
}

} // namespace
} // namespace korvane
