// The sliders and switches of the panel "Render Parameters / Animations". The scene and the player
// own the values: the rows show them, and hand over only what the user has moved.
#pragma once

namespace korvane {

void showAnimationRows(); // before the panels take the pointer
void takeAnimationRows(); // after it

bool storesFollowingKeys();

} // namespace korvane
