// The bones of a skinned PCB mesh, cut down to as many as an object has pivot nodes.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "animation/skeleton.h"

namespace korvane {

struct PcbNodeRecord {
    int32_t nodeId = 0;
    Vec3 position; // in the scene's axes
};

// A vertex names its node by a place in this list.
using PcbTopology = std::vector<PcbNodeRecord>;

struct PcbSkeleton {
    Skeleton skeleton;
    std::vector<int32_t> nodeOfBone;
    std::vector<uint8_t> boneOfRecord; // its own, or that of its nearest ancestor that is kept
};

// `parents` has the parent's id under the id of each node of the file. Nothing without a root.
std::optional<PcbSkeleton> buildSkeletonFromPcbNodes(const PcbTopology& topology,
                                                     const std::map<int32_t, int32_t>& parents);

} // namespace korvane
