#include "editing/derived_objects.h"

#include <algorithm>
#include <map>
#include <utility>

#include "animation/key_blend.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "modelling/object_solids.h"
#include "modelling/primitives.h"
#include "modelling/purify.h"
#include "scene/metaball_surface.h"

namespace korvane {
namespace {

constexpr int16_t tagTexture = 1023; // plain white

Result<SceneObject*> appendCopy(const SceneObject& original) {
    Object copy = duplicateWithTraits(original);
    // A baked body has its turn in its keys, which the copy does not get.
    if (original.matrixMode != 0)
        copy.rotation = eulerDegreesOfMatrix4(currentPlacement(original).normals);
    clearFaceTags(copy);
    return appendToScene(editedObjects(), std::move(copy));
}

// Copies that are made together are joined with each other, as their originals are.
void joinCopies(const std::vector<SceneObject*>& originals,
                const std::vector<SceneObject*>& copies) {
    std::map<SolidRank, SolidRank> rankOfCopy;
    for (size_t i = 0; i < copies.size(); ++i)
        if (originals[i]->solid)
            rankOfCopy.emplace(originals[i]->solid->rank, copies[i]->solid->rank);
    for (size_t i = 0; i < copies.size(); ++i) {
        if (!originals[i]->solid) continue;
        SolidState state = *originals[i]->solid;
        state.rank = copies[i]->solid->rank;
        state.isReshaped |= std::erase_if(state.joins, [&](Join& join) {
                                const auto copy = rankOfCopy.find(join.partner);
                                if (copy != rankOfCopy.end()) join.partner = copy->second;
                                return copy == rankOfCopy.end();
                            }) > 0;
        copies[i]->solid = withState(copies[i]->solid, state);
    }
}

} // namespace

Result<void> appendAsCurrentWorldObject(Object object) {
    const auto appended = appendToScene(theScene.worldObjects, std::move(object));
    if (!appended) return appended.refusal();
    showNewObject(**appended);
    return {};
}

Result<void> duplicateObjects() {
    const std::vector<SceneObject*> originals = objectsToEdit();
    if (originals.empty()) return notDone();
    std::vector<SceneObject*> copies;
    for (const SceneObject* original : originals) {
        const auto copy = appendCopy(*original);
        if (!copy) return copy.refusal();
        copies.push_back(*copy);
        if (editor.multipleSelectionMode) continue;
        (*copy)->position.y += 1;
        showNewObject(**copy);
        // Scripts know it by its number, and its name is that of the original.
        if (editor.addedObjectMode) remark("The copy is " + describe(**copy) + '.');
    }
    joinCopies(originals, copies);
    if (editor.multipleSelectionMode)
        remark("The copies lie on their originals, which stay selected.");
    if (std::ranges::any_of(originals, [](const SceneObject* each) { return each->hasBones(); }))
        remark("A copy has no bones. It needs a skeleton of its own.");
    return {};
}

Result<void> createTagObject() {
    Object tag = buildBoxMesh(0.5f, 0.5f, 0.5f);
    tag.name = "TAG";
    setAllFacesTexture(tag, tagTexture);
    if (const SceneObject* current = currentObject()) tag.position = current->position;
    const auto appended = appendToScene(theScene.addedObjects, std::move(tag));
    if (!appended) return appended.refusal();
    return {};
}

Result<void> createObjectFromBumpMap(int texture, const HeightFieldShape& shape) {
    if (texture < 0 || texture >= sceneTextureCount) return notDone();
    const TextureSlot& map = theScene.bumpMapSlots[texture];
    if (!map.used || map.pixels.empty()) return notDone();
    Object field = buildHeightField(map.pixels, map.width, shape);
    setAllFacesTexture(field, int16_t(texture));
    return appendAsCurrentWorldObject(std::move(field));
}

Result<void> compileMetaballs(int divisions) {
    if (editor.addedObjectMode) return notDone();
    MetaballSet set = gatherMetaballs(theScene, divisions);
    if (set.balls.empty()) return nothingToDo();
    if (auto built = polygonizeMetaballs(set); !built) return built.refusal();
    if (set.output.faces.empty()) return refused("The metaballs have no surface.");
    set.output.name = "OBJ";
    resetObjectTagsAndTextures(set.output);

    const bool currentStays = currentObject() && !isMetaball(*currentObject());
    removeFromScene(inOrderOfRemoval(theScene.worldObjects,
                                     [](const SceneObject& object) { return isMetaball(object); }));
    if (auto done = appendAsCurrentWorldObject(std::move(set.output)); !done) return done;
    if (!currentStays) editor.secondObjectIndex = editor.currentObjectIndex;
    freeUndoSlots();
    noteLastAction();
    return {};
}

MacroWords duplicateWords() { return {{"DUPLICATE", withoutArguments(duplicateObjects)}}; }

} // namespace korvane
