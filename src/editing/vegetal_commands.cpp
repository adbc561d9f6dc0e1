#include "editing/vegetal_commands.h"

#include <algorithm>
#include <utility>

#include "core/flip.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/undone_plant.h"
#include "platform/formatted.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

Vec3 currentItemPosition() {
    if (const Vegetal* vegetal = currentVegetal()) return vegetal->position;
    return currentObject() ? currentObject()->position : Vec3{};
}

} // namespace

const Vegetal* currentVegetal() {
    const auto number = size_t(editor.currentObjectIndex);
    const bool exists = editor.vegetalEditMode && number < theScene.vegetals.size();
    return exists ? &theScene.vegetals[number] : nullptr;
}

Result<void> createVegetal(const VegetalParams& params) {
    const auto isSlot = [](int32_t slot) { return slot >= 0 && slot < sceneTextureCount; };
    if (!std::ranges::all_of(params.textures, isSlot) || !std::ranges::all_of(params.bumps, isSlot))
        return refused("Textures and bump maps have the numbers 0 to 127.");
    Vegetal vegetal;
    vegetal.params = params;
    vegetal.position = currentItemPosition();
    if (const Result<int> added = addVegetal(std::move(vegetal)); !added) return added.refusal();
    undonePlant.reset();
    noteForUndo([params] { undonePlant = params; });
    return {};
}

VegetalParams paramsOfLastPlant() {
    if (undonePlant) return *undonePlant;
    return theScene.vegetals.empty() ? VegetalParams() : theScene.vegetals.back().params;
}

void getVegetalToPose() {
    editor.poseVegetalIndex = currentVegetal() ? editor.currentObjectIndex : -1;
    if (editor.poseVegetalIndex >= 0)
        remark(formatted("\"Trees and plants click-mouse addition.\" sets copies of plant %d.",
                         editor.poseVegetalIndex));
}

Result<void> detachLeaves() {
    const Vegetal* vegetal = currentVegetal();
    if (!vegetal || !vegetal->full || vegetal->leavesOnly) return notDone();
    const int leaves = firstLeafLevel(*vegetal);
    if (leaves == 0) return refused("This plant has only leaves.");
    const std::vector<Object>& levels = vegetal->full->levels;
    const auto& textures = vegetal->params.textures;
    for (size_t k = 0; int(k) < leaves; ++k) {
        if (levels[k].faces.empty()) continue;
        Object wood = duplicateObjectFlipped(levels[k]);
        wood.position = vegetal->position;
        wood.rotation = {};
        wood.attribute = kindExterior;
        setAllFacesTexture(wood, int16_t(textures[std::min(k, textures.size() - 1)]));
        if (const auto made = appendToScene(theScene.worldObjects, std::move(wood)); !made)
            return made.refusal();
    }
    changeVegetal(editor.currentObjectIndex).leavesOnly = true;
    return {};
}

} // namespace korvane
