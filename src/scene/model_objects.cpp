#include "scene/model_objects.h"

#include <algorithm>
#include <map>
#include <utility>

#include "core/file_names.h"
#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/short_list.h"
#include "formats/models/model_files.h"
#include "platform/files.h"
#include "render/render_log.h"
#include "render/textures.h"
#include "scene/picture_files.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

int createModelTexture(RenderDevice& device, const PixelImage& image) {
    const int width = int(image.width), height = int(image.height);
    return createTextureFromImage(device, image.hasAlpha ? alphaTexture : opaqueTexture, width,
                                  height, {image.pixels, width, height});
}

int createPlainTexture(RenderDevice& device, uint8_t value) {
    constexpr uint32_t size = 32;
    PixelImage image;
    image.pixels.assign(size * size * 4, value);
    image.width = image.height = size;
    image.hasAlpha = value == 0;
    return createModelTexture(device, image);
}

// In place of a JPEG, BMP or GIF the user puts a converted picture beside the model.
std::string nameOfReadable(const std::string& stored) {
    if (stored.empty() || hasKnownImageType(stored)) return stored;
    const size_t dot = stored.find_last_of("./\\");
    const bool hasEnding = dot != stored.npos && stored[dot] == '.';
    return (hasEnding ? stored.substr(0, dot) : stored) + ".PNG";
}

void createPictureTexture(RenderDevice& device, ModelTexture& texture, const std::string& folder) {
    const std::string path = folder + fileNameOf(nameOfReadable(texture.fileName));
    writeRenderLog(path);
    auto image = loadImageFileByType(path);
    if (image) expandGrey(*image);
    texture.hasAlpha = image && image->hasAlpha;
    texture.slot = image ? createModelTexture(device, *image) : createPlainTexture(device, 0);
}

void setMaterialColours(RenderDevice& device, int slot, const std::array<Vec3, 3>& colours) {
    const auto opaque = [](Vec3 colour) { return std::array{colour.x, colour.y, colour.z, 1.0f}; };
    if (TextureMaterial* material = getTextureMaterial(device, slot)) {
        material->ambient = opaque(colours[0]);
        material->diffuse = opaque(colours[1]);
        material->specular = opaque(colours[2]);
    }
}

// The folders in a model's names are mostly those of another machine, so the last part is looked
// for beside the model first. The user may have converted a picture that is not read. Empty when it
// is not there.
std::string findPicture(const std::string& stored, std::span<const std::string> folders) {
    std::vector<std::string> names{fileNameOf(stored)};
    if (stored != names[0]) names.push_back(stored);
    if (getFileExtensionUpper(stored) != "PNG") names.push_back(filesOfPicture(names[0]).front());
    for (const std::string& folder : folders)
        for (const std::string& name : names)
            if (std::string path = name.starts_with('/') ? name : folder + '/' + name;
                isRegularFile(path))
                return path;
    return "";
}

} // namespace

ModelTextureSlots loadModelTextures(Scene& scene, const LoadedModel& model,
                                    std::span<const std::string> folders) {
    ModelTextureSlots made{std::vector<int16_t>(model.textures.size()), {}};
    std::map<std::string, std::string> pathOfStored;       // each is looked for once
    std::map<std::string, int16_t> slotOfPicture{{"", 0}}; // the white texture has no name
    std::vector<std::string> missing, withoutSlot;
    for (size_t i = 0; i < made.slotOf.size(); ++i) {
        const std::string stored = nameOfReadable(model.textures[i].fileName);
        const std::string name = fileNameOf(stored);
        const auto [found, isSought] = pathOfStored.emplace(stored, "");
        if (isSought) found->second = findPicture(stored, folders);
        const std::string& path = found->second;
        const auto [known, isNew] = slotOfPicture.emplace(path.empty() ? name : path, 0);
        if (isNew) {
            if (path.empty()) {
                missing.push_back(name);
            } else if (const auto slot = findFreeTextureSlot(scene); !slot) {
                const auto same = findTextureLike(scene, path);
                if (!same) withoutSlot.push_back(name);
                known->second = int16_t(same.value_or(0));
            } else if (const auto loaded = loadTextureIntoSlot(scene, *slot, path);
                       !loaded && !loadTextureIntoSlot(scene, *slot, filesOfPicture(path)[0])) {
                made.report += loaded.reason() + '\n';
            } else {
                allocateDefaultLightmap(scene, *slot);
                known->second = int16_t(*slot);
            }
        }
        made.slotOf[i] = known->second;
    }
    if (!withoutSlot.empty())
        made.report += "All textures of the scene are in use. Pictures that found no place: " +
                       shortList(withoutSlot) + '\n';
    if (!missing.empty())
        made.report += "Pictures not found beside the model: " + shortList(missing);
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

Result<ModelObjects> loadModelObjects(Scene& scene, const std::string& path) {
    const auto model = readModelByExtension(path);
    if (!model) return model.refusal();
    const std::string folder = folderOf(path);
    const ModelTextureSlots textures = loadModelTextures(scene, *model, {&folder, 1});
    ModelObjects loaded{{}, model->remark + textures.report};
    for (const ModelGroup& group : model->groups) {
        Object& object = loaded.objects.emplace_back(
            duplicateObjectFlipped(createTexturedObject(*model, group, textures)));
        object.attribute = kindExterior;
        object.position = computeVertexCentroid(object);
        centreObjectOnCentroid(object);
    }
    return loaded;
}

void loadModelTextures(RenderDevice& device, LoadedModel& model, const std::string& tag,
                       const std::string& folder, ModelTextureSteps steps) {
    const std::string ownerBefore = std::exchange(device.textureTable.nameTag, tag);
    const RenderSettings settingsBefore = device.settings;
    device.settings.mipChains = 1;
    device.settings.clampTextures = 0;
    model.textureOwnerTag = tag;
    model.whiteTexture = steps.loadTextures ? createPlainTexture(device, 255) : 0;
    if (steps.loadTextures)
        for (ModelTexture& texture : model.textures) createPictureTexture(device, texture, folder);

    // A material without any texture shows its colours on a white one of its own.
    std::vector<int> slotOfMaterial;
    for (const ModelMaterial& material : model.materials) {
        int& slot = slotOfMaterial.emplace_back(model.whiteTexture);
        if (material.texture != noModelEntry)
            slot = model.textures[material.texture].slot;
        else if (steps.setMaterials && material.texture2 == noModelEntry)
            slot = createPlainTexture(device, 255);
        if (steps.setMaterials && slot != model.whiteTexture)
            setMaterialColours(device, slot, material.colours);
    }
    device.settings = settingsBefore;
    device.textureTable.nameTag = ownerBefore;
    if (!steps.assignTextures) return;

    for (ModelGroup& group : model.groups)
        for (ModelFace& face : group.mesh.faces) {
            const ModelMaterial* material = model.materialOf(face);
            if (!material) continue;
            if (steps.loadTextures) face.texture = int16_t(slotOfMaterial[face.material]);
            face.hasAlpha =
                material->texture != noModelEntry && model.textures[material->texture].hasAlpha;
            if (material->texture2 == noModelEntry) continue;
            if (steps.loadTextures)
                face.texture2 = int16_t(model.textures[material->texture2].slot);
            group.usesTexture2 = true;
        }
}

void loadModelGroupTextures(RenderDevice& device, int group, LoadedModel& model,
                            const std::string& folder, ModelTextureSteps steps) {
    loadModelTextures(device, model, "VEK3D_GROUP_" + std::to_string(group), folder, steps);
}

void releaseModelTextures(RenderDevice& device, const LoadedModel& model) {
    if (model.textureOwnerTag.empty()) return; // without a name, all textures would go
    const std::string ownerBefore =
        std::exchange(device.textureTable.nameTag, model.textureOwnerTag);
    releaseAllTextureSlots(device.textureTable);
    device.textureTable.nameTag = ownerBefore;
}

} // namespace korvane
