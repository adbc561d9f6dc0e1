// The sounds, music, movies and pictures that a script names in quotes. They lie
// beside the scene, and go with it into another folder.
#pragma once

#include <string>
#include <vector>

namespace korvane {

// What stands there already is kept. Gives the names of all other files that stay behind.
std::vector<std::string> copyScriptMedia(const std::string& script, const std::string& fromScene,
                                         const std::string& toScene);

} // namespace korvane
