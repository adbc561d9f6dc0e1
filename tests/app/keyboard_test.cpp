#include "app/keyboard.h"

#include "modeller.h"

#include "app/commands.h"
#include "editor/typed_key.h"
#include "modelling/primitives.h"
#include "scene/scene.h"

namespace korvane {
namespace {

struct Keyboard : Modeller {
    void SetUp() override {
        Modeller::SetUp();
        for (int i = 0; i < 3; ++i)
            ASSERT_TRUE(appendObject(theScene.worldObjects, buildTexturedBoxMesh(2, 2, 2)));
        settle();
    }

    // Down in their order, the last one held for a while, and up again.
    void press(std::vector<int> keys, int repeats = 0) {
        for (const int code : keys) handleKeys({.id = WM_KEYDOWN, .wParam = code});
        for (int i = 0; i < repeats; ++i) {
            settle();
            handleKeys({.id = WM_KEYDOWN, .wParam = keys.back(), .repeated = true});
        }
        settle();
        for (const int code : keys) handleKeys({.id = WM_KEYUP, .wParam = code});
    }
};

TEST_F(Keyboard, AHeldKeyTogglesOnceButStepsOnAndOn) {
    press({'S'}, 3);
    EXPECT_TRUE(editor.macroRecording);
    press({VK_F1 + 3}, 1);
    EXPECT_TRUE(editor.actionListShown);
    press({'B', VK_NEXT}, 3);
    EXPECT_EQ(editor.brushRadius, 20);
    EXPECT_EQ(editor.cameraPanOffset, Vec3{}) << "the key was used up";
}

TEST_F(Keyboard, TheMappingEditorHasItsLettersBeforeTheRecorder) {
    press({'S'});
    press({VK_CONTROL, VK_DOWN});
    press({'S'});
    ASSERT_EQ(editor.currentObjectIndex, 1);
    Object& box = *theScene.worldObjects[1];
    box.faces[0].group = 1;
    runCommand(CommandId::mappingMode);
    for (const int letter : {'S', 'D', 'M'}) press({letter}, 1);
    EXPECT_EQ(box.corner(box.faces[0], 0).uv, box.corner(box.faces[0], 2).uv);
    EXPECT_FALSE(editor.macroRecording);
    EXPECT_EQ(editor.currentObjectIndex, 1);

    runCommand(CommandId::mappingMode);
    press({'M'}, 2);
    EXPECT_EQ(editor.currentObjectIndex, 2) << "the recording is still there";
}

TEST(TypedKey, GivesScriptsTheirCharacters) {
    const struct {
        int key;
        bool shift;
        std::optional<int> character;
    } presses[] = {
        {'A', false, 'a'},       {'A', true, 'A'},        {'2', false, '2'},
        {'2', true, -23},        {'8', true, {}},         {VK_NUMPAD0 + 1, true, '1'},
        {VK_DECIMAL, true, ';'}, {VK_F1, false, {}},      {VK_LEFT, false, {}},
        {VK_SPACE, false, ' '},  {VK_CAPITAL, false, {}}, {'A', false, 'A'},
    };
    TypedKey typed;
    for (const auto& [key, shift, character] : presses) {
        typed.press(key, shift);
        EXPECT_EQ(typed.pendingKey, character) << key;
    }
}

} // namespace
} // namespace korvane
