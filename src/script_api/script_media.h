// The sounds, music, movies and pictures that a script names in quotes. They lie
// beside the scene, and go with it into another folder.
#pragma once

#include <string>
#include <vector>

namespace korvane {

// What stands there already is kept. Other scenes that the script opens stay behind, and so does
// what it has written. Gives a text for each file that could not be copied.
std::vector<std::string> copyScriptMedia(const std::string& script, const std::string& fromFolder,
                                         const std::string& toFolder);

} // namespace korvane
