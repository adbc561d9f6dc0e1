// A world object between two of its morph frames, anywhere. The object stays as it is: a copy is
// blended, which lasts as long as the play.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

struct MorphPose {
    int key1 = 0, key2 = 0;
    float t = 0; // 0 is `key1`
};

// Both draw nothing of an object without frames.
void drawMorphedObject(RenderDevice& device, const SceneObject& object, const Matrix4& placement,
                       MorphPose pose);

// By the lights of the cell in which it stands.
void drawMorphedObject(const SceneImage& image, const SceneObject& object, const Matrix4& placement,
                       MorphPose pose, bool withShadow);

} // namespace korvane
