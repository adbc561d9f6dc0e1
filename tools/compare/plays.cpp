// The scripts of the samples, played with the same keys pressed at the same time: where things are
// then, and what sleeps.
#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "editor_without_windows.h"
#include "levels.h"
#include "lighting/lighting_run.h"
#include "parts.h"
#include "platform/virtual_keys.h"
#include "player/player.h"
#include "random_scene.h"
#include "scene/scene.h"

namespace korvane {
namespace {

void notePlaces(Findings& findings, const std::string& where, const ObjectList& list) {
    std::vector<double> places, sleepers;
    for (const auto& object : list) {
        const Matrix4 placement = currentPlacement(*object).positions;
        places.insert(places.end(), {placement[12], placement[13], placement[14]});
        sleepers.push_back(object->prop.resting);
    }
    findings.numbers(where + ", places", places);
    findings.numbers(where + ", who sleeps", sleepers);
}

void play(Findings& findings, const std::string& name) {
    constexpr int pictures = 900, lookEvery = 150, pressEvery = 25;
    Dice dice = diceFor(name, 0);
    startAnimationPlayback();
    for (int picture = 1; picture <= pictures; ++picture) {
        if (picture % pressEvery == 0) {
            editor.keyStates = {};
            editor.keyStates[dice.pick({VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_SPACE, VK_RETURN})] =
                true;
        }
        editor.frameTimeStep = 1;
        stepAnimationPlayback();
        if (picture % lookEvery != 0) continue;
        const std::string where = name + ", picture " + std::to_string(picture);
        notePlaces(findings, where + ", added objects", theScene.addedObjects);
        notePlaces(findings, where + ", world objects", theScene.worldObjects);
    }
    editor.keyStates = {};
    stopAnimationPlayback();
    notePlaces(findings, name + ", after the play", theScene.addedObjects);
}

} // namespace

void comparePlays(Findings& findings, int slice) {
    const EditorWithoutWindows editorState;
    const auto levels = allLevels(findings.inputFolder());
    for (size_t i = size_t(slice); i < levels.size(); i += levelSlices) {
        const Level& level = levels[i];
        if (level.file.empty()) continue;
        if (openLevel(level, findings.inputFolder()).empty())
            findings.missing("reading " + level.name);
        else if (!theScene.sceneScript.empty() && findings.begin(level.name))
            play(findings, level.name);
    }
}

} // namespace korvane
