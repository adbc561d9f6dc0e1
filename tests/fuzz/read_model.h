// What all readers of models share: whatever they accept must become an object.
#pragma once

#include <cstdlib>

#include "formats/models/model_formats.h"

namespace korvane {

inline int useModel(const Result<LoadedModel>& model) {
    if (!model) return 0;
    for (const ModelGroup& group : model->groups) {
        const Object object = createObjectFromGroup(group);
        if (poseSkinnedMesh(*model, group.mesh).size() != group.mesh.positions.size()) std::abort();
        for (const MorphFrame& frame : object.morphFrames)
            if (frame.vertices.size() != object.vertices.size()) std::abort();
        for (const uint8_t bone : group.mesh.bones)
            if (!group.skeleton || bone >= group.skeleton->bones.size()) std::abort();
    }
    return 0;
}

} // namespace korvane
