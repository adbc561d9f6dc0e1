#include "render/shared_effects.h"

#include "render/container_effects.h"
#include "render_test.h"

namespace korvane {
namespace {

// Whatever the graphics card lacks.
TEST_F(RenderTest, AllEffectsOfTheProgramAreUnderstood) {
    std::vector<std::string> sources;
    for (const std::string& source : builtinEffectScripts()) sources.push_back(source);
    for (const std::string& source : vegetalEffectScripts()) sources.push_back(source);
    sources.push_back(particleEffectScript());
    const DeviceCaps all = deviceCaps();
    for (size_t i = 0; i < sources.size(); ++i)
        for (const bool textures : {true, false})
            for (const bool dot3 : {true, false})
                for (const bool pixelShaders : {true, false}) {
                    deviceCaps().maxSimultaneousTextures = textures ? 8 : 1;
                    deviceCaps().dotProduct3 = dot3;
                    deviceCaps().pixelShaderVersion = pixelShaders ? 0x0104 : 0;
                    VertexBufferContainer holder;
                    const auto loaded = loadContainerEffect(device, holder, sources[i]);
                    EXPECT_TRUE(loaded.ok()) << i << ": " << loaded.reason();
                }
    deviceCaps() = all;
}

TEST_F(RenderTest, ObjectsKeepTheEffectThatTheyBorrowed) {
    SharedEffects effects;
    createSceneSharedEffects(effects, device);
    VertexBufferContainer borrower;
    borrowSharedEffect(borrower, findSharedEffect(effects, device, EFFECT_SCRIPT_BUMP));
    ASSERT_TRUE(borrower.effect);
    EXPECT_EQ(borrower.effect, findSharedEffect(effects, device, EFFECT_SCRIPT_BUMP).effect);
    releaseSceneSharedEffects(effects);
    EXPECT_GE(borrower.effect->techniqueByName("T0"), 0);
}

} // namespace
} // namespace korvane
