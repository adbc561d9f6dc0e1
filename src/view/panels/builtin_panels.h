// The panels that the modeller itself has, and the rows in them that others read and write.
#pragma once

#include "platform/result.h"
#include "view/panels/panel.h"

namespace korvane {

// Builds the whole column, with the user's own panels between the built-in ones. All but damaged
// ones are there also after a refusal.
Result<void> defineBuiltinPanels();
void releasePanels();

// Rows of the panels by title. A row is its place in the table of the panel.
namespace panelRows {

namespace informations {
constexpr int objects = 0, added = 1, vegetals = 2, textures = 3, lightmaps = 4, selected = 6,
              position = 7, selectedFaces = 8, selectedObject = 9, worldVertices = 12,
              worldFaces = 13, addedVertices = 15, addedFaces = 16, key = 18, progress = 20,
              ants = 22, macro = 25;
}
namespace optionsViewer {
constexpr int selectionMode = 1, transformMode = 3, shadows = 5, decal = 7, frame = 10;
}
namespace modes {
constexpr int visibility = 1;
}
namespace mapper {
constexpr int paintTarget = 3;
}
namespace animation {
constexpr int grid = 0, focalLength = 1, key = 3, previousKey = 4, keysText = 5, speed = 8,
              speedText = 9, keyCount = 10, keyCountText = 11, play = 15, firstParameter = 17,
              followingKeys = 26;
}
namespace metaballs {
constexpr int divisions = 5;
}

} // namespace panelRows

// Where the slider "Div" stands.
int metaballDivisions();

} // namespace korvane
