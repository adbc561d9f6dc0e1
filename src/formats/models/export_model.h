// The objects of a scene as a model file. Looking changes nothing: all work is done on copies.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "formats/images/texture_slot.h"
#include "formats/models/loaded_model.h"
#include "platform/bytes.h"

namespace korvane {

enum class ModelFormat { vek3d, asc, threeDs, pcb, x };

struct ModelExportSource {
    std::vector<const Object*> worldObjects{}, addedObjects{};
    std::span<const TextureSlot> textureSlots{};
};

struct ModelExportOptions {
    bool exportTextureNames = false;
    bool keepMappingV = false;
};

// Whether the options do anything in a format.
bool storesTextureNames(ModelFormat format);
bool invertsMapping(ModelFormat format);

// One group for each object that has faces: turned as it stands, with its position as translation.
LoadedModel prepareExportModel(const ModelExportSource& source, ModelFormat format,
                               const ModelExportOptions& options = {});

// Of a model that was prepared for this format.
Bytes writeModel(const LoadedModel& model, ModelFormat format);

// Both steps and the file. A scene without faces is refused, since no program would open it.
Result<void> exportModelFile(const std::string& path, const ModelExportSource& source,
                             ModelFormat format, const ModelExportOptions& options = {});

// --- For programs on the engine. The modeller calls none of these. ---

// Fills the group of that number, or a new one, with a mesh for `writeModel`. The matrix sets it
// into the scene, whatever the object's own place.
ModelGroup& addModelGroupFromObject(LoadedModel& model, int32_t id, std::string name,
                                    const Object& mesh, const Matrix4& matrix, ModelFormat format);

} // namespace korvane
