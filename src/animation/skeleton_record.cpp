#include "animation/skeleton_record.h"

#include <algorithm>

#include "core/vector_stream.h"

namespace korvane {
namespace {

constexpr int32_t noBone = -1;

void writeLinks(BlockStream& out, const BoneNode& bone) {
    writeBlockStreamU32(out, static_cast<uint32_t>(bone.children.size()));
    writeBlockStreamU32(out, bone.parent);
    for (size_t k = 0; k < maxBoneChildren; ++k)
        writeBlockStreamU32(out, k < bone.children.size() ? bone.children[k] : noBone);
}

void readLinks(BlockStreamReader& in, BoneNode& bone) {
    const uint32_t count = readBlockStreamCount(in, sizeof(int32_t), maxBoneChildren);
    bone.parent = static_cast<int32_t>(readBlockStreamU32(in));
    for (uint32_t k = 0; k < maxBoneChildren; ++k) {
        const auto child = static_cast<int32_t>(readBlockStreamU32(in));
        if (k < count) bone.children.push_back(child);
    }
}

// The parents say nothing about it: in the templates one bone names another than it hangs under.
bool isTree(const std::vector<BoneNode>& bones) {
    std::vector<int32_t> reached{0};
    for (size_t next = 0; next < reached.size(); ++next)
        for (const int32_t child : bones[reached[next]].children) {
            if (child < 0 || child >= std::ssize(bones) || std::ranges::count(reached, child) > 0)
                return false;
            reached.push_back(child);
        }
    return reached.size() == bones.size();
}

} // namespace

void writeSkeleton(BlockStream& out, const Skeleton& skeleton) {
    const std::vector<BoneNode>& bones = skeleton.bones;
    writeBlockStreamU32(out, static_cast<uint32_t>(bones.size()));
    writeBlockStreamU32(out, skeleton.converted);
    writeFiniteVec3(out, skeleton.position);
    writeFiniteVec3(out, skeleton.rotation);
    for (const BoneNode& bone : bones) writeFiniteVec3(out, bone.position);
    for (const BoneNode& bone : bones) writeFiniteVec3(out, bone.eulerRotation);
    for (const BoneNode& bone : bones) writeFiniteQuaternion(out, bone.rotation);
    for (const BoneNode& bone : bones) writeLinks(out, bone);
    for (const BoneNode& bone : bones)
        for (const Vec3 key : bone.eulerKeys) writeFiniteVec3(out, key);
    for (const BoneNode& bone : bones)
        for (const Quaternion key : bone.rotationKeys) writeFiniteQuaternion(out, key);
    std::vector<Matrix4> palette = skeleton.restPalette;
    palette.resize(bones.size());
    for (const Matrix4& matrix : palette)
        for (const float value : matrix.m) writeBlockStreamFinite(out, value);
}

Result<Skeleton> readSkeleton(BlockStreamReader& in, SkeletonForm form) {
    const uint32_t count = readBlockStreamU32(in);
    if (count < 1 || count > maxBones)
        return refused("a skeleton cannot have " + std::to_string(count) + " bones");
    Skeleton skeleton;
    std::vector<BoneNode>& bones = skeleton.bones;
    bones.resize(count);
    skeleton.converted = readBlockStreamU32(in) != 0;
    skeleton.position = readFiniteVec3(in);
    skeleton.rotation = readFiniteVec3(in);
    for (BoneNode& bone : bones) bone.position = readFiniteVec3(in);
    for (BoneNode& bone : bones) bone.eulerRotation = readFiniteVec3(in);
    for (BoneNode& bone : bones) bone.rotation = readFiniteQuaternion(in);
    for (BoneNode& bone : bones) readLinks(in, bone);
    if (form == SkeletonForm::withKeys) {
        for (BoneNode& bone : bones)
            for (Vec3& key : bone.eulerKeys) key = readFiniteVec3(in);
        for (BoneNode& bone : bones)
            for (Quaternion& key : bone.rotationKeys) key = readFiniteQuaternion(in);
    }
    skeleton.restPalette.resize(count);
    for (Matrix4& matrix : skeleton.restPalette)
        for (float& value : matrix.m) value = readBlockStreamFinite(in);

    if (in.failed) return refused("a skeleton is cut off, or a bone has too many children");
    if (!isTree(bones)) return refused("the bones of a skeleton are no tree");
    return skeleton;
}

Bytes skeletonToBytes(const Skeleton& skeleton) {
    BlockStream out;
    writeSkeleton(out, skeleton);
    return std::move(out.bytes);
}

Result<Skeleton> skeletonFromBytes(ByteView file) {
    BlockStreamReader in{file};
    Result<Skeleton> skeleton = readSkeleton(in, SkeletonForm::withKeys);
    if (skeleton && in.left() != 0) return refused("the file is longer than its skeleton");
    if (skeleton && in.repaired) return refused("the skeleton holds values that are no numbers");
    return skeleton;
}

} // namespace korvane
