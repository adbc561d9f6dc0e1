#include "animation/animation_block.h"

#include <algorithm>

#include "core/vector_stream.h"

namespace korvane {
namespace {

constexpr std::string_view startMarker = "ANM", keysMarker = "XXX", endMarker = "END";
constexpr size_t markerSize = 4;
constexpr uint32_t maxKeyedObjects = 2048;

// A block without camera leaves it where it is at the program's start.
constexpr CameraKey unknownCamera{.distance = 15};

void writeCameraKey(BlockStream& out, const CameraKey& key) {
    for (const Vec3 point : {key.eye, key.target, key.offset}) writeFiniteVec3(out, point);
    writeBlockStreamFinite(out, key.distance);
}

CameraKey readCameraKey(BlockStreamReader& in) {
    return {readFiniteVec3(in), readFiniteVec3(in), readFiniteVec3(in), readBlockStreamFinite(in)};
}

void writeObjectKeys(BlockStream& out, const std::vector<ObjectKeys>& objects, bool orientations) {
    for (const ObjectKeys& object : objects) {
        writeFiniteVec3(out, object.startPosition);
        writeFiniteVec3(out, object.startRotation);
        for (const PlacementKey& key : object.keys) {
            writeFiniteVec3(out, key.position);
            writeFiniteVec3(out, key.rotation);
            if (orientations) writeFiniteQuaternion(out, key.orientation);
        }
    }
}

std::vector<ObjectKeys> readObjectKeys(BlockStreamReader& in, uint32_t count, int keyCount,
                                       bool orientations) {
    std::vector<ObjectKeys> objects;
    while (objects.size() < count && !in.failed) {
        ObjectKeys object{readFiniteVec3(in), readFiniteVec3(in), {}};
        object.keys.resize(keyCount + 1);
        for (PlacementKey& key : object.keys)
            key = {readFiniteVec3(in), readFiniteVec3(in),
                   orientations ? readFiniteQuaternion(in) : Quaternion{}};
        objects.push_back(std::move(object));
    }
    return objects;
}

bool readMarker(BlockStreamReader& in, std::string_view marker) {
    return readBlockStreamField(in, markerSize) == marker;
}

int readClamped(BlockStreamReader& in, int lowest, int highest) {
    return std::clamp(static_cast<int>(readBlockStreamU32(in)), lowest, highest);
}

} // namespace

void writeAnimationBlock(BlockStream& out, const AnimationBlock& block) {
    const SceneAnimation& animation = block.animation;
    writeBlockStreamField(out, startMarker, markerSize);
    // Whether there are keys, the current one, for how many there is room, how many there are.
    for (const int word : {int{animation.keyCount > 0}, animation.currentKey, animation.keyCount,
                           animation.keyCount, animation.speed})
        writeBlockStreamU32(out, word);
    writeBlockStreamBytes(out, animation.keyStored);
    writeBlockStreamField(out, keysMarker, markerSize);
    writeBlockStreamU32(out, static_cast<uint32_t>(block.worldKeys.size()));
    writeBlockStreamU32(out, static_cast<uint32_t>(block.addedKeys.size()));
    writeCameraKey(out, animation.cameraStart);
    for (const CameraKey& key : animation.cameraKeys) writeCameraKey(out, key);
    writeObjectKeys(out, block.worldKeys, false);
    writeObjectKeys(out, block.addedKeys, true);
    writeBlockStreamField(out, endMarker, markerSize);
}

Result<AnimationBlock> readAnimationBlock(BlockStreamReader& in, AnimationVersion version) {
    if (!readMarker(in, startMarker)) return refused("this is no animation");
    AnimationBlock block;
    SceneAnimation& animation = block.animation;
    const bool hasKeys = readBlockStreamU32(in) != 0;
    animation.currentKey = readClamped(in, 0, maxKeyCount);
    readBlockStreamU32(in); // the room for keys
    const uint32_t keyCount = readBlockStreamU32(in);
    if (keyCount > maxKeyCount) return refused("the animation has too many keys");
    animation.keyCount = static_cast<int>(keyCount);
    animation.speed = readClamped(in, slowestAnimationSpeed, fastestAnimationSpeed);
    std::ranges::copy(readBlockStreamBytes(in, animation.keyStored.size()),
                      animation.keyStored.begin());

    const bool keysBegin = readMarker(in, keysMarker);
    const uint32_t worldCount = readBlockStreamU32(in), addedCount = readBlockStreamU32(in);
    if (std::max(worldCount, addedCount) > maxKeyedObjects)
        return refused("the animation has too many objects");
    const auto nextCamera = [&] {
        return version == AnimationVersion::withoutCamera ? unknownCamera : readCameraKey(in);
    };
    animation.cameraStart = nextCamera();
    animation.cameraKeys.resize(keyCount + 1);
    for (CameraKey& key : animation.cameraKeys) key = nextCamera();
    block.worldKeys = readObjectKeys(in, worldCount, animation.keyCount, false);
    block.addedKeys =
        readObjectKeys(in, addedCount, animation.keyCount, version == AnimationVersion::current);
    const bool keysEnd = readMarker(in, endMarker);
    if (in.failed) return refused("the animation is cut off");
    if (!keysBegin || !keysEnd) return refused("the keys of the animation are out of place");

    if (!hasKeys) {
        animation.keyCount = 0;
        animation.cameraKeys.resize(1);
        for (auto* objects : {&block.worldKeys, &block.addedKeys})
            for (ObjectKeys& object : *objects) object.keys.resize(1);
    }
    animation.currentKey = std::min(animation.currentKey, animation.keyCount);
    return block;
}

Result<AnimationBlock> decodeAnimationFile(ByteView file) {
    BlockStreamReader in{file};
    Result<AnimationBlock> block = readAnimationBlock(in, AnimationVersion::current);
    if (block && in.repaired) return refused("the animation holds values that are no numbers");
    return block;
}

} // namespace korvane
