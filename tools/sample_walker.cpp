// A wooden figure, given the ready-made skeleton and the four keys of a step.
#include "animation/bone_poses.h"
#include "animation/skin.h"
#include "core/normals.h"
#include "editing/skeleton_commands.h"
#include "editor/editor_state.h"
#include "sample_parts.h"

namespace korvane {
namespace {

struct Limb {
    Vec3 from, to;
    float radius;
    int bone, mirroredBone = -1;
};

// Those beside the middle stand on both sides, and begin at their joint.
constexpr Limb limbs[] = {
    {{0, -0.95f, 0}, {0, -0.25f, 0}, 0.27f, 15},                   // head
    {{0, -0.4f, 0}, {0, 0.8f, 0}, 0.42f, 1},                       // chest
    {{0, 0.55f, 0}, {0, 1.2f, 0}, 0.4f, 8},                        // pelvis
    {{0.38f, -0.3f, 0}, {0.82f, 0.3f, 0}, 0.15f, 2, 5},            // upper arm
    {{0.76f, 0.2f, 0}, {1.15f, 0.95f, 0}, 0.12f, 3, 6},            // forearm
    {{0.27f, 0.9f, 0}, {0.47f, 2.05f, 0}, 0.2f, 12, 9},            // thigh
    {{0.46f, 1.9f, 0}, {0.58f, 3, 0}, 0.15f, 13, 10},              // shin
    {{0.58f, 2.92f, 0.15f}, {0.58f, 2.92f, -0.4f}, 0.12f, 14, 11}, // foot
};

constexpr Vec3 mirrored(Vec3 p) { return {-p.x, p.y, p.z}; }

constexpr float soleLevel = 3.04f;

void addEgg(Object& figure, Vec3 from, Vec3 to, float radius) {
    const Vec3 along = (to - from) / 2;
    const Vec3 across = normalizeVec3(crossVec3(along, {1, 0, 0}));
    const Vec3 third = normalizeVec3(crossVec3(along, across));
    Object egg = must(buildUvSphereMesh(1, 10));
    for (Face face : egg.faces) {
        for (uint32_t& index : face.indices) index += figure.vertexCount();
        figure.faces.push_back(face);
    }
    for (Vertex vertex : egg.vertices) {
        const Vec3 p = vertex.localPosition;
        vertex.localPosition = from + along + (third * p.x + across * p.z) * radius + along * p.y;
        figure.vertices.push_back(vertex);
    }
}

// The ready-made skeleton is that of a body in one piece. This one has stiff limbs, each with its
// own bone.
void bindLimbs(SceneObject& figure, const std::vector<int>& boneOfVertices, float size) {
    for (size_t v = 0; v < boneOfVertices.size(); ++v)
        figure.vertices[v].boneIndices[0] = figure.vertices[v].boneIndices[1] =
            boneByte(boneOfVertices[v]);
    for (const Limb& limb : limbs) {
        if (limb.mirroredBone < 0) continue;
        figure.skeleton->bones[limb.bone].position = limb.from * size;
        figure.skeleton->bones[limb.mirroredBone].position = mirrored(limb.from) * size;
    }
    figure.changed = 1;
}

// One leg swings forward with the other side's arm, and the knee bends on the way.
void storeStep(Skeleton& skeleton) {
    struct Side {
        int shoulder, hip, knee, firstKey;
    };
    constexpr float swing[] = {26, 0, -26, 0}, bend[] = {8, 6, 18, 55};
    for (int key = 0; key <= 4; ++key) {
        for (const Side& side : {Side{5, 12, 13, 0}, Side{2, 9, 10, 2}}) {
            const int phase = (key + side.firstKey) % 4;
            skeleton.bones[side.hip].eulerRotation.x = swing[phase];
            skeleton.bones[side.shoulder].eulerRotation.x = swing[phase];
            skeleton.bones[side.knee].eulerRotation.x = -bend[phase];
        }
        storeBoneKey(skeleton, key);
    }
}

} // namespace

void placeFigure(Vec3 foot, float size) {
    Object figure;
    std::vector<int> boneOfVertices;
    const auto add = [&](Vec3 from, Vec3 to, float radius, int bone) {
        addEgg(figure, from, to, radius);
        boneOfVertices.resize(figure.vertices.size(), bone);
    };
    for (const auto& [from, to, radius, bone, mirroredBone] : limbs) {
        add(from, to, radius, bone);
        if (mirroredBone >= 0) add(mirrored(from), mirrored(to), radius, mirroredBone);
    }
    for (Vertex& vertex : figure.vertices) vertex.localPosition = vertex.localPosition * size;
    computeObjectNormals(figure);
    place("WALKER", std::move(figure), kindExterior, texture("sand"),
          foot - Vec3{0, soleLevel * size, 0});
    editor.currentObjectIndex = theScene.worldObjectCount() - 1;
    must(runUndoable("new biped", createSkeletonForSelectedObject));
    must(runUndoable("tree weights", bindSkinToSkeleton));
    bindLimbs(*theScene.worldObjects.back(), boneOfVertices, size);
    storeStep(*theScene.worldObjects.back()->skeleton);
}

void buildWalker() {
    placeFigure({3.5f, 0, 0}, 1);
    place("SQUARE", repeated(buildTexturedBoxMesh(12, 0.5f, 12), 3, 3), kindExterior,
          texture("cobbles"), {0, 0.25f, 0});
    makeGame("walker.txt");
    lightUp();
}

} // namespace korvane
