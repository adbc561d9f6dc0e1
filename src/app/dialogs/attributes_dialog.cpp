#include "app/dialogs/attributes_dialog.h"

#include <span>
#include <string>

#include "animation/key_blend.h"
#include "core/object_kinds.h"
#include "dialogs/list_lines.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/typing_pause.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/object_attributes.h"
#include "editing/object_kind_commands.h"
#include "editing/property_text_commands.h"
#include "editing/skeleton_commands.h"
#include "editor/editor_state.h"
#include "lighting/render_data.h"

namespace korvane {
namespace {

constexpr int nameEdit = 1004, informationMemo = 1010, textMemo = 1014, environmentBox = 1061;
constexpr int memoWidth = 330;

// Of a group, the box whose value the object has is ticked.
struct ValueBox {
    int id;
    const char* caption;
    uint32_t value;
};
using Boxes = std::span<const ValueBox>;

constexpr ValueBox worldKinds[] = {{1006, "Empty", kindInterior},
                                   {1008, "Plain", kindPlain},
                                   {1007, "Exterior", kindExterior},
                                   {1009, "Project", kindProjector}};
constexpr ValueBox addedKinds[] = {{1006, "Dynamic", kindDynamic},
                                   {1008, "Dynamic/unbreakable", kindUnbreakable},
                                   {1007, "Fixed", kindFixed},
                                   {1040, "Glass", kindGlass}};
constexpr ValueBox addedShapes[] = {
    {1067, "Box", propBox},
    {1068, "Cylinder x", propCylinderX},
    {1069, "Cylinder y", propCylinderY},
    {1070, "Cylinder z", propCylinderZ},
    {1071, "Sphere", propSphere},
    {1072, "Mesh", propMesh},
    {1073, "Full Mesh", propFullMesh},
};

DialogGroup groupOf(const char* caption, Boxes boxes, bool beside) {
    DialogGroup group{.caption = caption, .controls = {}, .beside = beside};
    for (const ValueBox& box : boxes)
        group.controls.push_back({CONTROL_CHECKBOX, box.id, box.caption});
    return group;
}

// Frame names are saved in place of the property text.
std::string formatObjectTextBlock(const Object& object) {
    if (object.morphFrames.empty()) return replaceLineBreaks(object.text, "\n");
    std::string names;
    for (const MorphFrame& frame : object.morphFrames) names += frame.name + '\n';
    return names;
}

class AttributesDialog {
public:
    explicit AttributesDialog(SceneObject& object) : object_(object) {}

    void run() {
        showModalDialog(layout(), [this](Dialog& dialog, MessageId message, int control) {
            if (message == WM_INITDIALOG) open(dialog);
            if (message == WM_TIMER) takePausedTyping(dialog);
            if (message != WM_COMMAND) return;
            if (control == IDOK || control == IDCANCEL) return close(dialog, control);
            click(control);
            showState(dialog);
        });
    }

private:
    DialogTemplate layout() const {
        DialogGroup type = groupOf("Type:", kinds_, false);
        if (added_) type.controls.push_back({CONTROL_CHECKBOX, environmentBox, "Env mapping"});
        DialogTemplate dialog{"Attributes",
                              {{.controls = {{CONTROL_EDIT, nameEdit, "Name:"}}}, type},
                              {{IDOK, "Ok"}}};
        if (added_) dialog.groups.push_back(groupOf("Props", shapes_, true));
        dialog.groups.push_back(
            {.caption = "Informations",
             .controls = {{CONTROL_READONLY, informationMemo, "", 0, 0, memoWidth, 170}},
             .beside = true});
        const ControlKind text = editsText_ ? CONTROL_MEMO : CONTROL_READONLY;
        const char* caption = object_.morphFrames.empty() ? "Property text:" : "Frames:";
        dialog.groups.push_back({.controls = {{text, textMemo, caption, 0, 0, memoWidth, 120}}});
        return dialog;
    }

    void open(Dialog& dialog) {
        dialog.setText(nameEdit, object_.name);
        dialog.setText(textMemo, formatObjectTextBlock(object_));
        textTaken_ = dialog.text(textMemo);
        showState(dialog);
    }

    void showState(Dialog& dialog) const {
        for (const ValueBox& box : kinds_) dialog.setValue(box.id, box.value == object_.attribute);
        for (const ValueBox& box : shapes_) dialog.setValue(box.id, box.value == object_.propKind);
        if (added_) dialog.setValue(environmentBox, object_.envMapping != 0);
        dialog.setText(informationMemo, replaceLineBreaks(formatCurrentObjectInfo().text, "\n"));
    }

    // What is refused shows in the boxes, which stay as they were.
    static void setKind(uint32_t kind) { static_cast<void>(setCurrentObjectAttribute(kind)); }
    static void setEnvironment(bool on) { static_cast<void>(setCurrentObjectEnvironment(on)); }

    // Only fixed objects can be mapped with their environment.
    void click(int control) {
        for (const ValueBox& box : kinds_) {
            if (box.id != control) continue;
            setKind(box.value);
            if (added_ && box.value == kindGlass) setEnvironment(false);
        }
        for (const ValueBox& box : shapes_)
            if (box.id == control) setShape(object_, uint8_t(box.value));
        if (control != environmentBox) return;
        setEnvironment(!object_.envMapping);
        if (object_.envMapping) setKind(kindFixed);
    }

    void takePausedTyping(const Dialog& dialog) {
        const std::string name = dialog.text(nameEdit), text = dialog.text(textMemo);
        if (!pause_.begins(name + '\n' + text)) return;
        const std::string nameBefore = object_.name;
        static_cast<void>(renameObject(object_, name)); // the end tells what is wrong with it
        if (takeText(text) || object_.name != nameBefore) noteLastAction();
    }

    bool takeText(const std::string& text) {
        if (!editsText_ || text == textTaken_) return false;
        textTaken_ = text;
        return setPropertyText(object_, replaceLineBreaks(text, "\r\n")).ok();
    }

    void close(Dialog& dialog, int button) {
        const Result<void> renamed = renameObject(object_, dialog.text(nameEdit));
        if (!renamed) showMessageDialog(renamed.reason());
        if (!renamed && button == IDOK) return;

        takeText(dialog.text(textMemo));
        if (added_ && theScene.lightingShown) buildAddedObjectRenderData(theScene, object_);
        if (!added_ && object_.attribute == kindDeformable) {
            const Vec3 rotation = object_.rotation;
            prepareDeformableWorldObject(changeMesh(object_));
            if (keysRestAt(object_.animationKeys, object_.position, rotation))
                letKeysFollowPivot(object_, object_.position, rotation);
        }
        if (!added_) giveSkinnedObjectASkeleton(object_);
        if (object_.attribute != kindBefore_) tellWhenInsideOut({&object_});
        dialog.end(button);
    }

    SceneObject& object_;
    const uint32_t kindBefore_ = object_.attribute;
    const bool added_ = editor.addedObjectMode;
    const bool editsText_ = added_ && object_.morphFrames.empty();
    const Boxes kinds_ = added_ ? Boxes(addedKinds) : Boxes(worldKinds);
    const Boxes shapes_ = added_ ? Boxes(addedShapes) : Boxes();
    std::string textTaken_;
    TypingPause pause_;
};

} // namespace

Result<void> showAttributesDialog() {
    if (!currentObject()) return nothingToDo();
    AttributesDialog(*currentObject()).run();
    return {};
}

} // namespace korvane
