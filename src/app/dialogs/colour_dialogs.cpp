#include "app/dialogs/colour_dialogs.h"

#include <array>

#include "dialogs/questions.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

Result<void> editColour(const char* title, std::array<float, 4>& stored) {
    const auto colour = askColour(title, {stored[0], stored[1], stored[2], stored[3]});
    if (!colour) return notDone();
    stored = {colour->red, colour->green, colour->blue, colour->alpha};
    flagAllObjectsChanged(theScene);
    noteLastAction();
    return {};
}

} // namespace

Result<void> showAmbientColourDialog() {
    return editColour("Ambient color", theScene.ambientColor);
}

Result<void> showDayLightColourDialog() {
    return editColour("Day Light color", theScene.dayLightColor);
}

Result<void> showLightColourDialog() { return editColour("Light color", theScene.lightColor); }

Result<void> showLightParametersDialog() {
    const int number = editor.currentLightIndex;
    if (number < 0 || number >= theScene.renderDevice->lightCount) return nothingToDo();
    RenderLight light = theScene.renderDevice->renderLights[number];
    const auto [red, green, blue] = light.colour;
    const auto chosen = askLightParameters(number, {{red, green, blue}, light.attenuation});
    if (!chosen) return notDone();
    light.colour =
        light.baseColour = {chosen->colour.red, chosen->colour.green, chosen->colour.blue};
    light.attenuation = chosen->attenuation;
    replaceLight(number, light);
    return {};
}

} // namespace korvane
