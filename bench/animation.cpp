// Posing on the processor beside Cal3D, and the binding of a skin.
#include <cal3d/cal3d.h>

#include "animation/bone_poses.h"
#include "animation/skeleton_templates.h"
#include "animation/skin.h"
#include "animation/skin_binding.h"
#include "compare.h"
#include "modelling/primitives.h"

namespace korvane::bench {
namespace {

constexpr int figureCount = 100;

CalVector toCal(Vec3 v) { return {v.x, v.y, v.z}; }

// The same bones and the same two weights for each vertex.
void describe(CalCoreModel& core, const Object& mesh, const Skeleton& skeleton) {
    auto* bones = new CalCoreSkeleton;
    for (const BoneNode& bone : skeleton.bones) {
        auto* joint = new CalCoreBone(std::to_string(bones->getVectorCoreBone().size()));
        joint->setCoreSkeleton(bones);
        joint->setParentId(bone.parent);
        joint->setTranslation(toCal(bone.position));
        for (const int32_t child : bone.children) joint->addChildId(child);
        bones->addCoreBone(joint);
    }
    bones->calculateState();
    core.setCoreSkeleton(bones);

    auto* part = new CalCoreSubmesh;
    part->reserve(int(mesh.vertices.size()), 0, 0, 0);
    for (size_t i = 0; i < mesh.vertices.size(); ++i) {
        const VertexSkin skin = skinOf(mesh.vertices[i], skeleton.bones.size());
        CalCoreSubmesh::Vertex vertex{};
        vertex.position = toCal(mesh.vertices[i].localPosition);
        vertex.normal = toCal(mesh.vertices[i].normal);
        vertex.vectorInfluence = {{skin.bones[0], skin.weights[0]},
                                  {skin.bones[1], skin.weights[1]}};
        part->setVertex(int(i), vertex);
    }
    auto* whole = new CalCoreMesh;
    whole->addCoreSubmesh(part);
    core.addCoreMesh(whole);
}

void comparePosing() {
    Object mesh = *buildUvSphereMesh(1, 70);
    Skeleton skeleton = createBipedSkeleton(mesh);
    poseSkeletonOnObject(skeleton, mesh);
    for (BoneNode& bone : skeleton.bones) bone.eulerKeys[1] = {10, 20, 30};
    Object posed = duplicateObject(mesh);

    CalCoreModel core("figure");
    describe(core, mesh, skeleton);
    CalModel model(&core);
    model.attachMesh(0);
    model.getPhysique()->setNormalization(false);
    std::vector<float> floats(6 * mesh.vertices.size());

    compare(
        "pose 100 figures of 17 bones", "Cal3D",
        [&] {
            for (int i = 0; i < figureCount; ++i)
                poseVertices(mesh, composeBoneMatrices(skeleton, 0, 1, float(i) / figureCount),
                             posed);
        },
        [&] {
            for (int i = 0; i < figureCount; ++i) {
                model.getSkeleton()->calculateState();
                model.getPhysique()->calculateVerticesAndNormals(model.getMesh(0)->getSubmesh(0),
                                                                 floats.data());
            }
        },
        std::to_string(mesh.vertices.size()) + " vertices each, one thread; only ours blends keys");
}

const Group animation("animation", [] {
    comparePosing();
    Object mesh = *buildUvSphereMesh(1, 160);
    const Skeleton resting = createBipedSkeleton(mesh);
    measure(
        "Tree weights, " + std::to_string(mesh.faces.size()) + " faces",
        [&] {
            Skeleton skeleton = resting;
            poseSkeletonOnObject(skeleton, mesh);
        },
        "aim: 50 ms");
});

} // namespace
} // namespace korvane::bench
