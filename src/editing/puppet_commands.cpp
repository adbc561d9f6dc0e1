#include "editing/puppet_commands.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "animation/skin.h"
#include "core/box.h"
#include "core/flip.h"
#include "core/matrix_builders.h"
#include "core/normals.h"
#include "editing/edit_objects.h"
#include "editing/object_bones.h"
#include "editing/object_kind_commands.h"
#include "editing/pivot_nodes.h"
#include "modelling/primitives.h"

namespace korvane {
namespace {

// Without frames, and seen from the front.
Object plainCopy(const Object& source) {
    Object copy = duplicateObject(source);
    copy.morphFrames.clear();
    copy.solid = nullptr; // of one pose
    if (std::exchange(copy.attribute, kindInterior) != kindInterior) flipObjectFaces(copy, true);
    return copy;
}

// Without room for all, the step is taken back.
Result<void> replaceByObjects(SceneObject& object, std::vector<Object> successors) {
    removeFromScene(object);
    for (Object& successor : successors) {
        const auto added = appendToScene(theScene.worldObjects, std::move(successor));
        if (!added) return added.refusal();
        makeCurrent(**added);
    }
    return {};
}

struct Link {
    Vec3 start, way;
};

std::vector<Link> linksOf(const std::vector<BoneNode>& nodes) {
    std::vector<Link> links;
    for (const BoneNode& node : nodes)
        for (const int32_t child : node.children)
            if (nodes[child].position != node.position)
                links.push_back({node.position, nodes[child].position - node.position});
    return links;
}

Object makeStick(const Object& model, const Object& owner, const Link& link, float width) {
    Object stick = plainCopy(model);
    centreObjectOnBoundingBox(stick);
    const Box box = boundingBox(stick);
    Vec3 factors{width, width, lengthVec3(link.way)};
    for (int axis = 0; axis < 3; ++axis) {
        const float extent = box.high[axis] - box.low[axis];
        factors[axis] = extent > 0 ? factors[axis] / extent : 1;
    }
    const Placement placement = composePlacement(owner);
    Matrix4 shape;
    scaleMatrix4(shape, factors);
    orientMatrix4ZToDirection(shape, {}, transformDirectionMatrix4(link.way, placement.normals));
    applyMatrixToObject(stick, {shape, shape});
    computeObjectNormals(stick);

    stick.name = "PUPPET";
    stick.rotation = {};
    stick.position = transformPointMatrix4(link.start + link.way * 0.5f, placement.positions) +
                     computeVertexCentroid(stick);
    centreObjectOnCentroid(stick);
    return stick;
}

// The width is a part of the longest link.
Result<void> replaceBySticks(const Object* model, float width) {
    SceneObject* object = currentObjectWithNodes();
    if (!object || !model) return notDone();
    const std::vector<Link> links = linksOf(object->boneNodes);
    if (links.empty()) return notDone();
    float longest = 0;
    for (const Link& link : links) longest = std::max(longest, lengthVec3(link.way));
    std::vector<Object> sticks;
    for (const Link& link : links)
        sticks.push_back(makeStick(*model, *object, link, width * longest));
    return replaceByObjects(*object, std::move(sticks));
}

} // namespace

Result<void> replaceSkinByStickPuppet() {
    const Object box = buildBoxMesh(1, 1, 1);
    return replaceBySticks(&box, 0.075f);
}

Result<void> replaceSkinByBankPuppet(int place) {
    return replaceBySticks(editor.primitiveParams[place].get(), 0.1f);
}

Result<void> replaceMeshByBankObject(int place) {
    SceneObject* object = currentObjectWithNodes();
    if (!object || !editor.primitiveParams[place]) return notDone();
    const Object& bank = *editor.primitiveParams[place];
    Object mesh = duplicateObject(bank);
    mesh.position = object->position;
    mesh.rotation = object->rotation;
    takeNearestSkin(mesh, {}, *object, SkinTakers::all);
    if (auto stored = replaceMesh(*object, std::move(mesh)); !stored) return stored;
    object->name = "PUPPET";
    object->attribute = bank.attribute; // so its faces look now
    setKindKeepingLook(*object, kindExterior);
    return {};
}

Result<void> createMorphList() {
    SceneObject* figure = currentFigure();
    if (!figure) return notDone();
    if (theScene.worldObjectCount() != 1)
        return refused("The figure must be the only world object of the scene.");
    const float spacing = computeBoundingRadius(*figure);
    std::vector<Object> poses;
    for (int key = 0; key <= limitBoneKey(editor.currentBoneKey); ++key) {
        Object& pose = poses.emplace_back(plainCopy(*figure));
        poseVertices(pose, composeBoneMatrices(*figure->skeleton, key, key, 0), pose);
        Placement onTheGround;
        translateMatrix4(onTheGround.positions, {0, -boundingBox(pose).high.y, 0});
        applyMatrixToObject(pose, onTheGround);
        // The vertices keep their posed normals, so that smooth seams get no crease.
        std::vector<Vertex> posed = pose.vertices;
        computeObjectNormals(pose);
        pose.vertices = std::move(posed);
        normalizeNormals(pose);
        pose.name = "Morph" + std::to_string(key);
        pose.position.x += float(key) * spacing;
    }
    return replaceByObjects(*figure, std::move(poses));
}

} // namespace korvane
