// What the scripts of "Artist Mesh" can do: read the line that the user has drawn, and make meshes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/object.h"
#include "platform/window.h"
#include "script/script.h"

namespace korvane {

const ScriptBindings& shapeBuiltins();

// The text is the body of one function. Messages count its lines from 1.
ScriptBuild compileMeshScriptText(std::string_view text);

struct ShapeRequest {
    std::vector<PixelPoint> shapePoints{};
    float size = 1;     // the script's R
    Vec3 placement{};   // where its objects stand unless it moves them
    size_t room = 2048; // for so many objects
};

struct MadeShapes {
    std::vector<Object> objects{};
    std::string refusal{}; // the first of the script's wishes that could not be met
};

// Touches no scene.
MadeShapes runShapeScript(ScriptProgram& program, ShapeRequest request);

} // namespace korvane
