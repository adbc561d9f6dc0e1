// The "Bump to object" buttons of the texture dialogs.
#pragma once

#include "modelling/height_field.h"

namespace korvane {

// Makes the object as one undo step, and tells the user how it went.
void bumpToObject(int texture, const HeightFieldShape& shape);

// Asks for the shape first. Does nothing for a texture without a bump map.
void showBumpToObjectDialog(int texture);

} // namespace korvane
