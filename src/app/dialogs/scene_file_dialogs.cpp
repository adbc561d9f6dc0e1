#include "app/dialogs/scene_file_dialogs.h"

#include "core/file_names.h"
#include "dialogs/file_browser.h"
#include "dialogs/file_questions.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/questions.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "render/preview_bitmaps.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

const std::vector<std::string> sceneMasks{"*.hov", "*.bank"};

class LoadDialog {
public:
    std::optional<SceneToLoad> show() {
        const DialogTemplate dialog{
            "Load HOV",
            {browser_.group(),
             {.controls = {{CONTROL_PICTURE, preview, {}, 0, 0, previewWidth, previewHeight},
                           {CONTROL_READONLY, information, {}, 0, 0, previewWidth, 130}},
              .beside = true},
             {.controls = {{CONTROL_BUTTON, otherFolder}}},
             {.controls = {{CONTROL_CHECKBOX, objectsOnly, "Load objects only"},
                           {CONTROL_CHECKBOX, addObjects, "Load and add objects to scene"}},
              .beside = true},
             {.controls = {{CONTROL_TEXT, 0, "A click shows a scene. \"Load\" opens it."}}}},
            {{IDOK, "Load"}, {IDCANCEL, "Forget"}}};
        showModalDialog(dialog, std::bind_front(&LoadDialog::serve, this));
        leaveFolder();
        return chosen_;
    }

private:
    static constexpr int information = 1004, otherFolder = 1051, objectsOnly = 1067, preview = 1107,
                         addObjects = 1130;
    static constexpr int previewWidth = 320, previewHeight = 240;

    void serve(Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) nameOtherFolder(dialog);
        if (browser_.serve(dialog, message, control) != BrowserEvent::none ||
            message == LBN_SELCHANGE)
            describeSelection(dialog);
        if (message != WM_COMMAND) return;
        switch (control) {
        case IDOK: return load(dialog);
        case IDCANCEL: return dialog.end(IDCANCEL);
        case otherFolder: return switchFolder(dialog);
        default:
            // What is added to a scene cannot replace its textures.
            if (dialog.value(addObjects)) dialog.setValue(objectsOnly, true);
        }
    }

    void load(Dialog& dialog) {
        if (browser_.enterSelectedFolder(dialog)) return;
        const auto path = browser_.selectedFile(dialog);
        if (!path) return;
        chosen_ = SceneToLoad{*path,
                              {.loadObjectsOnly = dialog.value(objectsOnly) != 0,
                               .addObjectsOnLoad = dialog.value(addObjects) != 0}};
        dialog.end(IDOK);
    }

    void leaveFolder() {
        if (!samplesMode) browserFolder = folder_;
    }

    void switchFolder(Dialog& dialog) {
        leaveFolder();
        samplesMode = !samplesMode;
        browser_.showFolder(dialog, samplesMode ? samplesFolder() : browserFolder);
        nameOtherFolder(dialog);
        describeSelection(dialog);
    }

    static void nameOtherFolder(Dialog& dialog) {
        dialog.setText(otherFolder, samplesMode ? "Get Files from Directory Search"
                                                : "Get Files from Sample Directory");
    }

    void describeSelection(Dialog& dialog) const {
        std::string text;
        std::vector<uint32_t> pixels(previewWidth * previewHeight); // black
        if (const auto path = browser_.selectedFile(dialog)) {
            Result<ScenePreview> file = readScenePreview(*path);
            text = "Fichier: [.HOV] \n" + fileNameOf(*path) + '\n' +
                   (file ? file->headerText + '\n' + file->comment : file.reason());
            if (file && file->thumbnail.hasPixels()) {
                PixelImage& image = file->thumbnail;
                expandGrey(image);
                pixels = createGdiPreviewBitmap(previewWidth, previewHeight,
                                                {image.pixels, int(image.width), int(image.height)})
                             .pixels;
            }
        }
        dialog.setText(information, text);
        dialog.setPicture(preview, pixels);
    }

    std::string folder_ = folderForLoading();
    FileBrowser browser_{folder_, sceneMasks};
    std::optional<SceneToLoad> chosen_;
};

enum SaveBox {
    jpeg2000Box = 1006,
    pack16Box = 1007,
    pack32Box = 1008,
    lightingBox = 1040,
    textureBankBox = 1079,
    objectOnlyBox = 1080,
    highCompressionBox = 1081,
    noLightmapsBox = 1082,
};

// A file has one form.
void clickSaveBox(Dialog& dialog, int box) {
    if (box == pack16Box && dialog.value(pack32Box)) dialog.setValue(pack16Box, false);
    if (box == pack16Box) dialog.setValue(pack32Box, false);
    if (box == pack32Box) dialog.setValue(pack16Box, false);
}

SaveOptions saveOptionsOf(const Dialog& dialog) {
    const auto ticked = [&](SaveBox box) { return dialog.value(box) != 0; };
    return {.form = ticked(pack32Box)   ? SceneForm::pack32
                    : ticked(pack16Box) ? SceneForm::pack
                                        : SceneForm::plain,
            .content = ticked(objectOnlyBox)    ? SceneContent::objectsOnly
                       : ticked(textureBankBox) ? SceneContent::textureBank
                                                : SceneContent::everything,
            .saveLighting = ticked(lightingBox),
            .saveLightmaps = !ticked(noLightmapsBox),
            .jpeg2000 = ticked(jpeg2000Box),
            .highCompression = ticked(highCompressionBox)};
}

std::string contentLeftOut(SceneContent content) {
    return content == SceneContent::textureBank ? "It will hold textures only, and no objects."
                                                : "It will hold no textures.";
}

} // namespace

std::optional<SceneToLoad> askSceneToLoad() { return LoadDialog().show(); }

void askToSaveScene(const std::string& scenePath, bool lit, const SceneSaver& save,
                    const std::function<bool(const std::string& path)>& isOfOthers) {
    FileQuestion question{
        .title = "Save HOV",
        .button = "Save",
        .extension = "hov",
        .masks = sceneMasks,
        .proposedName = getFileExtensionUpper(scenePath) == "HOV" ? scenePath : "",
        .options = {{"Options",
                     {{CONTROL_CHECKBOX, lightingBox, "Save Lighting and Shadows"},
                      {CONTROL_CHECKBOX, noLightmapsBox, "Don't save lightmaps"},
                      {CONTROL_CHECKBOX, jpeg2000Box, "Compress with JPEG2000"},
                      {CONTROL_CHECKBOX, highCompressionBox, "Set High Compression"},
                      {CONTROL_CHECKBOX, textureBankBox, "Texture Bank"},
                      {CONTROL_CHECKBOX, objectOnlyBox, "Object only"},
                      {CONTROL_CHECKBOX, pack16Box, "Pack! (index16)"},
                      {CONTROL_CHECKBOX, pack32Box, "Pack! (index32)"}},
                     2}},
        .optionProcedure =
            [&](Dialog& dialog, MessageId message, int control) {
                if (message == WM_COMMAND) clickSaveBox(dialog, control);
                if (message != WM_INITDIALOG) return;
                dialog.setEnabled(lightingBox, lit);
                dialog.setEnabled(noLightmapsBox, lit);
            },
        .whatIsLost =
            [&](const std::string& path, const Dialog& dialog) {
                std::vector<std::string> told;
                if (isOfOthers(path)) told.push_back("The file has changed since you opened it.");
                const SceneContent content = saveOptionsOf(dialog).content;
                if (content != SceneContent::everything) told.push_back(contentLeftOut(content));
                return joinTexts(told);
            }};
    if (!lit)
        question.options.push_back(
            {.controls = {{CONTROL_TEXT, 0, "There is no light to save: first calculate it."}}});
    const bool saved = askFileName(question, [&](const std::string& path, const Dialog& dialog) {
        return save(path, saveOptionsOf(dialog));
    });
    // From now on the user looks for the saved scenes, not for samples.
    if (saved) samplesMode = false;
}

std::optional<std::string>
askSceneComment(const std::string& comment,
                const std::function<void(const std::string&)>& whenPaused) {
    TextQuestion question{.title = "Add comment to your work",
                          .start = comment,
                          .manyLines = true,
                          .okCaption = "Add",
                          .whenPaused = [&](const std::string& typed) {
                              if (typed.size() <= maxSceneCommentLength) whenPaused(typed);
                          }};
    for (;;) {
        const auto text = askText(question);
        if (!text || text->size() <= maxSceneCommentLength) return text;
        showMessageDialog("A comment can have " + std::to_string(maxSceneCommentLength) +
                          " characters; this one has " + std::to_string(text->size()) + ".");
        question.start = *text;
    }
}

} // namespace korvane
