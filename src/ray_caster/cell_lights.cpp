#include "ray_caster/cell_lights.h"

#include <algorithm>
#include <utility>

#include "core/light.h"
#include "lighting/cell_boxes.h"
#include "lighting/cells.h"
#include "lighting/links.h"
#include "lighting/lit_parts.h"

namespace korvane {
namespace {

bool isSameCell(const SceneObject& a, const SceneObject& b) {
    return a.attribute == b.attribute && isLightable(a) == isLightable(b) &&
           a.position == b.position && a.rotation == b.rotation &&
           std::ranges::equal(a.vertices, b.vertices, {}, &Vertex::localPosition,
                              &Vertex::localPosition) &&
           std::ranges::equal(a.faces, b.faces, {}, &Face::indices, &Face::indices);
}

bool isSameLevel(const Scene& a, const Scene& b) {
    return a.lightRadius == b.lightRadius &&
           std::ranges::equal(a.worldObjects, b.worldObjects,
                              [](const auto& x, const auto& y) { return isSameCell(*x, *y); });
}

std::unique_ptr<Scene> linkCopyOfLevel(const Scene& scene) {
    auto level = std::make_unique<Scene>();
    level->renderDevice = scene.renderDevice;
    level->settings() = scene;
    level->lightSlotsVersion = scene.lightSlotsVersion;
    for (const auto& object : scene.worldObjects) {
        level->worldObjects.push_back(std::make_unique<SceneObject>(duplicateObject(*object)));
        level->worldObjects.back()->skeleton = object->skeleton;
    }
    buildWorldObjectLinks(*level);
    return level;
}

} // namespace

LightsOfObjects CellLights::findFor(const RayCastScene& prepared) {
    const Scene& scene = *prepared.scene;
    std::vector<Vec3> lightPlaces;
    for (const Light& light : scene.lights) lightPlaces.push_back(light.position);

    const bool isNewLevel = !level_ || level_->lightSlotsVersion != scene.lightSlotsVersion ||
                            !isSameLevel(*level_, scene);
    if (isNewLevel) level_ = linkCopyOfLevel(scene);
    if (isNewLevel || lightPlaces != lightPlaces_) {
        level_->lights = scene.lights;
        updateObjectBoundsAndLightCells(*level_);
    }
    lightPlaces_ = std::move(lightPlaces);

    // Beside all cells the sun shines, as in the lit view. In a level without a sky, the nearest
    // cell lends its lamps.
    const bool hasSky = std::ranges::any_of(level_->worldObjects,
                                            [](const auto& object) { return isExterior(*object); });
    const auto cellAt = [&](Vec3 place) {
        const int cell = findCameraCell(*level_, place);
        return cell == noCell && !hasSky ? findCellAtPoint(*level_, place) : cell;
    };

    LightsOfObjects lights;
    for (const PosedObject& object : prepared.objects) {
        const int cell =
            object.placeInCell ? cellAt(*object.placeInCell) : object.cell.value_or(noCell);
        auto& slots = lights.emplace_back();
        if (const SceneObject* found = findObject(level_->worldObjects, cell))
            std::copy_n(found->lightIndices.begin(), lightSlotCount, slots.emplace().begin());
    }
    return lights;
}

} // namespace korvane
