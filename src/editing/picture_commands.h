// Commands that change the textures and bump maps of the open scene. Undo does not take back what
// they do to a picture.
#pragma once

#include <optional>
#include <string>

#include "scene/texture_loading.h"

namespace korvane {

// False also for a number that names no slot.
bool isTextureUsed(int slot);

// The first picture takes the place of the white one, and so covers all that has no other.
std::optional<int> slotForNextTexture();

// A refusal leaves the slot as it was. A bump map needs a texture to belong to.
Result<void> loadTexture(int slot, const std::string& path, const TextureLook& look);
Result<void> loadBumpMap(int slot, const std::string& path);

// The same from pixels: a grey picture is a bump map.
Result<void> takePicture(int slot, PixelImage picture);

// White and 1024 × 1024, in the first free slot.
Result<int> createBlankTexture(bool withBumpMapOfItsSize = false);

// These are of a used slot.
Result<void> changeTextureLook(int slot, const TextureLook& look);
void toggleTextureRole(int slot, SlotRole role);
Result<void> makeBumpMapFromCurrentObject(int slot);
void fitTexture(int slot);
void eraseTexture(int slot); // faces keep its number; slot 0 becomes white

// From the second object onto the textures of the current one.
Result<void> pasteTexture();

struct PaintingSetup {
    bool paintCalculateMapping = false;
    bool paintCreateTexture = false;
    bool paintAddBumpMap = false;
};

// Of the current object.
Result<void> prepareForPainting(const PaintingSetup& setup);

} // namespace korvane
