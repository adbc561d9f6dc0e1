// Everything that the modeller edits and the engine shows.
//
//     const auto number = appendObject(theScene.worldObjects, createCube());
//     if (!number) showMessage(number.reason());
//     for (const auto& object : theScene.worldObjects) draw(*object);
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "animation/keyframes.h"
#include "animation/skeleton.h"
#include "core/object.h"
#include "formats/images/texture_slot.h"
#include "modelling/vegetal.h"
#include "render/render_device.h"
#include "render/shared_effects.h"

namespace korvane {

class ShadowBspSet;
struct Light;

// Which small patches of the world objects get smaller lightmaps.
enum class LightmapDownsampling { all, notOfExteriors, none };

constexpr int maxSceneObjects = 2048; // of each list
constexpr int maxSceneVegetals = 2048;
constexpr int newestLightSlots = 2;
constexpr int sceneTextureCount = textureSlots::sceneTextureCount;

constexpr std::array<float, 4> defaultAmbientColor{0.07f, 0.05f, 0.15f, 1};
constexpr std::array<float, 4> defaultAmbientFactors{0.35f, 0.35f, 0.8f, 1};

// `lightmapSize` of new scenes: 8, 16, 32, 64 or 128.
inline int renderAccuracyOption = 16;

struct StoredPlacement {
    Vec3 position, rotation;
    Vec3 scale{1, 1, 1};
};

// What the scene knows about an object. A field that is added here is copied by undo without being
// named again.
struct SceneObjectValues {
    bool visible = true;  // scripts hide objects
    bool animated = true; // the player moves it
    bool selected = false;
    Vec3 viewTint{1, 1, 1}; // its colour in the editor's view as part of the selection
    float viewOpacity = 1;  // there, beside that of its textures

    ObjectKeys animationKeys;

    // Of world objects. Pivot nodes are loose bones that are not yet joined into a skeleton.
    std::optional<Skeleton> skeleton;
    std::vector<BoneNode> boneNodes;
    bool skinned = false; // its frames were converted to bones, so it is to carry a skeleton
    bool hasStoredPositions() const {
        return std::ranges::any_of(storedPositions, &std::optional<StoredPlacement>::has_value);
    }
    bool hasBones() const { return skeleton || !boneNodes.empty(); }

    // Of lit world objects. The part is the mesh that the lit scene draws: cut along the shadows,
    // with the numbers of its lightmaps. With displacement mapping it is tessellated, and the
    // grouped part is what it was before that. Neither changes once made, so copies share them.
    std::shared_ptr<const Object> part, groupedPart;
    std::vector<int32_t> links; // the world objects that it touches or holds, in the order found

    // Of added objects.
    std::array<std::optional<StoredPlacement>, 4> storedPositions;
};

// What the lit scene draws an object from. Each is null until it is built.
struct LitBuffers {
    std::unique_ptr<VertexBufferContainer> render, reflection, lightDirection; // of world objects
    std::unique_ptr<VertexBufferContainer> projectorOverlay, vegetalShadow, inMovingShadow;
    std::unique_ptr<VertexBufferContainer> main, shadow; // of added objects

    // Where it stood when a picture last took its `worldBox` or its cell.
    std::optional<Matrix4> measuredPlacement;
};

// An object with all that the scene knows about it, so that both move and go together. To give it
// another mesh:  static_cast<Object&>(*object) = std::move(mesh);
struct SceneObject : Object, SceneObjectValues {
    explicit SceneObject(Object object) : Object(std::move(object)) {}

    std::unique_ptr<VertexBufferContainer> viewBuffer; // what the editor's view draws
    LitBuffers litBuffers;

    // What both views draw a figure from. Each is null until it is needed.
    struct {
        std::unique_ptr<VertexBufferContainer> mesh, shadow;
    } skinnedBuffers;
};

// Every value of the object. The copy has no buffers and is marked as changed, so that they are
// built anew.
SceneObject copyWholeObject(const SceneObject& source);

// In the order of their numbers, without gaps. An object keeps its address as long as it lives.
using ObjectList = std::vector<std::unique_ptr<SceneObject>>;

// How the scene is lit and shown. A lighting run takes all of it as one value. The modeller changes
// it only by `changeSettings` of editing/edit_objects.h.
struct SceneSettings {
    bool bumpMapping = true;
    bool bumpShadedTextures = true;
    bool displacementMapping = false;

    // Colours are R, G, B, A.
    std::array<float, 4> ambientColor = defaultAmbientColor;
    std::array<float, 4> ambientFactors = defaultAmbientFactors;
    std::array<float, 4> dayLightColor{1, 1, 0.9f, 0};
    Vec3 dayLightDirection = normalizeVec3({1.2f, 1, -1.3f}); // the way the light goes
    std::array<float, 4> lightColor{1, 0.85f, 0.3f, 0};       // of new lights

    float lightRadius = 12;  // how far lamps reach; files do not keep it
    int viewDisplayMode = 0; // strength of the glow, 0 to 3
    int lightmapSize = 16;
    bool shadowsInLightmap = false;
    bool treeShadows = true; // of the whole plant; else of its leaves only
    bool highPrecision = false;

    // For programs on the engine, the modeller leaves them alone: how the lightmaps are computed.
    float lightAttenuationFactor = 1; // multiplies the attenuation of every point light
    bool singleLightSlot = false;     // each object takes only the first of its lights
    LightmapDownsampling lightmapDownsampling = LightmapDownsampling::all;
    bool vegetalShadowsInLightmap = false; // of the day light, under BSP shadows, made uneven

    bool operator==(const SceneSettings&) const = default;
};

struct Scene : SceneSettings {
    Scene();
    ~Scene();
    Scene(Scene&&) noexcept;
    Scene& operator=(Scene&&) noexcept;

    SceneSettings& settings() { return *this; }
    const SceneSettings& settings() const { return *this; }

    RenderDevice* renderDevice = &theRenderDevice; // has its textures and lightmaps

    ObjectList worldObjects, addedObjects;
    int worldObjectCount() const { return static_cast<int>(worldObjects.size()); }
    int addedObjectCount() const { return static_cast<int>(addedObjects.size()); }
    std::vector<Light> lights; // core/light.h
    int lightCount() const;
    std::vector<Vegetal> vegetals;
    std::array<VertexBufferContainer, 4> vegetalEffects; // made by the first plant that needs them
    SharedEffects sharedEffects;

    // Bump map i belongs to texture i; it has one byte, the height, for each texel.
    std::array<TextureSlot, sceneTextureCount> textureSlots, bumpMapSlots;

    std::shared_ptr<const ShadowBspSet> dayLightState; // its shadows; null until they are asked for

    bool lightingComputed = false;  // the parts and the atlas hold a lighting of this scene
    std::array<int, 3> litCounts{}; // the world objects, added objects and lights that it had then
    int lightSlotsVersion = newestLightSlots; // by which rules that lighting has chosen its lamps
    bool lightingShown = false;  // with lights and shadows instead of the editor's colours
    std::vector<int> noiseTable; // of `vegetalShadowsInLightmap`; see createNoiseTable

    SceneAnimation animation;

    std::string sceneComment;
    std::string sceneScript;
    std::array<int32_t, 16> scriptParameterWords{}; // 0 to 3 are PARAMETER1 to PARAMETER4
};

inline Scene theScene;

// What is appended, or why there is no room. In a scene that is lit already, an added object is
// drawn after buildAddedObjectRenderData (lighting/render_data.h), a world object after lightScene.
Result<void> checkRoomForObject(const ObjectList& list, size_t count = 1);
Result<int> appendObject(ObjectList& list, Object object);

// Refused is a mesh with a corner farther out than files keep one.
Result<void> checkReach(const Object& object);

void clearObjects(Scene& scene, ObjectList& list);

// What a number has become when `last` has taken the place of `removed`; -1 for that one.
inline int numberAfterRemoval(int number, int removed, int last) {
    return number == removed ? -1 : number == last ? removed : number;
}

// Null for a number that names none.
inline SceneObject* findObject(const ObjectList& list, int number) {
    return number >= 0 && number < static_cast<int>(list.size()) ? list[number].get() : nullptr;
}

// All are drawn from new buffers.
void flagAllObjectsChanged(Scene& scene);

} // namespace korvane
