#include "app/dialogs/lighting_dialogs.h"

#include <algorithm>
#include <climits>
#include <optional>
#include <span>

#include "core/ant_log.h"
#include "core/short_list.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "lighting/inside_out.h"
#include "lighting/light_slots.h"
#include "lighting/lit_parts.h"
#include "lighting/lit_scene.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr int closeButton = 1, calculate = 1048;
constexpr int lightsBar = 1029, lightmapsBar = 1030, shadowingBar = 1031, objectBar = 1032;
constexpr int antsText = 1091, statusText = 1108;

DialogGroup progressBars(const std::string& lastCaption) {
    return {.controls = {{CONTROL_PROGRESS, lightsBar, "BSP lights"},
                         {CONTROL_PROGRESS, lightmapsBar, "Lightmaps"},
                         {CONTROL_PROGRESS, shadowingBar, "Shadowing"},
                         {CONTROL_PROGRESS, objectBar, lastCaption}}};
}

const DialogTemplate wholeSceneTemplate{
    .title = "Lighting and Shadows",
    .groups = {progressBars("Object in progress"),
               {.caption = "Ants", .controls = {{CONTROL_TEXT, antsText, "..."}}},
               // The second line is for the stage, so that the buttons keep their place.
               {.controls = {{CONTROL_TEXT, statusText, "...\n"}}}},
    .buttons = {{calculate, "Calculate"}, {closeButton, "Close"}}};

const DialogTemplate singleObjectTemplate{
    .title = "Lighting and Shadows for Single Object",
    .groups = {progressBars("Progress")},
    .buttons = {{calculate, "Calculate"}, {closeButton, "Close"}}};

std::string endMessageOf(const Result<LightingFailures>& outcome) {
    if (!outcome) return outcome.reason();
    const bool looksRight = std::ranges::all_of(*outcome, &LightingFailure::looksRight);
    std::string text = looksRight ? "Correct processing !\n" : "";
    for (const std::string& line : explainLightingFailures(*outcome)) text += line + '\n';

    std::vector<std::string> unsound;
    for (const LightingFailure& failure : *outcome)
        if (!failure.lacksLightmaps && !failure.looksRight)
            unsound.push_back('(' + std::to_string(failure.object) + ')');
    if (looksRight) return text.substr(0, text.size() - 1);
    if (unsound.empty()) return text + "The lightmap size is one of the settings (menu Options).";
    return text + "\nBugs in trangularisation...\ninfo:" + shortList(unsound, ",") +
           "\n- Try 'High Precision' settings (menu Options)."
           "\n- Convert some World object to Added."
           "\n- Try to do corrections on geometry with OEF or DEF.";
}

// They count from 0, in the order in which they were set.
std::string explainLampsLeftOut(const std::vector<int>& leftOut) {
    std::vector<std::string> lamps;
    for (const int lamp : leftOut) lamps.push_back(std::to_string(lamp));
    if (lamps.empty()) return {};
    return "\nLamps that light nothing where they stand: " + shortList(lamps) +
           ".\nAn object takes six lights at most; a lamp reaches 12 units, and through no wall.";
}

// New objects share their names.
std::string numberAndName(int object) {
    return std::to_string(object) + " \"" + theScene.worldObjects[object]->name + '"';
}

std::string explainDarkObjects() {
    std::vector<std::string> names;
    for (int i = 0; i < theScene.worldObjectCount(); ++i) {
        const SceneObject& object = *theScene.worldObjects[i];
        const auto lights = std::span(object.lightIndices).first(lightSlotCount);
        if (isLightable(object) && std::ranges::count(lights, noLight) == lightSlotCount)
            names.push_back(numberAndName(i));
    }
    if (names.empty()) return {};
    return "\n" +
           (names.size() == 1 ? "An object has" : std::to_string(names.size()) + " objects have") +
           " no light: " + shortList(names) +
           ".\nThey need a lamp nearby: it reaches 12 units, 7.8 up or down, and through no wall. "
           "The sun shines on Exterior ones.";
}

std::string explainDarkFaces(const std::vector<int>& objects) {
    std::vector<std::string> names;
    for (const int object : objects) names.push_back(numberAndName(object));
    if (names.empty()) return {};
    return "\nDark in places beside a lamp, as an object takes six lights at most: " +
           shortList(names) +
           ".\nSet fewer lamps near it, or cut it in two (\"Split/Cut Boolean\").";
}

std::string explainInsideOut() {
    std::vector<std::string> names;
    for (const SceneObject* object : findInsideOut(theScene)) names.push_back(object->name);
    if (names.empty()) return {};
    return "\nInside out, and so dark on the side of the light: " + shortList(names) +
           ".\n\"Invert Normals\" (Ctrl+5) turns them.";
}

std::string explainHiddenFigures() {
    std::vector<std::string> names;
    for (const auto& object : theScene.worldObjects)
        if (!object->morphFrames.empty() && !object->skeleton) names.push_back(object->name);
    if (names.empty()) return {};
    return "\nOnly the plain view shows objects with morph frames: " + shortList(names) + '.';
}

// A run from "Calculate" until it ends or is dropped, with the bars that show it.
class WatchedRun {
public:
    WatchedRun(Dialog& dialog, LightingOptions options)
        : dialog_(dialog), threads_(settings.economicMode ? 1 : parallelThreadCount()),
          run_(theScene, std::move(options)) {
        editor.lightingDone = lightingRunning;
        dialog_.setEnabled(calculate, false); // once for each opening
    }

    // Nothing while it goes on.
    std::optional<Result<LightingFailures>> poll() {
        const bool hasEnded = run_.waitFor(std::chrono::milliseconds(0));
        const LightingProgress& progress = run_.progress();
        editor.lightingProgress = progress.regionsFilled;
        for (const auto& [bar, steps] : {std::pair{lightsBar, &progress.lights},
                                         {lightmapsBar, &progress.lightmaps},
                                         {shadowingBar, &progress.objects},
                                         {objectBar, &progress.faces}}) {
            const int total = int(std::clamp<int64_t>(steps->total, 1, INT_MAX));
            dialog_.setRange(bar, 0, total);
            dialog_.setValue(bar, hasEnded ? total : int(std::min<int64_t>(steps->done, total)));
        }
        if (!hasEnded) return {};
        // The bars are full, but a large scene takes a while yet.
        Result<LightingFailures> outcome = run_.install(theScene, [this](const char* stage, float) {
            dialog_.setText(statusText, std::string("Processing...\n") + stage);
            updateWindows();
        });
        editor.lightingDone = lightingFinished;
        const std::chrono::duration<double, std::ratio<1, 60>> sixtieths = Clock::now() - start_;
        writeFccLogLine("FCC TEST : DT=" + std::to_string(sixtieths.count()));
        return outcome;
    }

    int withoutLightmaps() const { return run_.progress().withoutLightmaps; }
    const std::vector<int>& lampsLeftOut() const { return run_.lampsLeftOut(); }
    const std::vector<int>& objectsShortOfLights() const { return run_.objectsShortOfLights(); }

private:
    using Clock = std::chrono::steady_clock;

    Dialog& dialog_;
    const WaitCursor busy_;
    const Clock::time_point start_ = Clock::now();
    const ThreadLimit threads_;
    LightingRun run_;
};

bool asksToClose(MessageId message, int control) {
    return message == WM_COMMAND && (control == closeButton || control == IDCANCEL);
}

} // namespace

void showLightingDialog(const SharedLighting& ants) {
    if (theScene.litCounts != countsOfScene(theScene)) theScene.lightingComputed = false;
    std::optional<WatchedRun> run;
    const auto endRun = [&](Dialog& dialog, const std::string& status) {
        run.reset();
        dialog.setText(antsText, "...");
        dialog.setText(statusText, status);
    };
    showModalDialog(wholeSceneTemplate, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_COMMAND && control == calculate && editor.lightingDone == lightingIdle) {
            dialog.setText(statusText, "Processing...");
            run.emplace(dialog, LightingOptions{.sharing = ants.sharing});
        } else if (message == WM_TIMER && run) {
            if (ants.distributionText) dialog.setText(antsText, ants.distributionText());
            if (const int count = run->withoutLightmaps())
                dialog.setText(statusText,
                               formatted("Processing...\nObjects without room for their "
                                         "lightmaps: %d. \"Close\" aborts; a smaller "
                                         "lightmap size helps.",
                                         count));
            if (const auto outcome = run->poll())
                endRun(dialog, endMessageOf(*outcome) +
                                   (*outcome ? explainDarkObjects() +
                                                   explainLampsLeftOut(run->lampsLeftOut()) +
                                                   explainDarkFaces(run->objectsShortOfLights()) +
                                                   explainInsideOut() + explainHiddenFigures()
                                             : ""));
        } else if (asksToClose(message, control) && run) {
            endRun(dialog, "Aborted.");
            editor.lightingDone = lightingIdle;
            theScene.lightingComputed = theScene.lightingShown = false;
            dialog.setEnabled(calculate, true);
        } else if (asksToClose(message, control)) {
            dialog.end(closeButton);
        }
    });
    editor.lightingDone = lightingIdle;
    if (theScene.lightingComputed) theScene.lightingShown = true;
}

void showSingleObjectLightingDialog(int object) {
    std::optional<WatchedRun> run;
    showModalDialog(singleObjectTemplate, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_COMMAND && control == calculate && editor.lightingDone == lightingIdle) {
            run.emplace(dialog, LightingOptions{.singleObject = object});
        } else if (message == WM_TIMER && run) {
            const auto outcome = run->poll();
            if (!outcome) return;
            run.reset();
            if (!*outcome || !(*outcome)->empty()) showMessageDialog(endMessageOf(*outcome));
        } else if (asksToClose(message, control) && !run) {
            dialog.end(closeButton);
        }
    });
    editor.lightingDone = lightingIdle;
}

} // namespace korvane
