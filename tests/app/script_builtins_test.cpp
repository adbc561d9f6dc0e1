#include "modeller.h"

#include <QPlainTextEdit>
#include <QRegularExpression>

#include "app/commands.h"
#include "app/keyboard.h"
#include "app/scene_files.h"
#include "core/object_kinds.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "modelling/primitives.h"
#include "platform/formatted.h"
#include "platform/window_widget.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "scene/texture_loading.h"
#include "script_api/scene_builtins.h"
#include "script_api/script_notes.h"
#include "script_api/shape_builtins.h"
#include "support/page_scripts.h"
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
        for (const float size : {1.0f, 3.0f, 5.0f}) {
            MorphFrame& frame = crate.morphFrames.emplace_back();
            for (const Vertex& vertex : crate.vertices)
                frame.vertices.push_back({vertex.localPosition * size, vertex.normal});
        }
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
    Object figure = buildScriptBoxMesh(1, 4, 1);
    for (Vertex& vertex : figure.vertices) vertex.localPosition.y -= 2; // its origin is at its feet
    figure.position = {500, -3, 3};
    ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(figure)));
    const std::pair<const char*, int32_t> cases[] = {
        {"setXYZ(0,7,0,0); PARAMETER1=getX(0);", 7},
        {"PARAMETER1=inside(503,2.5,0)+10*inside(0,2.5,0);", -10},
        {"PARAMETER1=distanceTo(0,502,-1,1,0,3.5,0)*100+0.5;", 300},
        {"setXYZ(0,0,10.5,0); PARAMETER1=distanceTo(0,2,-1,1,0,11.5,0)+0.5;", 11},
        {"placeAddedOn(0,0,5.5); PARAMETER1=getAddY(0)*10+0.5;", 15},
        {"placeAddedOn(0,1,5.5); PARAMETER1=getAddY(1)*10+0.5;", 20},
        {"setScriptAdded(0); getNbLine(); gotoLabel(\"door\"); resetConditions(); resetActions();"
         "addAction(5,\"SWING\"); addCondition(\"[door]\"); addCondition(\"NEAR\");"
         "PARAMETER1=testCase(); addCondition(\"KEY\"); PARAMETER1=PARAMETER1*10+testCase();",
         5},
        {"setScriptAdded(0); getNbLine(); setLine(0); resetConditions(); addCondition(\"INIT\");"
         "resetActions(); addAction(3,\"OPEN\"); addAction(4,\"PEN\"); PARAMETER1=testCase();"
         "resetActions(); addAction(4,\"PEN\"); PARAMETER1=PARAMETER1*10+testCase();",
         34},
        {"int a[4]; int b[4]; setMemi(getVariableIndex(\"a\"),1,6,99);"
         "copyMemory(getPtr(\"b\"),0,getPtr(\"a\"),0,2); PARAMETER1=b[0]+b[1]+a[3];",
         12},
        {"setScriptAdded(0); resetActions(); addAction(7,\"OPEN\");"
         "PARAMETER1=getNbLine()*100; setLine(0); PARAMETER1=PARAMETER1+testInit()*10; setLine(1);"
         "PARAMETER1=PARAMETER1+testStringAction(\"SWING\")+2*testStringAction(\"KEY\");",
         271},
        {"int a[4]; int v; a[0]=1; a[1]=2; a[2]=3; v=getVariableIndex(\"a\"); copyMemi(v,1,v,0,9);"
         "PARAMETER1=a[0]*1000+a[1]*100+a[2]*10+a[3];",
         1123},
        {"float f[2]; int a[2]; f[0]=2.9; f[1]=-2.9; copyMemory(getPtr(\"a\"),0,getPtr(\"f\"),0,2);"
         "PARAMETER1=a[0]*10+a[1];",
         18},
        {"char *t=\"AB\"; int a[2]; copyMemory(getPtr(\"a\"),0,getPtr(\"t\"),1,2); "
         "PARAMETER1=a[1];",
         66},
        {"setAddedMorph(0,0,2,0.25); PARAMETER1=getObjectWAddnX(0,0)*getObjectWAddnX(0,0)*10;", 10},
        {"int f; int n; n=42; f=fileOpen(\"score\",WRITE); fileWrite(f,getPtr(\"n\"),0,1);", 0},
        {"int f; int n; f=fileOpen(\"score\",READ); fileRead(f,getPtr(\"n\"),0,1); PARAMETER1=n;",
         42},
    };
    for (const auto& [loop, expected] : cases) EXPECT_EQ(play(loop), expected) << loop;
    EXPECT_EQ(play("registerRecursive(\"done\",\"add\"); callRecursiveFunction(); PARAMETER1=sum;",
                   "int sum; int done() { return REC_DEPTH==5; }"
                   "int add() { sum=sum+REC_DEPTH; return 0; }"),
              10);
}

TEST_F(ScriptBuiltins, ATagIsFoundByItsWholeName) {
    for (const char* text : {"P1", "P10 Q1", "STOP1"}) {
        Object tag = buildScriptBoxMesh(1, 1, 1);
        tag.name = "TAG";
        tag.text = text;
        ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(tag)));
    }
    for (const auto& [arguments, number] : {std::pair{"\"P\",1", 1},
                                            {"\"P\",10", 2},
                                            {"\"Q\",1", 2},
                                            {"\"P\",2", -1},
                                            {"\"TOP\",1", 3}})
        EXPECT_EQ(play(formatted("PARAMETER1=getAddedTag(%s);", arguments)), number) << arguments;
}

TEST_F(ScriptBuiltins, AnObjectIsVisibleOnlyBeforeTheEye) {
    const auto seenAt = [&](float along) {
        paintMainView();
        const Vec3 place = editor.cameraEye + (editor.cameraTarget - editor.cameraEye) * along;
        return play(formatted("setAddedXYZ(0,%f,%f,%f); PARAMETER1=isAddedVisible(0);", place.x,
                              place.y, place.z));
    };
    editor.cameraRenderParam = false;
    EXPECT_EQ(seenAt(1), 1);
    EXPECT_EQ(seenAt(-1), 0);
}

TEST_F(ScriptBuiltins, ATrackMovesTheFigureOfThisNameBeforeThoseThatHaveItInTheirs) {
    for (const char* name : {"MAN", "WOMAN", "MAN"}) {
        Object figure = buildScriptBoxMesh(1, 1, 1);
        figure.name = name;
        SceneObject& made = **appendToScene(theScene.worldObjects, std::move(figure));
        if (theScene.worldObjectCount() < 4) made.skeleton.emplace().bones.resize(1);
    }
    for (const auto& object : theScene.worldObjects)
        if (object->skeleton) object->skeleton->bones[0].eulerKeys[2] = {0, 40, 0};
    const auto turnOf = [](int number) {
        return theScene.worldObjects[number]->skeleton->bones[0].eulerRotation.y;
    };
    for (const auto& [name, moved] : {std::pair("MAN", 1), {"OMA", 2}}) {
        theScene.sceneScript = formatted("void OPEN() { resetBonesAnim(0,\"%s\",1);"
                                         "setBonesAnim(0,0,4,2,2,0); }\n"
                                         "void LOOP() { playAnim(0,1); }",
                                         name);
        SteppedPlay play(1);
        ASSERT_TRUE(play.nextFrame());
        EXPECT_EQ(turnOf(moved), 40) << name;
        EXPECT_EQ(turnOf(3 - moved), 0) << name;
    }
}

TEST_F(ScriptBuiltins, TracksPoseBonesAndMorphsUntilThePlayEnds) {
    const float& x = theScene.addedObjects[0]->vertices[0].localPosition.x;
    const float restingX = x;
    Skeleton& skeleton = theScene.worldObjects[0]->skeleton.emplace();
    skeleton.bones.resize(1);
    skeleton.bones[0].eulerKeys[2] = {0, 40, 0};
    theScene.addedObjects[0]->name = "CRATE";
    theScene.worldObjects[0]->name = "GROUND";
    theScene.sceneScript =
        "void OPEN() { resetMorphAnim(0,\"CRA\",1);"
        "setMorphAnim(0,KEY_START,KEY_END,KEY_START,KEY_MID,0); resetBonesAnim(1,\"GRO\",1);"
        "setBonesAnim(1,0,4,0,2,0); }\n"
        "void LOOP() { playAnim(0,1); playAnim(1,1); }\nvoid CLOSE() {}\n";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    {
        SteppedPlay steps(1);
        while (steps.nextFrame()) {
        } // key 3 of 4 is half way from frame 1 to frame 2
        EXPECT_FLOAT_EQ(x, 4 * restingX);
        EXPECT_FLOAT_EQ(skeleton.bones[0].eulerRotation.y, 20);
    }
    EXPECT_EQ(theScene.addedObjects[0]->vertices[0].localPosition.x, restingX);
    EXPECT_EQ(skeleton.bones[0].eulerRotation.y, 0);
    EXPECT_EQ(editor.currentBoneKey, 0);
}

TEST_F(ScriptBuiltins, WhatScriptsLeaveForOtherProgramsIsKept) {
    play("setObjectText(0,\"floor\"); setObjectAddedText(2047,\"far\"); setTextPos(3,0.5,-1);"
         "setTextOffZoom(3,2); setTextState(3,7); executeHOV(\"next.hov\");");
    EXPECT_EQ(scriptNotes().objectTextTable[0], "floor");
    EXPECT_EQ(scriptNotes().addedObjectTextTable[2047], "far");
    EXPECT_EQ(scriptNotes().textTracks[3].position, (Vec2{0.5f, -1}));
    EXPECT_EQ(scriptNotes().textTracks[3].zoomOffset, 2);
    EXPECT_EQ(scriptNotes().textTracks[3].state, 7);
    EXPECT_EQ(nextScenePath, folder + "/next.hov");
    EXPECT_TRUE(nextSceneRequested);
    play("");
    EXPECT_EQ(scriptNotes().objectTextTable[0], "");
    EXPECT_EQ(scriptNotes().textTracks[3].state, 1);
}

TEST_F(ScriptBuiltins, AScriptLearnsWhetherItIsHeard) {
    for (const auto& [driver, heard] : {std::pair{"none such", 0}, {"dummy", 1}}) {
        setenv("SDL_AUDIODRIVER", driver, 1);
        EXPECT_EQ(play("killSound(); PARAMETER1=initSound(); playSound(0,0); killSound();"), heard);
    }
}

TEST_F(ScriptBuiltins, TypedTextIsSavedUncompiledAndNeverCut) {
    runCommand(CommandId::editScript);
    settle();
    const auto type = [](const QString& text) {
        for (QWidget* widget : QApplication::allWidgets())
            if (auto* edit = qobject_cast<QPlainTextEdit*>(widget)) {
                edit->selectAll();
                edit->insertPlainText(text);
            }
    };
    type("int a;\n\nvoid half( {");
    ASSERT_TRUE(saveOpenScene(folder + "/game.hov", {}));
    theScene.sceneScript.clear();
    openSceneOrBankFile(folder + "/game.hov", {});
    EXPECT_EQ(theScene.sceneScript, "int a;\r\n\r\nvoid half( {");
    type(QString(999, 'x').append('\n').repeated(132));
    EXPECT_FALSE(saveOpenScene(folder + "/game.hov", {}));
}

TEST_F(ScriptBuiltins, EveryPlayTellsWhyTheScriptDoesNotRun) {
    const auto toldAtStart = [] {
        editor.viewMessageText.clear();
        startAnimationPlayback();
        stopAnimationPlayback();
        return editor.viewMessageText;
    };
    theScene.sceneScript = "void LOOP() {\nFocus();\nunknown(); }";
    for (int round = 0; round < 2; ++round)
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "Script: In line 3", toldAtStart());
    startAnimationPlayback();
    EXPECT_TRUE(editor.animationPlayState) << "the keys play all the same";
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "In line 3", editor.lastingMessage);
    stopAnimationPlayback();
    editor.scriptRenderParams.executeScript = false;
    startAnimationPlayback();
    EXPECT_TRUE(editor.animationPlayState) << "the keys alone";
    stopAnimationPlayback();
    editor.scriptRenderParams.executeScript = true;
    theScene.sceneScript = "void LOOP() {}";
    EXPECT_EQ(toldAtStart(), "");
    ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(0); }));
    EXPECT_TRUE(toldAtStart().starts_with("Nothing moves"));
    theScene.sceneScript = "int a[2]; void OPEN() { Focus(7); addProp(0,0); a[2]=1; }\n"
                           "void LOOP() { retrun 1; Focus(0); }";
    for (int round = 0; round < 2; ++round) {
        const std::string told = toldAtStart();
        EXPECT_TRUE(told.starts_with("LOOP runs only in a scene with keys")) << told;
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "1 warning. In line 2, \"retrun 1\"", told);
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "Focus: there is no world object 7", told);
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "addProp: world object 0 has no environment",
                            told);
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "subscript 2 of 2 elements", told);
    }
    startAnimationPlayback();
    editor.messageEnd = {};
    stepAnimationPlayback();
    EXPECT_TRUE(isViewMessageShown()) << "it stays";
    EXPECT_TRUE(editor.viewMessageText.starts_with("LOOP runs only"));
}

TEST_F(ScriptBuiltins, EveryMissingSoundIsToldAtOnceAndListedAfterThePlay) {
    constexpr int missing = 12, report = 1004;
    std::string loads;
    for (int i = 0; i < 2 * missing; ++i)
        loads += "loadSound(" + std::to_string(i) + ",\"" + std::to_string(i % missing) +
                 "bang.wav\",0);";
    theScene.sceneScript = "void OPEN() { initSound(); " + loads +
                           "fileOpen(\"score\",READ); playSound(0,OFF); playSound(50,OFF); }\n"
                           "void LOOP() { }";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    editor.viewMessageText.clear();
    startAnimationPlayback();
    const std::string told = editor.viewMessageText;
    EXPECT_EQ(std::ranges::count(told, '\n'), missing) << told;
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "playSound: no sound is loaded as 50", told);
    stopAnimationPlayback();

    user.expect("Debug windows", [&](OpenDialog& dialog) {
        const std::string listed = dialog.text(report);
        for (int i = 0; i < missing; ++i)
            EXPECT_PRED_FORMAT2(testing::IsSubstring, "/" + std::to_string(i) + "bang.wav", listed);
        dialog.press("Ok");
    });
    runCommand(CommandId::debugScript);
}

// A slow scene may draw ten pictures a second, and a tap on a flipper lasts a twentieth.
TEST_F(ScriptBuiltins, EveryPressIsHeardHoweverShort) {
    theScene.sceneScript = "void LOOP() { PARAMETER1=Pad(UP)+2*MouseButton(0); }";
    startAnimationPlayback();
    ASSERT_TRUE(editor.animationPlayState);
    editor.cursorArea = areaView;
    const struct {
        const char* what;
        std::string events; // since the last picture
        int heard;
    } pictures[] = {
        {"nothing", "", 0},      {"a tap", "du", 1}, {"it is over", "", 0},   {"held", "d", 1},
        {"still held", "", 1},   {"again", "ud", 0}, {"which counts", "", 1}, {"let go", "u", 0},
        {"two taps", "dudu", 1}, {"between", "", 0}, {"the second", "", 1},   {"over", "", 0},
    };
    for (const auto& [what, events, heard] : pictures) {
        for (const char event : events) {
            const bool down = event == 'd';
            handleKeys({.id = down ? WM_KEYDOWN : WM_KEYUP, .wParam = VK_UP});
            send(down ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, windows->viewWindow,
                 50, 50);
            while (inputIsWaiting())
                if (const auto message = takeMessage(); message && message->id != WM_PAINT)
                    handOn(*message);
        }
        paintMainView();
        EXPECT_EQ(theScene.scriptParameterWords[0], 3 * heard) << what;
    }
}

// The editor records with S, and replays with M.
TEST_F(ScriptBuiltins, APlayerMayTypeAnyName) {
    theScene.sceneScript =
        "void LOOP() { int c; c=Alphabet(); if (c>=0) PARAMETER1=PARAMETER1*100+c; }";
    startAnimationPlayback();
    for (const Qt::Key letter : {Qt::Key_S, Qt::Key_A, Qt::Key_M}) {
        key(letter);
        settle();
    }
    EXPECT_EQ(theScene.scriptParameterWords[0], 180012);
}

// Each round of trying and mending goes through it.
TEST_F(ScriptBuiltins, TheScriptWindowComesBackAsItWasLeft) {
    theScene.sceneScript = "void OPEN()\r\n{\r\n}\r\nvoid LOOP()\r\n{\r\n}";
    const auto edit = [] { return widgetOf(windows->mainWindow).findChild<QPlainTextEdit*>(); };
    key(Qt::Key_F6);
    ASSERT_TRUE(edit());
    edit()->moveCursor(QTextCursor::End);
    edit()->insertPlainText("int late;");
    const int place = edit()->textCursor().position();
    key(Qt::Key_F6);
    EXPECT_FALSE(edit()->isVisible());
    EXPECT_TRUE(theScene.sceneScript.ends_with("int late;"));
    key(Qt::Key_F6);
    EXPECT_TRUE(edit()->isVisible() && edit()->window()->focusWidget() == edit());
    EXPECT_EQ(edit()->textCursor().position(), place);
    edit()->undo();
    EXPECT_TRUE(edit()->toPlainText().endsWith("}"));

    key(Qt::Key_F3);
    ASSERT_TRUE(editor.animationPlayState);
    EXPECT_NE(edit()->window()->focusWidget(), edit()) << "the keys are for the game";
    send(QEvent::KeyPress, Qt::Key_W);
    key(Qt::Key_F3);
    EXPECT_NE(edit()->window()->focusWidget(), edit()) << "W is held and would type there";
    send(QEvent::KeyRelease, Qt::Key_W);
    EXPECT_EQ(edit()->window()->focusWidget(), edit()) << "to type on";
    edit()->insertPlainText("int 5;");
    key(Qt::Key_F3);
    EXPECT_EQ(edit()->window()->focusWidget(), edit()) << "to mend it";
    key(Qt::Key_F3);
    edit()->undo();

    key(Qt::Key_F6);
    theScene.sceneScript = "int other;";
    key(Qt::Key_F6);
    EXPECT_EQ(edit()->toPlainText(), "int other;");
}

// Such as the help line of a game and the news that its sounds are missing.
TEST_F(ScriptBuiltins, MessagesLeaveWhatTheScriptHasWrittenReadable) {
    const auto drawn = [&](const std::string& message) {
        showViewMessage(message);
        play("drawCenteredTextParam(\"PRESS A KEY\",0.5,0.95,1.0,0.0,0.0,0.5);");
        return theRenderDevice.d3dDevice->readTarget();
    };
    const auto alone = drawn(""), both = drawn("There is no sound.");
    const auto isRed = [](uint32_t colour) {
        return (colour >> 16 & 255) > 200 && (colour & 0xffff) == 0;
    };
    int red = 0, changed = 0;
    for (size_t i = 0; i < alone.size(); ++i) {
        red += isRed(alone[i]);
        changed += alone[i] != both[i];
        if (isRed(alone[i])) {
            ASSERT_EQ(both[i], alone[i]);
        }
    }
    EXPECT_GT(red, 50);
    EXPECT_GT(changed, 50);
}

TEST_F(ScriptBuiltins, APictureEndsAtItsEdgesUnlessItRepeats) {
    TextureSlot& texture = theScene.textureSlots[1] = whiteTextureSlot(4);
    for (int texel = 0; texel < 16; ++texel) // the last column and the last row are black
        if (texel % 4 == 3 || texel / 4 == 3) std::fill_n(&texture.pixels[4 * texel], 3, 0);
    uploadTexture(theScene, 1);
    for (const char* end : {"1.0,1.0", "2.0,1.0", "1.0,2.0"}) {
        play(std::string("Quad(1,100,100,64,64,0.0,0.0,") + end + ");");
        const auto shown = theRenderDevice.d3dDevice->readTarget();
        const auto isWhite = [&](int x, int y) {
            return (shown[(100 + y) * theRenderDevice.width + 100 + x] & 255) > 240;
        };
        EXPECT_EQ(isWhite(0, 8), *end == '1') << end;
        EXPECT_EQ(isWhite(8, 0), end[4] == '1') << end;
    }
}

TEST_F(ScriptBuiltins, EscapeIsSeenBetweenCallsWithoutALoop) {
    std::string calls;
    for (int i = 0; i < 500; ++i)
        calls += "petalsCreateClouds(0,\"dark\",0,1,1); PARAMETER1=PARAMETER1+1;\n";
    const Bytes dark{0, 0, 2, 0, 0, 0,  0, 0, 0, 0, 0,
                     0, 1, 0, 1, 0, 24, 0, 0, 0, 0}; // one black pixel
    ASSERT_TRUE(writeFile(folder + "/dark.tga", dark));
    scriptHost.mayContinue = [] { return theScene.scriptParameterWords[0] == 0; };
    EXPECT_LT(play(calls), 10);
}

TEST_F(ScriptBuiltins, LinksLeadNoScriptOutOfItsFolder) {
    namespace fs = std::filesystem;
    const Bytes scene = *readFile(folder + "/game.hov");
    fs::create_directory(folder + "/game.data");
    fs::create_symlink("../game.hov", folder + "/game.data/file");
    fs::create_symlink("..", folder + "/game.data/up");
    // Leads nowhere until the script has made the folder.
    fs::create_symlink("new/../../game.hov", folder + "/game.data/LATE");
    for (const std::string name : {"late", "file", "FILE", "up/game.hov", "UP/game.hov"}) {
        play("int n; int f; f=fileOpen(\"" + name +
             "\",WRITE); fileWrite(f,getPtr(\"n\"),0,1); fileOpen(\"new/x\",WRITE);");
        ASSERT_EQ(*readFile(folder + "/game.hov"), scene) << name;
    }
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
    const std::vector<std::string> texts{"\"\"", "\"huge\"", "\"%s%n%f%c%\"", "\"..\"", "wide"};
    std::vector<BuiltinEntry> rows = sceneBuiltins().functions;
    // These end the play, open the sound card, or set what is meant to outlast it.
    std::erase_if(rows, [](const BuiltinEntry& row) {
        return row.name == "StopAnim" || row.name == "initSound" || row.name == "setParam";
    });
    theScene.sceneScript.clear();
    const Bytes before = saved();
    RandomNumbers random;
    for (int round = 0; round < 8; ++round) {
        std::string text = "float huge; huge=1000000000.0; huge=huge*huge*huge*huge;"
                           "char *wide=\"" +
                           std::string(3000, 'w') + "\";";
        for (int i = 0; i < 900; ++i) text += randomCall(random, rows, wholes, fractions, texts);
        play(text);
    }
    // The moves of `fixMouse` would wait for the next test's window system, and crash it.
    QCoreApplication::processEvents();
    theScene.sceneScript.clear();
    const Bytes after = saved();
    ASSERT_EQ(after.size(), before.size());
    EXPECT_EQ(std::ranges::mismatch(after, before).in1 - after.begin(), std::ssize(after));
}

TEST_F(ScriptBuiltins, TheArrowIsGoneWhileLoopHoldsThePointer) {
    const auto arrowIsShown = [] {
        for (QWidget* widget : QApplication::allWidgets())
            if (widget->isVisible() && widget->cursor().shape() == Qt::BlankCursor) return false;
        return true;
    };
    for (QWidget* widget : QApplication::topLevelWidgets()) // a dialog had the keyboard last
        if (widget->isVisible()) widget->activateWindow();
    settle();
    theScene.sceneScript = "void LOOP() { fixMouse(9,9); }";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    startAnimationPlayback();
    paintMainView();
    EXPECT_FALSE(arrowIsShown());
    stopAnimationPlayback();
    settle();
    EXPECT_TRUE(arrowIsShown());
}

TEST_F(ScriptBuiltins, EachStandsOnAHelpPageWithItsArguments) {
    const auto check = [&](const ScriptBindings& bindings, std::vector<std::string> names) {
        std::string pages;
        for (const std::string& name : names) {
            const Bytes text = *readFile(folder + "/Tutoriaux/" + name + ".html");
            pages.append(text.begin(), text.end());
        }
        for (const ScriptConstant& constant : bindings.constants)
            EXPECT_NE(pages.find(constant.name), std::string::npos) << constant.name;
        for (const BuiltinEntry& row : bindings.functions) {
            std::string head = (row.floatFunction ? "<b>float " : "<b>(int )?") + row.name + "\\(";
            for (const auto& [kind, structIndex] : row.params)
                head += kind == ScriptKind::Int     ? "int \\w+(, )?"
                        : kind == ScriptKind::Float ? "float \\w+(, )?"
                                                    : "char \\*\\w+(, )?";
            EXPECT_TRUE(QString::fromStdString(pages).contains(
                QRegularExpression(QString::fromStdString(head + "\\)"))))
                << head;
        }
    };
    check(sceneBuiltins(), {"builtins", "builtins_effects"});
    check(shapeBuiltins(), {"artist_mesh"});
}

TEST_F(ScriptBuiltins, TheScriptsOfTheHelpPagesPlay) {
    const auto playAndWatch = [&](const char* page, size_t box, const auto& isReached) {
        theScene.sceneScript = scriptsOfPage(folder + "/Tutoriaux/" + page).at(box);
        EXPECT_EQ(compileAnimationScript(), std::vector<std::string>()) << page;
        editor.viewMessageText.clear();
        bool reached = false;
        for (SteppedPlay steps(100); !reached && steps.nextFrame();) reached = isReached();
        EXPECT_TRUE(reached) << page << ' ' << box;
        EXPECT_EQ(editor.viewMessageText, "") << page;
    };
    const SceneObject& crate = *theScene.addedObjects[0];
    ASSERT_TRUE(appendObject(theScene.addedObjects, buildScriptBoxMesh(1, 1, 1)));
    playAndWatch("scripts.html", 0, [&] { return crate.rotation.y > 90; });
    playAndWatch("scripts.html", 1, [&] {
        const Vec3 way = theScene.addedObjects[1]->position - crate.position;
        editor.keyStates[VK_LEFT] = way.x > 0, editor.keyStates[VK_RIGHT] = way.x < 0;
        editor.keyStates[VK_DOWN] = way.z > 0, editor.keyStates[VK_UP] = way.z < 0;
        ScriptProgram& game = *animationScript();
        const int best = findScriptGlobalIndex(game, "best");
        return getScriptVariable(game, scriptGlobals, best).words->i == 2;
    });
    playAndWatch("physics.html", 0,
                 [&] { return crate.prop.resting && crate.prop.position.y > 1; });
    playAndWatch("sound.html", 0, [] { return true; }); // a stepped play is silent

    // This one plays only in the level that the pages before it build.
    theScene.sceneScript = scriptsOfPage(folder + "/Tutoriaux/road_game.html").at(0);
    EXPECT_EQ(compileAnimationScript(), std::vector<std::string>());
}

TEST_F(ScriptBuiltins, ANameWithAccentsFindsItsFile) {
    ASSERT_TRUE(writeFile(folder + "/\xC3\xA9t\xC3\xA9 \xE2\x82\xAC", Bytes{9, 0, 0, 0}));
    EXPECT_EQ(play("int n; fileRead(fileOpen(\"\xE9t\xE9 \x80\",READ),getPtr(\"n\"),0,1);"
                   "PARAMETER1=n;"),
              9);
}

TEST_F(ScriptBuiltins, APictureIsFoundBesideTheSceneWhateverEndingItsNameHas) {
    for (const std::string call : {"loadEnvironment(\"Data/Environments/env%s\");",
                                   "petalsCreateClouds(1,\"Data/Environments/env%s\",0,1,1);"}) {
        const auto told = [&](const std::string& ending) {
            editor.viewMessageText.clear();
            play(std::string(call).replace(call.find("%s"), 2, ending));
            return editor.viewMessageText;
        };
        currentScenePath = folder + "/game.hov";
        for (const char* ending : {"", ".png", ".jpg"}) EXPECT_EQ(told(ending), "") << call;
        currentScenePath.clear();
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "save the scene first", told(""));
    }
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
