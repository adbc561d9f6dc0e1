// What the scripts of "Artist Mesh" can do: read the line that the user has drawn, and make meshes.
#pragma once

#include <functional>
#include <optional>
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
    size_t room = 2048; // for so many objects

    // Of each new object, which stands there unless the script moves it. Nothing when the user does
    // not want it, and then the run makes none.
    std::function<std::optional<Vec3>()> askPlacement = [] { return Vec3(); };
};

struct MadeShapes {
    std::vector<Object> objects{};
    std::string refusal{}; // the script's wishes that could not be met, one for each of its lines
};

// Touches no scene.
MadeShapes runShapeScript(ScriptProgram& program, ShapeRequest request);

} // namespace korvane
