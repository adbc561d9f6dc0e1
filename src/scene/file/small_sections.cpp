// The texts, settings and lights of a scene file.
#include <algorithm>
#include <cmath>

#include "core/light.h"
#include "core/object_kinds.h"
#include "core/vector_stream.h"
#include "formats/compression/packed_buffer.h"
#include "scene/file/animation_file.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

constexpr size_t commentSize = maxSceneCommentLength + 1;
constexpr size_t scriptSize = maxSceneScriptLength + 1, shortScriptSize = 8192;
constexpr uint32_t shortScript = 1, scriptWithParameters = 3; // values of `bigTextVersion`

// A byte before each value of the camera says whether it holds, and one before the glow.
constexpr uint8_t cameraValueHolds = 0, cameraValueMissing = 0xFF, glowHolds = 1;
constexpr int unusedEditorWords = 5;
constexpr uint32_t strongestGlow = 3;

constexpr size_t propKindsOfFormat = 1024;
constexpr size_t lightSize = 8 * sizeof(float);

int32_t readI32(BlockStreamReader& in) { return static_cast<int32_t>(readBlockStreamU32(in)); }

template <class Read>
auto readCameraValue(BlockStreamReader& in, const Read& read) {
    const bool missing = readBlockStreamU8(in) == cameraValueMissing;
    const auto value = read(in);
    return missing ? std::nullopt : std::optional(value);
}

} // namespace

Result<void> writeComment(SceneWriting& writing) {
    const std::string& comment = writing.scene.sceneComment;
    if (comment.size() > maxSceneCommentLength)
        return refused("The comment is longer than " + std::to_string(maxSceneCommentLength) +
                       " characters.");
    writeBlockStreamField(writing.out, comment, commentSize);
    return {};
}

Result<void> readComment(SceneReading& reading) {
    reading.file.comment =
        readBlockStreamField(reading.in, commentSize).substr(0, maxSceneCommentLength);
    return {};
}

Result<void> writeThumbnail(SceneWriting& writing) {
    writeBlockStreamU32(writing.out, static_cast<uint32_t>(writing.options.thumbnail.size()));
    writeBlockStreamBytes(writing.out, writing.options.thumbnail);
    return {};
}

Result<void> readThumbnail(SceneReading& reading) {
    reading.thumbnail = readBlockStreamBytes(reading.in, readBlockStreamU32(reading.in));
    return {};
}

Result<void> writeScript(SceneWriting& writing) {
    const Scene& scene = writing.scene;
    if (scene.sceneScript.size() > maxSceneScriptLength)
        return refused("The script is longer than " + std::to_string(maxSceneScriptLength) +
                       " characters.");
    writeBlockStreamField(writing.out, scene.sceneScript, scriptSize);
    for (const int32_t word : scene.scriptParameterWords) writeBlockStreamU32(writing.out, word);
    return {};
}

Result<void> readScript(SceneReading& reading) {
    const uint32_t version = reading.header.bigTextVersion;
    reading.file.script =
        readBlockStreamField(reading.in, version == shortScript ? shortScriptSize : scriptSize)
            .substr(0, maxSceneScriptLength);
    if (version == scriptWithParameters)
        for (int32_t& word : reading.file.scriptParameterWords) word = readI32(reading.in);
    return {};
}

Result<void> writeAnimation(SceneWriting& writing) {
    writeAnimationBlock(writing.out, gatherAnimation(writing.scene));
    return {};
}

Result<void> readAnimation(SceneReading& reading) {
    const auto version = AnimationVersion(reading.header.animationVersion);
    auto block = readAnimationBlock(reading.in, version);
    if (!block) return block.refusal();
    reading.file.loaded.lacksCameraKeys = version == AnimationVersion::withoutCamera;
    // A bank of textures has the keys of objects that it does not hold.
    if (reading.header.worldObjectsVersion == 0) block->worldKeys.clear();
    if (reading.header.addedObjectsVersion == 0) block->addedKeys.clear();
    reading.file.animation = *std::move(block);
    return {};
}

Result<void> writeEditorState(SceneWriting& writing) {
    BlockStream& out = writing.out;
    const StoredEditorState& state = writing.editorState;
    for (const int word :
         {state.currentObjectIndex, state.secondObjectIndex, int{writing.scene.lightingShown},
          int{state.lightSetMode}, int{state.faceSelectionMode}})
        writeBlockStreamU32(out, word);
    for (const std::optional<int>& angle : {state.cameraYaw, state.cameraPitch}) {
        writeBlockStreamU8(out, angle ? cameraValueHolds : cameraValueMissing);
        writeBlockStreamU32(out, angle.value_or(0));
    }
    writeBlockStreamU8(out, state.cameraDistance ? cameraValueHolds : cameraValueMissing);
    writeBlockStreamFinite(out, state.cameraDistance.value_or(0));
    writeBlockStreamU8(out, glowHolds);
    writeBlockStreamU32(out, writing.scene.viewDisplayMode);
    writeBlockStreamU32(out, state.addedObjectMode ? int{*state.addedObjectMode} : -1);
    for (int i = 0; i < unusedEditorWords; ++i) writeBlockStreamU32(out, -1);
    return {};
}

Result<void> readEditorState(SceneReading& reading) {
    BlockStreamReader& in = reading.in;
    StoredEditorState& state = reading.file.loaded.editorState.emplace();
    state.currentObjectIndex = readI32(in);
    state.secondObjectIndex = readI32(in);
    reading.file.lightingShown = readI32(in) != 0;
    state.lightSetMode = readI32(in) != 0;
    state.faceSelectionMode = readI32(in) != 0;
    state.cameraYaw = readCameraValue(in, readI32);
    state.cameraPitch = readCameraValue(in, readI32);
    state.cameraDistance = readCameraValue(in, readBlockStreamFinite);
    reading.file.hasGlow = readBlockStreamU8(in) == glowHolds;
    const uint32_t glow = readBlockStreamU32(in);
    if (reading.file.hasGlow)
        reading.file.settings.viewDisplayMode =
            reading.repairedUnless(glow <= strongestGlow, glow, 0u);
    if (const int32_t mode = readI32(in); mode >= 0) state.addedObjectMode = mode != 0;
    readBlockStreamBytes(in, unusedEditorWords * sizeof(uint32_t));
    return {};
}

Result<void> writeColours(SceneWriting& writing) {
    const Scene& scene = writing.scene;
    for (const auto& colour : {scene.ambientColor, scene.dayLightColor, scene.lightColor})
        for (const float value : colour) writeBlockStreamFinite(writing.out, value);
    writeFiniteVec3(writing.out, scene.dayLightDirection);
    return {};
}

Result<void> readColours(SceneReading& reading) {
    SceneSettings& settings = reading.file.settings;
    for (auto* colour : {&settings.ambientColor, &settings.dayLightColor, &settings.lightColor})
        for (float& value : *colour) value = readBlockStreamFinite(reading.in);
    settings.dayLightDirection = readFiniteVec3(reading.in);
    reading.file.hasColours = true;
    return {};
}

Result<void> writePropKinds(SceneWriting& writing) {
    Bytes kinds;
    for (const auto& object : writing.scene.addedObjects) kinds.push_back(object->propKind);
    kinds.resize(writing.header.addedObjectsFormat * propKindsOfFormat);
    writeBlockStreamBytes(writing.out, kinds);
    return {};
}

Result<void> readPropKinds(SceneReading& reading) {
    const ByteView kinds =
        readBlockStreamBytes(reading.in, reading.header.addedObjectsFormat * propKindsOfFormat);
    const ObjectList& objects = reading.file.addedObjects;
    for (size_t i = 0; i < std::min(kinds.size(), objects.size()); ++i)
        objects[i]->propKind =
            reading.repairedUnless(kinds[i] <= propFullMesh, PropKind(kinds[i]), propBox);
    return {};
}

Result<void> writeLights(SceneWriting& writing) {
    writeBlockStreamU32(writing.out, writing.scene.lightCount());
    for (const Light& light : writing.scene.lights) {
        writeFiniteVec3(writing.out, light.position);
        writeFiniteVec3(writing.out, light.colour);
        writeBlockStreamFinite(writing.out, light.attenuation);
        writeBlockStreamFinite(writing.out, light.range);
    }
    return {};
}

Result<void> readLights(SceneReading& reading) {
    BlockStreamReader& in = reading.in;
    reading.file.lights.resize(readBlockStreamCount(in, lightSize, maxRenderLights));
    for (Light& light : reading.file.lights) {
        light.position = readFiniteVec3(in);
        light.colour = readFiniteVec3(in);
        light.attenuation = readBlockStreamFinite(in);
        light.range = readBlockStreamFinite(in);
    }
    return {};
}

Result<void> readJournal(SceneReading& reading) {
    // Unlike in every other block, the unpacked size comes first.
    const uint32_t size = readBlockStreamU32(reading.in);
    const ByteView packed = readBlockStreamBytes(reading.in, readBlockStreamU32(reading.in));
    const Result<Bytes> text = unpackBuffer(packed, size, PackFilter::delta1);
    if (!text) return text.refusal();
    reading.file.loaded.journal.emplace(text->begin(), std::ranges::find(*text, 0));
    return {};
}

} // namespace korvane
