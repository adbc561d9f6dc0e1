#include "formats/models/loaded_model.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <unordered_map>

#include "animation/skin.h"
#include "core/matrix_builders.h"
#include "core/mesh_limits.h"
#include "core/normals.h"

namespace korvane {
namespace {

constexpr size_t deepestLevel = 64;

bool isSound(float value) { return std::abs(value) <= largestCoordinate; }
bool isSound(Vec2 p) { return isSound(p.x) && isSound(p.y); }
bool isSound(Vec3 p) { return isSound(p.x) && isSound(p.y) && isSound(p.z); }
bool isSound(Quaternion q) { return isSound(q.w) && isSound(Vec3{q.x, q.y, q.z}); }
bool isSound(const ModelKey& key) { return isSound(key.rotation) && isSound(key.position); }
bool isSound(const ModelFrame& frame);
bool isSound(const BoneNode& bone);
bool isSound(const std::array<Vec2, 3>& corners);

template <class Values>
bool areSound(const Values& values) {
    return std::ranges::all_of(values, [](const auto& value) { return isSound(value); });
}

bool isSound(const ModelFrame& frame) { return areSound(frame.positions); }
bool isSound(const BoneNode& bone) { return isSound(bone.position) && areSound(bone.rotationKeys); }
bool isSound(const std::array<Vec2, 3>& corners) { return areSound(corners); }

Result<void> checkGroup(const ModelGroup& group) {
    const ModelMesh& mesh = group.mesh;
    for (const ModelFace& face : mesh.faces)
        if (std::ranges::max(face.indices) >= mesh.positions.size())
            return refused("a face names a vertex that does not exist");
    if (areSound(mesh.positions) && areSound(mesh.uvs) && areSound(mesh.cornerUvs) &&
        areSound(mesh.morphFrames) && areSound(group.displayMatrix.m) && areSound(group.keys) &&
        (!group.skeleton || areSound(group.skeleton->bones)))
        return {};
    return refused("a coordinate is no number, or is far too large");
}

// The modeller needs none of these: what is no number is left out.
void tidyExtras(LoadedModel& model) {
    for (auto* list : {&model.groups, &model.nodes})
        for (ModelGroup& group : *list) {
            const auto& [translation, rotation] = group.bindTransform;
            if (!isSound(translation) || !isSound(rotation)) group.bindTransform = {};
            for (ModelVertexSkin& vertex : group.mesh.skin)
                std::erase_if(vertex.influences, [](const auto& influence) {
                    return !isSound(influence.offset) || !isSound(influence.weight);
                });
        }
    for (ModelMaterial& material : model.materials)
        if (!areSound(material.colours)) material.colours = ModelMaterial().colours;
}

// Names go into lists and into lines of macros, where they stand in parentheses.
void tidyName(std::string& name) {
    std::ranges::replace_if(
        name, [](char letter) { return uint8_t(letter) < ' '; }, ' ');
    int depth = 0;
    for (const char letter : name)
        if (depth >= 0) depth += (letter == '(') - (letter == ')');
    if (depth == 0) return;
    std::ranges::replace(name, '(', '[');
    std::ranges::replace(name, ')', ']');
}

Matrix4 matrixOf(const NodeTransform& transform) {
    Matrix4 matrix;
    applyQuaternionToMatrix4(matrix, transform.rotation);
    translateMatrix4(matrix, transform.translation);
    return matrix;
}

// The left one acts first, as with matrices.
NodeTransform operator*(const NodeTransform& first, const NodeTransform& second) {
    return {transformPointMatrix4(first.translation, matrixOf(second)),
            multiplyQuaternion(second.rotation, first.rotation)};
}

NodeTransform inverse(const NodeTransform& transform) {
    const auto [w, x, y, z] = transform.rotation;
    return NodeTransform{-transform.translation, {}} * NodeTransform{{}, {w, -x, -y, -z}};
}

bool isRoot(const ModelGroup& group) { return group.parentId == 0 || group.parentId == -1; }

using GroupsById = std::unordered_map<int32_t, const ModelGroup*>;

// A node and all that it hangs on, from below. A parent that the file lacks counts as a root at the
// origin. Nothing when the parents form a loop.
std::vector<const ModelGroup*> lineage(const ModelGroup& group, const GroupsById& groups) {
    std::vector<const ModelGroup*> nodes{&group};
    while (nodes.size() <= deepestLevel) {
        const auto parent = groups.find(nodes.back()->parentId);
        if (isRoot(*nodes.back()) || parent == groups.end()) return nodes;
        nodes.push_back(parent->second);
    }
    return {};
}

bool isBindPosed(const ModelGroup& node) { return !isRoot(node) && node.kind & groupIsBindPosed; }

NodeTransform worldRestTransform(const ModelGroup& group, const GroupsById& groups) {
    NodeTransform transform;
    for (const ModelGroup* node : lineage(group, groups)) {
        if (isBindPosed(*node)) break;
        transform = transform * node->restTransform;
    }
    return transform;
}

constexpr int32_t atRest = -1;

struct PoseTime {
    int32_t frame = atRest;
    float t = 0;          // the share of the next frame
    bool repeats = false; // else who has fewer keys rests at its last one
};

// The keys of a root take the place of its rest, but for what they do not tell.
NodeTransform keyOf(const ModelGroup& node, size_t number) {
    const ModelKey& key = node.keys[number];
    const bool keepsRest = isRoot(node);
    return {keepsRest && !key.hasPosition ? node.restTransform.translation : key.position,
            keepsRest && !key.hasRotation ? node.restTransform.rotation : key.rotation};
}

// What its keys change in the place of a node, and of all that hangs on it.
NodeTransform keyTransform(const ModelGroup& node, PoseTime time) {
    const size_t count = node.keys.size();
    if (time.frame == atRest || count == 0) return {};
    const auto keyAt = [&](size_t number) {
        return keyOf(node, time.repeats ? number % count : std::min(number, count - 1));
    };
    const NodeTransform from = keyAt(size_t(time.frame)), to = keyAt(size_t(time.frame) + 1);
    const NodeTransform key{from.translation + (to.translation - from.translation) * time.t,
                            slerpQuaternion(from.rotation, to.rotation, time.t)};
    if (isRoot(node)) return inverse(node.restTransform) * key;
    const NodeTransform bind{node.bindTransform.translation, node.kind & groupIsBindPosed
                                                                 ? node.bindTransform.rotation
                                                                 : Quaternion()};
    return inverse(bind) * key * bind;
}

// Each bone acts in the space of the one above it; the first one carries nothing at rest.
NodeTransform worldPoseTransform(const ModelGroup& bone, const GroupsById& groups, PoseTime time) {
    NodeTransform transform;
    for (const ModelGroup* node : lineage(bone, groups)) {
        if (!isRoot(*node) && !isBindPosed(*node))
            transform = transform * worldRestTransform(*node, groups);
        transform = transform * keyTransform(*node, time);
    }
    return transform;
}

// From the mesh into the model. A skinned mesh stands where it was modelled, wherever its node is.
NodeTransform worldTransform(const ModelGroup& group, const GroupsById& groups, PoseTime time) {
    if (group.kind & groupIsSkinned) return {};
    NodeTransform transform = worldRestTransform(group, groups);
    for (const ModelGroup* node : lineage(group, groups))
        transform = transform * keyTransform(*node, time);
    return transform;
}

PlacementKey inSceneAxes(const NodeTransform& transform) {
    const auto [w, x, y, z] = transform.rotation;
    const Vec3 axis = swapSceneAndModelAxes({x, y, z});
    return {swapSceneAndModelAxes(transform.translation), {}, {w, axis.x, axis.y, axis.z}};
}

GroupsById groupsById(const LoadedModel& model) {
    GroupsById groups;
    for (const auto* list : {&model.groups, &model.nodes})
        for (const ModelGroup& group : *list) groups.emplace(group.id, &group);
    return groups;
}

PoseTime poseTime(int32_t frame, float t) { return {frame < 1 ? atRest : frame, t, true}; }

} // namespace

ModelKey& pushModelKey(std::vector<ModelKey>& keys, int32_t frame) {
    return keys.emplace_back(ModelKey{{}, {}, frame});
}

void poseModelAtRest(LoadedModel& model) { poseModelAtFrame(model, -1, 0); }

void poseModelAtFrame(LoadedModel& model, int32_t frame, float t) {
    const GroupsById groups = groupsById(model);
    const PoseTime time = poseTime(frame, t);
    for (ModelGroup& group : model.groups)
        group.displayMatrix =
            setMatrix4NegatedYZColumns(matrixOf(worldTransform(group, groups, time)));
}

std::vector<GroupMotion> motionsOf(const LoadedModel& model,
                                   std::span<const ModelGroup* const> chosen) {
    const GroupsById groups = groupsById(model);
    std::vector<GroupMotion> motions;
    for (const ModelGroup* group : chosen) {
        auto& [displayMatrix, keys] = motions.emplace_back(GroupMotion{group->displayMatrix, {}});
        size_t count = 0;
        if (!(group->kind & groupIsSkinned))
            for (const ModelGroup* node : lineage(*group, groups))
                count = std::max(count, node->keys.size());
        if (count == 0) continue;

        // At its first key an object is to stand without a turn, as all others do.
        const NodeTransform turn{{}, worldTransform(*group, groups, {0}).rotation};
        displayMatrix = setMatrix4NegatedYZColumns(matrixOf(turn));
        for (int k = 0; k < int(std::min<size_t>(count, maxKeyCount + 1)); ++k) {
            const NodeTransform placed = worldTransform(*group, groups, {k});
            keys.push_back(inSceneAxes(placed.rotation == turn.rotation
                                           ? NodeTransform{placed.translation, {}}
                                           : inverse(turn) * placed));
        }
    }
    return motions;
}

std::vector<Vec3> poseSkinnedMesh(const LoadedModel& model, const ModelMesh& mesh, int32_t frame,
                                  float t) {
    const GroupsById groups = groupsById(model);
    const PoseTime time = poseTime(frame, t);
    std::unordered_map<int32_t, Matrix4> poses;
    const auto poseOf = [&](int32_t id) -> const Matrix4& {
        const auto [entry, isNew] = poses.emplace(id, Matrix4());
        if (const auto bone = groups.find(id); isNew && bone != groups.end())
            entry->second = matrixOf(worldPoseTransform(*bone->second, groups, time));
        return entry->second;
    };
    std::vector<Vec3> posed = mesh.positions;
    for (size_t i = 0; i < std::min(posed.size(), mesh.skin.size()); ++i) {
        Vec3 sum;
        float weights = 0;
        for (const auto& influence : mesh.skin[i].influences) {
            sum += transformPointMatrix4(influence.offset, poseOf(influence.boneId)) *
                   influence.weight;
            weights += influence.weight;
        }
        if (weights > 0) posed[i] = sum / weights;
    }
    return posed;
}

Result<LoadedModel> finishModel(LoadedModel model) {
    poseModelAtRest(model);
    const auto isNode = [](const ModelGroup& group) { return group.mesh.faces.empty(); };
    std::ranges::copy_if(model.groups, std::back_inserter(model.nodes), isNode);
    std::erase_if(model.groups, isNode);
    std::erase_if(model.nodes, [](const ModelGroup& node) { return !checkGroup(node); });
    if (model.groups.empty()) return refused("the file holds no mesh");
    for (ModelGroup& group : model.groups) {
        group.mesh.uvs.resize(group.mesh.positions.size());
        tidyName(group.name);
        if (const auto checked = checkGroup(group); !checked) return checked.refusal();
    }
    tidyExtras(model);
    for (ModelMaterial& material : model.materials)
        for (int32_t* texture : {&material.texture, &material.texture2})
            if (size_t(*texture) >= model.textures.size()) *texture = noModelEntry;
    return model;
}

Object createObjectFromGroup(const ModelGroup& group, bool useAddedNormalPass) {
    const ModelMesh& mesh = group.mesh;
    const auto placed = [&](Vec3 p) { return transformPointMatrix4(p, group.displayMatrix); };
    Object object;
    object.name = group.name;
    object.envMapping = group.usesTexture2;

    object.faces.resize(mesh.faces.size());
    for (size_t i = 0; i < mesh.faces.size(); ++i) {
        Face& face = object.faces[i];
        face.indices = mesh.faces[i].indices;
        face.tag = mesh.faces[i].tag;
        face.texture = mesh.faces[i].texture;
        face.texture2 = mesh.faces[i].texture2;
        face.selectMark = mesh.faces[i].hasAlpha;
        for (int k = 0; k < 3; ++k)
            face.cornerUv[k] =
                mesh.cornerUvs.empty() ? mesh.uvs[face.indices[k]] : mesh.cornerUvs[i][k];
    }

    object.vertices.resize(mesh.positions.size());
    for (const ModelFrame& frame : mesh.morphFrames) {
        MorphFrame& made = object.morphFrames.emplace_back(MorphFrame{frame.name, {}});
        made.vertices.reserve(frame.positions.size());
        for (const Vec3 position : frame.positions) made.vertices.push_back({placed(position), {}});
    }
    if (!mesh.morphFrames.empty()) computeFrameNormals(object); // moves the vertices, so first

    for (size_t i = 0; i < mesh.positions.size(); ++i) {
        Vertex& vertex = object.vertices[i];
        vertex.localPosition = placed(mesh.positions[i]);
        vertex.uv = mesh.uvs[i];
        if (mesh.bones.empty()) continue;
        vertex.boneWeights[0] = 1;
        vertex.boneIndices[0] = boneByte(mesh.bones[i]);
    }
    (useAddedNormalPass ? smoothNormalsPerTag : computeNormalsPerTag)(object);
    for (Face& face : object.faces) face.tag = 0; // in the scene, a tag selects
    return object;
}

const ModelGroup* findModelGroupByName(const LoadedModel& model, std::string_view name) {
    const ModelGroup* found = nullptr;
    for (const auto* list : {&model.groups, &model.nodes})
        for (const ModelGroup& group : *list)
            if (group.name == name) found = &group;
    return found;
}

} // namespace korvane
