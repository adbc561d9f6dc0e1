// What the sample scenes are put together with. The y axis points down: what stands on the ground
// has a negative y.
#pragma once

#include <cstdio>
#include <cstdlib>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "modelling/texture_mapping.h"
#include "must.h"
#include "platform/files.h"
#include "scene/bump_maps.h"
#include "scene/texture_loading.h"

namespace korvane {

// With its relief, where there is one beside the picture.
inline int texture(const std::string& name) {
    const int slot = must(loadTextureFile(theScene, "textures/" + name + ".png"));
    if (auto heights = loadBumpMapFile("textures/" + name + ".raw"))
        must(setBumpMap(theScene, slot, *std::move(heights)));
    return slot;
}

inline Object turned(Object object) {
    flipObjectFaces(object, true);
    return object;
}

inline Object repeated(Object object, float u, float v) {
    scaleVertexUVs(object, u, v);
    return object;
}

inline Object column(float height, float radius, int sides, float u, float v) {
    Object object = must(buildCylinderMesh(height, radius, sides));
    applyCylindricalMapping(object);
    return repeated(std::move(object), u, v);
}

// The view turns around the last one, and shows it in red.
inline void place(const char* name, Object object, WorldKind kind, int slot, Vec3 position,
                  Vec3 rotation = {}) {
    resetObjectTagsAndTextures(object);
    setAllFacesTexture(object, slot);
    object.name = name;
    object.attribute = kind;
    object.position = position;
    object.rotation = rotation;
    must(appendObject(theScene.worldObjects, std::move(object)));
}

inline void add(const char* name, Object object, PropKind shape, int slot, Vec3 position) {
    resetObjectTagsAndTextures(object);
    setAllFacesTexture(object, slot);
    object.name = name;
    object.position = position;
    theScene.addedObjects[must(appendObject(theScene.addedObjects, std::move(object)))]->propKind =
        shape;
}

// A play does not show it.
inline void placeForCamera(Vec3 position) {
    add("TAG", buildScriptBoxMesh(0.2f, 0.2f, 0.2f), propBox, 0, position);
}

inline Object ball(float radius) { return turned(must(buildUvSphereMesh(radius, 12))); }

inline void lightUp() {
    theScene.dayLightColor = {0.8f, 0.74f, 0.62f, 0};
    theScene.dayLightDirection = normalizeVec3({0.75f, 0.8f, -0.95f});
    theScene.ambientColor = {0.25f, 0.26f, 0.34f, 1};
    must(lightScene(theScene));
    theScene.lightingShown = true;
}

// LOOP runs only in a scene that has keys.
inline void makeGame(const std::string& script) {
    const Bytes text = must(readFile("games/" + script));
    theScene.sceneScript.clear();
    for (const char c : text) theScene.sceneScript += c == '\n' ? "\r\n" : std::string(1, c);
    theScene.scriptParameterWords[1] = textureSlots::halo;
    must(runUndoable("keys", [] { return allocateAnimationKeys(1); }));
    freeUndoSlots();
}

// sample_furniture.cpp. The picture and the model file are written into the current folder.
enum class Furniture { bench, fence, table, barrel, crate, trough };
void writeFurniturePicture();
int furnitureTexture();
void furnish(Furniture which, int slot, Vec3 foot, WorldKind kind = kindExterior);
void buildFurniture();

// sample_level.cpp
void buildLevel();

// sample_walker.cpp
void placeFigure(Vec3 foot, float size);
void buildWalker();

} // namespace korvane
