#include "app/dialogs/texture_load_dialog.h"

#include <functional>
#include <string>
#include <vector>

#include "app/dialogs/texture_look_sliders.h"
#include "core/file_names.h"
#include "dialogs/file_browser.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/preview_grid.h"
#include "editing/edit_objects.h"
#include "editing/picture_commands.h"
#include "platform/files.h"
#include "platform/formatted.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

constexpr int slotNumber = 1010, fileList = 1021, preview = 1025, note = 1029, up = 1118,
              down = 1119;
constexpr TextureLookSliders lookSliders{1023, 1057, {1027, 1024, 1028}};
constexpr int previewWidth = 6 * 72, previewHeight = 290, scrollStep = 100;

const char* const textureNote =
    "Texture modifer can apply autoluminace of texture by modifying overglow parameter. Bump  map "
    "associated can be loaded with \"Bump texture Load\"  function , or created with the texture "
    "modifier.\nKey G shows the glow of what is bright.";
const char* const bumpNote =
    "Bump is a relief texture associated with color texture that make rugosity to the surface. You "
    "can load texture, they will be drawn is grayscale or work with BumpMap module to create it "
    "step by step.";

std::vector<std::string> textureMasks() {
    std::vector<std::string> masks = pictureFileMasks();
    masks.insert(masks.end(), {"*.txt", "*.tx"});
    return masks;
}

const std::vector<std::string> bumpMasks{"*.png", "*.jp2", "*.raw"};

// A script may have a fault in each line. "Ok" tells all of them; beside the list they must leave
// the dialog on the screen.
std::string firstLines(const std::string& text) {
    constexpr int most = 8;
    size_t end = 0;
    for (int lines = 0; lines < most; ++lines) {
        end = text.find('\n', end);
        if (end++ == text.npos) return text;
    }
    return text.substr(0, end) + "...";
}

int lastLoadedSlot = 0;
std::string lastLoadedFile; // where the list opens for another picture

class TextureLoadDialog {
public:
    // One that is loaded again is there to be replaced.
    TextureLoadDialog(bool bumpLoadMode, int proposedTextureNumber, bool reloads = true)
        : bump_(bumpLoadMode), reloads_(reloads), proposed_(proposedTextureNumber) {
        if (bump_ || !reloads_) return;
        const auto origin = findPath(theScene.textureSlots[proposed_].fileName);
        proposedFile_ = origin ? absolutePath(*origin) : "";
        if (origin) textureBrowserFolder = folderOf(proposedFile_);
    }

    void show() {
        DialogGroup parameters{
            "Parameters",
            {{CONTROL_NUMBER, slotNumber, "Texture number:", 0, sceneTextureCount - 1}}};
        if (!bump_) lookSliders.appendTo(parameters);
        const DialogTemplate dialog{
            bump_ ? "Bump load" : "Texture load",
            {browser_.group(),
             {.controls = {{CONTROL_PICTURE, preview, {}, 0, 0, previewWidth, previewHeight},
                           {CONTROL_BUTTON, up, "up"},
                           {CONTROL_BUTTON, down, "down"}},
              .beside = true},
             parameters,
             {.caption = "Action",
              .controls = {{CONTROL_TEXT, note, usualNote()}},
              .beside = true}},
            {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};
        showModalDialog(dialog, std::bind_front(&TextureLoadDialog::textureLoadDialogProc, this));
    }

private:
    void textureLoadDialogProc(Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            dialog.setValue(slotNumber, proposed_);
            if (!bump_) lookSliders.show(dialog, {.overglowFactors = {1, 1, 1}});
        }
        const BrowserEvent event = browser_.serve(dialog, message, control);
        if (event == BrowserEvent::folderShown) {
            grid_.resetPreviewGrid(browser_.files());
            grid_.openAt(proposedFile_);
            browser_.selectFile(dialog, proposedFile_);
        } else if (event != BrowserEvent::none)
            grid_.choose(*browser_.selectedFile(dialog));
        else if (message == WM_LBUTTONDOWN)
            clickThumbnail(dialog);
        else if (message == WM_COMMAND)
            press(dialog, control);
        else if (message != WM_TIMER || !grid_.loadPreviewImage())
            return;
        dialog.setPicture(preview, grid_.drawPreviewGrid());
        const std::string refusal = grid_.refusalOfChosen();
        dialog.setText(note, refusal.empty() ? usualNote() : firstLines(refusal));
    }

    std::string usualNote() const {
        std::string text = bump_ ? bumpNote : textureNote;
        text += "\nThe list shows only what can be read:";
        for (const std::string& mask : bump_ ? bumpMasks : textureMasks())
            text += ' ' + getFileExtensionUpper(mask);
        return text + '.';
    }

    void clickThumbnail(Dialog& dialog) {
        if (const auto path = grid_.chooseAt(dialog.value(preview)))
            browser_.selectFile(dialog, *path);
    }

    void press(Dialog& dialog, int button) {
        if (button == up || button == down)
            return grid_.scrollBy(button == up ? -scrollStep : scrollStep);
        if (button == IDOK && browser_.enterSelectedFolder(dialog))
            return grid_.resetPreviewGrid(browser_.files());
        if (button == IDCANCEL || load(dialog)) dialog.end(button);
    }

    bool load(const Dialog& dialog) const {
        const auto path = browser_.selectedFile(dialog);
        if (!path) {
            remark("No picture was selected, so none was loaded.");
            return true;
        }
        const int slot = dialog.value(slotNumber);
        if (holdsPictureOfUser(slot) && !askToReplacePicture(slot)) return false;
        const Result<void> loaded =
            bump_ ? loadBumpMap(slot, *path) : loadTexture(slot, *path, lookSliders.read(dialog));
        if (loaded) {
            lastLoadedSlot = slot;
            lastLoadedFile = *path;
        } else {
            showMessageDialog(loaded.reason());
        }
        return loaded.ok();
    }

    // Undo does not bring back what a texture has shown.
    bool holdsPictureOfUser(int slot) const {
        return !bump_ && !(reloads_ && slot == proposed_) && isTextureUsed(slot) &&
               !theScene.textureSlots[slot].isWhite;
    }

    static bool askToReplacePicture(int slot) {
        const DialogTemplate question{
            "Replace ?",
            {{.controls = {{CONTROL_TEXT, note,
                            formatted("Texture %d is in use. Replace its picture ?", slot)}}}},
            {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};
        return showModalDialog(question, endByButton) == IDOK;
    }

    bool bump_, reloads_;
    int proposed_;
    std::string proposedFile_ = lastLoadedFile; // none where nobody knows what the texture was
    FileBrowser browser_{textureBrowserFolder, bump_ ? bumpMasks : textureMasks(), fileList};
    PreviewGrid grid_{previewWidth, previewHeight, bump_};
};

} // namespace

Result<void> showTextureLoadDialog() {
    const auto slot = slotForNextTexture();
    if (!slot)
        return refused("all textures of the scene are in use.\n\"Texture modifier\" can erase or "
                       "replace one.");
    TextureLoadDialog(false, *slot, false).show();
    return {};
}

void showBumpLoadDialog() {
    showBumpReloadDialog(isTextureUsed(lastLoadedSlot) ? lastLoadedSlot : 0);
}

void showTextureReloadDialog(int slot) { TextureLoadDialog(false, slot).show(); }

void showBumpReloadDialog(int slot) { TextureLoadDialog(true, slot).show(); }

} // namespace korvane
