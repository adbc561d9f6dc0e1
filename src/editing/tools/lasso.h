// "Artist Mesh": the user draws a line over the view, and a script makes world objects of it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "editing/tools/pointer.h"
#include "platform/result.h"
#include "script/program.h"

namespace korvane {

enum class LassoState { off, armed, drawing };

struct Lasso {
    LassoState lassoState = LassoState::off;
    std::vector<PixelPoint> shapePointList{};

    std::string scriptName{};     // of the last script that compiled
    std::string scriptWarnings{}; // in brief
    std::unique_ptr<ScriptProgram> shapeScript{};
};

inline Lasso lasso;

inline const std::string defaultMeshScript = "basic.mesh";

// The names of the scripts in the folder "Scripts", sorted.
std::vector<std::string> listMeshScripts();

// Makes one of them the script of the lasso. After a refusal the former one stays.
Result<void> runMeshScriptFile(const std::string& name);

// The next press in the view begins the line. The script may have been edited since it was chosen,
// and is read again.
Result<void> armLasso();

// The mouse tool while the lasso is not off.
void runLasso(const PointerTurn& pointer);

} // namespace korvane
