// What the left button selects in the view. A drag that selects nothing turns the camera.
#pragma once

#include "editing/tools/pointer.h"

namespace korvane {

// A double click takes an object, a drag with Space all in a rectangle.
void runMultipleSelection(const PointerTurn& pointer);

// Only by a drag with Space.
void runVertexSelection(const PointerTurn& pointer);

// For a drag with Space in face selection.
bool wantsFaceBand(const PointerTurn& pointer);
void runFaceBand(const PointerTurn& pointer);

// Clicks.
void selectObjectUnderCursor();
void selectFacesUnderCursor();
void selectVegetalUnderCursor();

// What is selected now is let go, and is all that can be selected until the next call.
void toggleSelectionRestriction();

// The dragged texture goes on the flat region of a world object that is under the pointer.
void dropTextureUnderCursor();

} // namespace korvane
