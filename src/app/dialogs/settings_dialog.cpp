#include "app/dialogs/settings_dialog.h"

#include <algorithm>
#include <bit>
#include <string>
#include <utility>

#include "core/picture_camera.h"
#include "dialogs/file_browser.h"
#include "dialogs/file_questions.h"
#include "dialogs/modal_dialog.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "formats/export/erl.h"
#include "lighting/lit_scene.h"
#include "scene/lifecycle.h"
#include "scene/picture_files.h"

namespace korvane {
namespace {

constexpr int textureFolder = 1090, objectFolder = 1005, wallpaper = 1134, pickWallpaper = 1133;
constexpr int highPrecision = 1040, lowPrecision = 1041, fullShadows = 1042, onlyLeaves = 1043,
              lightmapShadows = 1044, bspShadows = 1045;
constexpr int economic = 1092, ghosts = 1006, approximate = 1007, displacement = 1008,
              pixelCenter = 1009, dontSave = 1111;
constexpr int backups = 1004, red = 1105, green = 1011, blue = 1012, frameWidth = 1112,
              frameHeight = 1013;
constexpr int lightmapSlider = 1023, erlSlider = 1024, skinSlider = 1025;
constexpr int lightmapText = 1014, erlText = 1131, skinText = 1132, backupsNote = 1109,
              lightmapNote = 1110;

constexpr int leastBackupsFrequency = 8, smallestLightmap = 8;

DialogTemplate settingsTemplate() {
    const auto box = [](int id, const char* caption) {
        return DialogControl{CONTROL_CHECKBOX, id, caption};
    };
    return {
        "Directories & Other Stuffs Configuration",
        {{.controls = {{CONTROL_EDIT, textureFolder, "Texture Directory"},
                       {CONTROL_EDIT, objectFolder, "Object Directory"}}},
         {"Precision Configuration ",
          {box(highPrecision, "High Precision"), box(lowPrecision, "Low Precision")}},
         {"Trees and Vegetals",
          {box(fullShadows, "Full shadow maps"), box(onlyLeaves, "Only leaves")},
          1,
          true},
         {"Lightmaps ",
          {box(lightmapShadows, "Lightmap  Shadows"), box(bspShadows, "BSP Shadows")},
          1,
          true},
         {"Boolean Options",
          {box(ghosts, "Boolean Ghosts"), box(approximate, "Approximate Boolean")},
          1,
          true},
         {"Others",
          {{CONTROL_LABEL, lightmapNote, "Default lightmap size, in lighting and shadows tool."},
           {CONTROL_SLIDER, lightmapSlider, {}, 0, 4},
           {CONTROL_LABEL, lightmapText}}},
         {"Backups",
          {{CONTROL_LABEL, backupsNote, "To parametrize temporary backups frequency."},
           {CONTROL_NUMBER, backups, {}, leastBackupsFrequency, 9999}},
          1,
          true},
         {"Export Anim Triangles and SWF, Raytracing...",
          {{CONTROL_NUMBER, frameWidth, "Screen Width:", 1, longestPictureSide},
           {CONTROL_NUMBER, frameHeight, "Screen Height:", 1, longestPictureSide}}},
         {"Export ERL resolution",
          {{CONTROL_SLIDER, erlSlider, {}, 0, finestErlResolution}, {CONTROL_LABEL, erlText}},
          1,
          true},
         {"Panel Color",
          {{CONTROL_NUMBER, red, "R", 0, 255},
           {CONTROL_NUMBER, green, "G", 0, 255},
           {CONTROL_NUMBER, blue, "B", 0, 255}},
          3},
         {"Skin",
          {{CONTROL_SLIDER, skinSlider, {}, 0, 2}, {CONTROL_LABEL, skinText, "0"}},
          2,
          true},
         {"Misc", {box(economic, "Economic mode")}},
         {"Rendering Options", {box(displacement, "Displacement Mapping")}, 1, true},
         {"Direct3D Options", {box(pixelCenter, "Alternate pixel center")}, 1, true},
         {"Option", {box(dontSave, "Don't save")}, 1, true},
         {"Fond de s\xE9lection",
          {{CONTROL_EDIT, wallpaper, {}, 0, 0, 560}, {CONTROL_BUTTON, pickWallpaper, "..."}},
          2}},
        {{IDOK, "OK"}, {IDCANCEL, "Forget"}}};
}

// A setting with one box, or with a second one that is ticked while it is off.
struct Switch {
    int box, oppositeBox;
    bool (*isOn)();
    void (*set)(bool on);
};

const Switch switches[] = {
    {highPrecision, lowPrecision, [] { return theScene.highPrecision; },
     [](bool on) { setScenePrecision(theScene, on); }},
    {fullShadows, onlyLeaves, [] { return theScene.treeShadows; },
     [](bool on) { theScene.treeShadows = on; }},
    {lightmapShadows, bspShadows, [] { return theScene.shadowsInLightmap; },
     [](bool on) { theScene.shadowsInLightmap = on; }},
    {economic, 0, [] { return settings.economicMode; },
     [](bool on) { settings.economicMode = on; }},
    {ghosts, 0, [] { return editor.booleanGhosts; }, [](bool on) { editor.booleanGhosts = on; }},
    {approximate, 0, [] { return !editor.exactBooleans; },
     [](bool on) { editor.exactBooleans = !on; }},
    {displacement, 0, [] { return theScene.displacementMapping; },
     [](bool on) { setDisplacementMapping(theScene, on); }},
    {pixelCenter, 0, [] { return settings.alternatePixelCenter != 0; }, setAlternatePixelCenter},
};

const std::pair<int, int Settings::*> panelColourParts[] = {
    {red, &Settings::panelColorR}, {green, &Settings::panelColorG}, {blue, &Settings::panelColorB}};

const std::pair<int, std::string Settings::*> paths[] = {
    {textureFolder, &Settings::textureDirectory},
    {objectFolder, &Settings::objectsDirectory},
    {wallpaper, &Settings::wallpaperPath}};

// That of the next lighting: a scene that was opened lit has its own.
int presentLightmapSize() { return std::max(theScene.lightmapSize, smallestLightmap); }

int chosenLightmapSize(const Dialog& dialog) {
    return smallestLightmap << dialog.value(lightmapSlider);
}

void showState(Dialog& dialog) {
    for (const Switch& row : switches) {
        dialog.setValue(row.box, row.isOn());
        if (row.oppositeBox) dialog.setValue(row.oppositeBox, !row.isOn());
    }
    dialog.setText(lightmapText, "pixels: " + std::to_string(chosenLightmapSize(dialog)));
    dialog.setText(erlText, std::to_string(settings.erlResolution));
    dialog.setText(skinText, std::to_string(settings.iconSet));
}

void fillControls(Dialog& dialog) {
    for (const auto& [edit, path] : paths) dialog.setText(edit, settings.*path);
    for (const auto& [number, part] : panelColourParts) dialog.setValue(number, settings.*part);
    dialog.setValue(backups, settings.backupsFrequency);
    dialog.setValue(frameWidth, settings.animTriScreenSize[0]);
    dialog.setValue(frameHeight, settings.animTriScreenSize[1]);
    dialog.setValue(lightmapSlider,
                    std::countr_zero(unsigned(presentLightmapSize() / smallestLightmap)));
    dialog.setValue(erlSlider, settings.erlResolution);
    dialog.setValue(skinSlider, settings.iconSet);
}

void followSlider(const Dialog& dialog, int slider) {
    if (slider == erlSlider) settings.erlResolution = dialog.value(slider);
    if (slider != skinSlider) return;
    settings.iconSet = dialog.value(slider);
    editor.panelIconsReloadRequest = true;
}

void click(Dialog& dialog, int control) {
    if (control == pickWallpaper)
        if (const auto path = pickFile(pictureFileMasks())) {
            settings.wallpaperPath = *path;
            dialog.setText(wallpaper, *path);
        }
    changeSettings([=](Scene&) {
        for (const Switch& row : switches) {
            if (control == row.box) row.set(row.oppositeBox || !row.isOn());
            if (control == row.oppositeBox) row.set(false);
        }
    });
}

SettingsOutcome takeControls(const Dialog& dialog) {
    SettingsOutcome outcome{.save = !dialog.value(dontSave)};
    const std::string objectsDirectory = settings.objectsDirectory;
    for (const auto& [edit, path] : paths) settings.*path = dialog.fileName(edit);
    resetBrowserFolders();
    if (settings.objectsDirectory == objectsDirectory) unchosenFolder = browserFolder;
    for (const auto& [number, part] : panelColourParts) {
        const int value = std::clamp(dialog.value(number), 0, 255);
        outcome.panelColourChanged |= std::exchange(settings.*part, value) != value;
    }
    settings.backupsFrequency = std::max(dialog.value(backups), leastBackupsFrequency);
    for (const int axis : {0, 1})
        if (const int side = dialog.value(axis ? frameHeight : frameWidth); side > 0)
            settings.animTriScreenSize[size_t(axis)] = std::min(side, longestPictureSide);
    if (const int size = chosenLightmapSize(dialog); size != presentLightmapSize())
        changeSettings([=](Scene& scene) { scene.lightmapSize = renderAccuracyOption = size; });
    return outcome;
}

} // namespace

std::optional<SettingsOutcome> showSettingsDialog() {
    const bool precisionBefore = theScene.highPrecision;
    std::optional<SettingsOutcome> outcome;
    showModalDialog(settingsTemplate(), [&](Dialog& dialog, MessageId message, int control) {
        switch (message) {
        case WM_INITDIALOG: fillControls(dialog); break;
        case WM_HSCROLL: followSlider(dialog, control); break;
        case WM_COMMAND:
            if (control == IDOK) outcome = takeControls(dialog);
            click(dialog, control);
            endByButton(dialog, message, control);
            break;
        default: return;
        }
        showState(dialog);
        editor.paintRequested = true;
    });
    if (!outcome) changeSettings([=](Scene& scene) { setScenePrecision(scene, precisionBefore); });
    return outcome;
}

} // namespace korvane
