#include "app/export_commands.h"
#include "app/backup.h"

#include <algorithm>
#include <memory>

#include "app/dialogs/export_dialog.h"
#include "app/editor_windows.h"
#include "dialogs/messages.h"
#include "dialogs/progress_dialog.h"
#include "editor/settings.h"
#include "formats/export/erl.h"
#include "formats/export/face_measures.h"
#include "formats/images/png.h"
#include "platform/desktop.h"
#include "player/animation_exports.h"
#include "player/player.h"
#include "view/window_capture.h"

namespace korvane {
namespace {

using Id = CommandId;

template <ModelFormat format>
Result<void> writeModelOfScene(const ExportChoice& choice) {
    const auto [worldObjects, addedObjects, textureSlots] = exportedOpenScene();
    return exportModelFile(choice.path, {worldObjects, addedObjects, textureSlots}, format,
                           choice.model);
}

Result<void> writeErl(const ExportChoice& choice) {
    ProgressDialog progress("Going...");
    return writeErlFile(choice.path, exportedOpenScene(), settings.erlResolution,
                        [&](float done) { progress.setProgress("", done); });
}

Result<void> writeTri(const ExportChoice& choice) { return exportTriAnimation(choice.path); }
Result<void> writeSwf(const ExportChoice& choice) { return exportSwfAnimation(choice.path); }

Result<void> writeMap(const ExportChoice& choice) {
    return writeFaceMeasureList(choice.path, exportedOpenScene());
}

template <Result<PixelImage> (*render)(const Scene&, const RayCastShot&)>
Result<void> dispatchImageExport(const ExportChoice& choice) {
    ProgressDialog progress("Going...");
    RayCastShot shot = shotOfView();
    shot.progress = [&](float done) { progress.setProgress("", done); };
    const Result<PixelImage> picture = render(theScene, shot);
    if (!picture) return picture.refusal();
    return writePngFile(picture->grey ? PngFilter::none : PngFilter::up, *picture, choice.path);
}

Result<void> castMovie(const ExportChoice& choice) {
    return writePackMovieFile(choice.path, choice.movie);
}

Result<void> recordView(const ExportChoice& choice) {
    Result<MovieWriter> created = MovieWriter::create(choice.path, choice.movie);
    if (!created) return created.refusal();
    const auto movie = std::make_shared<MovieWriter>(*std::move(created));
    startAnimationRecording(
        {.takeFrame =
             [movie, size = exportSize()] {
                 return movie
                     ->addFrame(captureWindowImage(windows->viewWindow, size.width, size.height))
                     .ok();
             },
         .finish =
             [movie] {
                 if (const auto done = movie->finish(); !done) showMessageDialog(done.reason());
             }});
    return {};
}

struct ExportRow {
    CommandId id;
    ExportQuestion question;
    Result<void> (*write)(const ExportChoice&);
    bool hasPictureSize = true;
};

template <ModelFormat format>
ExportRow modelRow(CommandId id, const char* extension, unsigned boxes) {
    const unsigned greyed = (storesTextureNames(format) ? 0u : boxTextureNames) |
                            (invertsMapping(format) ? 0u : boxKeepMapping);
    return {id, {extension, boxes, greyed}, writeModelOfScene<format>, false};
}

std::vector<ExportRow> exportRows() {
    constexpr unsigned modelBoxes = boxTextureNames | boxKeepMapping;
    constexpr unsigned movieBoxes = boxSequence | boxSuperSampling;
    const ExportQuestion still{.extension = "png", .isStill = true};
    return {
        modelRow<ModelFormat::vek3d>(Id::export3d, "3d", modelBoxes),
        modelRow<ModelFormat::asc>(Id::exportAsc, "asc", modelBoxes),
        modelRow<ModelFormat::threeDs>(Id::export3ds, "3ds", boxTextureNames),
        modelRow<ModelFormat::pcb>(Id::exportPcb, "pcb", modelBoxes),
        modelRow<ModelFormat::x>(Id::exportX, "x", 0),
        {Id::exportErl, {"erl"}, writeErl, false},
        {Id::exportMap, {"map"}, writeMap, false},
        {Id::exportTri, {"tri"}, writeTri},
        {Id::exportSwf, {"swf"}, writeSwf},
        {Id::pictureRayCast, still, dispatchImageExport<exportRayCastImage>},
        {Id::pictureDepth, still, dispatchImageExport<exportZBufferImage>},
        {Id::pictureNormals, still, dispatchImageExport<exportNormalsImage>},
        {Id::pictureMapping, still, dispatchImageExport<exportMappingImage>},
        {Id::pictureColours, still, dispatchImageExport<exportColorsImage>},
        {Id::pictureStereoGreen, still, dispatchImageExport<exportAnaglyphGreenImage>},
        {Id::pictureStereoBlue, still, dispatchImageExport<exportAnaglyphBlueImage>},
        {Id::movieRayCast, {"movie", movieBoxes}, castMovie},
        {Id::movieRendering, {"movie", movieBoxes, boxSuperSampling}, recordView},
    };
}

} // namespace

Result<void> runExportCommand(CommandId id) {
    const std::vector<ExportRow> rows = exportRows();
    const auto row = std::ranges::find(rows, id, &ExportRow::id);
    if (row == rows.end()) return notDone();
    if (const auto fits = checkPictureSize(exportSize()); row->hasPictureSize && !fits)
        return refused(fits.reason() + " The size is one of the settings.");

    const auto choice = showExportDialog(row->question);
    if (!choice) return notDone();
    backUpNow();
    if (const auto written = row->write(*choice); !written) return written;
    if (row->question.isStill && !openPage(choice->path)) showPictureSavedMessage();
    return {};
}

} // namespace korvane
