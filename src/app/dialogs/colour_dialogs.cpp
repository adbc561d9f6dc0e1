#include "app/dialogs/colour_dialogs.h"

#include <array>

#include "core/light.h"
#include "dialogs/questions.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr auto countsTwice = "The lit view doubles this light: 128 shows a texture as it is, and "
                             "more turns pale ones white.";
constexpr auto isStrongNearby = "Near a lamp, textures turn white: a small room needs half of the "
                                "colour that lamps begin with.";

Result<void> editColour(const char* title, std::array<float, 4> SceneSettings::*setting,
                        const char* note = "") {
    const auto [red, green, blue, alpha] = theScene.*setting;
    const auto colour = askColour(title, {red, green, blue, alpha}, note);
    if (!colour) return notDone();
    changeSettings([&](Scene& scene) {
        scene.*setting = {colour->red, colour->green, colour->blue, colour->alpha};
    });
    flagAllObjectsChanged(theScene);
    return {};
}

} // namespace

Refusal needsLamp() { return nothingToDo("Click a lamp first."); }

Result<void> showAmbientColourDialog() {
    return editColour("Ambient color", &SceneSettings::ambientColor, countsTwice);
}

Result<void> showDayLightColourDialog() {
    return editColour("Day Light color", &SceneSettings::dayLightColor, countsTwice);
}

Result<void> showLightColourDialog() {
    return editColour("Light color", &SceneSettings::lightColor, isStrongNearby);
}

Result<void> showLightParametersDialog() {
    const Light* light = currentLight();
    if (!light) return needsLamp();
    const int number = editor.currentLightIndex;
    const auto [red, green, blue] = light->colour;
    const auto chosen =
        askLightParameters(number, {{red, green, blue}, light->attenuation}, isStrongNearby);
    if (!chosen) return notDone();
    Light& changed = changeLight(number);
    changed.colour = {chosen->colour.red, chosen->colour.green, chosen->colour.blue};
    changed.attenuation = chosen->attenuation;
    return {};
}

} // namespace korvane
