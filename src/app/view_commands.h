// Commands that change what the view shows, and from where.
#pragma once

#include "platform/result.h"

namespace korvane {

void toggleEmptyObjects();
void toggleExteriorObjects();
void toggleCullInSelection();

// Two options that have a command of their own, for panel scripts.
void toggleBooleanGhosts();
void toggleExactBooleans();

// Leave out what lies wholly above, or below, the current object.
void dontDrawAbove();
void dontDrawBehind();
void drawAllObjects();

void drawSolid();
void drawWireframe();

// Only the distance of the camera changes.
Result<void> fitCurrentObject();
Result<void> fitScene();

} // namespace korvane
