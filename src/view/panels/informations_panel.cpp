#include <algorithm>

#include "core/light.h"
#include "core/selection.h"
#include "editing/edit_objects.h"
#include "editing/vegetal_commands.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "platform/formatted.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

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

std::string texturesText() {
    return formatted("Textures: %d", static_cast<int>(std::ranges::count_if(theScene.textureSlots,
                                                                            &TextureSlot::used)));
}

std::string lightmapsText() {
    return formatted("Lightmaps : %d",
                     static_cast<int>(theRenderDevice.lightmapAtlas.lightmapTable.size()));
}

const Light* editedLight() { return editor.lightEditMode ? currentLight() : nullptr; }

std::string selectedText() {
    if (editedLight()) return formatted("Selected light: (%d)", editor.currentLightIndex);
    return formatted("Selected: (%d)", editor.currentObjectIndex);
}

std::optional<std::string> positionText() {
    const auto tell = [](Vec3 at) {
        return formatted("Position: %3.3f %3.3f %3.3f", at.x, at.y, at.z);
    };
    if (const Light* light = editedLight()) return tell(light->position);
    if (const Vegetal* plant = currentVegetal()) return tell(plant->position);
    if (const SceneObject* current = currentObject()) return tell(current->position);
    return {};
}

std::string selectedFacesText() {
    int faces = 0;
    if (const SceneObject* current = currentObject())
        for (const Face& face : current->faces) faces += isSelected(face);
    return formatted("Nb faces selected: %d", faces);
}

std::string selectedObjectText() {
    const SceneObject* current = currentObject();
    return formatted(editor.addedObjectMode ? "Selected object added: (%d,%d)"
                                            : "Selected object: (nv=%d,nf=%d)",
                     current ? static_cast<int>(current->vertexCount()) : 0,
                     current ? static_cast<int>(current->faceCount()) : 0);
}

std::string worldVerticesText() {
    const MeshSize world = sizeOf(theScene.worldObjects);
    if (world.vertices == 0) return "vertices: 0";
    return formatted("vertices: (%d/%d)", world.vertices, world.litVertices);
}

std::string worldFacesText() {
    const MeshSize world = sizeOf(theScene.worldObjects);
    if (world.vertices == 0) return "faces: 0";
    return formatted("faces: (%d/%d)", world.faces, world.litFaces);
}

std::string keyText() {
    return formatted(editor.editToolOption ? "[DSEL] Key: %d Texture Width Max:%d"
                                           : "Key: %d Texture Width Max:%d",
                     editor.lastKeyDown, theRenderDevice.settings.maxTextureSize);
}

std::string progressText() {
    const int dabs = paintStepCount(currentPaintTarget());
    return dabs > 0 ? formatted("undo spray: %d", dabs)
                    : formatted("triangularisations: %d", editor.lightingProgress);
}

std::string macroText() {
    return editor.macroRecording ? formatted("MACRO : ON [%d]", editor.recordedMessageCount)
                                 : "MACRO : OFF";
}

} // namespace

PanelRowList informationsRows() {
    return {
        text([] { return formatted("Objects: %d", theScene.worldObjectCount()); }),
        text([] { return formatted("Added : %d", theScene.addedObjectCount()); }),
        text([] { return formatted("Vegetals : %d", static_cast<int>(theScene.vegetals.size())); }),
        text(texturesText),
        text(lightmapsText),
        separator(),
        text(selectedText),
        text(positionText),
        text(selectedFacesText),
        text(selectedObjectText),
        separator(),
        text("Total World Objects:"),
        text(worldVerticesText),
        text(worldFacesText),
        text("Total Added Objects:"),
        text([] { return formatted("vertices: %d", sizeOf(theScene.addedObjects).vertices); }),
        text([] { return formatted("faces: %d", sizeOf(theScene.addedObjects).faces); }),
        separator(),
        text(keyText),
        separator(),
        text(progressText),
        separator(),
        text([] { return formatted("Ants connected: %d", editor.connectedAnts); }),
        text(""),
        separator(),
        text(macroText),
        text("..."),
        text("..."),
    };
}

} // namespace korvane
