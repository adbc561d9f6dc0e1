// What the player, the scene's script and the view tell each other during one play. The player
// makes it anew at the start and at the end.
#pragma once

#include <bitset>
#include <functional>
#include <unordered_map>
#include <vector>

#include "scene/scene.h"

namespace korvane {

constexpr int noProp = -666;

// At speed 1 a key lasts so many sixtieths of a second.
constexpr float timeStepsOfKey = 1000;

struct Playback {
    float animationTime = 0;   // key k lies at k
    bool endRequested = false; // the play ends when the script has returned
    bool exporting = false;    // the pictures go into a file, and show no texts of the editor
    bool baking = false;       // the script moves the added objects, and nothing else does

    // The added objects on which the eye and the target sit. One that is not there counts as none.
    int cameraAddedIndex = -1, targetAddedIndex = -1;
    int focusAddedIndex = -1; // around which added object, wherever the physics takes it

    // What the physics moves is not moved by its keys.
    std::bitset<maxSceneObjects> worldPhysicsDriven;
    std::vector<int> objectPropIndex = std::vector(maxSceneObjects, noProp); // 0 up: has a body

    // Playing changes nothing that is saved. The player itself puts back placements, switches,
    // poses, the selection, the camera and the meshes with morph frames, and removes objects that
    // were made meanwhile. Whoever changes more leaves a function here; the last one runs first.
    std::vector<std::function<void()>> atEnd;
    std::unordered_map<const SceneObject*, std::pair<std::vector<Vertex>, std::vector<Face>>>
        keptMeshes;

    // What the view blends in place of the objects that clones show.
    std::unordered_map<const SceneObject*, std::unique_ptr<SceneObject>> morphCopies;
};

inline Playback playback;

// Before vertices or faces are changed in a play. Only the first call for an object copies them.
void keepMeshUntilPlayEnds(const SceneObject& object);

// Where an added object is drawn, which the physics may have moved there.
Vec3 playedPlace(const SceneObject& object);

} // namespace korvane
