// The rows of "Events/Animations/Attribs" that show and choose what the current object is: an
// empty or plain cell, glass, a box or a mesh for the physics.
#pragma once

#include <cstdint>

#include "platform/result.h"

namespace korvane {

void showObjectKind();

// With several objects selected all get the kind; the shape is that of the current one alone.
Result<void> chooseObjectKind(uint32_t kind);
Result<void> chooseObjectShape(uint8_t shape);

} // namespace korvane
