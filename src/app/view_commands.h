// Commands that change what the view shows, and from where.
#pragma once

namespace korvane {

void toggleEmptyObjects();
void toggleExteriorObjects();
void toggleCullInSelection();

// Leave out what lies wholly below, or above, the current object.
void dontDrawAbove();
void dontDrawBehind();
void drawAllObjects();

void drawSolid();
void drawWireframe();

void fitCurrentObject();
void fitScene();

} // namespace korvane
