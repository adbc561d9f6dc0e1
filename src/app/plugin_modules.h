// The host of the plug-in modules. What it and a module promise each other is told in
// program/modules/korvane_module.h. No module stays loaded between two runs.
#pragma once

#include <string>
#include <vector>

namespace korvane {

struct PluginModule {
    std::string name, path;
    bool listed = false; // in the toolbar's box
};

// In place of those known so far. Returns why some files of the folder are no modules.
std::vector<std::string> scanPluginModules(const std::string& folder);

// The last of that name, or null.
const PluginModule* findModuleByName(const std::string& name);

// `textureSlot` is for a module that wants a texture; -1 none. A failure is told to the user and
// changes nothing.
void runPluginModule(const PluginModule& module, int textureSlot);

// Tells the module that is at work that the program ends.
void endPluginModules();

// The toolbar's box. Its modules get the texture that is chosen in the strip.
std::vector<std::string> listedModuleNames();
void runListedModule(int entry);

} // namespace korvane
