// While Y, U or I is held, the mouse moves what is selected along x, y or z by its way to the
// right. H, J and K turn it, V, B and N size it. All that happens until the keys are let go is one
// step.
#pragma once

namespace korvane {

// After each message about the keys or the pointer.
void followHeldTransformKeys();
bool isTransformKeyHeld();

// It is held for the sake of another key, so the mouse moves nothing by it until it is let go.
void leaveKeyToShortcut(int key);

} // namespace korvane
