// The "Bump to object" buttons of the texture dialogs.
#pragma once

#include <string>

#include "modelling/height_field.h"

namespace korvane {

// Makes the object as one undo step, and tells the user how it went. The note says what is special
// about the object.
void bumpToObject(int texture, const HeightFieldShape& shape, const std::string& note);

// Asks for the shape first. Does nothing for a texture without a bump map.
void showBumpToObjectDialog(int texture);

} // namespace korvane
