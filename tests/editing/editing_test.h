// An empty scene as after a start, with a render device that needs no window.
#pragma once

#include <gtest/gtest.h>

#include "editing/generated_objects.h"
#include "scene/editor_state.h"
#include "scene/lifecycle.h"

namespace korvane {

struct EditingTest : testing::Test {
    void SetUp() override {
        startWorld();
        const auto made = initRenderDevice(theRenderDevice, 64, 48);
        ASSERT_TRUE(made.ok()) << made.reason();
        resetScene(theScene);
        generatedObjectParams = {};
    }
    void TearDown() override { endWorld(); }
};

} // namespace korvane
