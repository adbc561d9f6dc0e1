// The choice of the script that "Artist Mesh" runs.
#pragma once

#include <string>

namespace korvane {

void showArtistMeshScriptsDialog();

// Tells the user why it could not be read or compiled.
void chooseMeshScript(const std::string& name);

} // namespace korvane
