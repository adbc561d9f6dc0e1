// The sample scenes are the first that a user opens. A message of any kind fails the test.
#include "modeller.h"

#include "app/scene_files.h"
#include "editor/shown_objects.h"
#include "player/animation_script.h"

namespace korvane {
namespace {

TEST_F(Modeller, EverySampleOpensAndItsScriptPlays) {
    const std::string samples = folder + "/Data/Samples/";
    const auto names = listFiles(samples, "*.hov");
    ASSERT_FALSE(names.empty());
    for (const std::string& name : names) {
        SCOPED_TRACE(name);
        editor.emptyObjectsVisible = editor.exteriorObjectsVisible = false; // in the one before
        openSceneOrBankFile(samples + name, {});
        settle();
        ASSERT_GT(theScene.worldObjectCount(), 0);
        EXPECT_TRUE(isWorldObjectShown(0));
        if (theScene.sceneScript.empty()) continue;
        key(Qt::Key_F3);
        EXPECT_TRUE(editor.animationPlayState);
        EXPECT_EQ(scriptWarningsInBrief(), "");
        key(Qt::Key_F3);
        EXPECT_FALSE(editor.animationPlayState);
    }
}

} // namespace
} // namespace korvane
