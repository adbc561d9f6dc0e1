#include "editing/tools/lasso.h"

#include <utility>

#include "editing/derived_objects.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/undo.h"
#include "platform/files.h"
#include "script_api/shape_builtins.h"

namespace korvane {
namespace {

constexpr int pointSpacing = 50; // pixels
constexpr size_t leastPoints = 4;

std::string scriptFolder() { return programFolder() + "/Scripts/"; }

bool isFarFrom(PixelPoint a, PixelPoint b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y) > pointSpacing * pointSpacing;
}

Result<void> finishLassoSelection(std::vector<PixelPoint> points) {
    if (!lasso.shapeScript)
        return refused("There is no mesh script: choose one in Script > Config.");
    // The first answer also has the script's measure, so it comes before the run.
    auto placement = askGeneratedObjectPlacement();
    if (!placement) return notDone();
    const auto askPlacement = [&placement] {
        return placement ? std::exchange(placement, std::nullopt) : askGeneratedObjectPlacement();
    };
    MadeShapes made = runShapeScript(*lasso.shapeScript,
                                     {.shapePoints = std::move(points),
                                      .size = float(generatedObjectParams.dimensionX),
                                      .room = size_t(maxSceneObjects - theScene.worldObjectCount()),
                                      .askPlacement = askPlacement});
    const auto stored = runUndoable("artist mesh", [&]() -> Result<void> {
        for (Object& object : made.objects)
            if (auto done = appendAsCurrentWorldObject(std::move(object)); !done) return done;
        return {};
    });
    return !stored || made.refusal.empty() ? stored : refused(made.refusal);
}

} // namespace

std::vector<std::string> listMeshScripts() { return listFiles(scriptFolder(), "*.mesh"); }

Result<void> runMeshScriptFile(const std::string& name) {
    const auto text = readFile(scriptFolder() + name);
    if (!text) return text.refusal();
    ScriptBuild build = compileMeshScriptText(std::string(text->begin(), text->end()));
    if (!build.program) {
        std::string errors = "ERROR in " + name + "\r\n";
        for (const std::string& message : build.scriptMessageList) errors += "\r\n" + message;
        if (lasso.shapeScript && lasso.scriptName != name)
            errors += "\r\n\r\n\"Artist Mesh\" goes on with " + lasso.scriptName +
                      ". Mend the file, then choose it again.";
        return refused(errors);
    }
    build.program->file = name;
    lasso.shapeScript = std::move(build.program);
    lasso.scriptName = name;
    lasso.scriptWarnings = warningsInBrief(build.scriptMessageList);
    return {};
}

Result<void> armLasso() {
    if (lasso.shapeScript)
        if (const auto read = runMeshScriptFile(std::string(lasso.scriptName)); !read) return read;
    lasso.lassoState = LassoState::armed;
    lasso.shapePointList.clear();
    editor.mouseButtonState = false;
    showViewMessage("Draw a line with the left button: " + lasso.scriptName +
                    (lasso.scriptWarnings.empty() ? "" : "\n" + lasso.scriptWarnings));
    return {};
}

void runLasso(const PointerTurn& pointer) {
    orbitByDrag(pointer, pointer.right);
    if (pointer.left == Gesture::press) lasso.lassoState = LassoState::drawing;
    if (lasso.lassoState != LassoState::drawing) return;

    std::vector<PixelPoint>& path = lasso.shapePointList;
    if (path.empty() || (editor.cursorArea == areaView && isFarFrom(path.back(), pointer.at))) {
        path.push_back(pointer.at);
        editor.paintRequested = true;
    }
    if (isHeld(pointer.left)) return;

    lasso.lassoState = LassoState::off;
    editor.paintRequested = true;
    std::vector<PixelPoint> points = std::exchange(path, {});
    if (points.size() < leastPoints || !isLetGo(pointer.left)) return; // or it was interrupted
    if (!std::exchange(editor.worldCreationOverride, false) && editor.addedObjectMode) return;
    if (const auto made = finishLassoSelection(std::move(points)); !made.reason().empty())
        showMessageDialog(made.reason());
}

} // namespace korvane
