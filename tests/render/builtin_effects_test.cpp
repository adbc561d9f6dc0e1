#include "render/builtin_effects.h"

#include "render_test.h"

namespace korvane {
namespace {

struct CapsTest : RenderTest {
    const DeviceCaps all = deviceCaps();
    ~CapsTest() override { deviceCaps() = all; }
};

// Whatever the graphics card lacks, each effect has a technique for it.
TEST_F(CapsTest, EveryEffectRunsOnEveryDevice) {
    for (int missing = 0; missing < 16; ++missing) {
        deviceCaps() = all;
        if (missing & 1) deviceCaps().pixelShaderVersion = 0;
        if (missing & 2) deviceCaps().dotProduct3 = false;
        if (missing & 4) deviceCaps().maxSimultaneousTextures = 1;
        if (missing & 8) deviceCaps().twoSidedStencil = false;
        for (int number = 0; number < builtinEffectCount; ++number) {
            if (builtinEffectText(number).empty()) continue;
            const auto effect = DeviceEffect::create(device.d3dDevice, builtinEffectText(number));
            ASSERT_TRUE(effect.ok()) << number << ": " << effect.reason();
            EXPECT_GE((*effect)->findValidTechnique(), 0) << number << " without " << missing;
        }
    }
}

} // namespace
} // namespace korvane
