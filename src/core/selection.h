// What the editor does with the selected part of a mesh: vertices whose `selectMark` is set, and
// faces that `isSelected` names.
#pragma once

#include "core/object.h"

namespace korvane {

// What the two values of a face mean in the editor.
inline bool isSelected(const Face& face) { return face.group != 0; }
inline bool isTransparent(const Face& face) { return face.selectMark != 0; }

bool isAnyFaceSelected(const Object& object);

// By a quarter of `by`. Morph frames follow, each in the direction to which the selection is turned
// in it.
void moveSelectedVertices(Object& object, Vec3 by);

// Away from the line through the middle of the selection along `direction`, or towards it when
// `amount` is negative; with a zero direction away from the middle itself. The amount counts
// against the radius of the object. What would turn the selection inside out does nothing.
void scaleSelectedVertices(Vec3 direction, float amount, Object& object);

// About the middle of the selection, as an object turns by its `rotation`. Morph frames follow here
// and above, each about its own middle.
void turnSelectedVertices(Object& object, Vec3 degrees);

// The principal axes of the selected vertices, each of length 1, in the order that the editor's
// buttons for x, y and z count on. Zero vectors without a selection.
std::array<Vec3, 3> computeSelectionPrincipalAxes(const Object& object);

// Gives each face its group as tag, for the operations that work on tagged faces. Returns how many
// are selected.
uint32_t selectTaggedFaces(Object& object);

} // namespace korvane
