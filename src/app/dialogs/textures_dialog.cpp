#include "app/dialogs/textures_dialog.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/dialogs/bump_to_object.h"
#include "app/dialogs/texture_load_dialog.h"
#include "app/dialogs/texture_look_sliders.h"
#include "dialogs/list_lines.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/picture_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "formats/images/png.h"
#include "platform/files.h"
#include "platform/formatted.h"
#include "render/preview_bitmaps.h"
#include "scene/bump_maps.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

enum Control {
    information = 1004,
    emittanceBox = 1006,
    textureList = 1026,
    preview = 1027,
    note = 1029,
    fogBox = 1040,
    editBump = 1056,
    applyLook = 1058,
    resetLook = 1059,
    showBump = 1062,
    dumpBump = 1063,
    dumpTexture = 1065,
    createNew = 1084,
    bumpFromObject = 1085,
    objectFromBump = 1086,
    eraseChosen = 1087,
    fitSizes = 1088,
    generateTrees = 1089,
    replaceChosen = 1090,
    setEnv = 1091,
    reloadTexture = 40082,
    reloadBump = 40118,
};
constexpr TextureLookSliders lookSliders{1064, 1057, {1025, 1024, 1028}};
constexpr int previewSide = 165;

const std::string bumpModule = "Bump Map", leavesModule = "Leaves";

DialogTemplate texturesTemplate() {
    DialogGroup parameters{"Parameters", {}};
    lookSliders.appendTo(parameters);
    parameters.controls.insert(parameters.controls.end(),
                               {{CONTROL_BUTTON, applyLook, "Apply"},
                                {CONTROL_BUTTON, resetLook, "Reset"},
                                {CONTROL_CHECKBOX, fogBox, "Fog generator"},
                                {CONTROL_CHECKBOX, emittanceBox, "Emitance"}});
    return {"Textures",
            {{.controls = {{.kind = CONTROL_LIST, .id = textureList, .width = 150, .height = 240}}},
             {.controls = {{CONTROL_PICTURE, preview, {}, 0, 0, previewSide, previewSide},
                           {CONTROL_READONLY, information, {}, 0, 0, previewSide, 64}},
              .beside = true},
             {parameters.caption, parameters.controls, 1, true},
             {"Functions",
              {{CONTROL_BUTTON, showBump, "Show"},
               {CONTROL_BUTTON, editBump, "Edit bump"},
               {CONTROL_BUTTON, bumpFromObject, "Bump from object"},
               {CONTROL_BUTTON, objectFromBump, "Bump to object"},
               {CONTROL_BUTTON, fitSizes, "Fit texture"},
               {CONTROL_BUTTON, generateTrees, "Generate Trees"},
               {CONTROL_BUTTON, dumpTexture, "Dump Texture"},
               {CONTROL_BUTTON, dumpBump, "Dump Bump"},
               {CONTROL_BUTTON, replaceChosen, "Replace"},
               {CONTROL_BUTTON, eraseChosen, "Erase"}},
              4},
             {.caption = "Load",
              .controls = {{CONTROL_BUTTON, reloadTexture, "Reload Texture"},
                           {CONTROL_BUTTON, reloadBump, "Reload Bump"}},
              .beside = true},
             {.controls = {{CONTROL_TEXT, note,
                            "Texture modifer can apply autoluminace of texture by modifying "
                            "overglow parameter. Bump map associated can be set with \"Edit bump\" "
                            "function.\nKey G shows the glow of what is bright."}}}},
            {{IDOK, "Ok"}, {createNew, "Create New"}, {setEnv, "Set Env"}, {IDCANCEL, "Forget"}}};
}

void tell(const Result<void>& done, const std::string& success) {
    if (const std::string& text = done ? success : done.reason(); !text.empty())
        showMessageDialog(text);
}

// Never over a file that is there.
void dumpPicture(const char* name, int slot, const PixelImage& image) {
    std::string path;
    for (int n = 0; path.empty() || findPath(path); ++n)
        path = settings.textureDirectory + formatted("/%s%04d.png", name, n);
    const Result<void> written = writePngFile(PngFilter::up, image, path);
    written ? showPictureSavedMessage("Texture " + std::to_string(slot) + ": " + path)
            : showMessageDialog(written.reason());
}

void showReplaceTextureDialog(int old) {
    static constexpr int number = 1004;
    const DialogTemplate replaceTemplate{
        "Replace Selected Texture with Numbered One",
        {{.controls = {{CONTROL_TEXT, 0,
                        formatted("Everything with texture %d gets this one instead:", old)},
                       {CONTROL_NUMBER, number, "Texture number :", 0, sceneTextureCount - 1}}}},
        {{IDOK, "Replace"}, {IDCANCEL, "Forget"}}};
    showModalDialog(replaceTemplate, [old](Dialog& dialog, MessageId message, int control) {
        if (message == WM_COMMAND && control == IDOK) {
            const Result<void> done = runUndoable(
                "replace texture", [&] { return replaceTexture(old, dialog.value(number)); });
            if (!done) return showMessageDialog(done.reason());
        }
        endByButton(dialog, message, control);
    });
}

// What both uses of the dialog share. One of the used slots is chosen at all times; slot 0 is never
// free.
class TextureList {
public:
    explicit TextureList(int& chosen) : chosen_(chosen) {}

    void serve(Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) refill(dialog);
        if (const int line = dialog.value(textureList); message == LBN_SELCHANGE && line >= 0) {
            chosen_ = slots_[line];
            showBumpPreview_ = false;
            describe(dialog);
        }
        if (message != WM_COMMAND) return;
        if (control == dumpTexture) dumpPicture("dumptex", chosen_, imageOfSlot(texture()));
        if (control == dumpBump && bump().used)
            dumpPicture("dumpbump", chosen_, imageOfBumpMap(bump()));
        if (control == eraseChosen) {
            eraseTexture(std::exchange(chosen_, 0));
            refill(dialog);
            showMessageDialog("The selected texture has been deleted.");
        }
    }

    // After the slots may have changed.
    void refill(Dialog& dialog) {
        if (!isTextureUsed(chosen_)) chosen_ = 0;
        slots_ = fillTextureListBox(dialog, textureList, theScene);
        dialog.setValue(textureList, int(std::ranges::find(slots_, chosen_) - slots_.begin()));
        describe(dialog);
    }

    void toggleBumpPreview(Dialog& dialog) {
        showBumpPreview_ = !showBumpPreview_;
        showPreview(dialog);
    }

    void showRole(Dialog& dialog) const {
        dialog.setValue(fogBox, texture().role == fogGeneratorRole);
        dialog.setValue(emittanceBox, texture().role == emittanceRole);
    }

private:
    const TextureSlot& texture() const { return theScene.textureSlots[chosen_]; }
    const TextureSlot& bump() const { return theScene.bumpMapSlots[chosen_]; }

    void showPreview(Dialog& dialog) const {
        PixelImage image =
            showBumpPreview_ && bump().used ? imageOfBumpMap(bump()) : imageOfSlot(texture());
        expandGrey(image);
        dialog.setPicture(
            preview, createGdiPreviewBitmap(previewSide, previewSide,
                                            {image.pixels, int(image.width), int(image.height)})
                         .pixels);
    }

    void describe(Dialog& dialog) const {
        showPreview(dialog);
        dialog.setText(information,
                       formatted("Texture n\xB0%d\nW: %u H: %u \nOpacit\xE9 : %d %%", chosen_,
                                 texture().width, texture().height, texture().opacity));
        lookSliders.show(dialog, lookOf(texture()));
        showRole(dialog);
    }

    int& chosen_;
    std::vector<int> slots_; // of each line
    bool showBumpPreview_ = false;
};

void pressInModifier(Dialog& dialog, int button, TextureList& list, const TextureModules& modules) {
    const int slot = currentTextureIndex;
    switch (button) {
    case IDOK:
    case IDCANCEL:
    case setEnv: return dialog.end(button);
    case createNew: {
        const Result<int> made = createBlankTexture();
        return made ? dialog.end(button) : showMessageDialog(made.reason());
    }
    case resetLook:
        return lookSliders.show(dialog, {dialog.value(lookSliders.opacity), 0, {1, 1, 1}});
    case fogBox:
    case emittanceBox:
        toggleTextureRole(slot, button == fogBox ? fogGeneratorRole : emittanceRole);
        return list.showRole(dialog);
    case showBump: return list.toggleBumpPreview(dialog);
    case objectFromBump:
    case replaceChosen: // these edit the scene
        if (editor.animationPlayState) return showAnimationBusyMessage();
        return button == replaceChosen ? showReplaceTextureDialog(slot)
                                       : showBumpToObjectDialog(slot);

    case applyLook:
        tell(changeTextureLook(slot, lookSliders.read(dialog)), "Settings have been saved.");
        break;
    case bumpFromObject:
        tell(makeBumpMapFromCurrentObject(slot),
             "The selected object values has been set to bump map.");
        break;
    case fitSizes: fitTexture(slot); break;
    case editBump: modules.run(bumpModule, slot); break;
    case generateTrees: modules.run(leavesModule, slot); break;
    case reloadTexture: showTextureReloadDialog(slot); break;
    case reloadBump: showBumpReloadDialog(slot); break;
    default: return;
    }
    list.refill(dialog);
}

void greyWhatOnlyModifies(Dialog& dialog) {
    for (const int control :
         {applyLook, resetLook, fogBox, emittanceBox, showBump, editBump, generateTrees,
          bumpFromObject, fitSizes, replaceChosen, reloadTexture, reloadBump})
        dialog.setEnabled(control, false);
    for (const int slider : {lookSliders.opacity, lookSliders.overglow, lookSliders.factors[0],
                             lookSliders.factors[1], lookSliders.factors[2]})
        dialog.setEnabled(slider, false);
}

void pressInChooser(Dialog& dialog, int button) {
    constexpr HeightFieldShape landscape{128, 0.25f, 0, true};
    if (button == objectFromBump) bumpToObject(chosenTextureIndex, landscape);
    if (button == createNew) {
        const Result<int> made = createBlankTexture();
        if (!made) return showMessageDialog(made.reason());
        chosenTextureIndex = *made;
    }
    if (button == IDOK || button == IDCANCEL || button == createNew || button == setEnv)
        dialog.end(button);
}

} // namespace

void showTextureModifier(const TextureModules& modules) {
    TextureList list(currentTextureIndex);
    const auto textureModifierDialogProc = [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            dialog.setEnabled(editBump, modules.exists(bumpModule));
            dialog.setEnabled(generateTrees, modules.exists(leavesModule));
        }
        list.serve(dialog, message, control);
        if (message == WM_COMMAND) pressInModifier(dialog, control, list, modules);
    };
    showModalDialog(texturesTemplate(), textureModifierDialogProc);
}

std::optional<TextureChoice> askTextureChoice() {
    TextureList list(chosenTextureIndex);
    const auto textureChooserDialogProc = [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) greyWhatOnlyModifies(dialog);
        list.serve(dialog, message, control);
        if (message == WM_COMMAND) pressInChooser(dialog, control);
    };
    const int button = showModalDialog(texturesTemplate(), textureChooserDialogProc);
    if (button != IDOK && button != createNew && button != setEnv) return {};
    return TextureChoice{chosenTextureIndex, button == setEnv};
}

} // namespace korvane
