#include "player/bake.h"

#include <algorithm>
#include <vector>

#include "animation/key_blend.h"
#include "dialogs/progress_dialog.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "player/player.h"

namespace korvane {
namespace {

struct Track {
    bool moved = false;
    std::vector<PlacementKey> keys;
};

// A turned body keeps the angles of its start, so that it starts the same way the next time.
void record(Track& track, const SceneObject& object, bool hasBody) {
    const ObjectKeys& own = object.animationKeys;
    PlacementKey key{object.position, object.rotation, {}};
    if (hasBody || object.matrixMode != 0) {
        const Placement placement = currentPlacement(object);
        key = keyWithRotation(transformPointMatrix4({}, placement.positions),
                              quaternionOfMatrix4(placement.normals), own.startRotation);
    }
    // Of the two quaternions of a turn, the other one would be reached the long way round.
    const Quaternion before = track.keys.empty() ? Quaternion() : track.keys.back().orientation;
    if (lengthQuaternion(key.orientation + before) <
        lengthQuaternion(key.orientation + -1 * before))
        key.orientation = -1 * key.orientation;

    track.moved |= hasBody || object.matrixMode != 0 || key.position != own.startPosition ||
                   key.rotation != own.startRotation;
    track.keys.push_back(key);
}

std::vector<Track> recordTracks() {
    const int keyCount = theScene.animation.keyCount;
    ProgressDialog progress("Calculate Script Animation");
    std::vector<Track> tracks(theScene.addedObjects.size());
    SteppedPlay play(1, SteppedPlay::Mode::baking);
    if (keyCount == 0) return tracks;
    int key = 0;
    do {
        for (size_t i = 0; i < std::min(tracks.size(), theScene.addedObjects.size()); ++i)
            record(tracks[i], *theScene.addedObjects[i], playback.objectPropIndex[i] >= 0);
        progress.setProgress("", float(key++) / float(keyCount));
    } while (play.nextFrame());
    return tracks;
}

} // namespace

Result<void> bakeScriptAnimation() {
    stopAnimationPlayback();
    if (editor.animationPlayState) return notDone();
    std::vector<Track> tracks = recordTracks();
    applyFirstKeyInEdit();
    for (size_t i = 0; i < tracks.size(); ++i) {
        if (!tracks[i].moved) continue;
        SceneObject& object = *theScene.addedObjects[i];
        std::vector<PlacementKey>& keys = changeObjectKeys(object).keys;
        keys = std::move(tracks[i].keys);
        keys.resize(theScene.animation.keyCount + 1, PlacementKey(keys.back())); // stopped early
        changePlacement(object).position = keys[0].position;
        object.rotation = keys[0].rotation;
    }
    theScene.animation.previousKey = 0;
    if (std::ranges::none_of(tracks, &Track::moved))
        remark(theScene.animation.keyCount == 0
                   ? "There are no keys to store in: set \"Nb\" to 1 or more."
                   : "No added object has moved, so no key was stored.");
    return {};
}

} // namespace korvane
