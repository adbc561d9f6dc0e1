#include "app/dialogs/export_dialog.h"

#include "core/file_names.h"
#include "dialogs/file_questions.h"
#include "editor/scene_path.h"
#include "formats/models/model_files.h"
#include "platform/files.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

constexpr int textureNamesBox = 1040, keepMappingBox = 1006; // of models
constexpr int sequenceBox = 1040, superSamplingBox = 1041;   // of movies
constexpr int geometryNote = 1109, pictureNote = 1110;

struct BoxRow {
    ExportBox box;
    int id;
    const char* caption;
};

constexpr BoxRow boxRows[] = {
    {boxTextureNames, textureNamesBox, "Export Texture Names"},
    {boxKeepMapping, keepMappingBox, "Do not inverse mapping coo."},
    {boxSequence, sequenceBox, "Save as sequence"},
    {boxSuperSampling, superSamplingBox, "Super Sampling x2"},
};

std::vector<DialogGroup> optionGroups(const ExportQuestion& question) {
    const unsigned boxes = question.boxes;
    if (boxes == 0 && question.note.empty()) return {};
    DialogGroup group{.controls = {}};
    for (const BoxRow& row : boxRows)
        if (boxes & row.box) group.controls.push_back({CONTROL_CHECKBOX, row.id, row.caption});
    if (boxes & boxTextureNames) {
        group.caption = "Options";
        std::string note = "This doesn't save any texture or material, only geometry. Check the "
                           "radio button above to export materials and texture names.";
        if (question.greyedBoxes & boxTextureNames)
            note += "\nOnly .3D files have a place for them, so the box is grey here.";
        group.controls.push_back({CONTROL_TEXT, geometryNote, note});
    }
    if (!question.note.empty())
        group.controls.push_back({CONTROL_TEXT, pictureNote, question.note});
    return {group};
}

ExportChoice readChoice(unsigned boxes, const std::string& path, const Dialog& dialog) {
    unsigned marked = 0;
    for (const BoxRow& row : boxRows)
        if (boxes & row.box && dialog.value(row.id)) marked |= row.box;
    return {path,
            {bool(marked & boxTextureNames), bool(marked & boxKeepMapping)},
            {bool(marked & boxSequence), bool(marked & boxSuperSampling)}};
}

std::string firstFileOf(const ExportChoice& choice) {
    return choice.movie.asSequence ? sequenceFramePath(choice.path, 0) : choice.path;
}

} // namespace

std::string proposedExportName(const std::string& extension) {
    if (getFileExtensionUpper(titlePath) != "3D") return {};
    const std::string name = fileNameOf(titlePath);
    return extension == "3d" ? name : name.substr(0, name.rfind('.'));
}

std::optional<ExportChoice> showExportDialog(const ExportQuestion& question) {
    const auto serveOptions = [&](Dialog& dialog, MessageId message, int) {
        if (message != WM_INITDIALOG) return;
        for (const BoxRow& row : boxRows)
            if (question.boxes & question.greyedBoxes & row.box) dialog.setEnabled(row.id, false);
    };
    const FileQuestion fileQuestion{
        .title = question.isStill ? "Raycasting Process" : "Export",
        .button = question.isStill ? "Process" : "Export",
        .extension = question.extension,
        .mayHaveAnyEnding =
            !isModelFile('.' + question.extension) && !isPictureFile('.' + question.extension),
        .proposedName = proposedExportName(question.extension),
        .options = optionGroups(question),
        .optionProcedure = serveOptions,
        .firstFile = [&](const std::string& path, const Dialog& dialog) {
            return firstFileOf(readChoice(question.boxes, path, dialog));
        }};

    std::optional<ExportChoice> choice;
    askFileName(fileQuestion, [&](const std::string& path, const Dialog& dialog) -> Result<void> {
        const ExportChoice wanted = readChoice(question.boxes, path, dialog);
        // Better told now than after an hour of rays.
        if (const auto trial = FileWriter::create(firstFileOf(wanted)); !trial)
            return trial.refusal();
        choice = wanted;
        return {};
    });
    return choice;
}

} // namespace korvane
