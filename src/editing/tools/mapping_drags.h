// The texture of the selected faces follows the pointer, without a button, until the next click.
#pragma once

#include "editing/tools/pointer.h"

namespace korvane {

void startMappingTranslation();
void startMappingRotation(); // about the middle of the texture

bool isMappingDragged();
void runMappingDrag(const PointerTurn& pointer);

} // namespace korvane
