#include "effects/builtin_scripts.h"

#include "vertex_run.h"

#include "core/matrix4.h"
#include "core/vector.h"
#include "platform/device3d/effect.h"

namespace korvane {
namespace {

std::vector<std::string> allScripts() {
    std::vector<std::string> scripts(builtinEffectScripts().begin(), builtinEffectScripts().end());
    scripts.insert(scripts.end(), vegetalEffectScripts().begin(), vegetalEffectScripts().end());
    scripts.push_back(particleEffectScript());
    scripts.push_back(halfParticleEffectScript());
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

// --- By formula, without a device ---------------------------------------------------------------

Vector vector(Vec3 v, float w = 0) { return {v.x, v.y, v.z, w}; }

Matrix matrix(Vec3 degrees, Vec3 place) {
    Matrix4 m;
    rotateMatrix4EulerDegrees(m, degrees);
    translateMatrix4(m, place);
    return m.m;
}

struct Sample {
    Vec3 position, normal;
    Vector texture;
};

const Sample samples[] = {{{0.4f, -0.7f, 1.2f}, normalizeVec3({0.2f, 0.4f, -1}), {0.3f, 0.8f}},
                          {{-1.1f, 0.2f, -0.6f}, normalizeVec3({1, -0.1f, 0.3f}), {1, 0}},
                          {{0.9f, 1.6f, 0.1f}, normalizeVec3({0.1f, 1, 0.2f}), {0, 0.5f}},
                          {{0.2f, 0.3f, -0.9f}, normalizeVec3({-0.3f, -1, -0.1f}), {0.5f, 0.5f}}};

void setVertex(VertexRun& program, const Sample& sample) {
    program["v0"] = vector(sample.position, 1);
    program["v3"] = vector(sample.normal);
    program["v7"] = sample.texture;
}

const Vec3 light{0.8f, -2, -1.5f}, colour{1, 0.8f, 0.5f}, ambient{0.1f, 0.2f, 0.3f};
const Matrix unmoved = Matrix4{}.m;

TEST(BuiltinEffectScripts, LightFallsOnTheTangentPlane) {
    const Vec3 texture = normalizeVec3({0.6f, -0.1f, 0.7f}); // the way in which u grows
    for (const auto& [script, coordinates, followsTexture] :
         {std::tuple{EFFECT_SCRIPT_TEXBUMPLIGHTDIR, "oT1", true},
          {EFFECT_SCRIPT_LIGHTDIR, "oT0", false},
          {EFFECT_SCRIPT_LIGHTDIR_START, "oT0", false}})
        for (const Sample& sample : samples) {
            VertexRun program(builtinEffectScripts()[script]);
            program.setMatrix("WORLD", unmoved);
            program.setMatrix("VIEWPROJ", unmoved);
            program["Light"] = vector(light);
            program["Color"] = vector(colour);
            program["Attenuation"] = {1.5f, 1.5f, 1.5f, 0};
            program["Scale"] = {0.2f, 0.3f, 0, 0};
            program["MinW"] = {0.05f, 0.05f, 0.05f, 0};
            setVertex(program, sample);
            program["v5"] = vector(texture * 0.5f + Vec3{0.5f, 0.5f, 0.5f}, 1);
            program.run();

            const Vec3 n = sample.normal, offset = sample.position - light;
            const float d = -dotVec3(n, offset);
            const float k = d > 0 ? std::min(1.5f / (std::sqrt(3.0f) * d), 1.0f) : 0;
            const Vec3 up = followsTexture          ? texture
                            : std::abs(n.y) >= 0.9f ? Vec3{1, 0, 0}
                                                    : Vec3{0, -1, 0};
            const Vec3 t = normalizeVec3(up - n * dotVec3(up, n)), b = crossVec3(n, t);
            const float grown = 1 + std::abs(d);
            expectNear(program["oD0"], vector(colour * std::max(k, 0.05f)), 0.0002f, "colour", 3);
            expectNear(program[coordinates],
                       {0.5f + 0.2f * dotVec3(offset, t) * grown,
                        0.5f + 0.3f * dotVec3(offset, b) * grown},
                       0.0002f, "texture", 2);
        }
}

// Where the line from the light to the eye behind the mirror crosses the surface, its middle lies.
TEST(BuiltinEffectScripts, SurfacesMirrorTheLightToTheEye) {
    const Vec3 eye{-1, -0.5f, -3};
    for (const auto& [script, coordinates] : {std::pair{EFFECT_SCRIPT_TEXBUMPLIGHTDIR_S, "oT1"},
                                              {EFFECT_SCRIPT_LIGHTDIR_S, "oT0"},
                                              {EFFECT_SCRIPT_LIGHTDIR_START_S, "oT0"}})
        for (const Vec3 normal : {Vec3{0, 0, -1}, normalizeVec3({0.2f, -0.3f, -1})}) {
            const Vec3 behind = eye - normal * (2 * dotVec3(eye, normal));
            const float toLight = dotVec3(light, normal), toEye = dotVec3(eye, normal);
            const Vec3 spot = light + (behind - light) * (toLight / (toLight + toEye));
            VertexRun program(builtinEffectScripts()[script]);
            program.setMatrix("WORLD", unmoved);
            program.setMatrix("VIEWPROJ", unmoved);
            program["Light"] = vector(light);
            program["Camera"] = vector(eye);
            program["Scale"] = {0.2f, 0.3f, 0, 0};
            setVertex(program, {spot, normal, {}});
            program.run();
            expectNear(program[coordinates], {0.5f, 0.5f}, 0.0005f, "texture", 2);
            setVertex(program, {spot + crossVec3(normal, {0, 1, 0}), normal, {}});
            program.run();
            EXPECT_GT(std::abs(program[coordinates][1] - 0.5f), 0.1f);
        }
}

// Bones 0 to 2 stand in the bytes as 0, 4 and 8.
struct Skeleton {
    Matrix bones[3] = {matrix({10, 0, 0}, {0.1f, 0, 0}), matrix({0, 50, 0}, {0, 0.4f, 0}),
                       matrix({0, 0, -30}, {0, 0, 0.3f})};
    Vector weights;

    void pose(VertexRun& program) const {
        for (int i = 0; i < 3; ++i) program.setMatrix(numbered("PALETTE", i), bones[i]);
        program["v1"] = weights;
        program["v2"] = {0, 4, 8, 0};
    }
    template <class Move>
    Vec3 blend(Vec3 v, Move move) const {
        Vec3 sum;
        for (int i = 0; i < 3; ++i) sum += weights[i] * move(v, Matrix4{bones[i]});
        return sum;
    }
    Vec3 place(Vec3 v) const { return blend(v, transformPointMatrix4); }
    Vec3 turn(Vec3 v) const { return blend(v, transformDirectionMatrix4); }
};

TEST(BuiltinEffectScripts, BonesMoveTheSkin) {
    for (const Sample& sample : samples) {
        const Skeleton three{.weights = {0.5f, 0.3f, 0.2f, 0}}, two{.weights = {0.6f, 0.4f, 0, 0}};
        VertexRun preview(builtinEffectScripts()[EFFECT_SCRIPT_SKINNED_PREVIEW]);
        preview.setMatrix("VIEWPROJ", unmoved);
        three.pose(preview);
        setVertex(preview, sample);
        preview.run();
        expectNear(preview["oPos"], vector(three.place(sample.position), 1), 0.0001f, "place");
        const float towardsLight =
            dotVec3({-1, -0.3f, -0.5f}, normalizeVec3(three.turn(sample.normal)));
        EXPECT_NEAR(preview["oD0"][1], std::clamp(towardsLight, 0.3f, 0.8f), 0.0001f);

        VertexRun lit(builtinEffectScripts()[EFFECT_SCRIPT_SKINNED_LIT]);
        lit.setMatrix("VIEWPROJ", unmoved);
        two.pose(lit);
        lit["Light"] = vector(light);
        lit["Color"] = vector(colour);
        lit["Ambient"] = vector(ambient);
        lit["Attenuation"] = {-2, -2, -2, 0};
        setVertex(lit, sample);
        lit.run();
        const Vec3 u = light - two.place(sample.position);
        const float k = dotVec3(normalizeVec3(u), two.turn(sample.normal)) * -2 / lengthVec3(u);
        expectNear(lit["oD0"], vector(ambient + colour * std::max(k, 0.0f)), 0.0002f, "light", 3);
    }
}

TEST(BuiltinEffectScripts, ShadowsReachAwayFromTheLight) {
    const Matrix onPlane = matrix({0, 0, 0}, {0, 0, 9});
    for (const float nearDistance :
         {0.5f, 1.5f}) // the second lies behind the vertices, whose w is 1
        for (const Sample& sample : samples) {
            const Skeleton bones{.weights = {0.6f, 0.4f, 0, 0}};
            VertexRun volume(builtinEffectScripts()[EFFECT_SCRIPT_SKINNED_SHADOW]);
            volume.setMatrix("VIEWPROJ", unmoved);
            volume.setMatrix("PROJNEARPLANE", onPlane);
            bones.pose(volume);
            volume["Light"] = vector(light, 1);
            volume["VAR"] = {15, 0.1f, nearDistance, 0};
            setVertex(volume, sample);
            volume.run();

            const Vec3 place = bones.place(sample.position), d = normalizeVec3(place - light);
            const bool away = dotVec3(d, bones.turn(sample.normal)) < 0.1f;
            Vec3 expected = place + d * (away ? 15 * sample.texture[0] : 0);
            if (nearDistance > 1) expected.z += 9;
            expectNear(volume["oPos"], vector(expected, 1), 0.001f, "place");
        }

    const Matrix world = matrix({0, 20, 0}, {1, 0, 0});
    for (const auto script : {EFFECT_SCRIPT_SHADOWS_INSIDE, EFFECT_SCRIPT_SHADOWS_WEIGHTED})
        for (const Sample& sample : samples) {
            const Skeleton bones{.weights = {0.6f, 0.4f, 0, 0}};
            VertexRun volume(builtinEffectScripts()[script]);
            volume.setMatrix("WORLD", world);
            volume.setMatrix("VIEW", unmoved);
            volume.setMatrix("VIEWPROJ", unmoved);
            volume.setMatrix("PROJNEARPLANE", onPlane);
            const bool weighted = script == EFFECT_SCRIPT_SHADOWS_WEIGHTED;
            if (weighted) bones.pose(volume);
            volume["Light"] = vector(light, 1);
            volume["Len"] = {15, 15, 15, 0};
            volume["ZNear"] = {0, 0, -3, 0};
            setVertex(volume, sample);
            volume.run();

            const Vec3 place = transformPointMatrix4(
                weighted ? bones.place(sample.position) : sample.position, Matrix4{world});
            const Vec3 normal = transformDirectionMatrix4(
                weighted ? bones.turn(sample.normal) : sample.normal, Matrix4{world});
            const Vec3 d = normalizeVec3(place - light);
            Vec3 expected = place + d * (dotVec3(d, normal) <= 0 ? 15 * sample.texture[0] : 0);
            if (expected.z <= -3) expected.z += 9;
            expectNear(volume["oPos"], vector(expected, 1), 0.001f, "place");
        }
}

TEST(BuiltinEffectScripts, PlantsSwayAndParticlesFaceTheEye) {
    const Matrix world = matrix({0, 20, 0}, {1, 0, 0}), wind = matrix({5, 20, 8}, {1, 0, 0});
    for (const Sample& sample : samples) {
        VertexRun leaf(vegetalEffectScripts()[3]);
        leaf.setMatrix("WORLD", world);
        leaf.setMatrix("DISTORT", wind);
        leaf.setMatrix("VIEWPROJ", unmoved);
        leaf["Light"] = vector(light);
        leaf["Color"] = vector(colour);
        leaf["Ambient"] = vector(ambient);
        leaf["v1"] = {0.7f, 0.3f, 0, 0};
        setVertex(leaf, sample);
        leaf.run();
        const auto sway = [&](Vec3 v, auto move) {
            return 0.7f * move(v, Matrix4{world}) + 0.3f * move(v, Matrix4{wind});
        };
        const Vec3 place = sway(sample.position, transformPointMatrix4);
        const Vec3 normal = sway(sample.normal, transformDirectionMatrix4);
        const float brightness = std::max(dotVec3(normalizeVec3(light - place), normal), 0.0f);
        expectNear(leaf["oPos"], vector(place, 1), 0.0001f, "place");
        expectNear(leaf["oD0"], vector(ambient + colour * brightness), 0.0002f, "light", 3);

        VertexRun particle(particleEffectScript());
        particle.setMatrix("WORLD", world);
        particle.setMatrix("VIEWPROJ", unmoved);
        particle["tangent"] = {0, 0, 1, 0};
        particle["binormal"] = {0.6f, 0.8f, 0, 0};
        particle["scale"] = {0.625f, 0.625f, 0.625f, 0};
        setVertex(particle, sample);
        particle["v5"] = {0.2f, 0.4f, 0.6f, 1};
        particle["v7"] = {1, -1, 0, 1};
        particle["v8"] = {2, 3, 0, 1};
        particle.run();
        const Vec3 corner = Vec3{0, 0, 2} - Vec3{0.6f, 0.8f, 0} * 3;
        expectNear(
            particle["oPos"],
            vector(transformPointMatrix4(sample.position, Matrix4{world}) + corner * 0.625f, 1),
            0.0001f, "corner");
        expectNear(particle["oT0"], {0.98f, 0.02f}, 0.0001f, "texture", 2);
        expectNear(particle["oD0"], {0.2f, 0.4f, 0.6f, 1}, 0.0001f, "colour");
    }
}

} // namespace
} // namespace korvane
