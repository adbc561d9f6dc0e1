#include "view/panels/bones_panel.h"

#include <string>

#include "animation/bone_poses.h"
#include "editing/object_bones.h"
#include "editing/pivot_nodes.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr int hiddenRow = 27, keyRow = 32, requestRow = 55, selectionRow = 56, childrenRow = 57,
              modeRow = 58, keyNumberRow = 59;

Panel* openPanel() {
    Panel* panel = findPanelByName("Bones Edit");
    return panel && panel->open ? panel : nullptr;
}

const char* requestText() {
    switch (editor.boneLinkRequest) {
    case BoneLinkRequest::create: return "Act: Create Link";
    case BoneLinkRequest::remove: return "Act: Delete Link";
    default: return "Act: <none>";
    }
}

std::string selectionText() {
    const int node = editor.boneLinkCursor;
    if (const SceneObject* figure = currentFigure())
        return formatted("Nodes: %zu", figure->skeleton->bones.size());
    if (const SceneObject* object = objectOfCurrentNode())
        return formatted("Select: %d [id:%d]/ Nodes: %zu", node, node, object->boneNodes.size());
    if (const SceneObject* object = currentObjectWithNodes())
        return formatted("Select: -1 / Nodes: %zu", object->boneNodes.size());
    return ". . .";
}

std::string childrenText() {
    const SceneObject* object = objectOfCurrentNode();
    if (!object) return ". . .";
    const std::vector<int32_t>& children = object->boneNodes[editor.boneLinkCursor].children;
    std::string text = formatted("Childs: %zu List:", children.size());
    for (const int32_t child : children) text += formatted(" %d", child);
    return text;
}

const char* modeText() {
    if (currentFigure()) return "Mode : Tree Nodes";
    return currentObjectWithNodes() ? "Mode : Temporary Nodes" : "Mode : <none>";
}

} // namespace

void showBonesPanelState() {
    Panel* panel = openPanel();
    if (!panel) return;
    const auto row = [&](int number) -> PanelItem& { return *panel->items.at(number); };
    showCheck(row(hiddenRow).var, !editor.bonesDisplaySwitch);
    row(keyRow).var = editor.currentBoneKey;
    row(requestRow).name = requestText();
    row(selectionRow).name = selectionText();
    row(childrenRow).name = childrenText();
    row(modeRow).name = modeText();
    row(keyNumberRow).name = formatted("Key number: %d", editor.currentBoneKey);
}

void readBonesPanelState() {
    const Panel* panel = openPanel();
    if (!panel) return;
    const int key = limitBoneKey(panel->items.at(keyRow)->var);
    if (key != editor.currentBoneKey) editor.paintRequested = true;
    editor.currentBoneKey = key;
}

} // namespace korvane
