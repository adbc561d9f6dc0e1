// What faces wear: textures, the flag of glass and mirrors, colours and tags.
#pragma once

#include <vector>

#include "editing/macro_language.h"

namespace korvane {

// Of the current object: all faces; those listed, as far as they exist; the floor of a room.
Result<void> setObjectTexture(int texture);
Result<void> setFacesTexture(int texture, const std::vector<int>& faces);
Result<void> setGroundTexture(int texture);

// Where the texture that the user chooses goes. The first three are of the current object, or of
// each selected one.
enum class TextureReach {
    wholeObjects,
    taggedFaces,
    groundFaces,
    severalObjects, // the selected ones, or else the current one's namesakes; without a multiple
                    // selection, the whole world
};

struct TextureChoice {
    int texture = 0;
    bool environment = false; // it becomes what the faces mirror, for which there is no word
};

Result<void> applyTextureChoice(TextureChoice choice, TextureReach reach);

// On all faces and plants of the scene.
Result<void> replaceTexture(int old, int texture);

// Of the current object's tagged faces.
Result<void> setTransparency();

// Said of world objects, of which the lit view has meshes of its own.
inline constexpr auto litViewWaits =
    "The lit view shows the new texture after the next \"Calculate\".";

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
