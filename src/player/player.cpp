#include "player/player.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "animation/key_blend.h"
#include "core/object_kinds.h"
#include "editing/key_commands.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"
#include "editor/playback.h"
#include "player/animation_script.h"
#include "player/kept_scene.h"
#include "scene/lifecycle.h"
#include "script_api/scene_builtins.h"

namespace korvane {
namespace {

constexpr int mostRecordedFramesPerKey = 5;

struct Play {
    std::optional<KeptScene> before = KeptScene(); // none once another scene is open
    bool inView = true;
    bool opened = false; // OPEN has run, so CLOSE will
    bool busy = false;   // with a message, the script or the recorder: the user may act meanwhile
    std::optional<int> userSpeed{}; // when the script has set another
    std::optional<MovieRecorder> recorder{};
    int framesPerKey = 0, frame = 0; // of a movie, which does not go by the clock
};

std::optional<Play> play;

int speed() {
    return std::clamp(theScene.animation.speed, slowestAnimationSpeed, fastestAnimationSpeed);
}

void runScript(int ScriptProgram::*function) {
    ScriptProgram* program = animationScript();
    if (!program) return;
    const int speedBefore = theScene.animation.speed;
    play->busy = true;
    runScriptFunction(*program, program->*function);
    play->busy = false;
    if (theScene.animation.speed != speedBefore && !play->userSpeed) play->userSpeed = speedBefore;
}

void runLoop() {
    if (play->opened && (playback.baking || editor.scriptRenderParams.executeScript))
        runScript(&ScriptProgram::loopFunction);
}

void putBack(const Play& ended) {
    if (!ended.before) return;
    ended.before->putBack();
    theScene.animation.speed = ended.userSpeed.value_or(theScene.animation.speed);
}

void endPlay() {
    if (play->opened && play->before) runScript(&ScriptProgram::closeFunction);
    endScriptPlay();
    const Play ended = *std::exchange(play, std::nullopt);
    putBack(ended);
    playback = {};
    editor.animationPlayState = false;
    editor.interactionsEnabled = editor.paintRequested = true;
    if (ended.inView && ended.before) {
        applyAnimationKey(0);
        theScene.animation.previousKey = 0;
    }
    if (ended.recorder) ended.recorder->finish();
}

// Another one takes its place. Where the script or the recorder has asked for that, the play itself
// ends when they have returned.
void leaveScene() {
    if (!play) return;
    if (!play->busy) return endPlay();
    putBack(*play);
    play->before.reset();
    playback.endRequested = true;
}

void beginPlay() {
    if (beforePlay) beforePlay();
    updateAnimationScript();
    endDrags();
    const int key = theScene.animation.currentKey;
    if (letRestingKeysFollowObjects() && key != 0)
        showViewMessage("What you moved at key " + std::to_string(key) +
                        " stands still: \"Store this to animation Key\" was not pressed.");
    beforeSceneIsEmptied = [](const Scene& scene) {
        if (&scene == &theScene) leaveScene();
    };
    playback = {};
    play.emplace();
    poseSceneAtTime(0); // OPEN finds the scene at its start, whatever key was shown
    for (const auto& object : theScene.addedObjects) {
        object->visible = !isTagObject(*object);
        object->matrixMode = 0;
    }
    theScene.animation.currentKey = theScene.animation.loopCount = 0;
    editor.animationPlayState = editor.paintRequested = true;
    editor.frameTimeStep = 1;
    beginScriptPlay();
    if (ScriptProgram* program = animationScript()) forgetShownFaults(*program);
}

void openScript() {
    play->opened = true;
    runScript(&ScriptProgram::openFunction);
}

bool doesNothing(const ScriptProgram& program, int function) {
    return function < 0 ||
           program.code[program.functions[function].entry].op == ScriptOp::ReturnInt;
}

bool loopLacksKeys() {
    const ScriptProgram* program = animationScript();
    return program && theScene.animation.keyCount == 0 && !play->recorder &&
           editor.scriptRenderParams.executeScript && !doesNothing(*program, program->loopFunction);
}

constexpr const char* loopNeedsKeys =
    "LOOP runs only in a scene with keys: set \"Nb\" to 1 or more.";

// Before the script has anything to tell, which then comes below.
void tellWhatKeepsTheSceneStill() {
    const ScriptProgram* program = animationScript();
    if (!program || !scriptHost.showMessage) return;
    if (loopLacksKeys()) scriptHost.showMessage(loopNeedsKeys);
    if (const std::string warnings = scriptWarningsInBrief(); !warnings.empty())
        scriptHost.showMessage(warnings);
    if (theScene.animation.keyCount == 0 && doesNothing(*program, program->openFunction) &&
        doesNothing(*program, program->loopFunction))
        scriptHost.showMessage("Nothing moves: \"Nb\" is 0, so there are no keys, and the script, "
                               "which also plays the poses of "
                               "bones, is empty.");
}

void startInView(std::optional<MovieRecorder> recorder) {
    beginPlay();
    if (recorder) {
        play->recorder = std::move(recorder);
        play->framesPerKey = recordedFramesPerKey();
        playback.exporting = true;
    }
    if (editor.scriptRenderParams.executeScript) {
        play->busy = true;
        if (!play->recorder) tellWhatKeepsTheSceneStill();
        play->busy = false;
        if (!playback.endRequested) openScript();
    }
    poseSceneAtTime(0);
    editor.frameClock = {};
    if (playback.endRequested) endPlay();
}

void setTime(float time) {
    SceneAnimation& animation = theScene.animation;
    playback.animationTime = time;
    animation.currentKey = int(time) % (animation.keyCount + 1);
}

void place(SceneObject& object, const PlacementKey& key) {
    object.position = key.position;
    object.rotation = key.rotation;
}

// A recorder may have something to tell, which must wait until the picture is finished.
void endAfterStep() {
    if (play->recorder)
        playback.endRequested = true;
    else
        endPlay();
}

// The order of every play. LOOP finds what follows its keys where it is in this picture, and what
// it moves of that goes back. The poses end with the camera, which may keep to anything.
void makePicture(float time) {
    if (theScene.animation.keyCount == 0) return;
    poseSceneAtTime(time);
    runLoop();
    poseSceneAtTime(time);
}

int frameCountOfMovie() { return std::max(play->framesPerKey * theScene.animation.keyCount, 1); }

bool isStepped() { return play && !play->inView; }

// Hardly anything has moved yet in the first frame of a movie.
float timeOfNextFrame() {
    constexpr float shortPicture = 0.25f; // as on a fast screen: a script may divide by it
    const bool showsStart = play->frame == 0 && !playback.baking;
    editor.frameTimeStep = showsStart ? shortPicture : timeStepOfFrame(play->framesPerKey);
    return float(play->frame++) / float(play->framesPerKey);
}

// After the last key comes key 0. None when the play has ended.
std::optional<float> timeOfNextPicture() {
    if (play->recorder) return timeOfNextFrame();
    SceneAnimation& animation = theScene.animation;
    if (animation.keyCount == 0) return 0;
    const float time =
        playback.animationTime + float(speed()) * editor.frameTimeStep / timeStepsOfKey;
    if (time > float(animation.keyCount) && editor.scriptRenderParams.single) return {};
    const float length = float(animation.keyCount + 1);
    animation.loopCount += int(time / length);
    return std::fmod(time, length);
}

} // namespace

void dropPlay() {
    if (!play) return;
    endScriptPlay();
    putBack(*std::exchange(play, std::nullopt));
    editor.animationPlayState = false;
}

void startAnimationPlayback() {
    if (play) return;
    updateAnimationScript();
    const bool isRefused = editor.scriptRenderParams.executeScript && !scriptMistakes().empty();
    if (!isRefused || theScene.animation.keyCount > 0) startInView(std::nullopt);
    if (isRefused) editor.lastingMessage = scriptMistakesInBrief();
}

void stopAnimationPlayback() {
    if (!play) return;
    if (play->busy || !play->inView)
        playback.endRequested = true;
    else
        endPlay();
}

void toggleAnimationPlayback() { play ? stopAnimationPlayback() : startAnimationPlayback(); }

int recordedFramesPerKey() {
    return std::min(fastestAnimationSpeed / speed(), mostRecordedFramesPerKey);
}

float timeStepOfFrame(int framesPerKey) { return timeStepsOfKey / float(speed() * framesPerKey); }

void stepAnimationPlayback() {
    if (!play || !play->inView || play->busy) return;
    if (loopLacksKeys() && !isViewMessageShown()) showViewMessage(loopNeedsKeys);
    const std::optional<float> time = timeOfNextPicture();
    if (time && !playback.endRequested) {
        const ScriptPicture picture;
        makePicture(*time);
    }
    if (!time || playback.endRequested) endAfterStep();
}

void poseSceneAtTime(float time) {
    const SceneAnimation& animation = theScene.animation;
    if (animation.keyCount == 0 || (play && !play->before)) return;
    setTime(time);
    const size_t from = animation.currentKey, to = (from + 1) % (animation.keyCount + 1);
    const float f = time - std::floor(time);
    const auto blend = [&](const auto& keys) { // a game may set their number while it plays
        const size_t last = keys.size() - 1;
        return blendKeys(keys[std::min(from, last)], keys[std::min(to, last)], f);
    };
    const auto followsKeys = [](const SceneObject& object) {
        return object.animated && !object.animationKeys.keys.empty();
    };

    if (editor.cameraRenderParam && !animation.cameraKeys.empty())
        showCameraKey(blend(animation.cameraKeys));
    for (int i = 0; i < theScene.worldObjectCount(); ++i)
        if (SceneObject& object = *theScene.worldObjects[i];
            followsKeys(object) && !playback.worldPhysicsDriven[i])
            place(object, blend(object.animationKeys.keys));
    for (int i = 0; i < theScene.addedObjectCount(); ++i)
        if (SceneObject& object = *theScene.addedObjects[i];
            followsKeys(object) && playback.objectPropIndex[i] < 0 && !playback.baking)
            placeByKey(object, blend(object.animationKeys.keys));
    placeCamera();
}

void startAnimationRecording(MovieRecorder recorder) {
    stopAnimationPlayback();
    if (play) return recorder.finish();
    startInView(std::move(recorder));
}

void recordShownFrame() {
    if (!play || !play->recorder || play->busy) return;
    play->busy = true;
    const bool goesOn = !playback.endRequested && play->recorder->takeFrame();
    play->busy = false;
    if (!goesOn || play->frame >= frameCountOfMovie()) endPlay();
}

SteppedPlay::SteppedPlay(int framesPerKey, Mode mode) {
    stopAnimationPlayback();
    if (play) return;
    started_ = true;
    beginPlay();
    play->inView = false;
    play->framesPerKey = std::max(framesPerKey, 1);
    playback.exporting = true;
    playback.baking = mode == Mode::baking;
    editor.frameTimeStep = timeStepOfFrame(play->framesPerKey);
    const bool hasKeys = theScene.animation.keyCount > 0;
    if (mode == Mode::baking && hasKeys)
        for (const auto& object : theScene.addedObjects)
            place(*object,
                  {object->animationKeys.startPosition, object->animationKeys.startRotation, {}});
    if (mode == Mode::baking || (hasKeys && editor.scriptRenderParams.executeScript)) openScript();
}

SteppedPlay::~SteppedPlay() {
    if (started_ && isStepped()) endPlay();
}

int SteppedPlay::frameCount() const { return play ? frameCountOfMovie() : 0; }

bool SteppedPlay::nextFrame() {
    if (!started_ || !isStepped() || play->frame == frameCount() || playback.endRequested)
        return false;
    const float time = timeOfNextFrame();
    if (!playback.baking) {
        makePicture(time);
    } else if (theScene.animation.keyCount > 0) {
        // What LOOP does is stored at the next key, so it finds the level where that has it.
        poseSceneAtTime(time + 1 / float(play->framesPerKey));
        setTime(time);
        runLoop();
    }
    return true;
}

void startLoadedSceneAnimation(bool lacksCameraKeys) {
    SceneAnimation& animation = theScene.animation;
    if (lacksCameraKeys) {
        updateOrbitCamera();
        animation.cameraStart = currentCameraKey();
        std::ranges::fill(animation.cameraKeys, animation.cameraStart);
    }
    animation.currentKey = std::clamp(animation.currentKey, 0, animation.keyCount);
    animation.previousKey = animation.currentKey;
    animation.speed = speed();
    freeAnimationScript();
    updateAnimationScript();
}

} // namespace korvane
