#include "editing/picture_commands.h"

#include <utility>

#include "core/weld.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "modelling/rebuild.h"
#include "modelling/texture_mapping.h"
#include "scene/bump_maps.h"
#include "scene/slot_pairs.h"
#include "scene/texture_projection.h"

namespace korvane {
namespace {

constexpr uint32_t blankTextureSide = 1024;

Result<void> checkRoomForBumpMap(int slot) {
    if (isTextureUsed(slot)) return {};
    return refused("There is no texture " + std::to_string(slot) + " for the bump map.");
}

Refusal noFreeSlot() { return refused("All textures of the scene are in use."); }

void notePictureChanged() {
    noteLastAction();
    editor.paintRequested = true;
}

// The lit view shades a texture without a bump map wrongly.
template <class Fill>
Result<void> fillTexture(int slot, Fill fill) {
    if (auto valid = checkSlotNumber(slot); !valid) return valid;
    settlePaintedTexture(slot);
    const bool isNew = !isTextureUsed(slot);
    if (auto filled = fill(); !filled) return filled;
    allocateDefaultLightmap(theScene, slot);
    if (isNew) flagAllObjectsChanged(theScene); // faces may have its number already
    notePictureChanged();
    return {};
}

Result<void> fillBumpMap(int slot, Result<PixelImage> heights) {
    if (auto room = checkRoomForBumpMap(slot); !room) return room;
    if (!heights) return heights.refusal();
    settlePaintedTexture(slot);
    if (auto set = setBumpMap(theScene, slot, *std::move(heights)); !set) return set;
    notePictureChanged();
    return {};
}

} // namespace

bool isTextureUsed(int slot) { return checkSlotNumber(slot) && theScene.textureSlots[slot].used; }

std::optional<int> slotForNextTexture() {
    return theScene.textureSlots[0].isWhite ? 0 : findFreeTextureSlot(theScene);
}

Result<void> loadTexture(int slot, const std::string& path, const TextureLook& look) {
    return fillTexture(slot, [&] { return loadTextureIntoSlot(theScene, slot, path, look); });
}

Result<void> loadBumpMap(int slot, const std::string& path) {
    return fillBumpMap(slot, loadBumpMapFile(path));
}

Result<void> takePicture(int slot, PixelImage picture) {
    resizeImageToPowerOfTwo(picture);
    if (picture.grey) return fillBumpMap(slot, std::move(picture));
    return fillTexture(slot,
                       [&] { return setTextureFromImage(theScene, slot, std::move(picture)); });
}

Result<int> createBlankTexture(bool withBumpMapOfItsSize) {
    const std::optional<int> slot = findFreeTextureSlot(theScene);
    if (!slot) return noFreeSlot();
    static_cast<void>(fillTexture(*slot, [&] {
        createWhiteTexture(theScene, blankTextureSide, *slot);
        if (withBumpMapOfItsSize)
            allocateLightmap(theScene, *slot, blankTextureSide, blankTextureSide);
        return Result<void>();
    }));
    return *slot;
}

Result<void> changeTextureLook(int slot, const TextureLook& look) {
    return fillTexture(slot, [&] { return buildTextureFromSlot(theScene, slot, look); });
}

void toggleTextureRole(int slot, SlotRole role) {
    uint32_t& present = theScene.textureSlots[slot].role;
    present = present == role ? 0 : uint32_t(role);
    notePictureChanged();
}

Result<void> makeBumpMapFromCurrentObject(int slot) {
    const SceneObject* object = currentObject();
    if (!object) return notDone();
    const TextureSlot& texture = theScene.textureSlots[slot];
    return fillBumpMap(slot, renderObjectHeightToBumpMap(*object, texture.width, texture.height));
}

void fitTexture(int slot) {
    settlePaintedTexture(slot);
    fitTextureToBumpMap(theScene, slot);
    notePictureChanged();
}

void eraseTexture(int slot) {
    settlePaintedTexture(slot);
    freeTextureSlot(theScene, slot);
    if (slot == 0) {
        createWhiteTexture(theScene, whiteTextureSize, slot);
        allocateDefaultLightmap(theScene, slot);
    }
    if (texturesChanged) texturesChanged();
    flagAllObjectsChanged(theScene);
    notePictureChanged();
}

Result<void> pasteTexture() {
    const SceneObject *target = currentObject(), *source = secondObject();
    if (!target || !source || target == source) return notDone();
    settlePaintedTextures();
    const std::vector<int> changed = projectTextureOntoObject(theScene, *target, *source);
    if (changed.empty()) return nothingToDo();
    for (const int slot : changed) reuploadTextureSlot(theScene, slot);
    notePictureChanged();
    return {};
}

Result<void> prepareForPainting(const PaintingSetup& setup) {
    SceneObject* object = currentObject();
    if (!object) return notDone();
    if (setup.paintCreateTexture && !findFreeTextureSlot(theScene)) return noFreeSlot();
    if (setup.paintCalculateMapping) {
        // A new mesh would lose the frames and the weights of the bones.
        if (object->morphFrames.empty() && !object->skeleton && object->boneNodes.empty())
            if (auto done =
                    replaceMesh(*object, optimizeObject(weldObjectVerticesDefault(*object)));
                !done)
                return done;
        for (Face& face : changeMesh(*object).faces) face.tag = face.group = 0;
        applyPaintingMapping(*object);
    }
    if (setup.paintCreateTexture) {
        setAllFacesTexture(changeMesh(*object),
                           int16_t(*createBlankTexture(setup.paintAddBumpMap)));
        object->paintedMapping = 1; // with a mapping of the user's own
    }
    return {};
}

} // namespace korvane
