#include "editing/brush_commands.h"

#include <algorithm>

#include "dialogs/messages.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "scene/bump_textures.h"
#include "scene/scene.h"
#include "scene/smooth_bump_map.h"

namespace korvane {

void changeBrushRadius(int direction) {
    constexpr int largest = 64;
    editor.brushRadius = std::clamp(editor.brushRadius + direction, 1, largest);
}

void changeBrushStrength(int direction) {
    constexpr float step = 0.05f;
    editor.brushStrength = std::clamp(editor.brushStrength + step * float(direction), 0.0f, 1.0f);
}

Result<void> smoothPaintedBumpMap() {
    const int slot = editor.lastPaintedBumpSlot;
    if (slot < 0 || slot >= sceneTextureCount) return notDone();
    TextureSlot& map = theScene.bumpMapSlots[slot];
    if (!map.used || map.pixels.size() != size_t(map.width) * map.height) return notDone();
    forgetPaintSteps(PaintTarget::bumpMap);
    smoothBumpMap(map.pixels, int(map.width), int(map.height));
    buildLightmapTexture(theScene, slot);
    noteLastAction();
    return {};
}

} // namespace korvane
