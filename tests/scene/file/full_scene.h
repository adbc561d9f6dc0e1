// A scene that holds one of everything that a file can keep.
#pragma once

#include <algorithm>

#include "../scene_test.h"
#include "core/light.h"
#include "core/object_kinds.h"
#include "modelling/primitives.h"
#include "render/lights.h"
#include "scene/file/scene_file.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {

inline SceneObject& addBox(ObjectList& list, const std::string& name, Vec3 position) {
    Object box = buildTexturedBoxMesh(2, 3, 100);
    box.name = name;
    box.position = position;
    box.rotation = {10, 20, 30};
    return *list[*appendObject(list, std::move(box))];
}

inline void addFrames(Object& object) {
    for (const float size : {1.0f, 2.0f}) {
        object.morphFrames.emplace_back();
        for (const Vertex& vertex : object.vertices)
            object.morphFrames.back().vertices.push_back({vertex.localPosition * size, {}});
    }
}

inline void addCheckeredTexture(int number, uint32_t side) {
    PixelImage image;
    image.width = image.height = side;
    image.hasAlpha = true;
    for (uint32_t i = 0; i < side * side; ++i)
        image.pixels.insert(image.pixels.end(),
                            {uint8_t((i + i / side) % 2 * 255), uint8_t(i), 9, 200});
    TextureSlot& slot = theScene.textureSlots[number];
    slot.used = true;
    slot.opacity = 100;
    storePicture(slot, image);
    ASSERT_TRUE(decodePicture(slot));
}

inline void addWorldObjects() {
    SceneObject& room = addBox(theScene.worldObjects, "ROOM", {1000, -2, 3});
    room.attribute = kindExterior;
    room.reflectionFlag = room.planeCount = 1;
    room.planes[0] = {0, 1, 0, 4};
    room.faces[1].texture = -1;
    room.faces[2].texture = 3;
    room.faces[2].selectMark = 1;

    SceneObject& figure = addBox(theScene.worldObjects, "FIGURE", {});
    figure.skeleton.emplace().bones.resize(2);
    figure.skeleton->bones[0].children = {1};
    figure.skeleton->bones[1].rotationKeys[127] = {0, 1, 0, 0};
    figure.vertices[5].boneIndices = {4, 0, 0, 0};
    figure.vertices[5].boneWeights = {0.75f, 0.25f, 0, 0};

    SceneObject& puppet = addBox(theScene.worldObjects, "PUPPET", {0, 5, 0});
    puppet.boneNodes.resize(2);
    puppet.boneNodes[1].position = {1, 2, 3};
    puppet.boneNodes[1].children = {0};
    addFrames(puppet);
}

inline void addAddedObjects() {
    SceneObject& crate = addBox(theScene.addedObjects, "CRATE", {7, 8, 9});
    crate.propKind = propFullMesh;
    crate.storedPositions[2] = StoredPlacement{{1, 2, 3}, {4, 5, 6}};
    crate.envMapping = 1;
    crate.faces[0].texture2 = 130;
    crate.faces[1].selectMark = 1;
    crate.vertices[2].normal = {0, -1, 0};
    addFrames(addBox(theScene.addedObjects, "FLAG", {}));
}

// One cell of half size for the first object, each of its lightmaps in a grey of its own.
inline void addLighting() {
    LightmapAtlas& atlas = theRenderDevice.lightmapAtlas;
    for (uint8_t i = 0; i < 8; ++i)
        setLightmapEntryPixelsRGB(atlas, *allocateLightmapCell(atlas, 2),
                                  Bytes(8 * 8 * 3, 100 + i));
    Object part = duplicateObject(*theScene.worldObjects[0]);
    for (Face& face : part.faces) {
        face.tag = 7;
        face.lightmap = 15;
        face.lightmapCell = 9;
    }
    part.vertices[0].lightmapUv = {0.25f, 0.5f};
    atlas.restEntries[9] = 14;
    theScene.worldObjects[0]->part = std::make_shared<const Object>(std::move(part));
    theScene.lightingComputed = theScene.lightingShown = true;
}

inline void fillScene() {
    addWorldObjects();
    addAddedObjects();
    addLighting();
    theScene.lights.push_back({{1, 2, 3}, {1, 0.5f, 0}, 0.25f, 40});
    theScene.vegetals.resize(2);
    for (Vegetal& plant : theScene.vegetals) plant.params.depth = plant.params.leafLevel = 1;
    theScene.vegetals[1].position = {4, 0, 4};

    addCheckeredTexture(3, 8);
    theScene.textureSlots[3].overglowMode = 3;
    theScene.textureSlots[3].overglowFactors = 0x123;
    theScene.textureSlots[3].role = 2;
    theScene.bumpMapSlots[3] = flatBumpMap(8, 8);
    theScene.bumpMapSlots[3].pixels[9] = 77;
    addCheckeredTexture(127, 32);
    theScene.textureSlots[127].scriptText = "FORMAT (32,32)\nEND\n";
    theScene.textureSlots[127].scriptFile = {'T', 'X'};

    theScene.animation = {
        .keyCount = 2, .currentKey = 1, .speed = 40, .cameraStart = {}, .cameraKeys = {}};
    theScene.animation.keyStored[1] = 1;
    theScene.addedObjects[0]->animationKeys = restingKeys({7, 8, 9}, {}, 2);
    theScene.addedObjects[0]->animationKeys.keys[2].orientation = {0, 0, 1, 0};
    theScene.sceneComment = "For\xEAt";
    theScene.sceneScript = "OPEN {}";
    theScene.scriptParameterWords[3] = -5;
    theScene.treeShadows = false;
    theScene.highPrecision = true;
    theScene.ambientColor = {0.1f, 0.2f, 0.3f, 1};
    theScene.viewDisplayMode = 2;
}

inline Bytes saved(const SaveOptions& options = {.saveLighting = true}) {
    auto encoded = encodeSceneFile(theScene, options);
    EXPECT_TRUE(encoded) << encoded.reason();
    return encoded ? std::move(encoded->bytes) : Bytes();
}

inline Result<LoadedScene> open(ByteView bytes, const LoadOptions& options = {}) {
    auto file = decodeSceneFile(bytes, options);
    if (!file) return file.refusal();
    return installSceneFile(theScene, *std::move(file));
}

struct FullScene : SceneTest {
    void SetUp() override {
        SceneTest::SetUp();
        fillScene();
    }

    // As after a new start of the program.
    LoadedScene reopen(ByteView bytes) {
        endWorld();
        openWorld();
        auto loaded = open(bytes);
        if (!loaded) throw std::runtime_error(loaded.reason());
        return *loaded;
    }
};

} // namespace korvane
