// Levels as a game of its own draws them, without the modeller.
#include "parts.h"

#if __has_include("lighting/draw/lit_picture.h")

#include "levels.h"
#include "lighting/draw/lit_picture.h"
#include "lighting/lighting_run.h"
#include "pictures.h"
#include "render/frame.h"
#include "scene/lifecycle.h"
#include "scene/scene_device.h"

namespace korvane {
namespace {

void draw(const LevelView& view) {
    if (beginRenderFrame(theRenderDevice)) {
        clearFrame(theRenderDevice);
        drawLitPicture(prepareLitPicture(theScene, view.eye, -view.back));
    }
    endRenderFrame(theRenderDevice);
}

void compareLevel(Findings& findings, const Level& level) {
    std::vector<LevelView> views = openLevel(level, findings.inputFolder());
    if (views.empty()) return findings.missing("reading " + level.name);
    LevelPictures pictures(findings, level.name);
    for (const LevelMove& move : levelMoves()) {
        moveLevel(move, views);
        if (!findings.begin(level.name + ", " + move.place) || !lightScene(theScene)) continue;
        for (const LevelView& view : views) {
            draw(view);
            pictures.note("in a game", view, move);
        }
    }
}

} // namespace

void compareGames(Findings& findings, int slice) {
    startWorld();
    if (!openSceneDevice(theRenderDevice, pictureWidth, pictureHeight))
        return findings.missing("a device for games");
    theRenderDevice.focalLength = pictureFocalLength;
    const auto levels = allLevels(findings.inputFolder());
    for (size_t i = size_t(slice); i < levels.size(); i += levelSlices)
        compareLevel(findings, levels[i]);
    endWorld();
}

} // namespace korvane

#else

namespace korvane {

void compareGames(Findings& findings, int) { findings.missing("pictures for games"); }

} // namespace korvane

#endif
