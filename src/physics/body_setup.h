// Makes a body of an object, and sets it moving. Nothing but `object.prop` is changed.
#pragma once

#include "core/object.h"
#include "core/object_kinds.h"
#include "platform/result.h"

namespace korvane {

// Gives `object.prop` shape, mass and inertia, and the object's position and rotation. The body
// rests, and has left its environment and its links. Cylinders are meshes; an unknown kind keeps
// the shape it had. An object without faces or without any extent is refused, and has no body then.
Result<void> setUpProp(Object& object, PropKind kind);

// The body stays where it is until something hits it.
void makePropStatic(Prop& prop);

// Frees the body for a few sub-steps. That is too short for gravity to get it going: without a
// push it falls asleep again, also in the air.
void wakeProp(Prop& prop);

// Wakes the body, and changes its momentum by `force` at the start of the next step, once. `point`
// is in the world. A later push replaces an earlier one; one that is no number is ignored.
void pushProp(Prop& prop, Vec3 force, Vec3 point);

} // namespace korvane
