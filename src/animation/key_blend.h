// What lies between two keys. f = 0 gives `from`, f = 1 `to`.
#pragma once

#include "animation/keyframes.h"
#include "core/object_geometry.h"

namespace korvane {

PlacementKey blendKeys(const PlacementKey& from, const PlacementKey& to, float f);
CameraKey blendKeys(const CameraKey& from, const CameraKey& to, float f);

// Turned by the angles, then by the orientation, then moved.
Placement placementOfKey(const PlacementKey& key);

// By its matrices when the key has an orientation; else by position and angles, where a script or
// the user can take it over.
void placeByKey(Object& object, const PlacementKey& key);

bool standsAt(const Object& object, const PlacementKey& key);

// A baked body has its turn in the orientation of its keys. An object that stands where the key of
// that number puts it is turned by it, and one that was moved since is not.
void turnByKey(Object& object, const std::vector<PlacementKey>& keys, size_t number);

// The key that has these angles and stands as `orientation` says.
PlacementKey keyWithRotation(Vec3 position, Quaternion orientation, Vec3 rotation);

// The turn that a matrix without scaling makes.
Quaternion quaternionOfMatrix4(const Matrix4& m);
Vec3 eulerDegreesOfMatrix4(const Matrix4& m);

// Of the angles that make this turn, those nearest to others, so that a blend goes the short way.
Vec3 anglesBeside(Vec3 others, const Matrix4& turn);

// Whether all keys have this placement. True without keys.
bool keysRestAt(const ObjectKeys& keys, Vec3 position, Vec3 rotation);

} // namespace korvane
