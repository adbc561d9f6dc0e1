// Which objects the user has left in the view. Only these are drawn and can be clicked.
#pragma once

#include "scene/scene.h"

namespace korvane {

bool isWorldObjectShown(int number);
bool isAddedObjectShown(int number);

} // namespace korvane
