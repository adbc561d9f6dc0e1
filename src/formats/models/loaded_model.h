// What a model file holds, between its reader or writer and the scene.
//
// A model has y up: its point (x, y, z) is (x, -y, -z) in the scene. A face is seen from the side
// on which its corners run clockwise, and v counts from the top of a picture. Each reader and
// writer converts between this and its own format, and nobody else does.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "animation/keyframes.h"
#include "animation/skeleton.h"
#include "core/matrix4.h"
#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Each is its own inverse.
constexpr Vec3 swapSceneAndModelAxes(Vec3 p) { return {p.x, -p.y, -p.z}; }
constexpr Vec2 flipV(Vec2 uv) { return {uv.x, 1 - uv.y}; }

// For the formats that have z up.
constexpr Vec3 modelFromZUp(Vec3 p) { return {p.x, p.z, -p.y}; }
constexpr Vec3 modelToZUp(Vec3 p) { return {p.x, -p.z, p.y}; }

constexpr int32_t noModelEntry = -1;

struct ModelFace {
    std::array<uint32_t, 3> indices{};
    int32_t material = 0; // a place in `materials`; where there is none, a texture slot
    uint32_t tag = 0;     // faces of different tags are not shaded into one another

    // Slots of a render device, for a program that draws the model without a scene.
    int16_t texture = 0, texture2 = 0;
    bool hasAlpha = false;
};

struct ModelFrame {
    std::string name;
    std::vector<Vec3> positions;
};

// How the bones of a .3d file carry one vertex.
struct ModelVertexSkin {
    struct Influence {
        uint16_t boneId = 0, secondId = 0; // of groups or nodes
        float weight = 0;
        Vec3 offset; // the vertex as this bone sees it
    };
    std::vector<Influence> influences{};
};

struct ModelMesh {
    std::vector<Vec3> positions;
    std::vector<Vec2> uvs; // one for each position
    std::vector<ModelFace> faces;

    // Each of these may be empty.
    std::vector<Vec3> normals;                  // only on the way out
    std::vector<std::array<Vec2, 3>> cornerUvs; // of each face, where they are not the vertices'
    std::vector<uint8_t> bones;                 // of each vertex, in the group's skeleton
    std::vector<ModelFrame> morphFrames;
    std::vector<ModelVertexSkin> skin; // of each vertex; see poseSkinnedMesh
};

struct ModelKey {
    Quaternion rotation;
    Vec3 position;
    int32_t frame = 0;
    bool hasRotation = true, hasPosition = true; // or the file tells only the other
};

// Without a turn and at the origin.
ModelKey& pushModelKey(std::vector<ModelKey>& keys, int32_t frame);

struct NodeTransform {
    Vec3 translation;
    Quaternion rotation;
};

// Bits of a group's `kind`.
constexpr uint32_t groupIsMesh = 1, groupIsBindPosed = 2, groupIsSkinned = 4;

struct ModelGroup {
    std::string name;
    int32_t id = 0;
    int32_t parentId = -1; // 0 is no parent either
    uint32_t kind = groupIsMesh;
    NodeTransform restTransform;
    NodeTransform bindTransform; // about which keys turn it, unless it is a root
    Matrix4 displayMatrix;       // from the mesh to the scene; see poseModelAtRest
    bool usesTexture2 = false;   // a face has a slot for its `texture2`

    ModelMesh mesh;
    std::vector<ModelKey> keys;
    std::optional<Skeleton> skeleton; // in the scene's axes
};

struct ModelMaterial {
    uint32_t id = 0;
    int32_t texture = noModelEntry, texture2 = noModelEntry; // places in `textures`
    std::array<Vec3, 3> colours{{{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}};
};

// As files have them; nothing here goes by them.
struct ModelTextureParams {
    uint32_t width = 8, height = 8, unused[2]{};
    std::array<float, 2> scale{1, 1};
};

struct ModelTexture {
    uint32_t id = 0;
    std::string fileName{}; // empty for the white one
    ModelTextureParams textureParams{};
    int slot = 0; // of a render device, as in ModelFace
    bool hasAlpha = false;
};

// From a reader it has at least one group, every group has faces, all numbers are finite, and the
// corners of faces and the textures of materials lie inside their lists.
struct LoadedModel {
    std::vector<ModelGroup> groups;
    std::vector<ModelMaterial> materials;
    std::vector<ModelTexture> textures;
    std::vector<ModelGroup> nodes;  // cameras, lights and joints: groups without faces
    std::array<uint32_t, 3> info{}; // what a VEK3D file tells of itself

    // Of the textures that a program has made on a render device.
    int whiteTexture = 0;
    std::string textureOwnerTag;

    bool isFrameModel = false; // one figure, of which the user chooses a frame, not a group
    std::string remark;        // for the user: what the reader had to leave out

    // Null for a face without one.
    const ModelMaterial* materialOf(const ModelFace& face) const {
        return size_t(face.material) < materials.size() ? &materials[face.material] : nullptr;
    }
};

// A few bytes can ask for many copies of a mesh. No model needs more vertices than this in all its
// frames, or vertices and faces in all its nodes.
constexpr size_t maxModelElements = size_t(1) << 24;

// Gives each group its `displayMatrix`, from its own rest transform and those of its ancestors.
void poseModelAtRest(LoadedModel& model);

// The last step of every reader: poses the model, parts the groups from the nodes, and checks what
// LoadedModel promises.
Result<LoadedModel> finishModel(LoadedModel model);

// The mesh at its place in the scene, with normals. `useAddedNormalPass` smooths it over the seams
// of its textures too.
Object createObjectFromGroup(const ModelGroup& group, bool useAddedNormalPass = false);

// How a group moves through the scene. Without keys it stands still.
struct GroupMotion {
    Matrix4 displayMatrix; // of the mesh that the keys place
    std::vector<PlacementKey> keys;
};

// Of each of these groups, as poseModelAtFrame shows it, so also of one that only hangs on what
// moves. But nothing repeats: who has fewer keys than others rests at its last one.
std::vector<GroupMotion> motionsOf(const LoadedModel& model,
                                   std::span<const ModelGroup* const> groups);

// --- For programs on the engine. The modeller calls none of these. ---

// The last of that name, nodes included, or null.
const ModelGroup* findModelGroupByName(const LoadedModel& model, std::string_view name);

// As poseModelAtRest, with each group that has keys at the share `t` of the way from one key to the
// next. `frame` counts the keys, over and over; below 1 all are at rest. The keys of a root place
// it in the model. Others turn and move a group, and all that hangs on it, about its bind
// transform.
void poseModelAtFrame(LoadedModel& model, int32_t frame, float t);

// Where the bones of a model carry the vertices of a skinned mesh, in the model's axes. A vertex
// without bones stays.
std::vector<Vec3> poseSkinnedMesh(const LoadedModel& model, const ModelMesh& mesh,
                                  int32_t frame = -1, float t = 0);

} // namespace korvane
