// The 3D view while the user turns it.
#include "compare.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "modelling/primitives.h"
#include "render/bitmap_font.h"
#include "view/main_view.h"

namespace korvane::bench {
namespace {

// Boxes, balls, rings and cones in rows.
void fillScene(int count) {
    constexpr int row = 25;
    while (theScene.worldObjectCount() < count) {
        const int i = theScene.worldObjectCount();
        Result<Object> shape = i % 4 == 0   ? buildTexturedBoxMesh(2, 2, 2)
                               : i % 4 == 1 ? buildUvSphereMesh(1, 8)
                               : i % 4 == 2 ? buildTorusMesh(1, 0.3f, 12)
                                            : buildConeMesh(2, 1, 12);
        if (!shape) return;
        shape->position = {float(i % row) * 3, 0, float(i / row) * 3};
        shape->attribute = i % 2 ? 2 : 0;
        if (!appendObject(theScene.worldObjects, std::move(*shape))) return;
    }
}

const Group view("view", [] {
    startEditor();
    if (!initRenderDevice(theRenderDevice, 942, 857) || !buildViewFonts(theRenderDevice)) return;
    resetScene(theScene);
    editor.panelsVisible = false;
    editor.cameraPitch = -256;
    editor.cameraPanOffset = {30, 0, 20};
    editor.cameraDistance = 40;
    for (const int count : {20, 500}) {
        fillScene(count);
        measure("turn the view of " + std::to_string(count) + " primitives", [] {
            editor.cameraYaw += 4;
            paintMainView();
            theRenderDevice.d3dDevice->readTarget(); // as the window does
        });
    }
    releaseMainView();
    endEditor();
});

} // namespace
} // namespace korvane::bench
