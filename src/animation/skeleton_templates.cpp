#include "animation/skeleton_templates.h"

#include <limits>

#include "core/box.h"

namespace korvane {
namespace {

struct TemplateBone {
    int32_t parent;
    std::array<int32_t, 3> children; // filled up with 0, which is nobody's child
    Vec3 biped, quadruped;
};

// Files have always named the root as the parent of the pelvis.
constexpr TemplateBone templateBones[] = {
    {-1, {1, 16}, {0, 0, 3}, {0, 6, 1}},            // back
    {0, {2, 5, 15}, {0, -1, 0}, {0, 6, 4.5f}},      // chest
    {1, {3}, {5, -2.8f, 0}, {5, 9, 6}},             // shoulder
    {2, {4}, {8, 1.7f, 0}, {8, 19.5f, 6}},          // elbow
    {3, {}, {11.5f, 7.5f, 0}, {11.5f, 30, 7.5f}},   // hand
    {1, {6}, {-5, -2.8f, 0}, {-5, 9, 6}},           // shoulder
    {5, {7}, {-8, 1.7f, 0}, {-8, 19.5f, 6}},        // elbow
    {6, {}, {-11.5f, 7.5f, 0}, {-11.5f, 30, 7.5f}}, // hand
    {0, {9, 12}, {0, 6, 3}, {0, 6, -5}},            // pelvis
    {8, {10}, {-3.5f, 9, 2}, {-3.5f, 9, -7}},       // hip
    {9, {11}, {-5, 19.5f, 0.7f}, {-5, 19.5f, -8}},  // knee
    {10, {}, {-6.1f, 30, -1}, {-6.1f, 30, -7}},     // foot
    {8, {13}, {3.5f, 9, 2}, {3.5f, 9, -7}},         // hip
    {12, {14}, {5, 19.5f, 0.7f}, {5, 19.5f, -8}},   // knee
    {13, {}, {6.1f, 30, -1}, {6.1f, 30, -7}},       // foot
    {1, {}, {0, -4, 0}, {0, 5, 7}},                 // head
    {0, {8}, {0, 4.5f, 3}, {0, 4.5f, -3}},          // waist
};

// The joints span `share` of the box. The template's origin lies above its middle, by the height
// divided by `rise`.
Skeleton fitTemplate(const Object& object, Vec3 TemplateBone::*joint, Vec3 share, float rise) {
    Box joints{templateBones[0].*joint, templateBones[0].*joint};
    for (const TemplateBone& row : templateBones) joints.include(row.*joint);
    const Box mesh = boundingBox(object);
    const Vec3 size = mesh.high - mesh.low, span = joints.high - joints.low;

    Matrix4 fit;
    scaleMatrix4(fit,
                 {share.x * size.x / span.x, share.y * size.y / span.y, share.z * size.z / span.z});
    translateMatrix4(fit, (mesh.low + mesh.high) * 0.5f - Vec3{0, size.y / rise, 0});

    Skeleton skeleton;
    skeleton.position = object.position;
    for (const TemplateBone& row : templateBones) {
        BoneNode& bone = skeleton.bones.emplace_back();
        bone.position = transformPointMatrix4(row.*joint, fit);
        bone.parent = row.parent;
        for (const int32_t child : row.children)
            if (child != 0) bone.children.push_back(child);
    }
    return skeleton;
}

constexpr float filled = 0.95f;

} // namespace

Skeleton createBipedSkeleton(const Object& object) {
    return fitTemplate(object, &TemplateBone::biped, {filled, filled, filled / 8}, 3);
}

Skeleton createQuadrupedSkeleton(const Object& object) {
    return fitTemplate(object, &TemplateBone::quadruped, {filled, filled, filled}, 1.5f);
}

Skeleton createDefaultSkeleton(const Object& object) {
    constexpr float noRise = std::numeric_limits<float>::infinity();
    return fitTemplate(object, &TemplateBone::biped, {filled, filled, filled}, noRise);
}

} // namespace korvane
