// The bank holds four meshes to build with, in the places 0 to 3. What needs an empty place does
// nothing. The bank itself is not part of the undo history.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/vector.h"
#include "editing/macro_language.h"

namespace korvane {

struct Object;
struct SceneObject;

// Null for an empty place, and for a number that names none.
const Object* findBankObject(int place);

void putIntoBank(int place, std::unique_ptr<Object> object, bool added = false);

// Only the numbers of the textures go along. The view says so when they are other pictures now, as
// in another scene.
void tellOfBankTextures(int place);

// A copy of the current object at the origin: for the bank, or for the tool that places copies.
Result<void> getBankObject(int place);
Result<void> getObjectToReplicate();

// The current object or the selected ones. They keep position, rotation and kind.
Result<void> replaceByBankObject(int place);

// The same for the menu. Bodies that were seen from outside when they were stored are so again: the
// side of the faces that is drawn goes by the kind and by the list.
Result<void> replaceByBankObjectAsSeen(int place);

// Gives the current object a relief; see `addBankDetailsToObject`.
Result<void> addBankDetails(int place, int scalingPosition, bool keepMapping);

struct BankGrid {
    std::array<int, 3> reach{4, 4, 4}; // copies on either side of the middle one, along x, y, z
    int spacePercent = 50;             // between two copies, of their size
};
Result<void> createBankGrid(int place, const BankGrid& grid, Vec3 middle);

// Tiles the ground plan of the current world object with the first bank object, in its stead. Gives
// the tiles.
Result<std::vector<SceneObject*>> replaceByBankGrid(Vec3 middle);

MacroWords bankWords();

} // namespace korvane
