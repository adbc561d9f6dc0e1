#include "animation/skin_binding.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "animation/bone_tree.h"
#include "animation/skin.h"
#include "core/edge_list.h"
#include "core/mesh_arrays.h"
#include "core/point_grid.h"
#include "core/precision.h"

namespace korvane {
namespace {

// From a joint to that of a child. A bone without children has one without length.
struct BoneSegment {
    Vec3 start, end;
    int32_t boneId = 0;
    int childCount = 0;
};

std::vector<BoneSegment> poseSkeletonBones(const Skeleton& skeleton, const BonePalette& palette) {
    std::vector<BoneSegment> segments;
    for (const int32_t id : listBoneSubtree(skeleton.bones)) {
        const std::vector<int32_t>& children = skeleton.bones[id].children;
        const Vec3 joint = posedJoint(skeleton, palette, id);
        for (const int32_t child : children)
            segments.push_back({joint,
                                transformPointMatrix4(skeleton.bones[child].position, palette[id]),
                                id, int(children.size())});
        if (children.empty()) segments.push_back({joint, joint, id, 0});
    }
    return segments;
}

// Beyond either end the bone's own joint counts: what lies past the far one is the child's.
Vec3 wayToSegment(const BoneSegment& segment, Vec3 p) {
    const Vec3 along = segment.end - segment.start;
    const float t = dotVec3(p - segment.start, along) / dotVec3(along, along);
    return (t >= 0 && t < 1 ? segment.start + along * t : segment.start) - p;
}

// A later segment must be clearly nearer, the more so the more children the best one's bone has,
// and less so when it lies on the same side of the point.
int32_t findFirstBone(const std::vector<BoneSegment>& segments, Vec3 p) {
    int32_t bone = 0;
    float best = INFINITY, count = 0;
    Vec3 offset;
    for (const BoneSegment& segment : segments) {
        if (segment.childCount == 0) continue;
        const auto weight = float(segment.childCount);
        const Vec3 way = wayToSegment(segment, p);
        const float distance = lengthVec3(way), side = dotVec3(offset, way);
        const bool favoured = side > 0 || (side < 0 && weight == 1 && count == 1);
        const float factor = (favoured ? 2 : 1.3f) * weight;
        if (!(distance < factor / (factor + count) * best)) continue;
        bone = segment.boneId, best = distance, count = weight, offset = way;
    }
    for (const BoneSegment& tip : segments) {
        if (tip.childCount != 0) continue;
        if (const float distance = lengthVec3(tip.start - p); distance < best)
            bone = tip.boneId, best = distance;
    }
    return bone;
}

// A vertex goes over to the bone of most of its neighbours. Later vertices see the change.
void smoothVertexBoneAssignments(const Object& object, std::vector<int32_t>& bones) {
    constexpr int leastVotes = 3;
    EdgeList edges(object.faces.size() * 3 / 2);
    for (const Face& face : object.faces)
        for (int k = 0; k < 3; ++k) edges.add(face.indices[k], face.indices[(k + 1) % 3]);

    std::vector<uint32_t> starts(bones.size() + 1), neighbours(2 * edges.edges().size());
    for (const EdgeEntry& edge : edges.edges()) ++starts[edge.a], ++starts[edge.b];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    for (const EdgeEntry& edge : edges.edges()) {
        neighbours[--starts[edge.a]] = edge.b;
        neighbours[--starts[edge.b]] = edge.a;
    }

    for (size_t v = 0; v < bones.size(); ++v) {
        std::array<int, maxBones> votes{};
        for (uint32_t n = starts[v]; n < starts[v + 1]; ++n) ++votes[bones[neighbours[n]]];
        const auto most = std::ranges::max_element(votes);
        if (*most >= leastVotes) bones[v] = int32_t(most - votes.begin());
    }
}

// The nearest child, if that is a link in a chain.
int32_t findSecondBone(const Skeleton& skeleton, const BonePalette& palette, int32_t first,
                       Vec3 p) {
    const std::vector<int32_t>& children = skeleton.bones[first].children;
    const auto nearest = std::ranges::min_element(children, {}, [&](int32_t child) {
        return lengthVec3(posedJoint(skeleton, palette, child) - p);
    });
    const bool blends = nearest != children.end() && skeleton.bones[*nearest].children.size() == 1;
    return blends ? *nearest : first;
}

} // namespace

void bindSkin(Object& object, const Skeleton& skeleton, const BonePalette& palette) {
    const std::vector<BoneSegment> segments = poseSkeletonBones(skeleton, palette);
    const std::vector<Vec3> points = positionsOf(object);
    std::vector<int32_t> bones(points.size());
    std::ranges::transform(points, bones.begin(),
                           [&](Vec3 p) { return findFirstBone(segments, p); });
    smoothVertexBoneAssignments(object, bones);

    // Copies at a seam of the texture must move alike, or the mesh tears.
    const PointGrid samePlace(points, precision.distanceEpsilon);
    for (uint32_t v = 0; v < points.size(); ++v) {
        const int32_t twin = samePlace.lowest(points[v], v, [](uint32_t) { return true; });
        if (twin >= 0) bones[v] = bones[twin];
        Vertex& vertex = object.vertices[v];
        vertex.boneIndices[0] = boneByte(bones[v]);
        vertex.boneIndices[1] = boneByte(findSecondBone(skeleton, palette, bones[v], points[v]));
        vertex.boneWeights = {0.85f, 0.1f, 0.05f, 0};
    }
    object.changed = 1;
}

void poseSkeletonOnObject(Skeleton& skeleton, Object& object) {
    Matrix4 turn;
    rotateMatrix4EulerDegrees(turn, skeleton.rotation);
    bakeBonePaletteIntoRestPose(skeleton);
    for (BoneNode& bone : skeleton.bones)
        bone.position = transformPointMatrix4(bone.position, turn);
    skeleton.position = skeleton.rotation = {};
    skeleton.restPalette.clear();
    skeleton.converted = true;
    bindSkin(object, skeleton, BonePalette(skeleton.bones.size()));
}

std::vector<BoneEnvelope> computeBoneEnvelopes(const Skeleton& skeleton, const BonePalette& palette,
                                               const Object& object, const Matrix4& placement,
                                               float scale) {
    const auto joint = [&](int32_t bone) {
        return transformPointMatrix4(posedJoint(skeleton, palette, bone), placement);
    };
    std::vector<BoneEnvelope> envelopes(skeleton.bones.size());
    std::vector<Vec3> tips(skeleton.bones.size());
    const auto hasOneChild = [&](size_t bone) { return skeleton.bones[bone].children.size() == 1; };
    for (size_t bone = 0; bone < envelopes.size(); ++bone) {
        envelopes[bone].axis = {0, 1, 0};
        if (!hasOneChild(bone)) continue;
        tips[bone] = joint(skeleton.bones[bone].children[0]);
        const Vec3 along = tips[bone] - joint(int32_t(bone));
        envelopes[bone].axis = normalizeVec3(along);
        envelopes[bone].length = lengthVec3(along);
    }

    const auto include = [&](size_t bone, Vec3 p) {
        BoneEnvelope& envelope = envelopes[bone];
        auto& radii = envelope.radii;
        const Vec3 way = p - joint(int32_t(bone));
        if (!hasOneChild(bone)) {
            envelope.length = std::max(envelope.length, std::abs(way.y));
            radii[0] = radii[2] = std::max(radii[0], std::abs(way.x));
            radii[1] = radii[3] = std::max(radii[1], std::abs(way.z));
        } else if (lengthVec3(way) > lengthVec3(p - tips[bone])) { // the half at the child counts
            const float radius =
                scale * lengthVec3(way - envelope.axis * dotVec3(way, envelope.axis));
            radii.fill(std::max(radii[0], radius));
        }
    };
    for (const Vertex& vertex : object.vertices) {
        const size_t first = vertex.boneIndices[0] / 4, second = vertex.boneIndices[1] / 4;
        if (first < envelopes.size()) include(first, vertex.localPosition);
        if (second < envelopes.size() && second != first) include(second, vertex.localPosition);
    }
    return envelopes;
}

} // namespace korvane
