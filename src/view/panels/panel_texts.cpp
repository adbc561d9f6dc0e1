#include "view/panels/panel_texts.h"

#include <array>
#include <string>
#include <utility>

#include "core/selection.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "platform/formatted.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"

namespace korvane {
namespace {

struct MeshSize {
    int vertices = 0, faces = 0;
    int litVertices = 0, litFaces = 0; // of the parts
};

MeshSize sizeOf(const ObjectList& objects) {
    MeshSize size;
    for (const auto& object : objects) {
        size.vertices += static_cast<int>(object->vertexCount());
        size.faces += static_cast<int>(object->faceCount());
        if (!object->part) continue;
        size.litVertices += static_cast<int>(object->part->vertexCount());
        size.litFaces += static_cast<int>(object->part->faceCount());
    }
    return size;
}

void formatStatusTexts(Panel& panel) {
    using namespace panelRows::informations;
    const auto write = [&](int row, std::string text) { panel.items.at(row)->name = text; };
    const Scene& scene = theScene;
    const SceneObject* current = currentObject();

    write(objects, formatted("Objects: %d", scene.worldObjectCount()));
    write(added, formatted("Added : %d", scene.addedObjectCount()));
    write(vegetals, formatted("Vegetals : %d", static_cast<int>(scene.vegetals.size())));
    write(lightmaps,
          formatted("Lightmaps : %d",
                    static_cast<int>(theRenderDevice.lightmapAtlas.lightmapTable.size())));
    int usedTextures = 0;
    for (const TextureSlot& slot : scene.textureSlots) usedTextures += slot.used;
    write(textures, formatted("Textures: %d", usedTextures));
    write(key, formatted(editor.editToolOption ? "[DSEL] Key: %d Texture Width Max:%d"
                                               : "Key: %d Texture Width Max:%d",
                         editor.lastKeyDown, theRenderDevice.settings.maxTextureSize));

    if (current) {
        const Vec3 at = current->position;
        write(position, formatted("Position: %3.3f %3.3f %3.3f", at.x, at.y, at.z));
    }
    write(selectedObject, formatted(editor.addedObjectMode ? "Selected object added: (%d,%d)"
                                                           : "Selected object: (nv=%d,nf=%d)",
                                    current ? static_cast<int>(current->vertexCount()) : 0,
                                    current ? static_cast<int>(current->faceCount()) : 0));
    int faces = 0;
    if (current)
        for (const Face& face : current->faces) faces += isSelected(face);
    write(selectedFaces, formatted("Nb faces selected: %d", faces));
    write(selected, formatted("Selected: (%d)", editor.currentObjectIndex));

    const MeshSize world = sizeOf(scene.worldObjects), extra = sizeOf(scene.addedObjects);
    const bool anyVertex = world.vertices > 0;
    write(worldVertices, anyVertex
                             ? formatted("vertices: (%d/%d)", world.vertices, world.litVertices)
                             : "vertices: 0");
    write(worldFaces,
          anyVertex ? formatted("faces: (%d/%d)", world.faces, world.litFaces) : "faces: 0");
    write(addedVertices, formatted("vertices: %d", extra.vertices));
    write(addedFaces, formatted("faces: %d", extra.faces));
    const int dabs = paintStepCount(currentPaintTarget());
    write(progress, dabs > 0 ? formatted("undo spray: %d", dabs)
                             : formatted("triangularisations: %d", editor.lightingProgress));
    write(ants, formatted("Ants connected: %d", editor.connectedAnts));
    write(macro, editor.macroRecording ? formatted("MACRO : ON [%d]", editor.recordedMessageCount)
                                       : "MACRO : OFF");
}

std::string selectionModeText() {
    const char* name = shownModeName();
    return name ? std::string("->") + name : ". . .";
}

std::string transformModeText() {
    if (editor.rotationMappingMode) return "->Rotation Mapping";
    return editor.translationMappingMode ? "->Translation Mapping" : ". . .";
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

void formatModeTexts(Panel& panel) {
    using namespace panelRows::optionsViewer;
    const auto write = [&](int row, std::string text) { panel.items.at(row)->name = text; };
    write(selectionMode, selectionModeText());
    write(transformMode, transformModeText());
    const Vec3 pan = editor.cameraPanOffset;
    write(decal, formatted("Decal: (%3.3f,%3.3f,%3.3f)", pan.x, pan.y, pan.z));
    write(shadows,
          theScene.shadowsInLightmap ? "Precalc: Shadow In Lightmaps" : "Precalc: Shadow BSP");
    write(frame, frameText());
}

using ShortcutSet = std::array<const char*, 21>;

constexpr ShortcutSet generalShortcuts{
    "F1: Toggle Texture Window",
    "F2: Toggle Panels",
    "F3: Toggle Animation",
    "F4: Toggle Undo",
    "F5: Toggle Shadows",
    "F6: Edit/Compile Script",
    "SPACE: increase move",
    "PAGE UP/DOWN: Decals",
    "ARROWS: Decals",
    "Macros S:(save) D:(del) M:(play)",
    "CTRL + 0..9: Object Functions",
    "CTRL-Z: undo",
    "CTRL-A: select all",
    "CTRL-Q: unselect",
    "H+PAGE(UP/DOWN): Bones key +/-",
    "K+PAGE(UP/DOWN): Morph key +/-",
    "CTRL-UP: prev object",
    "CTRL-DOWN: next object",
    "TAB: cycle objects",
    "SPACE: higher step move / quad selection",
    "'X': Double Select",
};
constexpr ShortcutSet vertexSelectionShortcuts{};
constexpr ShortcutSet faceCreationShortcuts{"", "", "", "CTRL-Z: undo"};
constexpr ShortcutSet mappingShortcuts{
    "'Z'+PAGEDOWN: zoom",
    "'Z'+PAGEUP: unzoom",
    "",
    "SPACE: zoom on selected",
    "RETURN: unzoom",
    "",
    "MOUSE LEFT BUTTON: select",
    "MOUSE RIGHT BUTTON: move coo.",
    "",
    "'D': detach vertices",
    "'P': apply planar mapping",
    "'RETURN': fit screen",
    "'SPACE': zoom selection",
    "'Z' + PGUP/PGDOWN : zoom in/out",
};
constexpr ShortcutSet paintingShortcuts{"key 'b' + ...",         "",
                                        "PAGEUP: spray width--", "PAGEDOWN: spray width++",
                                        "LEFT: opacity--",       "RIGHT: opacity++"};
constexpr ShortcutSet faceSelectionShortcuts{
    "SHIFT: single select",
    "CTRL: select element",
    "CTRL-TAB: add element",
    "SPACE: quad selection",
    "SPACE-ALTGR: unselect",
    "CTRL-SHIFT: deselect face",
    "",
    "Face selection brings functions",
    "to develop meshes like:",
    "'E': Extrude",
    "or Context menu / Face Ops",
};

const ShortcutSet& currentShortcuts() {
    if (editor.texturePaintingMode) return paintingShortcuts;
    if (editor.mappingViewShown) return mappingShortcuts;
    if (editor.faceSelectionMode) return faceSelectionShortcuts;
    if (editor.faceCreationMode) return faceCreationShortcuts;
    if (editor.vertexSelectionMode) return vertexSelectionShortcuts;
    return generalShortcuts;
}

void formatShortcutTexts(Panel& panel) {
    const ShortcutSet& shortcuts = currentShortcuts();
    for (size_t i = 0; i < shortcuts.size(); ++i)
        panel.items.at(static_cast<int>(i) + 1)->name = shortcuts[i] ? shortcuts[i] : "";
}

} // namespace

void formatPanelTexts() {
    using Format = void (*)(Panel&);
    for (const auto& [title, format] :
         {std::pair<const char*, Format>{"Informations", formatStatusTexts},
          {"Options Viewer", formatModeTexts},
          {"Keyboard shortcuts", formatShortcutTexts}})
        if (Panel* panel = findPanelByName(title); panel && panel->open) format(*panel);
}

} // namespace korvane
