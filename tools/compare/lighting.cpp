// Levels as the modeller shows them: lit by both kinds of shadows wherever they stand, in all its
// view modes, and by rays.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "../must.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "editor/editor_state.h"
#include "levels.h"
#include "lighting/lighting_run.h"
#include "modeller.h"
#include "parts.h"
#include "pictures.h"
#include "random_scene.h"
#include "ray_caster/pictures.h"
#include "ray_caster/ray_cast_scene.h"
#include "scene/scene.h"
#include "view/main_view.h"

namespace korvane {
namespace {

// While plants are edited and none is current, nothing is marked, and the camera circles the place
// that it is told.
void lookFrom(const LevelView& view) {
    constexpr float steps = cameraFullTurn / (2 * std::numbers::pi_v<float>);
    editor.vegetalEditMode = true;
    editor.currentObjectIndex = editor.secondObjectIndex = -1;
    editor.cameraYaw = int(std::lround(std::atan2(view.back.x, view.back.z) * steps));
    editor.cameraPitch = int(std::lround(std::asin(view.back.y) * steps));
    editor.cameraDistance = 10;
    editor.cameraItemPosition = view.eye - editor.cameraDistance * view.back;
    editor.cameraPanOffset = {};
}

void draw(const LevelView& view) {
    lookFrom(view);
    useSmallPictures(theRenderDevice);
    paintMainView();
}

void takeRayPicture(Findings& findings, const std::string& where, const LevelView& view) {
    const PictureSize size{pictureWidth, pictureHeight};
    const auto picture = exportRayCastImage(
        theScene, {{view.eye, view.eye - view.back, pictureFocalLength, size}, size});
    if (picture)
        findings.picture(where, pictureWidth, pictureHeight, picture->pixels);
    else
        findings.text(where, picture.reason());
}

// What the lightmaps hold for a place, or nothing where there are none.
std::optional<double> lightAt(const Object& part, Vec3 place) {
    const LightmapAtlas& atlas = theRenderDevice.lightmapAtlas;
    for (const Face& face : part.faces) {
        const TriangleCorners corners = cornersOfFace(part, face);
        const CornerWeights weights = weightsInTriangle(corners, place);
        constexpr float outside = -1e-4f, near = 0.02f;
        if (*std::ranges::min_element(weights) < outside ||
            lengthVec3(mixCorners(weights, corners) - place) > near)
            continue;
        const Vec2 uv = mixCorners(weights, std::array{part.corner(face, 0).lightmapUv,
                                                       part.corner(face, 1).lightmapUv,
                                                       part.corner(face, 2).lightmapUv});
        const int side = atlas.lightmapEntries[face.lightmap].side;
        const auto texels = lightmapEntryPixelsRGBA(atlas, int(face.lightmap));
        const auto texelOf = [&](float share) {
            return std::clamp(int(share * side), 0, side - 1);
        };
        return texels[4 * (texelOf(uv.y) * side + texelOf(uv.x)) + 1]; // its green
    }
    return std::nullopt;
}

// Where rays from the eye first meet a world object.
std::vector<double> lightSeen(const RayCastScene& rays, const LevelView& view) {
    constexpr int raysEachWay = 10;
    constexpr float reach = 60, spread = 0.08f;
    const Vec3 side = normalizeVec3(crossVec3(view.back, {0, 1, 0})),
               up = crossVec3(view.back, side);
    std::vector<double> light;
    for (int i = -raysEachWay; i <= raysEachWay; ++i)
        for (int j = -raysEachWay; j <= raysEachWay; ++j) {
            const Vec3 way = spread * (float(i) * side + float(j) * up) - view.back;
            const auto hit =
                intersectRayWithScene(rays, view.eye, view.eye + reach * way, RayKind::camera);
            const auto& mesh = hit ? rays.objects[hit->object].mesh : nullptr;
            const auto object = std::ranges::find_if(theScene.worldObjects, [&](auto& each) {
                return mesh && each.get() == mesh->source;
            });
            const bool isLit = object != theScene.worldObjects.end() && (*object)->part;
            light.push_back(isLit ? lightAt(*(*object)->part, hit->point).value_or(-1) : -1);
        }
    return light;
}

void light(Findings& findings, const std::string& where, bool inLightmap) {
    theScene.shadowsInLightmap = inLightmap;
    const auto failures = lightScene(theScene);
    findings.number(where + ", objects that were not lit",
                    failures ? double(failures->size()) : -1);
    theScene.lightingShown = true;
}

void compareViewModes(Findings& findings, const std::string& where, const LevelView& view) {
    const auto compare = [&](const char* mode) {
        draw(view);
        noteDevicePicture(findings, where + ", " + mode, theRenderDevice);
    };
    light(findings, where, false);
    editor.shadowsEnabled = false;
    compare("without moving shadows");
    editor.shadowsEnabled = true;
    const int glow = std::exchange(theScene.viewDisplayMode, 2);
    compare("glow");
    theScene.viewDisplayMode = glow;
    theScene.lightingShown = false;
    compare("textured");
    editor.wireframeMode = true;
    compare("wireframe");
    editor.wireframeMode = false;
}

void compareLevel(Findings& findings, const Level& level) {
    std::vector<LevelView> views = openLevel(level, findings.inputFolder());
    if (views.empty()) return findings.missing("reading " + level.name);
    if (const std::string where = level.name + ", view modes"; findings.begin(where))
        compareViewModes(findings, where, views[0]);
    LevelPictures pictures(findings, level.name);
    for (const LevelMove& move : levelMoves()) {
        moveLevel(move, views);
        const std::string place = std::string(" (") + move.place + ')';
        for (const char* method : {"Lightmap Shadows", "BSP Shadows"}) {
            if (!findings.begin(level.name + ", " + method + place)) continue;
            light(findings, level.name + ", " + method + place, *method == 'L');
            const RayCastScene rays = prepareRayCastScene(theScene);
            for (const LevelView& view : views) {
                findings.numbers(level.name + " in lightmaps, " + method + ' ' + view.name + place,
                                 lightSeen(rays, view));
                draw(view);
                pictures.note(method, view, move);
            }
        }
        if (!move.isFarAway && findings.begin(level.name + ", by rays" + place))
            for (const LevelView& view : views)
                takeRayPicture(findings, level.name + ", by rays, " + view.name + place, view);
    }
}

// A low slab somewhere on a lawn, seen from above: its shadow is far narrower than a texel.
void compareSlabs(Findings& findings, int slice) {
    constexpr int slabs = 5;
    for (int number = slice * slabs; number < (slice + 1) * slabs; ++number) {
        const std::string where = "Lightmap Shadows, slab " + std::to_string(number);
        if (!findings.begin(where)) continue;
        Dice dice = diceFor("slabs", number);
        openRandomScene(SceneKind::shapes, dice);
        theScene.worldObjects.clear();
        const float turn = float(dice.below(360)), height = 0.1f * float(dice.between(1, 6));
        const auto place = [&](Vec3 size, Vec3 position, float degrees) {
            Object box = boxOf(size, 1);
            box.attribute = kindExterior;
            box.position = position;
            box.rotation.y = degrees;
            must(appendObject(theScene.worldObjects, std::move(box)));
        };
        const auto length = [&] { return float(dice.between(4, 14)); };
        const auto shift = [&] { return 0.25f * float(dice.between(-40, 40)); };
        place({40, 2, 40}, {0, 1, 0}, turn);
        place({length(), height, length()}, {shift(), -height / 2, shift()},
              turn + float(dice.below(90)));
        light(findings, where, true);
        const Vec3 back = normalizeVec3({0.1f, -1, 0.1f});
        draw({"from above", 40 * back, back});
        noteDevicePicture(findings, where, theRenderDevice);
    }
}

} // namespace

void compareLighting(Findings& findings, int slice) {
    const RunningModeller modeller;
    editor.panelsVisible = editor.gridVisible = false;
    compareSlabs(findings, slice);
    const auto levels = allLevels(findings.inputFolder());
    for (size_t i = size_t(slice); i < levels.size(); i += levelSlices)
        compareLevel(findings, levels[i]);
}

} // namespace korvane
