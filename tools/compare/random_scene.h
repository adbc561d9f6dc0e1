// Input that follows from numbers alone. The meshes are put together here, corner by corner: those
// of the code could differ between the two sides.
#pragma once

#include "core/object.h"
#include "support/dice.h"

namespace korvane {

// As a room or a body of the level needs it: its fronts look inwards. Things look outwards.
Object boxOf(Vec3 size, int cells, bool looksOutwards = false); // a side has cells × cells squares
Object prismOf(int sides, float radius, float height, bool looksOutwards = false);
Object ballOf(int cells, float radius, bool looksOutwards = false); // a rounded box of this kind
Object gridOf(float size, int cells);

enum class SceneKind {
    plain,  // rooms and bodies near the origin, on whole places
    turned, // all of it turned freely
    far,    // the same, some thousand units from the origin
    full,   // with keys, bones, frames, plants and lamps
    shapes, // two of many shapes, a room and a body
    count
};
const char* nameOf(SceneKind kind);

constexpr int scenesOfSlice = 4 * int(SceneKind::count); // on which each command and word is tried

// In place of the open scene, with nothing left of what the editor did before.
void openRandomScene(SceneKind kind, Dice& dice);

// As clicks, Tab and the toolbar leave it.
void selectAtRandom(Dice& dice);

// The same dice for the same name, whatever else is thrown.
Dice diceFor(std::string_view name, int number);

} // namespace korvane
