#include "app/texture_check.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "editing/tools/pick_object.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "platform/window.h"
#include "render/textures.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int hoverCheckPeriod = 32; // moves

// The parts that the view draws name each texture once, and the white one for a negative index.
bool isDrawnWithValidTextures(const SceneObject& object) {
    return !object.changed && object.viewBuffer &&
           std::ranges::all_of(object.viewBuffer->parts, [](const ContainerPart& part) {
               return part.texture != textureSlots::white &&
                      findTexture(theRenderDevice, part.texture);
           });
}

bool hasInvalidTexture(const SceneObject& object) {
    if (isDrawnWithValidTextures(object)) return false;
    int lastFound = textureSlots::noTexture; // most neighbours share one
    return std::ranges::any_of(object.faces, [&](const Face& face) {
        if (face.texture == lastFound) return false;
        lastFound = face.texture;
        return face.texture < 0 || !findTexture(theRenderDevice, face.texture);
    });
}

bool isUnderPointerAndInvalid() {
    const auto picked = pickAnyObjectUnderCursor();
    return picked && hasInvalidTexture(picked->object());
}

// Makes a bad object current, but only once: the user may be at work on another one. The text goes
// with that, and later only with the pointer on such an object.
bool showInvalidObject() {
    static std::unordered_set<const SceneObject*> shown;
    if (editor.addedObjectMode) return false;
    const auto& objects = theScene.worldObjects;
    const auto bad = std::ranges::find_if(
        objects, [](const auto& object) { return hasInvalidTexture(*object); });
    if (bad == objects.end() || bad->get() == currentObject()) return false;
    if (!shown.insert(bad->get()).second) return false;
    const int number = int(bad - objects.begin());
    editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, number);
    editor.paintRequested = true;
    return true;
}

} // namespace

bool sceneHasInvalidTextures() {
    return std::ranges::any_of(theScene.worldObjects,
                               [](const auto& object) { return hasInvalidTexture(*object); });
}

void checkTextureIndices() {
    static int hoverCheckCounter = 0;
    static bool invalid = false;
    hoverCheckCounter = (hoverCheckCounter + 1) % hoverCheckPeriod;
    const bool busy = editor.mouseButtonState || editor.viewMouseMode;
    if (busy || editor.cursorArea != areaView || !currentObject())
        invalid = false;
    else if (hoverCheckCounter == 0)
        invalid = isUnderPointerAndInvalid() || showInvalidObject();

    if (invalid) showTooltip("Error: This Object contains invalid texture indices.");
}

} // namespace korvane
