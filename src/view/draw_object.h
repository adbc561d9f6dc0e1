// One object in the editor's view, with or without the marks of the modes that work on it.
#pragma once

#include "render/render_modes.h"
#include "scene/scene.h"

namespace korvane {

// A playback may have placed it by a matrix.
Matrix4 drawnPlacement(const Object& object);

// Number `index` of the world or the added objects, without what is seen through. They leave the
// world matrix and the culling changed.
void drawEditorObject(RenderDevice& device, const SceneObject& object, int index, bool withMarks);
void drawAddedEditorObject(RenderDevice& device, const SceneObject& object, int index,
                           bool withMarks);

// The rest, when all else is drawn.
void drawEditorPanes(RenderDevice& device, const SceneObject& object, int index, bool added,
                     RenderPreset parts);

} // namespace korvane
