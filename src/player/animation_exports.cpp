#include "player/animation_exports.h"

#include <algorithm>

#include "dialogs/progress_dialog.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "editor/shown_objects.h"
#include "formats/export/swf.h"
#include "formats/export/tri.h"
#include "platform/formatted.h"
#include "player/player.h"
#include "scene/environment_maps.h"

namespace korvane {
namespace {

// At speed 100 and below, a frame lasts `multiple` × `step` keys.
struct FrameRate {
    double step;
    float multiple;
};
constexpr FrameRate triRate{0.05, 3}, movieRate{0.1, 2};

constexpr float stepsPerSecond = 60;

// The division is in double: in float, the slowest movie would have five frames a key, not four.
int framesPerKey(FrameRate rate) {
    const int speed = std::min(theScene.animation.speed, fastestAnimationSpeed);
    const float step = float(std::max(speed * rate.step / 100, rate.step));
    return int(1 / double(rate.multiple * step));
}

PictureCamera cameraOfView() {
    const RenderDevice& device = *theScene.renderDevice;
    return {
        editor.cameraEye, editor.cameraTarget, device.focalLength, {device.width, device.height}};
}

// What the view shows of the open scene.
ExportedScene drawnScene() {
    ExportedScene scene{.textureSlots = theScene.textureSlots};
    const std::vector<bool> hidden = hiddenObjects();
    size_t number = 0;
    const auto takeDrawn = [&](const ObjectList& list, std::vector<const Object*>& drawn) {
        for (const auto& object : list)
            if (!hidden[number++] && object->visible) drawn.push_back(object.get());
    };
    takeDrawn(theScene.worldObjects, scene.worldObjects);
    takeDrawn(theScene.addedObjects, scene.addedObjects);
    return scene;
}

std::string frameText(int frame, int count) {
    return formatted("Going... (%d / %d)", frame, count);
}

template <class Write>
Result<void> exportTriangles(const std::string& path, FrameRate rate, Vec3 toLight, Write write) {
    ProgressDialog progress("Going...");
    const ScreenProjector projector(exportedOpenScene(), exportSize(), toLight);
    SteppedPlay play(framesPerKey(rate));
    int frame = 0;
    return write(path, exportSize(), [&]() -> std::optional<ScreenTriangles> {
        if (!play.nextFrame()) return {};
        progress.setProgress(frameText(frame, play.frameCount()),
                             float(frame) / float(play.frameCount()));
        ++frame;
        return projector.project(drawnScene(), cameraOfView());
    });
}

} // namespace

PictureSize exportSize() { return {settings.animTriScreenSize[0], settings.animTriScreenSize[1]}; }

ExportedScene exportedOpenScene() {
    ExportedScene scene{.textureSlots = theScene.textureSlots};
    for (const auto& object : theScene.worldObjects) scene.worldObjects.push_back(object.get());
    for (const auto& object : theScene.addedObjects) scene.addedObjects.push_back(object.get());
    return scene;
}

RayCastShot shotOfView() {
    return {.camera = cameraOfView(),
            .size = exportSize(),
            .sky = editor.scriptRenderParams.drawEnvironment ? &environmentMaps.cross : nullptr,
            .hidden = hiddenObjects()};
}

Result<void> exportTriAnimation(const std::string& path) {
    return exportTriangles(path, triRate, {0, 0, 1}, writeTriFile);
}

Result<void> exportSwfAnimation(const std::string& path) {
    return exportTriangles(path, movieRate, normalizeVec3(editor.cameraEye - editor.cameraTarget),
                           writeSwfAnimationFile);
}

int triFramesPerKey() { return framesPerKey(triRate); }
int movieFramesPerKey() { return framesPerKey(movieRate); }

std::string noteOnKeys(int framesPerKey) {
    const SceneAnimation& animation = theScene.animation;
    if (animation.keyCount == 0)
        return "There will be one frame: \"Nb\" is 0, so there are no keys.";
    const int frames = framesPerKey * animation.keyCount;
    const float perSecond = stepsPerSecond / timeStepOfFrame(framesPerKey);
    std::string note = formatted(
        "\"Nb\" %d gives %d frames for %.1f seconds of play, %.1f a second, "
        "and none for key %d itself.",
        animation.keyCount, frames, float(frames) / perSecond, perSecond, animation.keyCount);
    const auto isElsewhere = [&](const CameraKey& key) {
        const CameraKey& first = animation.cameraKeys[0];
        return key.eye != first.eye || key.target != first.target;
    };
    if (!editor.cameraRenderParam && std::ranges::any_of(animation.cameraKeys, isElsewhere))
        note += "\nThe stored cameras are left out, as \"Camera Animation\" is off, unless the "
                "script turns it on.";
    return note;
}

std::string movieLengthText(int frames) {
    if (frames == 1) return "1 frame";
    return formatted("%d frames, %.1f a second", frames, stepsPerSecond / editor.frameTimeStep);
}

Result<std::string> writePackMovieFile(const std::string& path, MovieOptions options) {
    Result<MovieWriter> movie = MovieWriter::create(path, options);
    if (!movie) return movie.refusal();
    ProgressDialog progress("Going...");
    FrameCaster caster;
    SteppedPlay play(framesPerKey(movieRate));
    int frame = 0;
    for (; play.nextFrame(); ++frame) {
        RayCastShot shot = shotOfView();
        shot.progress = [&](float done) {
            const int count = play.frameCount();
            progress.setProgress(frameText(frame, count), (float(frame) + done) / float(count));
        };
        auto picture = caster.rayCastAnimationFrame(theScene, shot, options.superSampling);
        if (!picture) return picture.refusal();
        if (const auto added = movie->addFrame(*std::move(picture)); !added) return added.refusal();
    }
    if (const auto finished = movie->finish(); !finished) return finished.refusal();
    return movieLengthText(frame);
}

} // namespace korvane
