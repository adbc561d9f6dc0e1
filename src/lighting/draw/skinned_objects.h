// World objects whose mesh follows a skeleton, anywhere and in any pose. Their buffers are made
// when they are missing; who changes the mesh drops `skinnedBuffers`. An object whose skeleton is
// not bound to its mesh, or that has none, is not drawn.
//
//     drawSkinnedObject(scene, figure, placement, composeBoneMatrices(*figure.skeleton, 0, 1, t));
#pragma once

#include "animation/bone_poses.h"
#include "lighting/draw/scene_image.h"
#include "lighting/lit_parts.h"

namespace korvane {

// As the editor shows it, without lights.
void drawSkinnedObject(Scene& scene, SceneObject& object, const Matrix4& placement,
                       const BonePalette& palette);

// By the first light of the cell in which it stands, or by the day light. The shadow falls on what
// has been drawn of the cells that this light is the first of.
void drawSkinnedObject(const SceneImage& image, SceneObject& object, const Matrix4& placement,
                       const BonePalette& palette, bool withShadow);

// Among the `figures`, all of the scene that are visible, each in its own place and pose.
void placeSkinnedObjects(SceneImage& image, bool withShadows);

} // namespace korvane
