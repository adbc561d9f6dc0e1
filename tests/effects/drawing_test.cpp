#include "effect_pictures.h"

#include "effects/builtin_scripts.h"
#include "effects/translator.h"

namespace korvane {
namespace {

// A wall that fills the picture. Up is -y, so that x runs to the left.
class BuiltinEffectPictures : public EffectPictures {
protected:
    void begin(BuiltinEffectScript script, EffectCaps caps = {true, true, true}) {
        const auto text = parseEffectSource(builtinEffectScripts()[script], caps);
        ASSERT_TRUE(text.ok()) << text.reason();
        const auto made = DeviceEffect::create(device, *text);
        ASSERT_TRUE(made.ok()) << made.reason();
        effect = *made;
        Matrix turned = toScreen;
        turned[0] = -1;
        for (const char* name : {"WORLD", "REFLEC"}) setParameter(*effect, name, unmoved);
        setParameter(*effect, "VIEWPROJ", turned);
    }

    void set(const char* name, Vec3 value) { setParameter(*effect, name, value); }
    void set(const char* name, uint32_t colour) { setParameter(*effect, name, colour); }

    // For relief, the colour says that u grows to -x, and v to normal x u.
    uint32_t draw(uint32_t colourOfVertices = 0xff007f7f) {
        struct ReliefVertex {
            float x, y, z = 0, nx = 0, ny = 0, nz = -1;
            uint32_t colour;
            float u, v;
        };
        const ReliefVertex corners[] = {
            {.x = 1, .y = -1, .colour = colourOfVertices, .u = 0, .v = 0},
            {.x = -1, .y = -1, .colour = colourOfVertices, .u = 1, .v = 0},
            {.x = -1, .y = 1, .colour = colourOfVertices, .u = 1, .v = 1},
            {.x = 1, .y = 1, .colour = colourOfVertices, .u = 0, .v = 1}};
        device->setFVF(FVF_XYZ | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX1);
        drawPasses(*effect, [&] { device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners); });
        return pixel(width / 2, height / 2);
    }

    std::shared_ptr<DeviceEffect> effect;
};

constexpr uint32_t opaque = 0xff000000;

// Lights so far away that their way is the same everywhere.
TEST_F(BuiltinEffectPictures, BumpsTurnToTheLight) {
    const Vec3 toLight = normalizeVec3({-1, -0.6f, -2}), toLight2 = normalizeVec3({1, 1, -1});
    const Vec3 texture{0.8f, 0.6f, 0.4f}, colour{0.5f, 0.6f, 0.7f}, colour2{0.3f, 0, 0.1f},
        ambient{0.1f, 0.15f, 0.2f};
    for (const Vec3 slope : {Vec3{0, 0, 1}, {0.5f, 0, 1}, {0, -0.7f, 1}}) { // right, down, out
        const Vec3 n = normalizeVec3(slope);
        begin(EFFECT_SCRIPT_BUMP);
        set("Tex", colourOf(texture));
        set("Bump", colourOf((Vec3{1, 1, 1} + Vec3{-n.x, -n.y, n.z}) * 0.5f));
        set("Ambient", ambient);
        set("Specular", {0.2f, 0.2f, 0.2f});
        set("Camera", {0, 0, -5000});
        set("Light", toLight * 1000);
        set("Light2", toLight2 * 1000);
        set("Color", colour);
        set("Color2", colour2);
        set("Attenuation", {1e5f, 1e5f, 1e5f});
        set("Attenuation2", {500, 500, 500});

        const Vec3 normal{-n.x, n.y, -n.z};
        const auto turned = [&](Vec3 way) { return std::max(dotVec3(normal, way), 0.0f); };
        const Vec3 half = normalizeVec3(toLight + Vec3{0, 0, -1});
        const Vec3 lit = ambient + colour * turned(toLight) + colour2 * 0.5f * turned(toLight2);
        const float shine = 0.2f * std::pow(turned(half), 8.0f);
        const Vec3 expected =
            Vec3{lit.x * texture.x, lit.y * texture.y, lit.z * texture.z} + colour * shine;
        EXPECT_LE(distance(draw() | opaque, colourOf(expected)), 4) << slope.x << ' ' << slope.y;
    }
}

TEST_F(BuiltinEffectPictures, LightmapsDoubleOrDarkenWhatIsThere) {
    everywhere(0xff406080);
    begin(EFFECT_SCRIPT_LIGHTMAP);
    set("LightTex", 0xffff8040);
    EXPECT_LE(distance(draw(0xffffffff) | opaque, 0xff806040), 2);
}

// A wall near a carried light, without relief: texture, what the light throws and the distance.
TEST_F(BuiltinEffectPictures, CarriedLightsAddToTheWall) {
    everywhere(0xff102030);
    begin(EFFECT_SCRIPT_TEXBUMPLIGHTDIR);
    set("Tex", 0xffffff80);
    set("Bump", 0xff8080ff);
    set("Diff", 0xff808080);
    set("Vects", 0xff8080ff);
    set("Light", {0, 0, -1});
    set("Color", {1, 0.5f, 0.5f});
    set("Attenuation", {1, 1, 1});
    const float k = 0.5f / std::sqrt(3.0f);
    const Vec3 expected = Vec3{16, 32, 48} * (1 / 255.0f) + Vec3{k, k / 2, k / 4};
    EXPECT_LE(distance(draw() | opaque, colourOf(expected)), 3);
}

} // namespace
} // namespace korvane
