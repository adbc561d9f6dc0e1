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

// Loads them from the first of the folders that has such a picture, or else from where the model
// says. The white texture stays: the scene or the model may have something white.
ModelTextureSlots loadModelTextures(Scene& scene, const LoadedModel& model,
                                    std::span<const std::string> folders);

// The mesh of a group as an added object shows it. With `keepsNumbers` the numbers of the materials
// are those of texture slots.
Object createTexturedObject(const LoadedModel& model, const ModelGroup& group,
                            const ModelTextureSlots& textures, bool keepsNumbers = false);

struct ModelObjects {
    std::vector<Object> objects;
    std::string report; // for the user: which pictures are missing, and what was left out
};

// All groups of a file as world objects of the kind "exterior", each at its place in the model,
// with the pictures beside the file. They are turned inside out, for such objects show their backs.
// To have one lit, append it and call lightScene. Pictures that are missing are white.
Result<ModelObjects> loadModelObjects(Scene& scene, const std::string& path);

// --- For programs on the engine. The modeller calls none of these. ---

struct ModelTextureSteps {
    bool loadTextures = true;   // makes them
    bool assignTextures = true; // names them in the faces, for createObjectFromGroup
    bool setMaterials = true;   // gives them colours, which show under the fixed pipeline's lights
};

// The textures of a model for a device that draws it without a scene. `folder` goes before the
// names of the pictures as it is. A picture that is not there is clear, and a material without one
// is white. The textures belong to `tag`, and stay until the model's are released.
void loadModelTextures(RenderDevice& device, LoadedModel& model, const std::string& tag,
                       const std::string& folder, ModelTextureSteps steps = {});
void loadModelGroupTextures(RenderDevice& device, int group, LoadedModel& model,
                            const std::string& folder, ModelTextureSteps steps = {});
void releaseModelTextures(RenderDevice& device, const LoadedModel& model);

} // namespace korvane
