#include "formats/models/export_model.h"

#include <algorithm>
#include <utility>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "formats/models/model_formats.h"
#include "platform/files.h"

namespace korvane {
namespace {

// What a format wants beyond the axes, which its writer turns.
enum Wish : uint32_t {
    // Other programs know one visible side, so the faces of bodies are turned to show the same as
    // those of rooms. Our own formats store the corners as they are.
    oneVisibleSide = 1,
    invertedV = 2, // unless the user keeps it
    withNormals = 4,
    withFrames = 8,
    withTextureNames = 16,
    ownNames = 32, // of the objects, in place of their numbers
};

struct FormatRow {
    Bytes (*write)(const LoadedModel&);
    uint32_t wishes;
};

// In the order of ModelFormat.
constexpr FormatRow formatRows[] = {
    {writeVek3dModel, invertedV | withFrames | withTextureNames},
    {write3dsAsciiFile, oneVisibleSide},
    {write3dsFile, oneVisibleSide},
    {writePcbFile, invertedV | ownNames},
    {writeXTextFile, oneVisibleSide | withNormals},
};

const FormatRow& rowOf(ModelFormat format) { return formatRows[size_t(format)]; }

ModelMesh meshOf(const Object& object, const Matrix4& matrix, bool isBody, uint32_t wishes) {
    const Matrix4 turn = setMatrix4NegatedYZColumns(matrix);
    const auto placed = [&](Vec3 p) { return transformPointMatrix4(p, turn); };
    const auto turned = [&](Vec3 v) { return transformDirectionMatrix4(v, turn); };
    const bool reversed = isBody && (wishes & oneVisibleSide);

    ModelMesh mesh;
    mesh.positions.reserve(object.vertices.size());
    mesh.uvs.reserve(object.vertices.size());
    for (const Vertex& vertex : object.vertices) {
        mesh.positions.push_back(placed(vertex.localPosition));
        mesh.uvs.push_back(wishes & invertedV ? flipV(vertex.uv) : vertex.uv);
        if (wishes & withNormals) // those between the corners of a split face are shorter
            mesh.normals.push_back(
                turned(normalizeVec3(reversed ? -vertex.normal : vertex.normal)));
    }
    mesh.faces.reserve(object.faces.size());
    for (const Face& face : object.faces) {
        ModelFace& made = mesh.faces.emplace_back(ModelFace{face.indices, face.texture});
        if (reversed) std::swap(made.indices[1], made.indices[2]);
    }
    if (wishes & withFrames)
        for (const MorphFrame& frame : object.morphFrames) {
            ModelFrame& made = mesh.morphFrames.emplace_back(ModelFrame{frame.name, {}});
            for (const MorphVertex& vertex : frame.vertices)
                made.positions.push_back(placed(vertex.position));
        }
    return mesh;
}

// One texture and one material for each slot in use; faces then name these in place of slots.
void addTextureNames(std::span<const TextureSlot> slots, LoadedModel& model) {
    std::vector<int32_t> placeOfSlot(slots.size(), noModelEntry);
    for (uint32_t slot = 0; slot < slots.size(); ++slot) {
        if (!slots[slot].used) continue;
        placeOfSlot[slot] = int32_t(model.textures.size());
        model.textures.push_back({slot, slots[slot].fileName});
        model.materials.push_back({slot, placeOfSlot[slot]});
    }
    for (ModelGroup& group : model.groups)
        for (ModelFace& face : group.mesh.faces)
            face.material =
                size_t(face.material) < slots.size() ? placeOfSlot[face.material] : noModelEntry;
}

} // namespace

bool storesTextureNames(ModelFormat format) { return rowOf(format).wishes & withTextureNames; }
bool invertsMapping(ModelFormat format) { return rowOf(format).wishes & invertedV; }

LoadedModel prepareExportModel(const ModelExportSource& source, ModelFormat format,
                               const ModelExportOptions& options) {
    uint32_t wishes = rowOf(format).wishes;
    if (options.keepMappingV) wishes &= ~invertedV;

    LoadedModel model;
    for (const bool added : {false, true}) {
        const auto& objects = added ? source.addedObjects : source.worldObjects;
        for (size_t number = 0; number < objects.size(); ++number) {
            const Object& object = *objects[number];
            if (object.faces.empty()) continue;
            ModelGroup& group = model.groups.emplace_back();
            group.id = int32_t(model.groups.size() - 1);
            group.name = (added ? "WOA n\xB0" : "OBJECT n\xB0") + std::to_string(number);
            if (wishes & ownNames) group.name = object.name;
            // A thing that has fallen over has its turn in its matrices.
            const Placement placement = added ? currentPlacement(object) : composePlacement(object);
            group.restTransform.translation =
                swapSceneAndModelAxes(transformPointMatrix4({}, placement.positions));
            group.mesh = meshOf(object, placement.normals,
                                !added && object.attribute != kindInterior, wishes);
        }
    }
    if (options.exportTextureNames && storesTextureNames(format))
        addTextureNames(source.textureSlots, model);
    return model;
}

Bytes writeModel(const LoadedModel& model, ModelFormat format) {
    return rowOf(format).write(model);
}

Result<void> exportModelFile(const std::string& path, const ModelExportSource& source,
                             ModelFormat format, const ModelExportOptions& options) {
    const LoadedModel exportModel = prepareExportModel(source, format, options);
    if (exportModel.groups.empty()) return refused(path + ": the scene has no faces to export.");
    return writeFile(path, writeModel(exportModel, format));
}

ModelGroup& addModelGroupFromObject(LoadedModel& model, int32_t id, std::string name,
                                    const Object& mesh, const Matrix4& matrix, ModelFormat format) {
    auto group = std::ranges::find(model.groups, id, &ModelGroup::id);
    if (group == model.groups.end()) group = model.groups.emplace(group);
    *group = {};
    group->name = std::move(name);
    group->id = id;
    group->parentId = 0;
    group->mesh = meshOf(mesh, matrix, false, rowOf(format).wishes);
    return *group;
}

} // namespace korvane
