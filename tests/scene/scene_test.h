// The world with a render device that needs no window, empty as after a start.
#pragma once

#include <gtest/gtest.h>

#include "scene/lifecycle.h"

namespace korvane {

inline Object triangleAt(Vec3 position) {
    Object object;
    object.name = "OBJ";
    object.position = position;
    object.vertices.resize(3);
    object.faces.push_back({.indices = {0, 1, 2}});
    return object;
}

inline void openWorld() {
    startWorld();
    const auto made = initRenderDevice(theRenderDevice, 64, 48);
    ASSERT_TRUE(made.ok()) << made.reason();
    resetScene(theScene);
}

struct SceneTest : testing::Test {
    void SetUp() override { openWorld(); }
    void TearDown() override { endWorld(); }
};

} // namespace korvane
