// Keys are numbered snapshots 0 to K of the camera and of every object's placement. Each object
// holds its own; what all share is the `SceneAnimation`.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/quaternion.h"

namespace korvane {

constexpr int maxKeyCount = 2047;
constexpr int slowestAnimationSpeed = 10, fastestAnimationSpeed = 500;

struct PlacementKey {
    Vec3 position, rotation;
    Quaternion orientation; // of added objects, applied after `rotation`
};

// A play puts the object back to its keys. Who moves it for good drops them:
//     object.animationKeys = {};
struct ObjectKeys {
    Vec3 startPosition, startRotation;
    std::vector<PlacementKey> keys; // K + 1, or none
};

struct CameraKey {
    Vec3 eye{}, target{}, offset{};
    float distance = 0;
};

struct SceneAnimation {
    int keyCount = 0; // K, the number of the last key; 0 when there is no animation
    int currentKey = 0, previousKey = 0;
    int speed = slowestAnimationSpeed;
    int loopCount = 0; // how often playing went from the last key back to the first

    CameraKey cameraStart;
    std::vector<CameraKey> cameraKeys;                // K + 1, or none
    std::array<uint8_t, maxKeyCount + 1> keyStored{}; // 1 where the user stored a key
};

// The `keyCount` + 1 keys of an object that stands still.
ObjectKeys restingKeys(Vec3 position, Vec3 rotation, int keyCount);

} // namespace korvane
