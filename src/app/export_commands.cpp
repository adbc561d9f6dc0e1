#include "app/export_commands.h"
#include "app/backup.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>

#include "app/dialogs/export_dialog.h"
#include "app/editor_windows.h"
#include "core/short_list.h"
#include "dialogs/messages.h"
#include "dialogs/progress_dialog.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "editor/settings.h"
#include "formats/export/erl.h"
#include "formats/export/face_measures.h"
#include "formats/images/png.h"
#include "platform/desktop.h"
#include "platform/formatted.h"
#include "player/animation_exports.h"
#include "player/player.h"
#include "ray_caster/shading.h"
#include "view/window_capture.h"

namespace korvane {
namespace {

using Id = CommandId;

// They return what the user may want to know beside the name of the file.
using Written = Result<std::string>;

Written saying(const Result<void>& written, const std::string& note = {}) {
    if (!written) return written.refusal();
    return note;
}

// A scene file keeps no paths, so what came with one has no name. White needs none.
std::string texturesWithoutName(const ExportedScene& scene) {
    constexpr uint8_t white = 0xf8; // with the bits that a texture keeps
    std::set<int> numbers;
    for (const auto* list : {&scene.worldObjects, &scene.addedObjects})
        for (const Object* object : *list)
            for (const Face& face : object->faces) numbers.insert(face.texture);
    std::vector<std::string> nameless;
    for (const int number : numbers)
        if (const TextureSlot* texture = scene.findTexture(number);
            texture && texture->fileName.empty() && std::ranges::min(texture->pixels) < white)
            nameless.push_back(std::to_string(number));
    return nameless.empty() ? "" : "without a name for these textures: " + shortList(nameless);
}

template <ModelFormat format>
Written writeModelOfScene(const ExportChoice& choice) {
    const ExportedScene scene = exportedOpenScene();
    const bool hasNames = storesTextureNames(format) && choice.model.exportTextureNames;
    return saying(exportModelFile(choice.path,
                                  {scene.worldObjects, scene.addedObjects, scene.textureSlots},
                                  format, choice.model),
                  hasNames ? texturesWithoutName(scene) : "");
}

Written writeErl(const ExportChoice& choice) {
    ProgressDialog progress("Going...");
    return saying(writeErlFile(choice.path, exportedOpenScene(), settings.erlResolution,
                               [&](float done) { progress.setProgress("", done); }));
}

Written writeTri(const ExportChoice& choice) { return saying(exportTriAnimation(choice.path)); }
Written writeSwf(const ExportChoice& choice) { return saying(exportSwfAnimation(choice.path)); }

Written writeMap(const ExportChoice& choice) {
    return saying(writeFaceMeasureList(choice.path, exportedOpenScene()));
}

template <Result<PixelImage> (*render)(const Scene&, const RayCastShot&)>
Written dispatchImageExport(const ExportChoice& choice) {
    ProgressDialog progress("Going...");
    RayCastShot shot = shotOfView();
    shot.progress = [&](float done) { progress.setProgress("", done); };
    const Result<PixelImage> picture = render(theScene, shot);
    if (!picture) return picture.refusal();
    return saying(writePngFile(picture->grey ? PngFilter::none : PngFilter::up, *picture,
                               choice.path, PngColours::forPeople),
                  formatted("%u x %u pixels", picture->width, picture->height));
}

// Below it stays what the script has told while it played.
void tellWritten(const ExportChoice& choice, const std::string& note) {
    const std::string file =
        choice.movie.asSequence ? sequenceFramePath(choice.path, 0) + " ..." : choice.path;
    const std::string& told = editor.viewMessageText;
    showViewMessage("Saved: " + file + (note.empty() ? "" : ", " + note) +
                    (told.empty() ? "" : '\n' + told));
}

Written castMovie(const ExportChoice& choice) {
    return writePackMovieFile(choice.path, choice.movie);
}

// The view shows only what belongs into the movie, so the title says that it is being made.
void showRecordingInTitle() {
    windows->mainWindow.setTitle(
        formatted("Korvane: recording, %.0f %%",
                  100 * playback.animationTime / float(std::max(theScene.animation.keyCount, 1))));
}

Result<void> recordView(const ExportChoice& choice) {
    Result<MovieWriter> created = MovieWriter::create(choice.path, choice.movie);
    if (!created) return created.refusal();
    struct Recording {
        MovieWriter movie;
        int frames = 0;
        std::string length{};
    };
    const auto recording = std::make_shared<Recording>(Recording{*std::move(created)});
    startAnimationRecording(
        {.takeFrame =
             [recording, size = exportSize()] {
                 showRecordingInTitle();
                 recording->length = movieLengthText(++recording->frames);
                 return recording->movie
                     .addFrame(captureWindowImage(windows->viewWindow, size.width, size.height))
                     .ok();
             },
         .finish =
             [recording, choice] {
                 showInTitle(titlePath);
                 const auto done = recording->movie.finish();
                 done ? tellWritten(choice, recording->length) : showMessageDialog(done.reason());
             }});
    return {};
}

struct ExportRow {
    CommandId id;
    ExportQuestion question;
    Written (*write)(const ExportChoice&); // null: the view is recorded
    int (*framesPerKey)() = nullptr;       // of an animation
    bool hasPictureSize = true;
};

template <ModelFormat format>
ExportRow modelRow(CommandId id, const char* extension, unsigned boxes) {
    const unsigned greyed = (storesTextureNames(format) ? 0u : boxTextureNames) |
                            (invertsMapping(format) ? 0u : boxKeepMapping);
    ExportQuestion question{extension, boxes, greyed};
    if (format == ModelFormat::threeDs)
        question.note = "It comes back at a tenth of this size, as all 3DS files do.";
    return {id, std::move(question), writeModelOfScene<format>, nullptr, false};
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
        {Id::exportErl, {"erl"}, writeErl, nullptr, false},
        {Id::exportMap, {"map"}, writeMap, nullptr, false},
        {Id::exportTri, {"tri"}, writeTri, triFramesPerKey},
        {Id::exportSwf, {"swf"}, writeSwf, movieFramesPerKey},
        {Id::pictureRayCast, still, dispatchImageExport<exportRayCastImage>},
        {Id::pictureDepth, still, dispatchImageExport<exportZBufferImage>},
        {Id::pictureNormals, still, dispatchImageExport<exportNormalsImage>},
        {Id::pictureMapping, still, dispatchImageExport<exportMappingImage>},
        {Id::pictureColours, still, dispatchImageExport<exportColorsImage>},
        {Id::pictureStereoGreen, still, dispatchImageExport<exportAnaglyphGreenImage>},
        {Id::pictureStereoBlue, still, dispatchImageExport<exportAnaglyphBlueImage>},
        {Id::movieRayCast, {"movie", movieBoxes}, castMovie, movieFramesPerKey},
        {Id::movieRendering,
         {"movie", movieBoxes, boxSuperSampling},
         nullptr,
         recordedFramesPerKey},
    };
}

std::string noteOnPictures(bool isStill) {
    constexpr double noticeable = 0.02;
    const auto [width, height] = exportSize();
    const double stretched =
        double(width) * theRenderDevice.height / height / theRenderDevice.width;
    std::string note =
        formatted("The size is %d x %d pixels: see Options, Settings.", width, height);
    if (std::abs(stretched - 1) > noticeable)
        note +=
            formatted("\nThe view has %d x %d, so the picture will be %s.", theRenderDevice.width,
                      theRenderDevice.height, stretched > 1 ? "widened" : "narrowed");
    const float missing = isStill ? shareBeyondRays(theScene, shotOfView()) : 0;
    if (missing == 1)
        note += "\nNothing will be seen: the scene is farther away than rays reach.";
    else if (missing > 0)
        note += formatted("\nRays reach %g units: what is farther away will be missing.",
                          cameraRayLength);
    return note;
}

} // namespace

Result<void> runExportCommand(CommandId id) {
    const std::vector<ExportRow> rows = exportRows();
    const auto row = std::ranges::find(rows, id, &ExportRow::id);
    if (row == rows.end()) return notDone();
    if (const auto fits = checkPictureSize(exportSize()); row->hasPictureSize && !fits)
        return refused(fits.reason() + " The size is one of the settings.");

    ExportQuestion question = row->question;
    if (row->hasPictureSize) question.note = noteOnPictures(question.isStill);
    if (question.isStill || id == Id::movieRayCast)
        question.note += "\nRays do not look through glass. .MOVIE Rendering does: without keys, "
                         "\"Save as sequence\" gives one PNG file.";
    if (row->framesPerKey) question.note += '\n' + noteOnKeys(row->framesPerKey());
    if (question.extension == "movie")
        question.note += "\nFFmpeg makes a video of it, which every player shows: see \"?\", "
                         "\"Tutorials\", \"Stills, movies and other exports\".";
    const auto choice = showExportDialog(question);
    if (!choice) return notDone();
    backUpNow();
    editor.viewMessageText.clear();
    if (!row->write) return recordView(*choice);
    const Written written = row->write(*choice);
    if (!written) return written.refusal();
    tellWritten(*choice, *written);
    if (row->question.isStill) static_cast<void>(openPage(choice->path)); // not all have a viewer
    return {};
}

} // namespace korvane
