#include "app/animation_commands.h"

#include <utility>

#include "app/backup.h"
#include "app/dialogs/mesh_questions.h"
#include "app/editor_windows.h"
#include "app/texture_strip.h"
#include "core/object_kinds.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/key_commands.h"
#include "editing/morph_commands.h"
#include "editing/pose_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "player/player.h"

namespace korvane {
namespace {

constexpr int frameEdit = 1004;

const DialogTemplate getAnimationKey{
    "Get Animation Key",
    {{.controls = {{CONTROL_NUMBER, frameEdit, "Enter key number:", 0, int(maxMorphFrames) - 1}}}},
    {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};

// What is looked at in a row, of one object, is one step of Undo.
class Browsing {
public:
    explicit Browsing(const char* label) : label_(label) {}

    void run(const SceneEdit& edit) {
        if (std::exchange(object_, currentObject()) != currentObject())
            step_ = beginUndoableCommand(label_);
        static_cast<void>(step_.run(edit));
    }

private:
    const char* label_;
    const SceneObject* object_ = nullptr;
    UndoableCommand step_;
};

} // namespace

Result<void> compileMorphScene() {
    stopAnimationPlayback();
    if (const auto possible = checkMorphFrames(); !possible) return possible;
    if (!askToCompileMorph() || !keepUnsavedWork()) return notDone();
    const uint32_t kindBefore = currentObject()->attribute;
    if (auto compiled = compileToMorphObject(); !compiled) return compiled;
    showViewMessage(
        std::string("COMPILE TO MORPH") +
        (kindBefore == kindInterior ? "" : "\nThe kind of the object is \"Empty\" now."));
    setMainWindowTitle();
    rebuildTextureThumbnails();
    return {};
}

Result<void> askMorphFrame() {
    if (!currentObject() || currentObject()->morphFrames.empty()) return notDone();
    const auto procedure = [](Dialog& dialog, MessageId message, int control) {
        if (message == WM_COMMAND && control == IDOK)
            if (const auto shown = showMorphFrame(unsignedValue(dialog, frameEdit)); !shown)
                return showMessageDialog(shown.reason());
        endByButton(dialog, message, control);
    };
    if (showModalDialog(getAnimationKey, procedure) != IDOK) return notDone();
    return {};
}

void showNeighbourKey(int step) {
    const int key = theScene.animation.currentKey + step;
    if (key >= 0 && key <= theScene.animation.keyCount) applyAnimationKey(key);
}

void showNeighbourFrame(int step) {
    static Browsing browsing("get key morph");
    browsing.run([step] { return stepMorphFrame(step); });
}

void showNeighbourBoneKey(int step) {
    static Browsing browsing("show bone key");
    browsing.run([step] { return stepBoneKey(step); });
}

} // namespace korvane
