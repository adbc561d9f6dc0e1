#include <gtest/gtest.h>

#include <cstdlib>

#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "scene/file/open_scene_file.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"

namespace korvane {
namespace {

// Such as a server that lights levels.
TEST(WithoutOpenGl, ASceneIsLitSavedAndOpened) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // OpenGL is looked for once in a process
    const auto child = [] {
        setenv("__EGL_VENDOR_LIBRARY_FILENAMES", "/dev/null", 1);
        const std::string path = testing::TempDir() + "/lit.hov";
        startWorld();
        bool isSound = !initRenderDevice(theRenderDevice, 64, 48) &&
                       appendObject(theScene.worldObjects, buildTexturedBoxMesh(8, 4, 8)) &&
                       lightScene(theScene) &&
                       writeSceneFile(theScene, path, {.saveLighting = true});
        resetScene(theScene);
        isSound = isSound && openSceneFile(theScene, path) && theScene.lightingComputed;
        endWorld();
        std::exit(isSound ? 0 : 1);
    };
    EXPECT_EXIT(child(), testing::ExitedWithCode(0), "");
}

} // namespace
} // namespace korvane
