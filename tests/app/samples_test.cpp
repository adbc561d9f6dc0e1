// The sample scenes are the first that a user opens. A message of any kind fails the test.
#include "modeller.h"

#include "app/scene_files.h"
#include "core/object_kinds.h"
#include "editor/shown_objects.h"
#include "modelling/primitives.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "scene/file/file_header.h"
#include "script_api/builtin_state.h"
#include "script_api/environments.h"

namespace korvane {
namespace {

struct Samples : Modeller {
    void open(const std::string& name) {
        openSceneOrBankFile(samples + name);
        settle();
        ASSERT_GT(theScene.worldObjectCount(), 0);
    }

    const std::string samples = folder + "/Data/Samples/";
};

TEST_F(Samples, EachOpensAndItsScriptPlays) {
    const auto names = listFiles(samples, "*.hov");
    ASSERT_FALSE(names.empty());
    for (const std::string& name : names) {
        SCOPED_TRACE(name);
        editor.emptyObjectsVisible = editor.exteriorObjectsVisible = false; // in the one before
        open(name);
        EXPECT_TRUE(isWorldObjectShown(0));
        if (theScene.sceneScript.empty()) continue;
        key(Qt::Key_F3);
        EXPECT_TRUE(editor.animationPlayState);
        EXPECT_EQ(scriptWarningsInBrief(), "");
        key(Qt::Key_F3);
        EXPECT_FALSE(editor.animationPlayState);
    }
}

TEST_F(Samples, EachHasAllThatFilesOfTodayHave) {
    const SceneFileHeader newest = newestSceneHeader();
    for (const std::string& name : listFiles(samples, "*.hov")) {
        SCOPED_TRACE(name + ": run tools/make_samples.sh");
        const Bytes file = *readFile(samples + name);
        BlockStreamReader in{file};
        const auto header = readSceneHeader(in);
        ASSERT_TRUE(header) << header.reason();
        EXPECT_EQ(header->solidsVersion, newest.solidsVersion);
        EXPECT_EQ(header->surfacesVersion, newest.surfacesVersion);
        EXPECT_GE(header->lightSlotsVersion, 1u);
    }
}

// A shelf high above the level, and a crate that falls onto it; in the maze it is the ball.
TEST_F(Samples, WhatIsAddedToAGameTakesPart) {
    constexpr float top = -20;
    for (const char* name : {"crates.hov", "level.hov", "maze.hov"}) {
        SCOPED_TRACE(name);
        open(name);
        Object shelf = buildTexturedBoxMesh(9, 1, 9);
        shelf.attribute = kindExterior;
        shelf.position.y = top + 0.5f;
        ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(shelf)));
        SceneObject* thing = theScene.addedObjects[0].get();
        if (std::string(name) != "maze.hov")
            thing =
                theScene
                    .addedObjects[*appendObject(theScene.addedObjects, buildScriptBoxMesh(1, 1, 1))]
                    .get();
        thing->position = {0, top - 2, 0};
        startAnimationPlayback();
        editor.keyStates[VK_UP] = true; // rolls the ball
        editor.frameTimeStep = 2;
        stepAnimationPlayback();
        editor.keyStates[VK_UP] = false;
        for (auto& [owner, environment] : playState<Environments>().envPhysics)
            for (int step = 0; step < 200; ++step) stepEnvPhysic(environment.physics);
        EXPECT_NEAR(thing->prop.position.y, top - 0.6f, 0.2f);
        stopAnimationPlayback();
    }
}

} // namespace
} // namespace korvane
