// Round knobs on all that takes light: each must be bright on the side of the light.
#include "stage.h"

#include <numbers>

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/triangle.h"
#include "lighting/lit_scene.h"
#include "modelling/combination.h"
#include "modelling/texture_mapping.h"
#include "scene/bump_textures.h"

namespace korvane {
namespace {

constexpr int16_t knobbed = 1;
constexpr int knobsAcross = 8, texelsOfKnob = 16;
constexpr float ringRadius = 0.28f / knobsAcross; // where a knob is steep

// The bump map of the texture: hemispheres, or nothing.
void raiseKnobs(bool areRaised) {
    TextureSlot& map = theScene.bumpMapSlots[knobbed];
    map.used = true;
    map.width = map.height = knobsAcross * texelsOfKnob;
    map.pixels.assign(map.width * map.height, 100);
    for (int i = 0; areRaised && i < int(map.pixels.size()); ++i) {
        const float x = float(i % int(map.width) % texelsOfKnob) + 0.5f - texelsOfKnob / 2,
                    y = float(i / int(map.width) % texelsOfKnob) + 0.5f - texelsOfKnob / 2;
        const float distance = std::sqrt(x * x + y * y) / (texelsOfKnob * 0.45f);
        map.pixels[i] += uint8_t(40 * (1 - std::min(distance * distance, 1.0f)));
    }
    buildLightmapTexture(theScene, knobbed);
}

struct Knob {
    Vec3 place, normal; // normal: to the eye
    std::vector<Vec3> ring{};
};

// The largest one on each side of the object.
std::vector<Knob> knobsOn(Object& object, bool isSeenFromWithin) {
    computeObjectWorldGeometry(object);
    std::map<std::array<int, 3>, std::pair<float, Knob>> found;
    for (const Face& face : object.faces) {
        const TriangleCorners corners = cornersOfFace(object, face);
        const std::array uvs{object.corner(face, 0).uv, object.corner(face, 1).uv,
                             object.corner(face, 2).uv};
        const auto [left, right] = std::minmax({uvs[0].x, uvs[1].x, uvs[2].x});
        const auto [top, bottom] = std::minmax({uvs[0].y, uvs[1].y, uvs[2].y});
        const TriangleCorners onTexture{Vec3{uvs[0].x, uvs[0].y}, Vec3{uvs[1].x, uvs[1].y},
                                        Vec3{uvs[2].x, uvs[2].y}};
        const auto placeOf = [&](Vec2 uv) -> std::optional<Vec3> {
            const CornerWeights weights = weightsInTriangle(onTexture, {uv.x, uv.y, 0});
            if (!(*std::ranges::min_element(weights) > 0)) return {};
            return mixCorners(weights, corners);
        };
        for (int i = int(left * knobsAcross) - 1; i < right * knobsAcross; ++i)
            for (int j = int(top * knobsAcross) - 1; j < bottom * knobsAcross; ++j) {
                const Vec2 middle = Vec2{float(i) + 0.5f, float(j) + 0.5f} / float(knobsAcross);
                const auto place = placeOf(middle);
                if (!place) continue;
                Knob knob{*place, normalizeVec3(
                                      crossVec3(corners[2] - corners[0], corners[1] - corners[0]))};
                if ((dotVec3(knob.place - object.position, knob.normal) < 0) != isSeenFromWithin)
                    knob.normal = -knob.normal;
                float size = HUGE_VALF;
                for (int k = 0; k < 16; ++k) {
                    const float turn = float(k) * std::numbers::pi_v<float> / 8;
                    const auto p =
                        placeOf(middle + Vec2{std::cos(turn), std::sin(turn)} * ringRadius);
                    if (!p) break;
                    knob.ring.push_back(*p);
                    size = std::min(size, lengthVec3(*p - *place));
                }
                if (knob.ring.size() < 16 || size < 0.04f) continue;
                std::array<int, 3> side;
                for (int axis = 0; axis < 3; ++axis)
                    side[axis] = int(std::lround(knob.normal[axis]));
                auto& best = found[side];
                if (size > best.first) best = {size, knob};
            }
    }
    std::vector<Knob> knobs;
    for (auto& [side, knob] : found) knobs.push_back(std::move(knob.second));
    return knobs;
}

struct Mapper {
    const char* name;
    void (*map)(Object&);
};
const Mapper mappers[]{{"as created", [](Object&) {}},
                       {"automatic", [](Object& o) { applyAutomaticMapping(o, {}); }},
                       {"planar", applyPlanarMapping},
                       {"bounded planar", applyBoundedPlanarMapping},
                       {"painting", applyPaintingMapping},
                       {"spherical", [](Object& o) { applySphericalMapping(o); }},
                       {"cylindrical", [](Object& o) { applyCylindricalMapping(o); }},
                       {"character", applyCharacterMapping}};

enum class Light { sun, lamp, carried };
constexpr const char* nameOf(Light light) {
    return light == Light::sun ? "sun" : light == Light::lamp ? "lamp" : "carried light";
}

struct Body {
    const char* name;
    int kind; // of a world object, or -1 for an added one
    Vec3 rotation{};
    bool isMirrored = false, hasBones = false;
};
constexpr int addedBody = -1;

class Relief : public LitStage {
protected:
    static constexpr float sideOfBody = 4;

    SceneObject& addBody(const Body& body, const Mapper& mapper) {
        Object mesh = buildTexturedBoxMesh(sideOfBody, sideOfBody, sideOfBody);
        if (body.isMirrored) {
            for (Vertex& vertex : mesh.vertices) vertex.localPosition.x *= -1;
            for (Face& face : mesh.faces) std::swap(face.indices[1], face.indices[2]);
            computeObjectNormals(mesh);
        }
        mapper.map(mesh);
        mesh.rotation = body.rotation;
        setAllFacesTexture(mesh, knobbed);
        if (body.kind != addedBody) {
            mesh.attribute = body.kind;
            SceneObject& object = addWorldObject(theScene, std::move(mesh));
            if (body.hasBones) {
                object.skeleton.emplace().bones.emplace_back();
                object.skeleton->converted = true;
            }
            return object;
        }
        flipObjectFaces(mesh, true); // added objects show their fronts
        mesh.attribute = kindFixed;
        return *theScene.addedObjects[*appendObject(theScene.addedObjects, std::move(mesh))];
    }

    // How far the brighter half lies towards the light: 1 straight, -1 away from it.
    float leaningOf(const Knob& knob, Vec3 way) {
        const Vec3 aside = normalizeVec3(way - knob.normal * dotVec3(way, knob.normal));
        const Vec3 eye = knob.place + knob.normal * 1.7f + Vec3{0.01f, 0.01f, 0.01f};
        raiseKnobs(true);
        const Picture raised = shoot(eye, knob.place, false);
        raiseKnobs(false);
        const Picture flat = shoot(eye, knob.place, false);
        std::vector<float> gains;
        float mean = 0;
        for (const Vec3 p : knob.ring) {
            gains.push_back(colourAt(raised, p).x / colourAt(flat, p).x);
            mean += gains.back() / float(knob.ring.size());
        }
        float towards = 0, all = 0;
        for (size_t i = 0; i < gains.size(); ++i) {
            const float place = dotVec3(normalizeVec3(knob.ring[i] - knob.place), aside);
            towards += (gains[i] - mean) * place;
            all += std::abs((gains[i] - mean) * place);
        }
        return all > 0.15f ? towards / all : 0;
    }

    // Gives how many were in a slanting light.
    int expectKnobsToFaceTheLight(const Body& body, const Mapper& mapper, Light light) {
        const bool isRoom = body.kind == kindInterior;
        const Vec3 lamp = isRoom ? Vec3{0.8f, -0.6f, 0.5f} : Vec3{4, -5, -4.5f};
        const Vec3 sun = normalizeVec3({-0.6f, 0.7f, 0.55f});
        SceneObject& object = addBody(body, mapper);
        theScene.ambientColor = {0.1f, 0.1f, 0.1f, 1};
        theScene.dayLightDirection = sun;
        theScene.dayLightColor = {0, 0, 0};
        if (light == Light::sun) theScene.dayLightColor = {0.4f, 0.4f, 0.4f};
        if (light == Light::lamp) addLamp(theScene, lamp, {1, 1, 1}, isRoom ? 1.0f : 0.4f);
        if (light == Light::carried) {
            SceneObject& lantern = addCrate(lamp, 0.02f);
            lantern.text = "INIT:LIGHT CENTER 0.3 0.3 0.3\nINIT:NO SHADOW";
        }
        if ((body.kind == addedBody || body.hasBones) && light == Light::lamp)
            addBox(theScene, kindInterior, {}, {14, 14, 14});
        LitStage::light();
        int tried = 0;
        for (const Knob& knob : knobsOn(object, isRoom)) {
            const Vec3 way = light == Light::sun ? -sun : normalizeVec3(lamp - knob.place);
            const float facing = dotVec3(way, knob.normal);
            if (facing < 0.25f || facing > 0.95f) continue;
            ++tried;
            EXPECT_GT(leaningOf(knob, way), 0.6f)
                << body.name << ", " << mapper.name << ", " << nameOf(light) << ", normal "
                << knob.normal.x << ' ' << knob.normal.y << ' ' << knob.normal.z;
        }
        return tried;
    }

    void restart() {
        const bool wasInLightmap = theScene.shadowsInLightmap,
                   wasDisplaced = theScene.displacementMapping;
        resetScene(theScene);
        theScene.shadowsInLightmap = wasInLightmap;
        theScene.displacementMapping = wasDisplaced;
        paintTexture();
    }

    void paintTexture() {
        Object none;
        paint(none, knobbed, {110, 110, 110, 255});
        raiseKnobs(true);
    }

    void SetUp() override {
        truePictures = {textureSlots::bumpVectors};
        LitStage::SetUp();
        setRenderMode(device, displacementMapsFrom(textureSlots::displacementMaps));
        setRenderMode(device, horizonMapsFrom(textureSlots::horizonMaps));
    }
};

TEST_F(Relief, IsBrightOnTheSideOfTheLight) {
    const Body bodies[]{{"room", kindInterior},
                        {"turned room", kindInterior, {0, 90, 0}},
                        {"solid", kindExterior},
                        {"turned solid", kindExterior, {10, 70, 20}},
                        {"mirrored solid", kindExterior, {}, true},
                        {"added object", addedBody},
                        {"one on its side", addedBody, {0, 0, 90}},
                        {"one upside down", addedBody, {180, 30, 0}},
                        {"a mirrored one", addedBody, {0, 0, 0}, true},
                        {"figure", kindExterior, {0, 40, 0}, false, true}};
    const struct {
        const char* name;
        bool inLightmap, isDisplaced;
    } methods[]{{"BSP shadows", false, false},
                {"lightmap shadows", true, false},
                {"BSP shadows, displaced", false, true},
                {"lightmap shadows, displaced", true, true}};
    size_t next = 0; // each meets every body, mapper and light
    for (const Body& body : bodies)
        for (const Light light : {Light::sun, Light::lamp, Light::carried}) {
            if (body.kind == kindInterior && light == Light::sun) continue;
            if (body.hasBones && light == Light::carried) continue; // figures take one light
            int tried = 0;
            for (const Mapper& mapper : mappers) {
                const auto& method = methods[next++ % std::size(methods)];
                SCOPED_TRACE(method.name);
                theScene.shadowsInLightmap = method.inLightmap;
                theScene.displacementMapping = method.isDisplaced;
                restart();
                tried += expectKnobsToFaceTheLight(body, mapper, light);
            }
            EXPECT_GT(tried, 5) << body.name << ", " << nameOf(light);
            ++next;
        }
}

// Else it crawls when the camera moves.
TEST_F(Relief, IsCalmFarAway) {
    const auto spreadAfar = [&](bool isDisplaced) {
        theScene.displacementMapping = isDisplaced;
        restart();
        Object ground = groundOf(200, {});
        for (Vertex& vertex : ground.vertices) vertex.uv = vertex.uv * 100;
        setAllFacesTexture(ground, knobbed);
        addWorldObject(theScene, std::move(ground));
        theScene.dayLightColor = {0.4f, 0.4f, 0.4f};
        light();
        const Picture picture = shoot({0, -4, -90}, {0, 0, -20}, false);
        float sum = 0, squares = 0;
        int count = 0;
        for (float x = -20; x < 20; x += 0.7f)
            for (float z = -30; z < 10; z += 1.3f, ++count) {
                const float light = colourAt(picture, {x, 0, z}).x;
                sum += light;
                squares += light * light;
            }
        const float mean = sum / float(count);
        return std::sqrt(std::max(0.0f, squares / float(count) - mean * mean));
    };
    device.settings.mipChains = true;
    EXPECT_LT(spreadAfar(true), spreadAfar(false) + 3);
}

TEST_F(LitStage, NoSunShinesOutUnderAWall) {
    theScene.shadowsInLightmap = true;
    theScene.lightmapSize = 64;
    theScene.dayLightDirection = normalizeVec3({1, 1, 0.4f});
    addWorldObject(theScene, groundOf(40, {}));
    addBox(theScene, kindExterior, {0.13f, -1.5f, 0.21f}, {4, 3, 4});
    light();
    const Picture picture = shoot({9, -7, 1}, {1, 0, 0.2f});
    for (float z = -1; z < 1.8f; z += 0.1f) {
        const float foot = colourAt(picture, {2.2f, 0, z}).x,
                    shade = colourAt(picture, {3.4f, 0, z}).x;
        EXPECT_LT(foot, shade + 12) << z;
    }
    // Nor is the sunny side dark.
    const Picture sunny = shoot({-9, -7, 1}, {-1, 0, 0.2f});
    for (float z = -1; z < 1.8f; z += 0.1f)
        EXPECT_GT(colourAt(sunny, {-1.95f, 0, z}).x, colourAt(sunny, {-4, 0, z}).x - 12) << z;
}

// Their floors are triangles, and so each has places on its lightmap that lie in the other room.
TEST_F(LitStage, NoLampShinesUnderTheWallIntoTheNextRoom) {
    theScene.ambientColor = theScene.dayLightColor = {};
    for (const float side : {-1.0f, 1.0f}) // two halves of a square
        for (Vertex& vertex : addBox(theScene, kindInterior, {}, {8, 4, 8}).vertices)
            if (Vec3& p = vertex.localPosition; p.x * side < 0 && p.z * side < 0) p.x = p.z = 0;
    // As one object, the floor goes on beyond the wall.
    appendMesh(*theScene.worldObjects[1], *theScene.worldObjects[0]);
    theScene.worldObjects.pop_back();
    // BSP shadows cut only those of the first three lamps into the mesh.
    for (int i = 0; i < 4; ++i) addLamp(theScene, {1, 1, 0.1f * float(i)});
    for (const bool paintsShadows : {false, true}) {
        theScene.shadowsInLightmap = paintsShadows;
        light();
        EXPECT_EQ(countDifferent(shoot({-3, -1, -3}, {0, 2, 0}), Picture(width * height)), 0)
            << paintsShadows;
    }
}

// As houses are built: a solid block around the rooms, with frames through its walls.
TEST_F(LitStage, ARoomInASolidHouseIsLitAlikeByBothMethods) {
    for (const float wall : {0.5f, 0.0f}) {
        std::vector<Picture> pictures;
        for (const bool inLightmap : {false, true}) {
            resetScene(theScene);
            theScene.shadowsInLightmap = inLightmap;
            theScene.lightmapSize = 64;
            addWorldObject(theScene, groundOf(40, {}));
            addBox(theScene, kindExterior, {0, -2, 0}, Vec3{8, 4, 8} + Vec3{2, 2, 2} * wall);
            addBox(theScene, kindInterior, {0, -2, 0}, {8, 4, 8});
            addBox(theScene, kindPlain, {2, -2, 2}, {1, 4, 1}); // from the floor to the ceiling
            for (int step = 0; step < 3; ++step)
                addBox(theScene, kindPlain, {-2, -0.25f * float(step + 1), 1 + 0.5f * float(step)},
                       {2, 0.5f * float(step + 1), 0.5f});
            addLamp(theScene, {0.3f, -3, -0.4f});
            light();
            for (const Vec3 look : {Vec3{1, 0.8f, 1}, {-1, 0.5f, 1}, {0.2f, -0.5f, -1}})
                pictures.push_back(shoot({0.1f, -2.5f, -2.1f}, Vec3{0.1f, -2.5f, -2.1f} + look));
        }
        // Only along the edges of shadows.
        for (int i = 0; i < 3; ++i)
            EXPECT_LT(countDifferent(pictures[i], pictures[i + 3], 30), width * height / 25)
                << wall << ' ' << i;
    }
}

// A flat patch is one that bends by less than two degrees.
TEST_F(LitStage, AGentleHillIsLitAlikeByBothMethods) {
    for (const Vec3 turn : {Vec3{}, Vec3{0, 30, 0}, Vec3{20, 0, 15}}) {
        resetScene(theScene);
        theScene.dayLightColor = {0.3f, 0.3f, 0.3f, 0};
        theScene.dayLightDirection = normalizeVec3({0.5f, 1, 0.3f});
        Object hill = *buildGridMesh(40, 40, 16);
        for (Vertex& vertex : hill.vertices) {
            const auto [x, y, z] = vertex.localPosition;
            vertex.localPosition.y = 0.1f * std::sin(x / 2) * std::cos(z / 3) - 0.003f * z * z;
        }
        computeObjectNormals(hill);
        addWorldObject(theScene, exteriorAt(std::move(hill), {})).rotation = turn;
        Picture pictures[2];
        for (const bool inLightmap : {false, true}) {
            theScene.shadowsInLightmap = inLightmap;
            light();
            pictures[inLightmap] = shoot({0, -24, -0.1f}, {});
        }
        EXPECT_GT(countDifferent(pictures[0], Picture(pictures[0].size()), 60), 50000);
        EXPECT_LT(countDifferent(pictures[0], pictures[1], 12), 100) << turn.x << ' ' << turn.y;
    }
}

// Else the house seems to float.
TEST_F(LitStage, AShadowNarrowerThanATexelLiesAtTheFootOfItsHouse) {
    theScene.shadowsInLightmap = true;
    theScene.lightmapSize = 16;
    theScene.dayLightDirection = normalizeVec3({0.2f, 1, 0.03f});
    theScene.dayLightColor = {0.4f, 0.4f, 0.4f};
    for (const Vec3 house : {Vec3{}, {0.9f, 0, 0.4f}, {1.7f, 0, -1.1f}}) {
        theScene.worldObjects.clear();
        addWorldObject(theScene, groundOf(40, {}));
        addBox(theScene, kindExterior, house + Vec3{0, -2.5f, 0}, {10, 5, 9});
        light();
        const Picture picture = shoot(house + Vec3{12, -9, 0.1f}, house + Vec3{6, 0, 0});
        const float sunny = colourAt(picture, house + Vec3{9, 0, 0}).x;
        for (float z = -1; z <= 1; z += 0.5f)
            EXPECT_LT(colourAt(picture, house + Vec3{5.1f, 0, z}).x, 0.75f * sunny)
                << house.x << ' ' << z;
    }
}

TEST_F(LitStage, AFaceWithoutItsTextureTakesTheLightOfAFlatOne) {
    for (const bool inLightmap : {false, true}) {
        theScene.shadowsInLightmap = inLightmap;
        theScene.dayLightColor = {0.5f, 0.5f, 0.5f};
        theScene.dayLightDirection = normalizeVec3({-1, 1, -1});
        std::vector<float> lights;
        for (const int16_t texture : {1, 77, -1}) {
            theScene.worldObjects.clear();
            Object none;
            paint(none, 1, {255, 255, 255, 255});
            setAllFacesTexture(addWorldObject(theScene, groundOf(40, {})), texture);
            light();
            lights.push_back(colourAt(shoot({0, -9, -0.1f}, {}), {1, 0, 1}).x);
        }
        EXPECT_GT(lights[0], 60);
        EXPECT_NEAR(lights[1], lights[0], 3);
        EXPECT_NEAR(lights[2], lights[0], 3);
    }
}

// Each pixel, with both methods and up to five lamps.
TEST_F(Relief, ALampOnlyAddsLight) {
    for (const bool inLightmap : {false, true}) {
        resetScene(theScene);
        theScene.shadowsInLightmap = inLightmap;
        paint(addWorldObject(theScene, groundOf(40, {})), 1, {90, 90, 90, 255});
        addBox(theScene, kindExterior, {6, -1.5f, 2}, {3, 3, 3});
        addBox(theScene, kindExterior, {-4, -2, -3}, {2, 4, 5});
        theScene.dayLightColor = {0.5f, 0.5f, 0.4f};
        light();
        Picture before = shoot({0, -30, -0.1f}, {});
        const Picture sunlit = before;
        for (const Vec3 lamp :
             {Vec3{-16, -2, 0}, {14, -1, 9}, {0, -2, 0}, {3, -2, -9}, {9, -5, 2}}) {
            addLamp(theScene, lamp, {0, 0, 1});
            light();
            const Picture after = shoot({0, -30, -0.1f}, {});
            int darker = 0, brighter = 0;
            for (size_t i = 0; i < after.size(); ++i) {
                const Vec3 gain = channelsOf(after[i]) - channelsOf(before[i]);
                darker += gain.x < -2 || gain.y < -2 || gain.z < -2;
                brighter += gain.z > 10;
                ASSERT_LT(std::abs(channelsOf(after[i]).x - channelsOf(sunlit[i]).x), 60) << i;
            }
            EXPECT_LT(darker, 30) << lamp.x << ' ' << inLightmap; // where shadows are cut anew
            EXPECT_GT(brighter, 100) << lamp.x << ' ' << inLightmap;
            before = after;
        }
    }
}

} // namespace
} // namespace korvane
