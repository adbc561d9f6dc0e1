#include "editing/conversion_commands.h"

#include <string>
#include <vector>

#include "animation/key_blend.h"
#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

// Rooms and added objects show the front of their faces, all other world objects the back. These
// are plain copies: the environment mapping of one list is not for the other.
Object converted(const Object& source, bool toAdded, size_t number) {
    const bool several = editor.multipleSelectionMode;
    const bool turns = toAdded ? source.attribute != kindInterior : several;
    Object object = turns ? duplicateObjectFlipped(source) : duplicateObject(source);
    object.name = (toAdded || several ? "WOA n\xB0" : "WO n\xB0") + std::to_string(number);
    object.morphFrames.clear();
    object.cellIndex = -1;
    if (object.planeCount > 0) resetObjectMarks(object); // a mirror, which would become glass
    setAllFaceTags(object, 0);
    if (toAdded) {
        object.attribute = several ? kindFixed : kindDynamic;
        parseObjectPropertyString(object);
    } else {
        object.attribute = several ? kindExterior : kindInterior;
    }
    return object;
}

// Only an added object has the turn of a baked body in the orientations of its keys.
void turnByAnglesAlone(std::vector<PlacementKey>& keys) {
    Vec3 before;
    for (PlacementKey& key : keys) {
        if (key.orientation != Quaternion())
            key.rotation = anglesBeside(before, placementOfKey(key).normals);
        key.orientation = {};
        before = key.rotation;
    }
}

Result<void> convert(bool toAdded) {
    if (editor.addedObjectMode == toAdded || objectsToEdit().empty()) return notDone();
    ObjectList& to = toAdded ? theScene.addedObjects : theScene.worldObjects;
    const std::vector<SceneObject*> sources =
        editor.multipleSelectionMode ? inOrderOfRemoval(editedObjects(), isSelectedObject)
                                     : objectsToEdit();
    const std::string firstName = sources.front()->name;
    for (const SceneObject* source : sources) {
        const auto made = appendToScene(to, converted(*source, toAdded, to.size()));
        if (!made) return made.refusal();
        (*made)->animationKeys = source->animationKeys;
        std::vector<PlacementKey>& keys = (*made)->animationKeys.keys;
        turnByAnglesAlone(keys);
        const size_t shown = size_t(theScene.animation.currentKey);
        if (source->matrixMode != 0 && shown < keys.size())
            (*made)->rotation = keys[shown].rotation;
    }
    removeFromScene(sources);
    editor.multipleSelectionMode = false;
    makeCurrent(*to.back());
    if (sources.size() == 1)
        remark('"' + firstName + "\" is " + describe(*to.back()) +
               " now. \"Attributes\" renames it.");
    else
        remark(formatted("%zu objects have new names now, up to ", sources.size()) +
               describe(*to.back()) + '.');
    return {};
}

} // namespace

Result<void> convertToWorld() { return convert(false); }
Result<void> convertToAdded() { return convert(true); }

MacroWords conversionWords() {
    return {{"CONVERT_TO_WORLD", withoutArguments(convertToWorld)},
            {"CONVERT_TO_ADDED", withoutArguments(convertToAdded)}};
}

} // namespace korvane
