// Files that the user hands to the program: on the command line, or dropped on the window.
#pragma once

#include <string>
#include <vector>

namespace korvane {

// Opens the file, or tells why not.
void openFile(const std::string& path);

// Any number of models and pictures, and one scene, which may bring its bank of textures.
void takeDroppedFiles(const std::vector<std::string>& files);

} // namespace korvane
