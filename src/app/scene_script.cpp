#include "app/scene_script.h"

#include "app/script_editor.h"
#include "scene/scene.h"

namespace korvane {

void writeAnimationScriptTemplate() {
    const std::string line = "\r\n" + std::string(48, '#') + "\n\r\n";
    std::string script = line;
    for (const char* function : {"OPEN", "LOOP", "CLOSE"})
        script += "void " + std::string(function) + "()\r\n{\r\n}\r\n" + line;
    theScene.sceneScript = script;
    theScene.scriptParameterWords = {};
    showSceneScriptInEdit();
}

} // namespace korvane
