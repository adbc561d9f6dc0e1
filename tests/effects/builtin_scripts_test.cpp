#include "effects/builtin_scripts.h"

#include <gtest/gtest.h>

#include "effects/translator.h"
#include "platform/device3d/effect.h"

namespace korvane {
namespace {

std::vector<std::string> allScripts() {
    std::vector<std::string> scripts(builtinEffectScripts().begin(), builtinEffectScripts().end());
    scripts.insert(scripts.end(), vegetalEffectScripts().begin(), vegetalEffectScripts().end());
    scripts.insert(scripts.end(), particleEffectScripts().begin(), particleEffectScripts().end());
    return scripts;
}

TEST(BuiltinEffectScripts, RunOnEveryGraphicsCard) {
    const auto device = Device3d::create({.width = 8, .height = 8});
    ASSERT_TRUE(device.ok()) << device.reason();
    const auto scripts = allScripts();
    for (size_t i = 0; i < scripts.size(); ++i)
        for (int caps = 0; caps < 8; ++caps) {
            const auto text =
                parseEffectSource(scripts[i], {bool(caps & 1), bool(caps & 2), bool(caps & 4)});
            ASSERT_TRUE(text.ok()) << i << ": " << text.reason();
            const auto effect = DeviceEffect::create(*device, *text);
            ASSERT_TRUE(effect.ok()) << i << ": " << effect.reason() << "\n" << *text;
            EXPECT_GE((*effect)->techniqueByName("T0"), 0) << i;
        }
}

} // namespace
} // namespace korvane
