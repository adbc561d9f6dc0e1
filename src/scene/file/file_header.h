// The 360 bytes at the start of a scene file. They say which sections follow, and in which form;
// nothing in the sections themselves does. A version of 0 means that the section is absent.
#pragma once

#include <cstdint>
#include <string>

#include "formats/compression/block_stream.h"
#include "scene/scene.h"

namespace korvane {

// Values of `geometryPacking`. The first two are only read.
enum GeometryPacking : uint32_t {
    unquantised = 0,
    packedWithShortLightmapUvs = 1,
    packedWithWholeFaces = 2,
    packedIndex16 = 3,
    packedIndex32 = 4,
};

// Values of `packMode`: whether sections are packed, and how the pixels of lightmaps are filtered.
enum PackMode : uint32_t { unpacked = 0, packedByBytes = 1, packedByTexels = 2 };

// Values of `lightmapEncoding`. Only the first two have no size for each lightmap.
enum LightmapEncoding : uint32_t {
    noLightmaps = 0,
    rawWholeRgba = 1,
    packedWholeRgba = 2,
    packedLightmaps = 3,
    jpeg2000Lightmaps = 4,
    rawRgbLightmaps = 5,
};

// A `worldPartsVersion` of files whose atlas began with three entries instead of eight.
constexpr uint32_t oldLightmapNumbering = 1;
constexpr uint32_t oldBaseEntries = 3, missingBaseEntries = 5;

struct SceneFileHeader {
    std::string headerText;

    uint32_t worldObjectsVersion = 0, addedObjectsVersion = 0, lightsVersion = 0;
    uint32_t reservedVersion = 0; // goes with those three, and is never read
    uint32_t texturesVersion = 0, bumpMapsVersion = 0, endBlockVersion = 0;
    uint32_t editorStateVersion = 0, coloursVersion = 0, vegetalsVersion = 0;
    uint32_t skeletonsVersion = 0, boneNodesVersion = 0, skinVersion = 0;
    uint32_t worldPartsVersion = 0, animationVersion = 0, bigTextVersion = 0;
    uint32_t sceneTextPresent = 0, userBlobPresent = 0, worldMorphFramesPresent = 0;
    uint32_t solidsVersion = 0, surfacesVersion = 0, openingsVersion = 0, joinsVersion = 0;
    uint32_t restEntriesVersion = 0;
    uint32_t addedObjectsFormat = 0; // so many times 1024 shapes follow the added objects

    uint32_t packMode = unpacked, geometryPacking = unquantised, lightmapEncoding = noLightmaps;
    uint32_t texturesAsJpeg2000 = 0;
    uint32_t lightmapsAsJpeg2000 = 0; // with `packedLightmaps`: three bytes a texel
    uint32_t addedObjectTexts = 0;    // and stored positions
    uint32_t addedObjectsOption = 0;  // they tell whether they have an environment map

    uint32_t savedWhilePlaying = 0; // by older programs: the objects stand where the play had them

    SceneSettings settings;    // of these it keeps switches
    uint32_t lightmapSize = 0; // 0: older programs did not tell it

    uint32_t lightSlotsVersion = 0; // by which rules the lit parts have chosen their lamps
};

// A header that announces every section in the version that is written today.
SceneFileHeader newestSceneHeader();

// Changes the switches that a header keeps.
void takeSwitches(SceneSettings& settings, const SceneSettings& stored);

void writeSceneHeader(BlockStream& out, const SceneFileHeader& header);

// Refuses other files, and versions beyond the newest.
Result<SceneFileHeader> readSceneHeader(BlockStreamReader& in);

} // namespace korvane
