#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {
namespace {

std::string selectionModeText() {
    const char* name = shownModeName();
    return name ? std::string("->") + name : ". . .";
}

std::string transformModeText() {
    if (editor.scalingMappingMode) return "->Scaling Mapping";
    if (editor.rotationMappingMode) return "->Rotation Mapping";
    switch (editor.translationMappingMode) {
    case translatesInPicture: return "->Translation Mapping";
    case translatesInPlaneX: return "->Translation Plane x";
    case translatesInPlaneY: return "->Translation Plane y";
    case translatesInPlaneZ: return "->Translation Plane z";
    default: return ". . .";
    }
}

std::string shadowsText() {
    return theScene.shadowsInLightmap ? "Precalc: Shadow In Lightmaps" : "Precalc: Shadow BSP";
}

std::string decalText() {
    const Vec3 pan = editor.cameraPanOffset;
    return formatted("Decal: (%3.3f,%3.3f,%3.3f)", pan.x, pan.y, pan.z);
}

std::string frameText() {
    const std::string list = editor.addedObjectMode ? "Added" : "World";
    const SceneObject* current = currentObject();
    if (!current || current->morphFrames.empty()) return list;
    const std::string frame = list + formatted(" / Key: %d", current->currentFrame);
    const size_t number = static_cast<size_t>(current->currentFrame);
    if (number >= current->morphFrames.size() || current->morphFrames[number].name.empty())
        return frame;
    return frame + " / \"" + current->morphFrames[number].name + "\"";
}

} // namespace

PanelRowList optionsViewerRows() {
    return {
        centredText("General Options"),
        centredText(selectionModeText),
        centredText("Sub Options"),
        centredText(transformModeText),
        separator(),
        centredText(shadowsText),
        separator(),
        centredText(decalText),
        buttons(PANEL_VOID, {{"Reset", {}, "center.png"}}), // a press on any row does that
        separator(),
        centredText(frameText),
    };
}

} // namespace korvane
