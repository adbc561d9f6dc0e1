#pragma once

namespace korvane {

// Tells beside the pointer when an object uses textures that are gone. Runs at every move of the
// pointer, which has taken away the last tip, and looks now and then.
void checkTextureIndices();

bool sceneHasInvalidTextures();

} // namespace korvane
