#include "scene/model_objects.h"

#include <algorithm>
#include <map>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "formats/models/model_files.h"
#include "platform/files.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

Result<int> loadPicture(Scene& scene, const std::string& path, bool replacesWhite) {
    if (!replacesWhite || !scene.textureSlots[0].isWhite) return loadTextureFile(scene, path);
    if (const auto loaded = loadTextureIntoSlot(scene, 0, path); !loaded) return loaded.refusal();
    return 0;
}

} // namespace

ModelTextureSlots loadModelTextures(Scene& scene, const LoadedModel& model,
                                    std::span<const std::string> folders, bool replacesWhite) {
    ModelTextureSlots made{std::vector<int16_t>(model.textures.size()), {}};
    std::map<std::string, int16_t> slotOfName{{"", 0}}; // the white texture has no name
    std::string missing;
    for (size_t i = 0; i < made.slotOf.size(); ++i) {
        // The folders in a model's names are those of another machine: only the last part counts.
        const std::string name = fileNameOf(model.textures[i].fileName);
        const auto [known, isNew] = slotOfName.emplace(name, 0);
        if (isNew) {
            const auto folder = std::ranges::find_if(folders, [&](const std::string& candidate) {
                return isRegularFile(candidate + '/' + name);
            });
            if (folder == folders.end()) {
                missing += (missing.empty() ? "" : ", ") + name;
            } else if (const auto slot = loadPicture(scene, *folder + '/' + name, replacesWhite);
                       !slot) {
                made.report += slot.reason() + '\n';
            } else {
                allocateDefaultLightmap(scene, *slot);
                known->second = int16_t(*slot);
            }
        }
        made.slotOf[i] = known->second;
    }
    if (!missing.empty()) made.report += "Pictures not found beside the model: " + missing;
    return made;
}

Object createTexturedObject(const LoadedModel& model, const ModelGroup& group,
                            const ModelTextureSlots& textures, bool keepsNumbers) {
    Object object = createObjectFromGroup(group);
    for (size_t i = 0; i < object.faces.size(); ++i) {
        Face& face = object.faces[i];
        const int32_t number = group.mesh.faces[i].material;
        const ModelMaterial* material = model.materialOf(group.mesh.faces[i]);
        if ((!material || keepsNumbers) && number >= -1 && number < sceneTextureCount)
            face.texture = int16_t(number);
        if (!material) continue;
        if (material->texture != noModelEntry && !keepsNumbers)
            face.texture = textures.slotOf[material->texture];
        if (material->texture2 != noModelEntry) {
            face.texture2 = textures.slotOf[material->texture2];
            object.envMapping = 1;
        }
    }
    return object;
}

Result<std::vector<Object>> loadModelObjects(Scene& scene, const std::string& path) {
    const auto model = readModelByExtension(path);
    if (!model) return model.refusal();
    const std::string folder = folderOf(path);
    const ModelTextureSlots textures = loadModelTextures(scene, *model, {&folder, 1});
    std::vector<Object> objects;
    for (const ModelGroup& group : model->groups) {
        Object& object = objects.emplace_back(
            duplicateObjectFlipped(createTexturedObject(*model, group, textures)));
        object.attribute = kindExterior;
        object.position = computeVertexCentroid(object);
        centreObjectOnCentroid(object);
    }
    return objects;
}

} // namespace korvane
