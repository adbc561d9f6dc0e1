#include "formats/models/pcb_skeleton.h"

#include <algorithm>

namespace korvane {
namespace {

constexpr int none = -1;

// For each record the record of its parent.
std::vector<int> findParentRecords(const PcbTopology& topology,
                                   const std::map<int32_t, int32_t>& parents) {
    std::map<int32_t, int> recordOfNode;
    for (size_t i = 0; i < topology.size(); ++i) recordOfNode.emplace(topology[i].nodeId, int(i));
    std::vector<int> parentOf(topology.size(), none);
    for (size_t i = 0; i < topology.size(); ++i)
        if (const auto parent = parents.find(topology[i].nodeId); parent != parents.end())
            if (const auto record = recordOfNode.find(parent->second); record != recordOfNode.end())
                parentOf[i] = record->second;
    return parentOf;
}

using Children = std::vector<std::vector<int>>;

// The root and all below it, level by level.
std::vector<int> listPcbNodesByLevel(int root, const Children& children) {
    std::vector<int> records{root};
    for (size_t i = 0; i < records.size(); ++i)
        for (const int child : children[records[i]]) records.push_back(child);
    return records;
}

// The children of each record that become bones. Levels are kept whole, or one hand would move and
// the other would not. One that is too large goes without its ends: the arms before the face.
Children keepUpperLevels(int root, Children children) {
    constexpr size_t enoughBones = 21;
    for (std::vector<int>& own : children)
        own.resize(std::min<size_t>(own.size(), maxBoneChildren));
    Children kept(children.size());
    std::vector<int> level{root};
    for (size_t count = 1; count < enoughBones && !level.empty(); count += level.size()) {
        std::vector<int> next;
        for (const int record : level)
            next.insert(next.end(), children[record].begin(), children[record].end());
        if (count + next.size() > maxBoneNodes) {
            const auto isEnd = [&](int record) { return children[record].empty(); };
            std::erase_if(next, isEnd);
            for (const int record : level) std::erase_if(children[record], isEnd);
        }
        if (count + next.size() > maxBoneNodes) break;
        for (const int record : level) kept[record] = children[record];
        level = std::move(next);
    }
    return kept;
}

// Brothers take numbers in a row; then each of them numbers its own children.
void linkPcbBones(int32_t bone, const Children& kept, std::vector<int>& recordOfBone,
                  std::vector<BoneNode>& bones) {
    const auto first = int32_t(bones.size());
    for (const int record : kept[recordOfBone[bone]]) {
        bones[bone].children.push_back(int32_t(bones.size()));
        bones.emplace_back().parent = bone;
        recordOfBone.push_back(record);
    }
    for (int32_t child = first, end = int32_t(bones.size()); child < end; ++child)
        linkPcbBones(child, kept, recordOfBone, bones);
}

} // namespace

std::optional<PcbSkeleton> buildSkeletonFromPcbNodes(const PcbTopology& topology,
                                                     const std::map<int32_t, int32_t>& parents) {
    const std::vector<int> parentOf = findParentRecords(topology, parents);
    Children children(topology.size());
    int root = none;
    for (int record = 0; record < int(topology.size()); ++record) {
        if (parentOf[record] != none)
            children[parentOf[record]].push_back(record);
        else if (parents.contains(topology[record].nodeId))
            root = record;
    }
    if (root == none) return {};

    PcbSkeleton made;
    std::vector<BoneNode>& bones = made.skeleton.bones;
    bones.resize(1);
    std::vector<int> recordOfBone{root};
    linkPcbBones(0, keepUpperLevels(root, children), recordOfBone, bones);

    made.boneOfRecord.resize(topology.size()); // what does not hang below the root moves with it
    for (size_t bone = 0; bone < bones.size(); ++bone) {
        const PcbNodeRecord& record = topology[recordOfBone[bone]];
        bones[bone].position = record.position;
        made.nodeOfBone.push_back(record.nodeId);
        made.boneOfRecord[recordOfBone[bone]] = uint8_t(bone);
    }
    for (const int record : listPcbNodesByLevel(root, children))
        if (std::ranges::find(recordOfBone, record) == recordOfBone.end())
            made.boneOfRecord[record] = made.boneOfRecord[parentOf[record]];
    return made;
}

} // namespace korvane
