#include "app/dialogs/animation_dialogs.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "animation/skeleton_record.h"
#include "app/dialogs/export_dialog.h"
#include "core/object_kinds.h"
#include "dialogs/file_questions.h"
#include "dialogs/modal_dialog.h"
#include "editing/key_commands.h"
#include "editing/object_bones.h"
#include "editor/copied_skeleton.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "platform/files.h"
#include "scene/file/animation_file.h"

namespace korvane {
namespace {

using PathAction = std::function<Result<void>(const std::string& path)>;

Result<void> askFile(const char* extension, bool writes, const PathAction& act) {
    const char* verb = writes ? "Export" : "Import";
    if (!askFileName({.title = verb,
                      .button = verb,
                      .extension = extension,
                      .proposedName = writes ? proposedExportName(extension) : "",
                      .writes = writes},
                     [&](const std::string& path, const Dialog&) { return act(path); }))
        return notDone();
    return {};
}

constexpr int quarterTurnBox = 1040, halfTurnBox = 1006, twoThirdsBox = 1007;

// What becomes of the angles of all bones but the root.
struct Turn {
    int box;
    const char* caption;
    Vec3 (*apply)(Vec3);
};
constexpr Turn turns[] = {
    {quarterTurnBox, "90\xB0",
     [](Vec3 v) {
         return Vec3{-v.z, v.y, v.x};
     }},
    {halfTurnBox, "180\xB0",
     [](Vec3 v) {
         return Vec3{v.x, v.y, -v.z};
     }},
    {twoThirdsBox, "240\xB0",
     [](Vec3 v) {
         return Vec3{v.z, v.y, -v.x};
     }},
};

void pasteBone(const BoneNode& from, BoneNode& to, const Turn* turn) {
    const auto turned = [turn](Vec3 angles) { return turn ? turn->apply(angles) : angles; };
    to.rotation = from.rotation;
    to.eulerRotation = turned(from.eulerRotation);
    for (int key = editor.currentBoneKey; key < boneKeyCount; ++key) {
        to.rotationKeys[key] = from.rotationKeys[key];
        to.eulerKeys[key] = turned(from.eulerKeys[key]);
    }
}

} // namespace

Result<void> importAnimation() {
    std::string warning;
    Result<void> done = askFile("anim", false, [&](const std::string& path) -> Result<void> {
        changeAllKeys();
        const Result<std::string> read = readAnimationFile(theScene, path);
        if (!read) return read.refusal();
        warning = *read;
        return {};
    });
    if (!done) return done;
    followNewKeys();
    if (!warning.empty()) showMessageDialog(warning);
    return {};
}

Result<void> exportAnimation() {
    return askFile("anim", true,
                   [](const std::string& path) { return writeAnimationFile(theScene, path); });
}

Result<void> importBoneTree() {
    SceneObject* object = currentWorldObject();
    if (!object) return nothingToDo();
    return askFile("tree", false, [&](const std::string& path) -> Result<void> {
        const Result<Bytes> file = readFile(path);
        if (!file) return file.refusal();
        Result<Skeleton> skeleton = skeletonFromBytes(*file);
        if (!skeleton) return refused(path + ": " + skeleton.reason());
        attachSkeleton(*object, *std::move(skeleton));
        forgetPicks();
        return {};
    });
}

Result<void> exportBoneTree() {
    const SceneObject* object = currentWorldObject();
    if (!object || !object->skeleton) return nothingToDo();
    return askFile("tree", true, [&](const std::string& path) {
        return writeFile(path, skeletonToBytes(*object->skeleton));
    });
}

Result<void> showKeyframePasteDialog() {
    SceneObject* object = currentWorldObject();
    if (!object || !object->skeleton) return nothingToDo();
    if (!copiedSkeleton)
        return refused("There are no keys to restore. \"Backup\" keeps those of a figure, for one "
                       "\"Restore\" in the same scene.");
    DialogTemplate paste{"Optionnal Keyframmer Transformation",
                         {{.caption = "Rotation", .controls = {}, .columns = 3}},
                         {{IDOK, "Apply"}, {IDCANCEL, "Forget"}}};
    for (const Turn& turn : turns)
        paste.groups[0].controls.push_back({CONTROL_CHECKBOX, turn.box, turn.caption});
    paste.groups.push_back({.controls = {{CONTROL_TEXT, 0,
                                          "This writes the keys from number " +
                                              std::to_string(editor.currentBoneKey) + " on."}}});

    const Turn* chosen = nullptr;
    const auto procedure = [&](Dialog& dialog, MessageId message, int control) {
        const Turn* clicked = std::ranges::find(turns, control, &Turn::box);
        if (message != WM_COMMAND || clicked == std::end(turns))
            return endByButton(dialog, message, control);
        chosen = chosen == clicked ? nullptr : clicked;
        for (const Turn& turn : turns) dialog.setValue(turn.box, &turn == chosen);
    };
    if (showModalDialog(paste, procedure) != IDOK) return notDone();

    std::vector<BoneNode>& bones = changeObject(*object).skeleton->bones;
    for (size_t i = 0; i < std::min(bones.size(), copiedSkeleton->bones.size()); ++i)
        pasteBone(copiedSkeleton->bones[i], bones[i], i == 0 ? nullptr : chosen);
    copiedSkeleton.reset();
    return {};
}

} // namespace korvane
