// How a scene is emptied, and how everything up to this room begins and ends. Start and end may
// follow each other any number of times in one process.
#pragma once

#include <functional>

#include "scene/scene.h"

namespace korvane {

// Told before a scene is emptied or another takes its place. The player ends a play of it then, so
// that what the play has changed does not go back into the next scene.
inline std::function<void(const Scene&)> beforeSceneIsEmptied;

// What goes when a new scene begins.
struct NewSceneParts {
    bool resetWorldObjects = true;
    bool resetAddedObjects = true;
    bool resetLights = true;
    bool resetVegetals = true;
    bool resetTextures = true;
};

// Texture 0 is white afterwards, so that new objects have one.
void resetScene(Scene& scene, const NewSceneParts& parts = {});

// Before a file is read. The colours stay; the textures too, when the file brings none.
void clearSceneForLoading(Scene& scene, bool clearTextures);

// Empties the lightmap atlas but for the colours of faces that no light was computed for. Call it
// when `lightmapSize` or the ambient colours have changed. Refused is a size that is no part of an
// atlas page.
Result<void> createAmbientTexture(Scene& scene);

// The same for an atlas that no scene has yet. After the mere reset it has only entry 0, unset.
struct AmbientColours {
    std::array<float, 4> ambient = defaultAmbientColor;
    std::array<float, 4> factors = defaultAmbientFactors;
};
Result<void> createAmbientTexture(LightmapAtlas& atlas, int lightmapSize,
                                  const AmbientColours& light);
Result<void> resetSceneAtlas(LightmapAtlas& atlas, int lightmapSize, const AmbientColours& colours);

// With the tolerances that all geometry goes by.
void setScenePrecision(Scene& scene, bool high);

// The first step of the program, before settings are read. Higher rooms start after it and end
// before endWorld, which releases both render devices. Both renew the two records, so a device is
// described and opened in between.
void startWorld();
void endWorld();

} // namespace korvane
