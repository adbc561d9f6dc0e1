// The objects of a model file, with its textures.
#pragma once

#include <span>

#include "formats/models/loaded_model.h"
#include "scene/scene.h"

namespace korvane {

struct ModelTextureSlots {
    std::vector<int16_t> slotOf; // for each texture of the model; 0 for one that was not loaded
    std::string report;          // for the user: what is missing
};

// Loads them from the first of the folders that has such a picture. `replacesWhite` lets the first
// take the place of the scene's white texture.
ModelTextureSlots loadModelTextures(Scene& scene, const LoadedModel& model,
                                    std::span<const std::string> folders,
                                    bool replacesWhite = false);

// The mesh of a group as an added object shows it. With `keepsNumbers` the numbers of the materials
// are those of texture slots.
Object createTexturedObject(const LoadedModel& model, const ModelGroup& group,
                            const ModelTextureSlots& textures, bool keepsNumbers = false);

// All groups of a file as world objects of the kind "exterior", each at its place in the model,
// with the pictures beside the file. They are turned inside out, for such objects show their backs.
// To have one lit, append it and call lightScene. Pictures that are missing are white.
Result<std::vector<Object>> loadModelObjects(Scene& scene, const std::string& path);

} // namespace korvane
