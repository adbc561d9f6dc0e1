// The dialog "Textures": the workshop for the textures of the scene, and the place to choose one.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "editing/surface_commands.h"

namespace korvane {

// The modifier and the chooser each open with the texture that was last chosen in them.
inline int currentTextureIndex = 0, chosenTextureIndex = 0;

// The plug-in modules behind "Edit bump" and "Generate Trees", by name.
struct TextureModules {
    std::function<bool(const std::string& name)> exists;
    std::function<void(const std::string& name, int slot)> run;
};

void showTextureModifier(const TextureModules& modules);

std::optional<TextureChoice> askTextureChoice();

} // namespace korvane
