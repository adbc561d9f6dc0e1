// Objects with morph frames.
#pragma once

#include "editing/edit_objects.h"

namespace korvane {

bool isFrameOf(const Object& object, const Object& other); // it has the same counts

// The scene gives way to one object that has each world object as a frame. There is no way back.
Result<void> compileToMorphObject();
Result<void> checkMorphFrames(); // whether that is possible

// The current object takes the shape of a frame, by its number or beside the current one.
Result<void> showMorphFrame(int frame);
Result<void> stepMorphFrame(int step);

} // namespace korvane
