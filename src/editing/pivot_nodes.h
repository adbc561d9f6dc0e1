// A skeleton made by hand: loose pivot nodes are placed in the current world object, linked, given
// their vertices, and then joined into a tree. The current node is `editor.boneLinkCursor`.
#pragma once

#include "core/vector.h"
#include "editor/editor_state.h"
#include "platform/result.h"

namespace korvane {

struct SceneObject;

// Null unless it has pivot nodes. The second also without a current node.
SceneObject* currentObjectWithNodes();
SceneObject* objectOfCurrentNode();

// Amid the selected vertices or faces, else at the object's origin.
Result<void> createPivotNode();
Result<void> movePivotNode(Vec3 by);
Result<void> deletePivotNode();
Result<void> deleteAllPivotNodes();

// It becomes node 0, the root of the tree.
Result<void> defineBasePivot();

// The next node that is picked becomes a child of the current one, or ceases to be one.
Result<void> requestPivotLink(BoneLinkRequest request);

// Makes it the current node, after serving such a request. Links that would leave no tree are
// refused.
Result<void> choosePivotNode(int node);

// Pose and keys survive both ways.
Result<void> convertPivotNodesToTree();
Result<void> convertTreeToPivotNodes();

// --- The skin -----------------------------------------------------------------------------------

Result<void> resetAttribution();
Result<void> attributeSelectionToPivot();
Result<void> smoothAttribution();
Result<void> cleanSecondaryWeights();

// Lists bones and weights of all vertices in "dump.txt".
Result<void> dumpSkin();

} // namespace korvane
