#include "editing/pivot_nodes.h"

#include <algorithm>
#include <string>
#include <utility>

#include "animation/bone_tree.h"
#include "animation/skin.h"
#include "core/selection.h"
#include "editing/edit_objects.h"
#include "editing/object_bones.h"
#include "editing/object_kind_commands.h"
#include "platform/files.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

// A vertex of several selected faces comes once for each.
std::vector<uint32_t> selectedVertexNumbers(const Object& object) {
    std::vector<uint32_t> numbers;
    if (editor.vertexSelectionMode) {
        for (uint32_t v = 0; v < object.vertexCount(); ++v)
            if (object.vertices[v].selectMark) numbers.push_back(v);
    } else if (editor.faceSelectionMode) {
        for (const Face& face : object.faces)
            if (isSelected(face))
                numbers.insert(numbers.end(), face.indices.begin(), face.indices.end());
    }
    return numbers;
}

// `change` gives the new number of each old one. The skin of a figure hangs on its skeleton,
// whatever becomes of the pivots beside it.
template <class Change>
void renumberSkin(SceneObject& object, const Change& change) {
    if (object.skeleton) return;
    for (Vertex& vertex : object.vertices) {
        if (vertex.boneWeights == std::array<float, 4>{}) continue; // these follow any root
        for (uint8_t& byte : vertex.boneIndices) byte = boneByte(change(boneOfByte(byte)));
    }
}

void exchangeNodes(SceneObject& object, int32_t a, int32_t b) {
    const auto exchanged = [=](int32_t id) { return id == a ? b : id == b ? a : id; };
    std::swap(object.boneNodes[a], object.boneNodes[b]);
    for (BoneNode& node : object.boneNodes)
        for (int32_t& child : node.children) child = exchanged(child);
    renumberSkin(object, exchanged);
}

Result<void> linkNodes(SceneObject& object, int32_t parent, int32_t child) {
    const std::vector<BoneNode>& nodes = object.boneNodes;
    if (std::ranges::count(listBoneSubtree(nodes, child), parent) > 0)
        return refused("A pivot cannot hang under itself or under one that hangs on it.");
    if (const int32_t other = findBoneParent(nodes, child); other >= 0)
        return refused(formatted("Pivot %d already hangs under pivot %d.", child, other));
    if (nodes[parent].children.size() >= maxBoneChildren)
        return refused(formatted("A pivot holds at most %d others.", maxBoneChildren));
    changeBones(object).boneNodes[parent].children.push_back(child);
    return {};
}

Result<void> checkTree(const std::vector<BoneNode>& nodes) {
    const std::vector<int32_t> reached = listBoneSubtree(nodes);
    size_t links = 0;
    for (int32_t id = 0; id < std::ssize(nodes); ++id) {
        if (std::ranges::count(reached, id) == 0)
            return refused(formatted("Pivot %d does not hang under the base pivot.", id));
        links += nodes[id].children.size();
    }
    if (links >= nodes.size()) return refused("The links of the pivots form a loop.");
    return {};
}

template <class Change>
Result<void> changeSkin(const Change& change) {
    SceneObject* object = currentObjectWithNodes();
    if (!object) return notDone();
    change(changeMesh(*object));
    return {};
}

} // namespace

SceneObject* currentObjectWithNodes() {
    SceneObject* object = currentWorldObject();
    return object && !object->boneNodes.empty() ? object : nullptr;
}

SceneObject* objectOfCurrentNode() {
    SceneObject* object = currentWorldObject();
    return object && size_t(editor.boneLinkCursor) < object->boneNodes.size() ? object : nullptr;
}

Result<void> createPivotNode() {
    SceneObject* object = currentWorldObject();
    if (!object || object->skeleton) return notDone();
    if (object->boneNodes.size() >= maxBoneNodes)
        return refused(formatted("An object holds at most %d pivots.", maxBoneNodes));
    const std::vector<uint32_t> selected = selectedVertexNumbers(*object);
    Vec3 middle;
    for (const uint32_t v : selected)
        middle += object->vertices[v].localPosition / float(selected.size());
    changeBones(*object).boneNodes.emplace_back().position = middle;
    if (setKindKeepingLook(*object, kindExterior)) tellOfKind(*object);
    return {};
}

Result<void> movePivotNode(Vec3 by) {
    SceneObject* object = objectOfCurrentNode();
    if (!object) return notDone();
    changeBones(*object).boneNodes[editor.boneLinkCursor].position += by;
    return {};
}

Result<void> deletePivotNode() {
    SceneObject* object = objectOfCurrentNode();
    if (!object) return notDone();
    std::vector<BoneNode>& nodes = changeObject(*object).boneNodes;
    const auto last = int32_t(nodes.size()) - 1;
    const int32_t removed = std::exchange(editor.boneLinkCursor, -1);
    exchangeNodes(*object, removed, last);
    nodes.pop_back();

    const int32_t heir = std::max(findBoneParent(nodes, last), 0);
    renumberSkin(*object, [=](int32_t id) { return id == last ? heir : id; });
    for (BoneNode& node : nodes)
        while (removeBoneChild(node, last)) continue;
    return {};
}

Result<void> deleteAllPivotNodes() {
    SceneObject* object = currentObjectWithNodes();
    if (!object) return notDone();
    changeBones(*object).boneNodes.clear();
    editor.boneLinkCursor = -1;
    return {};
}

Result<void> defineBasePivot() {
    SceneObject* object = objectOfCurrentNode();
    if (!object) return notDone();
    exchangeNodes(changeObject(*object), 0, std::exchange(editor.boneLinkCursor, 0));
    return {};
}

Result<void> requestPivotLink(BoneLinkRequest request) {
    if (!objectOfCurrentNode()) return notDone();
    editor.boneLinkRequest = request;
    return {};
}

Result<void> choosePivotNode(int node) {
    SceneObject* object = objectOfCurrentNode();
    const BoneLinkRequest request = std::exchange(editor.boneLinkRequest, BoneLinkRequest::none);
    const int parent = std::exchange(editor.boneLinkCursor, node);
    if (!object || request == BoneLinkRequest::none) return {};
    if (request == BoneLinkRequest::create) return linkNodes(*object, parent, node);
    if (!removeBoneChild(changeBones(*object).boneNodes[parent], node)) return notDone();
    return {};
}

Result<void> convertPivotNodesToTree() {
    SceneObject* object = currentObjectWithNodes();
    if (!object || object->skeleton) return notDone();
    if (auto tree = checkTree(object->boneNodes); !tree) return tree;
    Skeleton skeleton;
    skeleton.bones = object->boneNodes;
    for (int32_t id = 0; id < std::ssize(skeleton.bones); ++id)
        skeleton.bones[id].parent = findBoneParent(skeleton.bones, id);
    skeleton.position = object->position;
    skeleton.converted = true;
    attachSkeleton(*object, std::move(skeleton));
    object->boneNodes.clear();
    return {};
}

Result<void> convertTreeToPivotNodes() {
    SceneObject* figure = currentFigure();
    if (!figure) return notDone();
    if (figure->skeleton->bones.size() > maxBoneNodes)
        return refused(formatted("The skeleton has more than %d bones.", maxBoneNodes));
    changeObject(*figure);
    figure->boneNodes = std::move(figure->skeleton->bones);
    figure->skeleton.reset();
    editor.pickedBoneId = editor.boneLinkCursor = -1;
    editor.bonesEditMode = false;
    return {};
}

Result<void> resetAttribution() {
    return changeSkin([](Object& object) {
        for (Vertex& vertex : object.vertices) tieVertexToBone(vertex, 0);
    });
}

Result<void> attributeSelectionToPivot() {
    const SceneObject* current = objectOfCurrentNode();
    if (!current) return notDone();
    const std::vector<uint32_t> selected = selectedVertexNumbers(*current);
    if (selected.empty()) return notDone();
    return changeSkin([&](Object& object) {
        for (const uint32_t v : selected)
            tieVertexToBone(object.vertices[v], editor.boneLinkCursor);
    });
}

Result<void> smoothAttribution() { return changeSkin(smoothSkinAttribution); }

Result<void> cleanSecondaryWeights() {
    return changeSkin([](Object& object) {
        for (Vertex& vertex : object.vertices) {
            vertex.boneIndices.fill(uint8_t(vertex.boneIndices[0]));
            vertex.boneWeights = {1, 0, 0, 0};
        }
    });
}

Result<void> dumpSkin() {
    const SceneObject* object = currentWorldObject();
    if (!object) return notDone();
    std::string text = formatted("Bones: %zu\n", object->boneNodes.size());
    for (uint32_t v = 0; v < object->vertexCount(); ++v) {
        const auto [a, b, c, d] = object->vertices[v].boneIndices;
        const std::array<float, 4>& weights = object->vertices[v].boneWeights;
        text +=
            formatted("Vertices [%u]: indices(x4(%d,%d,%d,%d))(%d,%d,%d,%d) weights(%f,%f,%f,%f)\n",
                      v, a, b, c, d, boneOfByte(a), boneOfByte(b), boneOfByte(c), boneOfByte(d),
                      weights[0], weights[1], weights[2], weights[3]);
    }
    return writeFile(programFolder() + "/dump.txt", Bytes(text.begin(), text.end()));
}

} // namespace korvane
