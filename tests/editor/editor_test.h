// The editor's state over an empty scene, without a window.
#pragma once

#include "../scene/scene_test.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"

namespace korvane {

struct EditorTest : testing::Test {
    void SetUp() override {
        resetEditorState();
        openWorld();
    }
    void TearDown() override { endEditor(); }
};

} // namespace korvane
