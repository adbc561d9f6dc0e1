// The scene and the editor's state, with a 3D device that is not seen. No message comes, which
// would change the random numbers of scripts.
#pragma once

#include "../must.h"
#include "editor/open_scene.h"
#include "pictures.h"

namespace korvane {

struct EditorWithoutWindows {
    EditorWithoutWindows() {
        startEditor();
        must(initRenderDevice(theRenderDevice, pictureWidth, pictureHeight));
    }
    ~EditorWithoutWindows() { endEditor(); }
};

} // namespace korvane
