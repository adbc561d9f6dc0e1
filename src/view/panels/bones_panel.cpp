#include <string>

#include "animation/bone_poses.h"
#include "editing/object_bones.h"
#include "editing/pivot_nodes.h"
#include "editing/pose_commands.h"
#include "editing/puppet_commands.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {
namespace {

constexpr auto needsPivot = "Click a pivot first.";
constexpr auto needsPivotAndSelection = "Click a pivot, and select its faces or vertices.";
constexpr auto needsJoint = "Click a joint first.";
constexpr auto needsJointWithChild = "Click a joint that has just one child.";
constexpr auto needsCopiedJoint = "Copy a joint, then click the one that is to take it.";
constexpr auto needsInnerKey = "Choose a key between the first and the last.";
constexpr auto needsLinks = "Link some pivots first.";
constexpr auto needsLinksAndBank = "This needs linked pivots, and an object in that bank.";
constexpr auto needsBank = "That bank is empty.";

PanelButton movesPivot(const char* caption, Vec3 direction) {
    const auto move = [=] { return movePivotNode(direction * 0.0125f); };
    return {caption, edits("move pivot", move, needsPivot), "xyz.png"};
}

PanelButton turnsBone(const char* caption, Vec3 direction) {
    const auto turn = [=] { return turnPickedBone(direction * 2); };
    return {caption, edits("pose bone", turn, needsJoint), "rxyz.png"};
}

PanelButton sizesBone(const char* caption, float by) {
    const auto lengthen = [=] { return lengthenPickedBone(by); };
    return {caption, edits("pose bone", lengthen, needsJointWithChild)};
}

PanelButton asksForLink(const char* caption, BoneLinkRequest request) {
    const auto ask = [=] { return requestPivotLink(request); };
    return {caption, edits("link pivots", ask, needsPivot)};
}

PanelItem bankPuppet(const char* caption, int bank) {
    const auto replace = [=] { return replaceSkinByBankPuppet(bank); };
    return buttons(PANEL_NODING, {{caption, edits("puppet", replace, needsLinksAndBank)}});
}

PanelItem bankMesh(const char* caption, int bank) {
    const auto replace = [=] { return replaceMeshByBankObject(bank); };
    return buttons(PANEL_NODING, {{caption, edits("puppet", replace, needsBank)}});
}

std::string requestText() {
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

std::string modeText() {
    if (currentFigure()) return "Mode : Tree Nodes";
    return currentObjectWithNodes() ? "Mode : Temporary Nodes" : "Mode : <none>";
}

void toggleBones() { editor.bonesDisplaySwitch = !editor.bonesDisplaySwitch; }

int currentKey() { return editor.currentBoneKey; }
void chooseKey(int key) {
    editor.currentBoneKey = limitBoneKey(key);
    showViewMessage(formatted("KEY %d", currentKey())); // the text row is far below
}

} // namespace

PanelRowList bonesRows() {
    using Id = CommandId;
    constexpr int anyBones = PANEL_BONES | PANEL_NODING;
    return {
        heading("Translation"),
        buttons(PANEL_NODING, {movesPivot("X+", {1, 0, 0}), movesPivot("Y+", {0, 1, 0}),
                               movesPivot("Z+", {0, 0, 1})}),
        buttons(PANEL_NODING, {movesPivot("X-", {-1, 0, 0}), movesPivot("Y-", {0, -1, 0}),
                               movesPivot("Z-", {0, 0, -1})}),
        heading("Rotation"),
        buttons(PANEL_BONES, {turnsBone("RX+", {1, 0, 0}), turnsBone("RY+", {0, 1, 0}),
                              turnsBone("RZ+", {0, 0, 1})}),
        buttons(PANEL_BONES, {turnsBone("RX-", {-1, 0, 0}), turnsBone("RY-", {0, -1, 0}),
                              turnsBone("RZ-", {0, 0, -1})}),
        heading("Bone scale"),
        buttons(PANEL_BONES, {sizesBone("SCALE+", 0.05f), sizesBone("SCALE-", -0.05f)}),
        heading("Editing"),
        buttons(PANEL_NOTBONES, {{"New Pivot", edits("new pivot", createPivotNode)}}),
        buttons(PANEL_NODING,
                {{"Delete Pivot", edits("delete pivot", deletePivotNode, needsPivot)}}),
        buttons(PANEL_NODING, {asksForLink("Create Link to Pivot", BoneLinkRequest::create)}),
        buttons(PANEL_NODING, {asksForLink("Delete Link to Pivot", BoneLinkRequest::remove)}),
        heading("General"),
        buttons(PANEL_NODING,
                {{"Delete temporary nodes", edits("delete pivot", deleteAllPivotNodes)}}),
        buttons(PANEL_BONES,
                {{"Convert to Temporary Nodes", edits("convert tree", convertTreeToPivotNodes)}}),
        buttons(PANEL_NODING,
                {{"Convert to Tree", edits("convert tree", convertPivotNodesToTree)}}),
        heading("Attribution"),
        buttons(PANEL_NODING, {{"Reset Attribution", edits("attribution", resetAttribution)}}),
        buttons(PANEL_NODING,
                {{"Faces/Vertices Attribution",
                  edits("attribution", attributeSelectionToPivot, needsPivotAndSelection)}}),
        buttons(PANEL_NODING, {{"Smooth Attribution", edits("attribution", smoothAttribution)}}),
        buttons(PANEL_BONES, {{"Automatic Attribution", Id::treeWeights}}),
        heading("Generate"),
        buttons(PANEL_VOID, {{"Create Biped Character Bones", Id::newBiped}}),
        buttons(PANEL_VOID, {{"Create Quadripede Character Bones", Id::newQuadruped}}),
        heading("Plouk Stuffs"),
        buttons(PANEL_NODING,
                {{"Define Pivot as Base Pivot", edits("base pivot", defineBasePivot, needsPivot)}}),
        checkButtons(anyBones, {{"Don't draw Bones and Joints", sets(toggleBones),
                                 [] { return !editor.bonesDisplaySwitch; }}}),
        heading("Keyframing"),
        buttons(PANEL_BONES, {{"Get", edits("pose bone", loadCurrentBoneKey)},
                              {"Set", edits("store bone key", storeCurrentBoneKey)},
                              {"All", edits("store all bone keys", storeAllBoneKeys)}}),
        buttons(PANEL_BONES, {{"Reset Key", edits("pose bone", resetPose)},
                              {"Reset Node", edits("pose bone", resetPickedBone, needsJoint)},
                              {"Reset All", edits("reset all bone keys", clearAllBoneKeys)}}),
        buttons(PANEL_BONES,
                {{"Copy Recurs Node", tries(copyBoneChain, needsJoint)},
                 {"Paste Recurs Node", edits("pose bone", pasteBoneChain, needsCopiedJoint)}}),
        slider("Key", 0, 128, {currentKey, chooseKey}),
        heading("Compilation"),
        buttons(PANEL_BONES,
                {{"Create List of Objects to do Morphing", edits("morph list", createMorphList)}}),
        buttons(PANEL_NODING, {{"Replace Skin by Generated Stick Puppet",
                                edits("puppet", replaceSkinByStickPuppet, needsLinks)}}),
        bankPuppet("Replace Skin by Bank 1 Stick Puppet", 0),
        bankPuppet("Replace Skin by Bank 2 Stick Puppet", 1),
        bankPuppet("Replace Skin by Bank 3 Stick Puppet", 2),
        bankPuppet("Replace Skin by Bank 4 Stick Puppet", 3),
        heading("Usefull stuffs"),
        buttons(PANEL_BONES, {{"Keyframe Interpolation prev/next",
                               edits("pose bone", interpolateNeighbourKeys, needsInnerKey)}}),
        buttons(PANEL_BONES, {{"Insert Keyframe Interpolation prev/next",
                               edits("insert bone key", insertBoneKey, needsInnerKey)}}),
        bankMesh("Replace object with Bank 1", 0),
        bankMesh("Replace object with Bank 2", 1),
        bankMesh("Replace object with Bank 3", 2),
        bankMesh("Replace object with Bank 4", 3),
        buttons(PANEL_NODING, {{"Clean Secondary Weights and Indices",
                                edits("attribution", cleanSecondaryWeights)}}),
        buttons(anyBones, {{"Dump", PanelHandler{dumpSkin}}}),
        buttons(anyBones, {{"Poke Indices", Id::pokeBone}}),
        buttons(PANEL_BONES,
                {{"Backup", PanelHandler{backUpSkeleton}}, {"Restore", Id::pasteBoneKeys}}),
        buttons(anyBones, {{"Delete Frame", edits("delete bone key", deleteBoneKey)}}),
        heading("Files"),
        buttons(PANEL_BONES, {{"Save", Id::exportBoneTree}, {"Load", Id::importBoneTree}}),
        heading("Informations"),
        centredText(requestText),
        centredText(selectionText),
        centredText(childrenText),
        centredText(modeText),
        centredText([] { return formatted("Key number: %d", editor.currentBoneKey); }),
    };
}

} // namespace korvane
