// What a play may change of the open scene, from its start to its end.
#pragma once

#include <array>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/light.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {

class KeptScene {
public:
    KeptScene();

    // Into the objects that still live; those that have come since are removed. The meshes and the
    // functions that `playback` holds have their turn too.
    void putBack() const;

private:
    struct KeptObject {
        Vec3 position, rotation;
        ObjectTraits traits;
        int32_t currentFrame;
        bool selected;
        Vec3 viewTint;
        std::vector<std::pair<Vec3, Quaternion>> pose; // of its bones
    };

    static void putBack(const KeptObject& kept, SceneObject& object);

    std::unordered_map<const SceneObject*, KeptObject> objects_;
    std::vector<Light> lights_ = theScene.lights;
    SelectionState selection_ = editor;
    ViewCamera camera_ = editor;
    int currentKey_ = theScene.animation.currentKey, loopCount_ = theScene.animation.loopCount;
    std::array<int32_t, 16> parameters_ = theScene.scriptParameterWords;
};

} // namespace korvane
