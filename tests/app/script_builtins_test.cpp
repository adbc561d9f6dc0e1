#include "modeller.h"

#include "app/commands.h"
#include "app/scene_files.h"
#include "core/object_kinds.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "modelling/primitives.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "script_api/scene_builtins.h"
#include "support/random_call.h"
#include "view/main_view.h"

namespace korvane {
namespace {

struct ScriptBuiltins : Modeller {
    // A turned ground whose top lies at y = 2 around x = 500, and a crate above it.
    void SetUp() override {
        Modeller::SetUp();
        Object ground = buildTexturedBoxMesh(20, 1, 20), crate = buildScriptBoxMesh(1, 1, 1);
        ground.attribute = kindExterior;
        ground.position = {500, 2.5f, 0};
        ground.rotation = {0, 30, 0};
        crate.position = {500, -3, 0};
        crate.text = "INIT : OPEN\r\n[door] NEAR KEY : SWING";
        ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(ground)));
        ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(crate)));
        editor.currentObjectIndex = 0;
        ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(4); }));
        ASSERT_TRUE(saveOpenScene(folder + "/game.hov", {}));
    }

    // What one LOOP leaves in PARAMETER1.
    int32_t play(const std::string& loop, const std::string& before = "") {
        theScene.sceneScript =
            before + "\nvoid OPEN()\n{\n}\nvoid LOOP()\n{\n" + loop + "\n}\nvoid CLOSE()\n{\n}\n";
        EXPECT_EQ(compileAnimationScript(), std::vector<std::string>()) << loop;
        startAnimationPlayback();
        paintMainView();
        const int32_t result = theScene.scriptParameterWords[0];
        stopAnimationPlayback();
        return result;
    }

    Bytes saved() {
        EXPECT_TRUE(saveOpenScene(folder + "/game.hov", {}));
        return *readFile(folder + "/game.hov");
    }
};

TEST_F(ScriptBuiltins, GiveWhatTheSceneHolds) {
    const std::pair<const char*, int32_t> cases[] = {
        {"setXYZ(0,7,0,0); PARAMETER1=getX(0);", 7},
        {"PARAMETER1=inside(503,2.5,0)+10*inside(0,2.5,0);", -10},
        {"PARAMETER1=distanceTo(0,502,-1,1,0,3.5,0)*100+0.5;", 300},
        {"setXYZ(0,0,10.5,0); PARAMETER1=distanceTo(0,2,-1,1,0,11.5,0)+0.5;", 11},
        {"placeAddedOn(0,0,5.5); PARAMETER1=getAddY(0)*10+0.5;", 15},
        {"setScriptAdded(0); getNbLine(); gotoLabel(\"door\"); resetConditions(); resetActions();"
         "addAction(5,\"SWING\"); addCondition(\"[door]\"); addCondition(\"NEAR\");"
         "PARAMETER1=testCase(); addCondition(\"KEY\"); PARAMETER1=PARAMETER1*10+testCase();",
         5},
        {"int a[4]; int b[4]; setMemi(getVariableIndex(\"a\"),1,6,99);"
         "copyMemory(getPtr(\"b\"),0,getPtr(\"a\"),0,2); PARAMETER1=b[0]+b[1]+a[3];",
         12},
        {"int f; int n; n=42; f=fileOpen(\"score\",WRITE); fileWrite(f,getPtr(\"n\"),0,1);", 0},
        {"int f; int n; f=fileOpen(\"score\",READ); fileRead(f,getPtr(\"n\"),0,1); PARAMETER1=n;",
         42},
    };
    for (const auto& [loop, expected] : cases) EXPECT_EQ(play(loop), expected) << loop;
}

TEST_F(ScriptBuiltins, AScriptWritesOnlyIntoItsScenesOwnFolder) {
    const Bytes scene = *readFile(folder + "/game.hov");
    for (const std::string& name :
         {std::string("../game.hov"), std::string("a/../../game.hov"), folder + "/game.hov"}) {
        play("int n; int f; f=fileOpen(\"" + name + "\",WRITE); fileWrite(f,getPtr(\"n\"),0,1);");
        EXPECT_EQ(*readFile(folder + "/game.hov"), scene) << name;
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "fileOpen", editor.viewMessageText);
    }
}

TEST_F(ScriptBuiltins, NoRowIsHarmedByItsArgumentsOrChangesTheScene) {
    const std::vector<std::string> wholes{
        "0", "0", "0", "1", "2", "-1", "1024", "2147483647", "-2147483647-1"};
    const std::vector<std::string> fractions{"0.0",  "1.0",   "-2.0",     "0.5",
                                             "huge", "-huge", "huge*huge"};
    std::vector<BuiltinEntry> rows = sceneBuiltins().functions;
    // These end the play, open the sound card, or set what is meant to outlast it.
    std::erase_if(rows, [](const BuiltinEntry& row) {
        return row.name == "StopAnim" || row.name == "initSound" || row.name == "setParam";
    });
    theScene.sceneScript.clear();
    const Bytes before = saved();
    RandomNumbers random;
    for (int round = 0; round < 8; ++round) {
        std::string text = "float huge; huge=1000000000.0; huge=huge*huge*huge*huge;";
        for (int i = 0; i < 900; ++i) text += randomCall(random, rows, wholes, fractions);
        play(text);
    }
    theScene.sceneScript.clear();
    const Bytes after = saved();
    ASSERT_EQ(after.size(), before.size());
    EXPECT_EQ(std::ranges::mismatch(after, before).in1 - after.begin(), std::ssize(after));
}

TEST_F(ScriptBuiltins, EachHasItsLineOnAHelpPage) {
    std::string pages;
    for (const char* page : {"builtins", "builtins_effects"}) {
        const Bytes text = *readFile(folder + "/Tutoriaux/" + page + ".html");
        pages.append(text.begin(), text.end());
    }
    for (const BuiltinEntry& row : sceneBuiltins().functions)
        EXPECT_NE(pages.find(row.name + '('), std::string::npos) << row.name;
}

TEST_F(ScriptBuiltins, TheSearchOfTheSampleGameNeverLoses) {
    openSceneOrBankFile(folder + "/Data/Samples/noughts.hov", {});
    const std::string game = theScene.sceneScript.substr(0, theScene.sceneScript.find("void OPEN"));
    // Each first move, and then always the first empty square. A defeat counts 100.
    EXPECT_EQ(
        play("int first; PARAMETER1=0; for (first=0;first<9;first++) { start(); board[first]=2;"
             "while (isWon(0)==0 && emptySquares(0)>0) { think(); board[chosen]=1;"
             "if (isWon(0)) { PARAMETER1=PARAMETER1+1; break; }"
             "chosen=emptySquare(0,0); board[chosen]=2;"
             "if (isWon(0)) PARAMETER1=PARAMETER1+100; } }",
             game) /
            100,
        0);
}

} // namespace
} // namespace korvane
