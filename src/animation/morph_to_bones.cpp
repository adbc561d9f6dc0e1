#include "animation/morph_to_bones.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "animation/skin.h"
#include "core/object_geometry.h"

namespace korvane {
namespace {

constexpr int mostGroups = 17; // so none has more children than a bone can hold
constexpr int none = -1;

float distanceBetween(Vec3 a, Vec3 b) { return lengthVec3(a - b); }

// Of each vertex, its own group and the first other one that an edge leads to.
struct RigidGroups {
    int count = 0;
    std::vector<int> own, neighbour;
};

// A group holds all that is reached through pairs of vertices that keep their distance.
RigidGroups findRigidGroups(const Object& object) {
    const float tolerance = computeBoundingRadius(object) * 0.005f;
    const auto isRigid = [&](uint32_t a, uint32_t b) {
        const float rest =
            distanceBetween(object.vertices[a].localPosition, object.vertices[b].localPosition);
        return std::ranges::all_of(object.morphFrames, [&](const MorphFrame& frame) {
            const float now =
                distanceBetween(frame.vertices[a].position, frame.vertices[b].position);
            return std::abs(now - rest) <= tolerance;
        });
    };
    const size_t vertexCount = object.vertices.size();
    RigidGroups groups{0, std::vector(vertexCount, none), std::vector(vertexCount, none)};
    std::vector<uint32_t> left(vertexCount), reached;
    std::iota(left.rbegin(), left.rend(), 0u);
    for (; !left.empty(); ++groups.count) {
        reached = {left.back()};
        left.pop_back();
        for (size_t next = 0; next < reached.size(); ++next) {
            const uint32_t member = reached[next];
            groups.own[member] = groups.count;
            std::erase_if(left, [&](uint32_t other) {
                if (!isRigid(member, other)) return false;
                reached.push_back(other);
                return true;
            });
        }
    }

    const auto meet = [&](uint32_t vertex, uint32_t other) {
        if (groups.neighbour[vertex] == none && groups.own[other] != groups.own[vertex])
            groups.neighbour[vertex] = groups.own[other];
    };
    for (const Face& face : object.faces)
        for (int k = 0; k < 3; ++k) {
            meet(face.indices[k], face.indices[(k + 1) % 3]);
            meet(face.indices[(k + 1) % 3], face.indices[k]);
        }
    return groups;
}

struct Mean {
    Vec3 sum;
    float count = 0;

    void add(const Mean& other) { sum += other.sum, count += other.count; }
};

// A joint lies amid the borders of its group. A loose piece has none, and turns about its middle.
struct Joint {
    Mean border, body;

    Vec3 place() const {
        return border.count > 0 ? border.sum / border.count : body.sum / body.count;
    }
};

std::vector<Joint> findJoints(const Object& object, const RigidGroups& groups) {
    std::vector<Joint> joints(groups.count);
    for (size_t v = 0; v < object.vertices.size(); ++v) {
        const Mean vertex{object.vertices[v].localPosition, 1};
        joints[groups.own[v]].body.add(vertex);
        if (groups.neighbour[v] == none) continue;
        joints[groups.own[v]].border.add(vertex);
        joints[groups.neighbour[v]].border.add(vertex);
    }
    return joints;
}

// A soft mesh has about as many groups as vertices, so each remembers the one nearest to it.
void mergeClosestGroups(RigidGroups& groups, std::vector<Joint> joints) {
    struct Nearest {
        float distance = INFINITY;
        int group = none;
    };
    std::vector<int> living(joints.size()), mergedInto(joints.size(), none);
    std::iota(living.begin(), living.end(), 0);
    std::vector<Vec3> places(joints.size());
    std::ranges::transform(joints, places.begin(), &Joint::place);
    std::vector<Nearest> nearest(joints.size());
    const auto offer = [&](int group, int other) {
        const float distance = distanceBetween(places[group], places[other]);
        if (other != group && (nearest[group].group == none || distance < nearest[group].distance))
            nearest[group] = {distance, other};
    };

    while (living.size() > mostGroups) {
        for (const int group : living)
            if (nearest[group].group == none)
                for (const int other : living) offer(group, other);
        const int one = *std::ranges::min_element(
            living, {}, [&](int group) { return nearest[group].distance; });
        const int kept = std::min(one, nearest[one].group),
                  gone = std::max(one, nearest[one].group);
        joints[kept].border.add(joints[gone].border);
        joints[kept].body.add(joints[gone].body);
        places[kept] = joints[kept].place();
        mergedInto[gone] = kept;
        std::erase(living, gone);
        for (const int group : living) {
            const int was = nearest[group].group;
            if (group == kept || was == kept || was == gone)
                nearest[group] = {};
            else
                offer(group, kept);
        }
    }

    std::vector<int> renumbered(joints.size());
    groups.count = 0;
    for (size_t group = 0; group < joints.size(); ++group)
        renumbered[group] =
            mergedInto[group] == none ? groups.count++ : renumbered[mergedInto[group]];
    for (std::vector<int>* labels : {&groups.own, &groups.neighbour})
        for (int& label : *labels)
            if (label != none) label = renumbered[label];
}

int32_t boneOfGroup(int group) { return group + 1; }

// Level by level along the borders. What none leads to hangs under the nearest bone in the tree.
void linkBones(std::vector<BoneNode>& bones, const RigidGroups& groups) {
    std::vector<std::vector<bool>> touch(bones.size(), std::vector<bool>(bones.size()));
    for (size_t v = 0; v < groups.own.size(); ++v) {
        const int32_t a = boneOfGroup(groups.own[v]), b = boneOfGroup(groups.neighbour[v]);
        if (groups.neighbour[v] != none) touch[a][b] = touch[b][a] = true;
    }
    std::vector<int32_t> placed{0}, loose(bones.size() - 1);
    std::iota(loose.begin(), loose.end(), 1);
    const auto hang = [&](int32_t parent, int32_t child) {
        bones[parent].children.push_back(child);
        bones[child].parent = parent;
        placed.push_back(child);
        std::erase(loose, child);
    };
    const auto hangNearest = [&] {
        const auto span = [&](int32_t a, int32_t b) {
            return distanceBetween(bones[a].position, bones[b].position);
        };
        int32_t parent = placed.back(), child = loose[0];
        for (const int32_t above : placed)
            for (const int32_t below : loose)
                if ((above != 0 || placed.size() == 1) && span(above, below) < span(parent, child))
                    parent = above, child = below;
        hang(parent, child);
    };
    for (size_t next = 1; !loose.empty(); ++next) {
        if (next == placed.size()) hangNearest();
        for (const int32_t bone : std::vector(loose))
            if (touch[placed[next]][bone]) hang(placed[next], bone);
    }
}

} // namespace

Skeleton convertMorphToBones(Object& object) {
    RigidGroups groups = findRigidGroups(object);
    mergeClosestGroups(groups, findJoints(object, groups));

    Skeleton skeleton;
    skeleton.position = object.position;
    skeleton.converted = true;
    skeleton.bones.emplace_back().position = computeVertexCentroid(object);
    for (const Joint& joint : findJoints(object, groups))
        skeleton.bones.emplace_back().position = joint.place();
    linkBones(skeleton.bones, groups);

    for (size_t v = 0; v < object.vertices.size(); ++v)
        tieVertexToBone(object.vertices[v], boneOfGroup(groups.own[v]));
    object.changed = 1;
    return skeleton;
}

} // namespace korvane
