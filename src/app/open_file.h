// Files that the user hands to the program: on the command line, or dropped on the window.
#pragma once

#include <string>
#include <vector>

namespace korvane {

// Opens the file, or tells why not.
void openFile(const std::string& path);

// One file, or a scene with its bank of textures. More are taken for a mistake.
void takeDroppedFiles(const std::vector<std::string>& files);

} // namespace korvane
