// Everything that the modeller edits and the engine shows.
//
//     const auto number = appendObject(theScene.worldObjects, createCube());
//     if (!number) showMessage(number.reason());
//     for (const auto& object : theScene.worldObjects) draw(*object);
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/object.h"
#include "core/vertex_face_pool.h"
#include "formats/images/texture_slot.h"
#include "modelling/vegetal.h"
#include "render/render_device.h"

namespace korvane {

constexpr int maxSceneObjects = 2048; // of each list
constexpr int sceneTextureCount = textureSlots::sceneTextureCount;

constexpr std::array<float, 4> defaultAmbientColor{0.07f, 0.05f, 0.15f, 1};

// `lightmapSize` of new scenes: 8, 16, 32, 64 or 128.
inline int renderAccuracyOption = 16;

struct StoredPlacement {
    Vec3 position, rotation;
    Vec3 scale{1, 1, 1};
};

// An object with all that the scene knows about it, so that both move and go together. To give it
// another mesh:  static_cast<Object&>(*object) = std::move(mesh);
struct SceneObject : Object {
    explicit SceneObject(Object object) : Object(std::move(object)) {}

    bool visible = true;  // scripts hide objects
    bool animated = true; // the player moves it
    bool selected = false;

    // What the editor's view draws, and the colour that it has there as part of the selection.
    std::unique_ptr<VertexBufferContainer> viewBuffer;
    Vec3 viewTint{1, 1, 1};

    // Of added objects.
    uint8_t propKind = 0; // 0 box, 1 to 3 cylinder along x, y, z, 4 sphere, 5 mesh, 6 full mesh
    std::array<std::optional<StoredPlacement>, 4> storedPositions;
};

// In the order of their numbers, without gaps. An object keeps its address as long as it lives.
using ObjectList = std::vector<std::unique_ptr<SceneObject>>;

struct Scene {
    RenderDevice* renderDevice = &theRenderDevice; // has the lights

    ObjectList worldObjects, addedObjects;
    int worldObjectCount() const { return static_cast<int>(worldObjects.size()); }
    int addedObjectCount() const { return static_cast<int>(addedObjects.size()); }
    std::vector<Vegetal> vegetals;
    std::array<VertexBufferContainer, 4> vegetalEffects; // made by the first plant that needs them

    // Bump map i belongs to texture i; it has one byte, the height, for each texel.
    std::array<TextureSlot, sceneTextureCount> textureSlots, bumpMapSlots;
    bool bumpMapping = true;
    bool bumpShadedTextures = true;
    bool displacementMapping = false;

    // Colours are R, G, B, A.
    std::array<float, 4> ambientColor = defaultAmbientColor;
    std::array<float, 4> ambientBaseColor = defaultAmbientColor;
    std::array<float, 4> ambientFactors{0.35f, 0.35f, 0.8f, 1};
    std::array<float, 4> dayLightColor{1, 1, 0.9f, 0};
    Vec3 dayLightDirection = normalizeVec3({1.2f, 1, -1.3f});
    std::array<float, 4> lightColor{1, 0.85f, 0.3f, 0}; // of new lights

    bool lightingShown = false; // with lights and shadows instead of the editor's colours
    int viewDisplayMode = 0;    // strength of the glow, 0 to 3
    int lightmapSize = 16;
    bool shadowsInLightmap = false;
    int treeShadows = 666; // 0 leaves only, 1 full, 666 not chosen, which counts as full
    bool highPrecision = false;

    std::string sceneComment;
    std::string sceneScript;
    std::string pendingPostLoadText; // macro lines of the scene file
    Bytes sceneUserBlock;            // kept in the scene file for the save dialog

    VertexFacePool workPool; // of the lighting
};

inline Scene theScene;

// What is appended, or why there is no room.
Result<void> checkRoomForObject(const ObjectList& list);
Result<int> appendObject(ObjectList& list, Object object);

// The last object takes the number of the one that goes. What names world objects by number
// follows; the selection is up to the caller.
std::unique_ptr<SceneObject> removeObject(Scene& scene, ObjectList& list, int number);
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
