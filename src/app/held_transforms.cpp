#include "app/held_transforms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "editing/edit_objects.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/tool_state.h"
#include "platform/window.h"

namespace korvane {
namespace {

constexpr float pixelsPerUnit = 20; // 1 while Space is held

struct KeyGroup {
    Transform transform;
    std::array<char, 3> keys;
    const char* label;
};

// The first group with a held key counts.
constexpr KeyGroup keyGroups[] = {
    {Transform::move, {'Y', 'U', 'I'}, "translation"},
    {Transform::turn, {'H', 'J', 'K'}, "rotation"},
    {Transform::size, {'V', 'B', 'N'}, "scale"},
};

struct HeldTransform {
    const KeyGroup* group;
    UndoableCommand step;
    int previousX;
    unsigned interruptions = toolInterruptions;
    TransformAnchors anchors{};
};
std::optional<HeldTransform> held;

int keyOfShortcut = 0; // while it is held

bool isHeld(char key) { return editor.keyStates[size_t(key)] && key != keyOfShortcut; }

const KeyGroup* heldGroup() {
    if (editor.cursorArea != areaView || editor.animationPlayState) return nullptr;
    if (editor.mouseButtonState || editor.viewMouseMode)
        return nullptr;                                            // a drag does something else
    if (editor.texturePaintingMode && isHeld('B')) return nullptr; // it is the key of the brush
    for (const KeyGroup& group : keyGroups)
        if (std::ranges::any_of(group.keys, isHeld)) return &group;
    return nullptr;
}

} // namespace

bool isTransformKeyHeld() { return heldGroup() != nullptr; }

void leaveKeyToShortcut(int key) { keyOfShortcut = key; }

void followHeldTransformKeys() {
    if (!editor.keyStates[size_t(keyOfShortcut)]) keyOfShortcut = 0;
    // What has ended the other drags ends this one, until its key is pressed again.
    if (held && held->interruptions != toolInterruptions) {
        for (const char key : held->group->keys) editor.keyStates[size_t(key)] = false;
        held.reset();
    }
    const KeyGroup* group = heldGroup();
    if (!group) return held.reset();
    if (!held || held->group != group) {
        held = {group, beginUndoableCommand(group->label), editor.viewMouseX};
        if (const SceneObject* object = currentObject(); object && editor.lightSetMode)
            showViewMessage("This key takes " + describe(*object) +
                            ", and no lamp. For lamps first press \"Edit, select lights\".");
    }

    const float pixels = editor.keyStates[VK_SPACE] ? 1 : pixelsPerUnit;
    float amount = float(editor.viewMouseX - held->previousX) / pixels;
    // Turns go by whole degrees. The rest of the way is kept, or a slow hand would turn nothing.
    if (group->transform == Transform::turn) amount = std::trunc(amount);
    if (amount == 0) return;
    held->previousX += int(std::lround(amount * pixels));
    if (group->transform == Transform::move && editor.keyStates[VK_SHIFT] &&
        !editor.vertexSelectionMode)
        amount /= 2;

    // Turns about two axes add up to the same only when they are always made in the same portions.
    const bool byDegrees =
        group->transform == Transform::turn && std::ranges::count_if(group->keys, isHeld) > 1;
    const int portions = byDegrees ? int(std::abs(amount)) : 1;
    amount /= float(portions);

    Vec3 amounts;
    for (int axis = 0; axis < 3; ++axis) amounts[axis] = isHeld(group->keys[axis]) ? amount : 0;
    for (int i = 0; i < portions; ++i)
        static_cast<void>(held->step.run(
            [&] { return transformSelection(group->transform, amounts, held->anchors); }));
}

} // namespace korvane
