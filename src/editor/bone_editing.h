// What the bones panel and the bone tools share.
#pragma once

namespace korvane {

struct BoneEditing {
    int currentBoneKey = 0;
};

inline BoneEditing boneEditing;

} // namespace korvane
