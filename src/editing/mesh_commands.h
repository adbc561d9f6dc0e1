// Commands that clean up, refine or reshape whole meshes. Those that triangulate anew refuse an
// object with morph frames.
#pragma once

#include "editing/macro_language.h"

namespace korvane {

// --- On the current object, also in a multiple selection ----------------------------------------

Result<void> optimizeMesh();
Result<void> rebuildMesh();
Result<void> reduceMesh();

// Welds: of what coincides; of what is near and nearly alike in its texture; of all that is near.
Result<void> weldLinear();
Result<void> weldLinearApprox();
Result<void> weldLinearMesh();

Result<void> mergeCloserVertices(float distance);

// --- On all selected objects, or else on the tagged faces of the current one, or all of these ---

Result<void> tesselateMeshes();
Result<void> bevelMeshes();
Result<void> invertNormals();

// --- On all selected objects, or else on the current one ----------------------------------------

Result<void> smoothNormals();
Result<void> purifyMeshes(int factor);

// --- Not in a multiple selection ----------------------------------------------------------------

// A positive amount swells an added object and dents a world object.
bool canTesselateRound();
Result<void> tesselateRound(float amount);

// Drapes the current world object over the second one.
bool canFlatten();
Result<void> flattenOnSecondObject(float distance);

// --- On all world objects. Those that keep no face are removed. ---------------------------------

Result<void> eliminateDegenerateWorldFaces();

MacroWords meshWords();

} // namespace korvane
