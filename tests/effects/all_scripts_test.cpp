// Every built-in source on every kind of graphics card: half a wall, which bones and the wind move
// to the other half of the picture.
#include "effect_pictures.h"

#include "effects/builtin_scripts.h"
#include "effects/translator.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

const Vec3 texture{0.8f, 0.6f, 0.4f}, vertices{1, 0.25f, 0.5f}, light{0.5f, 0.6f, 0.2f},
    ambient{0.2f, 0.1f, 0.3f}, mirrored{0.2f, 0.5f, 0.6f}, shade{0.5f, 0.8f, 1},
    before{0.3f, 0.2f, 0.4f};

struct AllScripts : EffectPictures {
    // Gives the number of passes.
    int draw(const std::string& source, EffectCaps caps, float lightSide) {
        const auto text = parseEffectSource(source, caps);
        EXPECT_TRUE(text.ok()) << text.reason();
        const auto effect = DeviceEffect::create(device, *text);
        EXPECT_TRUE(effect.ok()) << effect.reason() << "\n" << *text;

        Matrix toTheRight = unmoved;
        toTheRight[12] = 1;
        for (const char* name : {"WORLD", "REFLEC", "VIEW", "PROJNEARPLANE", "LIGHT"})
            setParameter(**effect, name, unmoved);
        for (int i = 0; i < 22; ++i)
            setParameter(**effect, numbered("PALETTE", i), i == 1 ? toTheRight : unmoved);
        setParameter(**effect, "DISTORT", toTheRight);
        setParameter(**effect, "VIEWPROJ", toScreen);

        const float far = 1000;
        for (const auto& [name, value] : {std::pair{"Light", Vec3{0, 0, -far * lightSide}},
                                          {"Light2", {0, 0, -far}},
                                          {"Camera", {0, 0, -far}},
                                          {"Color", light},
                                          {"Ambient", ambient},
                                          {"Attenuation", {far, far, far}},
                                          {"Len", {0.2f, 0.2f, 0.2f}},
                                          {"ZNear", {0, 0, -1}},
                                          {"VAR", {0.2f, 0, -1}}})
            setParameter(**effect, name, value);
        for (const auto& [name, colour] : {std::pair{"Tex", colourOf(texture)},
                                           {"tex", colourOf(texture)},
                                           {"LightTex", colourOf(texture)},
                                           {"Phong", colourOf(mirrored)},
                                           {"Shadow", colourOf(shade)},
                                           {"Diff", 0xffffffff},
                                           {"Bump", 0xff8080ff},
                                           {"Vects", 0xff8080ff}})
            setParameter(**effect, name, colour);

        struct Vertex {
            float x, y, z = 0;
            float weights[4] = {0, 1, 0, 0};
            uint8_t bones[4] = {0, 4, 8, 0};
            float nx = 0, ny = 0, nz = -1;
            uint32_t colour = colourOf(vertices);
            float u, v, u1 = 0, v1 = 0;
        };
        Vertex corners[] = {{.x = -1, .y = -1, .u = 0, .v = 0},
                            {.x = 0, .y = -1, .u = 1, .v = 0},
                            {.x = 0, .y = 1, .u = 1, .v = 1},
                            {.x = -1, .y = 1, .u = 0, .v = 1}};
        // Surfaces show the side that their source does not leave out.
        if (source.find("Cull Cw") != source.npos) std::swap(corners[1], corners[3]);
        device->setFVF(FVF_XYZB5 | FVF_LASTBETA_UBYTE4 | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX2);
        return drawPasses(**effect, [&] { device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners); });
    }
};

TEST_F(AllScripts, DrawWhatTheyAreFor) {
    const auto& scripts = builtinEffectScripts();
    const Vec3 lit = texture * (ambient + light), black;
    // Lights that are drawn one by one take the distance as a vector of three equal parts.
    const Vec3 first = texture * light * (1 / std::sqrt(3.0f)), added = before + first,
               brightened = before * 2 + first;
    enum Side { stays, moves };
    struct Case {
        const char* name;
        std::string source;
        Side side;
        Vec3 colour;
        float lightSide = 1;                  // 1 before the wall, -1 behind it
        std::optional<Vec3> inTwoPasses = {}; // where the second brightens all that is there
    };
    const Case cases[] = {
        {"EFFECT_SCRIPT_SKINNED_PREVIEW", scripts[EFFECT_SCRIPT_SKINNED_PREVIEW], moves,
         texture * 0.5f},
        {"EFFECT_SCRIPT_SKINNED_LIT", scripts[EFFECT_SCRIPT_SKINNED_LIT], moves, lit},
        {"EFFECT_SCRIPT_SKINNED_SHADOW", scripts[EFFECT_SCRIPT_SKINNED_SHADOW], moves, black},
        {"EFFECT_SCRIPT_BUMP", scripts[EFFECT_SCRIPT_BUMP], stays, lit},
        {"EFFECT_SCRIPT_WEIGHTED", scripts[EFFECT_SCRIPT_WEIGHTED], moves, lit},
        {"EFFECT_SCRIPT_TEXONLY_WEIGHTED", scripts[EFFECT_SCRIPT_TEXONLY_WEIGHTED], moves, texture},
        {"EFFECT_SCRIPT_SHADOWS_WEIGHTED", scripts[EFFECT_SCRIPT_SHADOWS_WEIGHTED], moves, black},
        {"EFFECT_SCRIPT_TEXBUMPLIGHTDIR", scripts[EFFECT_SCRIPT_TEXBUMPLIGHTDIR], stays, added, 1,
         brightened},
        {"EFFECT_SCRIPT_TEXBUMPLIGHTDIR_W", scripts[EFFECT_SCRIPT_TEXBUMPLIGHTDIR_W], moves, added,
         1, brightened},
        {"EFFECT_SCRIPT_TEXBUMPLIGHTDIR_S", scripts[EFFECT_SCRIPT_TEXBUMPLIGHTDIR_S], stays, added,
         1, brightened},
        {"EFFECT_SCRIPT_LIGHTDIR", scripts[EFFECT_SCRIPT_LIGHTDIR], stays, added},
        {"EFFECT_SCRIPT_LIGHTDIR_START", scripts[EFFECT_SCRIPT_LIGHTDIR_START], stays, first},
        {"EFFECT_SCRIPT_LIGHTDIR_S", scripts[EFFECT_SCRIPT_LIGHTDIR_S], stays, added},
        {"EFFECT_SCRIPT_LIGHTDIR_START_S", scripts[EFFECT_SCRIPT_LIGHTDIR_START_S], stays, first},
        {"EFFECT_SCRIPT_LIGHTDIR_W", scripts[EFFECT_SCRIPT_LIGHTDIR_W], moves, added},
        {"EFFECT_SCRIPT_LIGHTDIR_START_W", scripts[EFFECT_SCRIPT_LIGHTDIR_START_W], moves, first},
        {"EFFECT_SCRIPT_REF", scripts[EFFECT_SCRIPT_REF], stays,
         before * texture * light + mirrored * light},
        {"EFFECT_SCRIPT_VOID", scripts[EFFECT_SCRIPT_VOID], stays, before},
        {"EFFECT_SCRIPT_WAVES", scripts[EFFECT_SCRIPT_WAVES], stays, texture},
        {"EFFECT_SCRIPT_TEXTUREONLY", scripts[EFFECT_SCRIPT_TEXTUREONLY], stays, texture},
        {"EFFECT_SCRIPT_TEXTUREONLY_PALETTE", scripts[EFFECT_SCRIPT_TEXTUREONLY_PALETTE], stays,
         texture},
        {"EFFECT_SCRIPT_SHADOWS_INSIDE", scripts[EFFECT_SCRIPT_SHADOWS_INSIDE], stays, black},
        {"EFFECT_SCRIPT_VEGETAL_SHADOW", scripts[EFFECT_SCRIPT_VEGETAL_SHADOW], stays,
         texture * vertices * shade},
        {"EFFECT_SCRIPT_LIGHTMAP", scripts[EFFECT_SCRIPT_LIGHTMAP], stays,
         before * texture * vertices * 2},
        {"plant 0", vegetalEffectScripts()[0], stays, texture * ambient, -1},
        {"plant 1", vegetalEffectScripts()[1], stays, lit},
        {"plant 2", vegetalEffectScripts()[2], moves, texture * ambient, -1},
        {"plant 3", vegetalEffectScripts()[3], moves, lit},
        {"particles", particleEffectScript(), stays, texture * vertices},
        {"half particles", halfParticleEffectScript(), stays, texture * vertices * 0.5f},
    };
    for (const auto& [name, source, side, colour, lightSide, inTwoPasses] : cases)
        for (int caps = 0; caps < 8; ++caps) {
            startWith(before);
            const int passes =
                draw(source, {bool(caps & 1), bool(caps & 2), bool(caps & 4)}, lightSide);
            darken();
            const Vec3 drawn = passes == 2 ? inTwoPasses.value_or(colour) : colour;
            for (const Side where : {stays, moves})
                EXPECT_LE(distance(middleOfHalf(where == moves),
                                   colourOf(where == side ? drawn : before)),
                          4)
                    << name << ", capabilities " << caps
                    << (where == side ? ", on the wall" : ", beside it");
        }
}

} // namespace
} // namespace korvane
