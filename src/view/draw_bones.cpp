#include "view/draw_bones.h"

#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "animation/skin.h"
#include "editing/object_bones.h"
#include "editing/pivot_nodes.h"
#include "editing/tools/bone_picking.h"
#include "editor/shown_objects.h"
#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "render/screen_projection.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr Colour white{}, red{1, 0, 0}, yellow{1, 1, 0}, blue{0, 0, 1}, cyan{0, 1, 1};

constexpr Colour boneColourTable[] = {
    {0, 1, 0.5f},    {0, 1, 1},       {0, 0, 1},          {0, 0, 0.75f},      {0, 0, 0.5f},
    {1, 0, 0},       {0.75f, 0, 0},   {0.5f, 0, 0},       {1, 0.5f, 0},       {0, 1, 0},
    {0, 0.5f, 0},    {0, 0.75f, 0},   {1, 0, 1},          {1, 0, 0.5f},       {1, 1, 1},
    {1, 0.5f, 1},    {0.5f, 1, 0.5f}, {1, 1, 0.5f},       {1, 0.5f, 0.5f},    {0.5f, 0.5f, 0.5f},
    {0.5f, 0.5f, 1}, {0.5f, 1, 0.5f}, {0.5f, 0.5f, 0.5f}, {0.8f, 0.8f, 0.8f},
};

void drawCube(RenderDevice& device, Vec3 middle, float side, Colour colour) {
    const auto corner = [&](int k) {
        return middle + Vec3{k & 1 ? side : -side, k & 2 ? side : -side, k & 4 ? side : -side} / 2;
    };
    for (int k = 0; k < 8; ++k)
        for (const int axis : {1, 2, 4})
            if (!(k & axis)) drawLine3D(device, corner(k), corner(k | axis), colour);
}

// From each joint to those of its children, five lines wide.
void drawRibbons(RenderDevice& device, const std::vector<BoneNode>& bones,
                 const std::vector<Vec3>& joints) {
    const ScreenProjection toScreen(device, device.worldMatrix);
    for (const auto& [rim, colour] : {std::pair{2.0f, blue}, {1.0f, cyan}, {0.0f, white}}) {
        std::vector<Vec2> ends;
        for (size_t id = 0; id < bones.size(); ++id)
            for (const int32_t child : bones[id].children) {
                const auto from = toScreen(joints[id]), to = toScreen(joints[child]);
                if (!from || !to) continue;
                for (const float down : {-rim, rim})
                    ends.insert(ends.end(),
                                {{from->x + rim, from->y + down}, {to->x - rim, to->y + down}});
            }
        drawScreenLines(device, ends, colour);
    }
}

void drawSkeletonBoneTree(RenderDevice& device, const Skeleton& skeleton, int pickedBone) {
    const BonePalette palette = composeBoneMatrices(skeleton);
    std::vector<Vec3> joints;
    for (int id = 0; id < int(palette.size()); ++id)
        joints.push_back(posedJoint(skeleton, palette, id));
    drawRibbons(device, skeleton.bones, joints);
    for (int id = 0; id < int(joints.size()); ++id) {
        drawPointCross(device, joints[id], 0.5f, id == pickedBone ? red : white);
        drawCube(device, joints[id], boneSize, yellow);
    }
}

void drawBoneNodeMarkers(RenderDevice& device, const std::vector<BoneNode>& nodes) {
    constexpr float side = 0.2f;
    std::vector<Vec3> joints;
    for (const BoneNode& node : nodes) joints.push_back(node.position);
    drawRibbons(device, nodes, joints);
    for (int id = 0; id < int(joints.size()); ++id) {
        const bool current = id == editor.boneLinkCursor;
        drawPointCross(device, joints[id], side / 2, current ? red : white);
        drawCube(device, joints[id], side, current ? red : yellow);
    }
}

// Number and bone of the vertices around the pointer, while they are few enough to be read.
void drawVertexLabels(RenderDevice& device, const Object& object) {
    constexpr float reach = 50; // pixels
    constexpr size_t tooMany = 25;
    const ScreenProjection toScreen(device, composePlacement(object).positions);
    std::vector<std::pair<uint32_t, ScreenPoint>> near;
    for (uint32_t v = 0; v < object.vertexCount(); ++v) {
        const auto at = toScreen(object.vertices[v].localPosition);
        if (at && std::abs(at->x - float(editor.viewMouseX)) +
                          std::abs(at->y - float(editor.viewMouseY)) <
                      reach)
            near.emplace_back(v, *at);
        if (near.size() == tooMany) return;
    }
    setRenderMode(device, blendAlpha);
    setRenderMode(device, depthOff);
    for (const auto& [v, at] : near) {
        const int32_t bone = boneOfByte(object.vertices[v].boneIndices[0]);
        drawBitmapText(trueTypeFont, int(at.x), int(at.y),
                       std::to_string(v) + '/' + std::to_string(bone), 0.25f, white);
    }
    setRenderMode(device, blendOff);
}

} // namespace

void drawBones(const Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    setRenderMode(device, cullCounterClockwise);
    for (int i = 0; editor.bonesDisplaySwitch && i < scene.worldObjectCount(); ++i) {
        const SceneObject& object = *scene.worldObjects[i];
        if (!object.hasBones() || !isWorldObjectShown(i)) continue;
        const bool current = &object == currentWorldObject();
        setWorldMatrix(device, composePlacement(object).positions);
        setRenderMode(device, stageUntextured);
        setRenderMode(device, current ? depthOff : depthOn);
        if (object.skeleton)
            drawSkeletonBoneTree(device, *object.skeleton, current ? editor.pickedBoneId : -1);
        if (current) drawBoneNodeMarkers(device, object.boneNodes);
    }
    if (currentObjectWithNodes() && editor.cursorArea == areaView)
        for (int i = 0; i < scene.worldObjectCount(); ++i)
            if (isWorldObjectShown(i)) drawVertexLabels(device, *scene.worldObjects[i]);
    setRenderMode(device, depthOn);
}

Colour boneColourOf(const Object& object, const Face& face) {
    int32_t sum = 0;
    for (int k = 0; k < 3; ++k) sum += boneOfByte(object.corner(face, k).boneIndices[0]);
    return boneColourTable[size_t(sum / 3) % std::size(boneColourTable)];
}

} // namespace korvane
