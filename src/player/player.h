// Plays the keys of the open scene, `theScene`, with its script. However a play begins and ends,
// the scene is afterwards what it was before; to open or reset it ends the play, too.
// `editor.animationPlayState` says that one is going on; what scripts see of it is in
// editor/playback.h.
//
// LOOP runs only in a scene with keys. A game that needs none sets `theScene.animation.keyCount` to
// 1 before the play, and everything stands still by itself.
//
// "The view" is wherever the program draws the scene; no window need be there. A script that does
// not compile is passed over, so that the keys play alone; without keys there is then nothing to
// play in the view. compileAnimationScript tells why, and `scriptHost` is told the faults of a
// running one. It reads the keys in `editor.keyStates`, and looks for sounds and pictures beside
// `currentScenePath`.
#pragma once

#include <functional>

#include "editor/editor_state.h"
#include "editor/scene_path.h"
#include "player/animation_script.h"

namespace korvane {

// Before each play: a script may never give the program back.
inline std::function<void()> beforePlay;

// When the process ends in the middle of a play. The scene is again that of the user, and no script
// runs any more.
void dropPlay();

// In the view, by the clock. The end shows key 0. Asked for inside a function of the script, it
// follows when that has returned.
void startAnimationPlayback();
void stopAnimationPlayback();
void toggleAnimationPlayback();

// Before each picture of the view: the scene as it is `editor.frameTimeStep` later, or in the next
// frame of a recording. What LOOP draws over it waits for `ScriptPicture::drawKept`.
void stepAnimationPlayback();

// Objects and camera between two keys; after the last one comes key 0. What a script or the physics
// has taken over stays. A camera without keys goes with what it looks at.
void poseSceneAtTime(float time);

// How many sixtieths of a second pass from one frame of a movie to the next.
float timeStepOfFrame(int framesPerKey);

// Plays once in the view, in fixed steps, and hands over every picture. Without keys there is one.
struct MovieRecorder {
    std::function<bool()> takeFrame; // from the view. False ends the play
    std::function<void()> finish;    // once, however the play has ended
};
void startAnimationRecording(MovieRecorder recorder);
int recordedFramesPerKey();
void recordShownFrame(); // for the paint, when its picture is on the screen

// A play that its owner steps, for as long as it lives. It ends one that goes on in the view.
//
//     SteppedPlay play(framesPerKey);
//     while (play.nextFrame()) write(theScene, editor.cameraEye, editor.cameraTarget);
class SteppedPlay {
public:
    enum class Mode {
        frames, // the script runs if its switch is on, and the keys pose the scene
        baking, // the script runs in any case, and it alone moves the added objects
    };

    explicit SteppedPlay(int framesPerKey, Mode mode = Mode::frames);
    SteppedPlay(const SteppedPlay&) = delete;
    SteppedPlay& operator=(const SteppedPlay&) = delete;
    ~SteppedPlay();

    // They end just before the last key. A scene without keys has one, for which no script runs.
    int frameCount() const;

    // Runs LOOP and poses the scene. False after the last frame, and when the script has stopped.
    bool nextFrame();

private:
    bool started_ = false;
};

// After a scene was opened in the place of another.
void startLoadedSceneAnimation(bool lacksCameraKeys = false);

} // namespace korvane
