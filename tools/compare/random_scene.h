// Input that follows from numbers alone. The meshes are put together here, corner by corner: those
// of the code could differ between the two sides.
#pragma once

#include "core/object.h"
#include "support/dice.h"

namespace korvane {

// As a room or a body of the level needs it: its fronts look inwards. Things look outwards.
Object boxOf(Vec3 size, int cells, bool looksOutwards = false); // a side has cells × cells squares
Object prismOf(int sides, float radius, float height, bool looksOutwards = false);
Object gridOf(float size, int cells);

enum class SceneKind {
    plain,  // rooms and bodies near the origin, on whole places
    turned, // all of it turned freely
    far,    // the same, some thousand units from the origin
    full,   // with keys, bones, frames, plants and lamps
    count
};

// Fills the empty open scene.
void furnish(SceneKind kind, Dice& dice);
const char* nameOf(SceneKind kind);

// The same dice for the same name, whatever else is thrown.
Dice diceFor(std::string_view name, int number);

} // namespace korvane
