// What faces wear: textures, the flag of glass and mirrors, colours and tags.
#pragma once

#include <vector>

#include "editing/macro_language.h"

namespace korvane {

// Of the current object: all faces; those listed, as far as they exist; the floor of a room.
Result<void> setObjectTexture(int texture);
Result<void> setFacesTexture(int texture, const std::vector<int>& faces);
Result<void> setGroundTexture(int texture);

// Of the current object's tagged faces.
Result<void> setTransparency();

// White and opaque: the current object, or all of the edited list.
Result<void> resetColours();
Result<void> resetAllColours();

// Of world objects, the current one or the selected ones. The second also drops their planes.
Result<void> resetReflectionFaces();
Result<void> resetReflectionPlanes();

// In the whole scene. The first untags the faces; the second also clears the marks of the vertices
// and of the objects.
void resetTags();
Result<void> resetAllTags();

MacroWords surfaceWords();

} // namespace korvane
