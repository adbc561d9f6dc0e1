// Physics, particles, fog, clones and the lasso, as a scene's script and its user meet them.
#include "modeller.h"

#include "app/commands.h"
#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/tools/lasso.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/scene_path.h"
#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "physics/particles.h"
#include "player/animation_script.h"
#include "player/bake.h"
#include "player/player.h"
#include "scene/texture_loading.h"
#include "script_api/builtin_families.h"
#include "support/random_call.h"
#include "view/main_view.h"

namespace korvane {
namespace {

class ScriptEffects : public Modeller {
protected:
    // The top of the ground lies at `place`, and a crate of edge 1 hangs above it.
    void build(Vec3 place = {}, float height = 3) {
        Object ground = buildTexturedBoxMesh(20, 1, 20), crate = buildScriptBoxMesh(1, 1, 1);
        ground.attribute = kindExterior;
        ground.position = place + Vec3{0, 0.5f, 0};
        ground.rotation = {0, 30, 0};
        crate.position = place + Vec3{0, -height, 0};
        ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(ground)));
        ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(crate)));
        editor.currentObjectIndex = 0;
        ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(4); }));
    }

    void script(const std::string& open, const std::string& loop = "") {
        theScene.sceneScript = "void OPEN()\n{\n" + open + "\n}\nvoid LOOP()\n{\n" + loop +
                               "\n}\nvoid CLOSE()\n{\n}\n";
        ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    }

    // The first picture of a play. Emitter 1 is ready.
    QImage played(const std::string& open) {
        script("setParam(SHOWINFOS,OFF); petalsInit(1,9);" + open);
        startAnimationPlayback();
        const QImage shown = paintedView();
        stopAnimationPlayback();
        return shown;
    }

    QImage paintedView() {
        editor.messageEnd = {};
        paintMainView();
        const auto [x, y, width, height] = layout().view;
        return picture().copy(x, y + height / 8, width, height * 3 / 4);
    }
};

Vec3 placeOfCrate() {
    return transformPointMatrix4({}, currentPlacement(*theScene.addedObjects[0]).positions);
}

TEST_F(ScriptEffects, ABodyComesToRestWhereTheLevelIsInEveryPlay) {
    const Vec3 place{100, -40, 70};
    build(place);
    theScene.addedObjects[0]->text = "SLINK(0 1 2  3 4 5 6 7 99999)\r\nSLINK(0 1 2 3)";
    const std::string pool = "addFixedObject(0); createEnvPhysic(0);";
    const struct {
        std::string level;
        float height; // of the crate's middle
        float tolerance = 0.05f;
        std::string after = "";
    } cases[]{
        {pool, -0.5f},
        {pool, -0.5f},
        {"createEnvPhysicWOParams(0,0,0.2,0.3);", -0.5f},
        {pool + "setEnvPosition(0,100,-37.5,70);", 1.5f},
        {"createEnvPhysicVoid(0); addObjToEnvPhysic(0,0); addObjToEnvPhysic(0,0);", -0.5f},
        {pool + "setCloneWOAsAdditionnal(5,0); setClonePosition(5,100,-40.5,70);"
                "addObjAddedToEnvPhysic(0,5);",
         -1.5f},
        {pool, -3, 1.1f, "setLinksAdded(0,0);"},
        {pool, -3, 0, "resetTags();"},
    };
    for (const auto& c : cases) {
        script(c.level + "addProp(0,0); propDynamic(0);" + c.after, "calculateEnvPhysic(0,50);");
        {
            SteppedPlay play(1);
            while (play.nextFrame()) {
            }
            EXPECT_NEAR(placeOfCrate().y - place.y, c.height, c.tolerance) << c.level << c.after;
        }
        EXPECT_EQ(placeOfCrate(), (place + Vec3{0, -3, 0}));
    }
}

// Most players have other screens than the author.
TEST_F(ScriptEffects, AGamePlaysTheSameAtEveryPictureRate) {
    enum Thing { rocket, kicked, swing, stone, count };
    build({}, 0.51f);
    for (const Vec3 place : {Vec3{5, -0.51f, 0}, {-5, -40, 0}, {0, -90, 5}}) {
        Object crate = buildScriptBoxMesh(1, place.y == -40 ? 8 : 1, 1);
        crate.position = place;
        ASSERT_TRUE(appendToScene(theScene.addedObjects, std::move(crate)));
    }
    SceneObject& pendulum = *theScene.addedObjects[swing];
    for (size_t i = 0; i < pendulum.vertices.size(); ++i)
        if (pendulum.vertices[i].localPosition.y < 0) pendulum.text += std::to_string(i) + ' ';
    pendulum.text = "SLINK(" + pendulum.text + ")";
    script("int i; addFixedObject(0); createEnvPhysic(0);"
           "for (i=0;i<4;i++) { addProp(0,i); propDynamic(i); }"
           "setLinksAddedFriction(0,2,0.01); propSetForce(2,5,0,0);",
           "if (Pad(SPACE)) propSetForce(0,0,-TIME_DT,0);"
           "if (Pad(SPACE) && getAddX(1)<5.01) propSetForce(1,3,0,0);" // until it moves
           "calculateEnvPhysic(0,TIME_DT);");
    std::vector<Vec3> usual;
    for (const int rate : {60, 6, 30, 75, 144, 240}) {
        startAnimationPlayback();
        for (int picture = 0; picture < rate; ++picture) {
            editor.keyStates[VK_SPACE] = picture < rate / 2;
            editor.frameTimeStep = 60 / float(rate);
            stepAnimationPlayback();
        }
        std::vector<Vec3> ways;
        for (const auto& object : theScene.addedObjects)
            ways.push_back(object->prop.position - object->position);
        stopAnimationPlayback();
        if (usual.empty()) usual = ways;
        for (int thing = rocket; thing < count; ++thing) {
            const float way = lengthVec3(usual[thing]);
            EXPECT_GT(way, 0.5f);
            // The same push in fewer and larger parts leads farther.
            EXPECT_LT(lengthVec3(ways[thing] - usual[thing]),
                      way * (thing == rocket ? 0.25f : 0.1f))
                << rate << ' ' << thing;
        }
    }
}

TEST_F(ScriptEffects, MorePushIsNeverLessDriveOnFastScreens) {
    build();
    const auto wayOf = [&](const std::string& push, int rate) {
        script("createEnvPhysicVoid(0); addProp(0,0);",
               "propSetForce(0," + push + "); calculateEnvPhysic(0,TIME_DT);");
        startAnimationPlayback();
        editor.frameTimeStep = 60 / float(rate);
        for (int picture = 0; picture < rate; ++picture) stepAnimationPlayback();
        const Vec3 place = placeOfCrate();
        stopAnimationPlayback();
        return std::hypot(place.x, place.z);
    };
    const std::pair<const char*, const char*> cases[] = {
        {"1.9*TIME_DT,0,0", "2.1*TIME_DT,0,0"},
        {"1.5*TIME_DT,0,0", "1.5*TIME_DT,0,1.5*TIME_DT"},
        {"0.8,0,0", "0.9,0,0"},
    };
    for (const int rate : {75, 144, 240})
        for (const auto& [less, more] : cases)
            EXPECT_GT(wayOf(more, rate), 0.99f * wayOf(less, rate)) << more << " at " << rate;
}

TEST_F(ScriptEffects, UnevenPicturesDriveNoFurtherWhereThePhysicsIsSlower) {
    build();
    script("createEnvPhysicVoid(0); addProp(0,0);",
           "propSetForce(0,0.3*TIME_DT,0,0); calculateEnvPhysic(0,TIME_DT*0.5);");
    const auto wayWith = [&](float late) { // every second picture; the others are early
        startAnimationPlayback();
        for (int picture = 0; picture < 60; ++picture) {
            editor.frameTimeStep = picture == 0 ? 1 - late : 1 + (picture % 2 ? 2 : -2) * late;
            stepAnimationPlayback();
        }
        const float way = placeOfCrate().x;
        stopAnimationPlayback();
        return way;
    };
    EXPECT_LT(wayWith(0.01f), 1.2f * wayWith(0));
}

TEST_F(ScriptEffects, AKickInTheFirstPictureIsFeltInThePlayAndInMovies) {
    build({}, 0.51f);
    // At several speeds of the physics, and in a pause.
    for (const std::string time :
         {"TIME_DT*0.5", "TIME_DT*0.8", "(PARAMETER1>3)*TIME_DT", "TIME_DT"}) {
        script("addFixedObject(0); createEnvPhysic(0); addProp(0,0);",
               "PARAMETER1=PARAMETER1+1; if (PARAMETER1==1) propSetForce(0,0,-8,0);"
               "else propSetForce(0,0.02*TIME_DT,0,0); calculateEnvPhysic(0," +
                   time + ");");
        startAnimationPlayback();
        for (int picture = 0; picture < 20; ++picture) stepAnimationPlayback();
        EXPECT_LT(placeOfCrate().y, -2) << time;
        stopAnimationPlayback();
    }
    theScene.animation.speed = 100;
    SteppedPlay movie(5);
    for (int frame = 0; frame < 10; ++frame) movie.nextFrame();
    EXPECT_LT(placeOfCrate().y, -3);
}

TEST_F(ScriptEffects, AThingOutOfThePhysicsStandsWhereItsPositionSaysAndElseWhereItsBodyWasLeft) {
    build();
    const Vec3 start{0, -3, 0}, other{1, -7, 0}, floor{0, -0.5f, 0};
    const struct {
        std::string act;
        Vec3 place, whilePhysicsGoesOn;
    } cases[]{
        {"delProp(0,0);", start, floor},
        {"setAddedXYZ(0,1,-7,0); delProp(0,0);", other, floor},
        {"delProp(0,0); setAddedXYZ(0,1,-7,0);", other, floor},
        {"delProp(0,0); setObjectAddedPosition(0,1,-7,0);", other, floor},
        {"setAddedXYZ(0,1,-7,0); addProp(0,0); delProp(0,0);", other, other},
        {"deleteEnvPhysic(0); setAddedRXYZ(0,0,45,0);", floor, floor},
    };
    for (const auto& [act, place, later] : cases)
        for (const bool goesOn : {false, true}) {
            script("addFixedObject(0); createEnvPhysic(0); addProp(0,0); propDynamic(0);",
                   std::string("PARAMETER1=PARAMETER1+1; if (PARAMETER1<") + (goesOn ? "9" : "3") +
                       ") { calculateEnvPhysic(0,50); } if (PARAMETER1==2) { " + act + " }");
            SteppedPlay play(1);
            const Vec3 end = goesOn ? later : place;
            for (const Vec3 expected : {floor, place, end, end}) {
                ASSERT_TRUE(play.nextFrame());
                EXPECT_LT(lengthVec3(placeOfCrate() - expected), 0.05f)
                    << act << goesOn << ' ' << theScene.scriptParameterWords[0];
            }
        }
}

TEST_F(ScriptEffects, TheFocusGoesWithAFallingBodyWhateverTheAuthorWasAt) {
    build({100, -40, 70});
    theScene.vegetals.emplace_back();
    editor.vegetalEditMode = true;
    editor.cameraPanOffset = {8, 0, 0};
    script("addFixedObject(0); createEnvPhysic(0); addProp(0,0); propDynamic(0);"
           "setParam(CAMERA,OFF); FocusAdded(0);",
           "calculateEnvPhysic(0,50);");
    {
        SteppedPlay play(1);
        while (play.nextFrame()) {
        }
        EXPECT_NEAR(placeOfCrate().y, -40.5, 0.05);
        EXPECT_EQ(editor.cameraTarget, placeOfCrate());
    }
    EXPECT_TRUE(editor.vegetalEditMode && editor.cameraPanOffset == (Vec3{8, 0, 0}));
}

// The red of what the camera circles, the green of the second object, their edges and axes.
TEST_F(ScriptEffects, WithoutObjectInfosAPlayShowsNoMarks) {
    build();
    ASSERT_TRUE(appendObject(theScene.addedObjects, buildScriptBoxMesh(1, 1, 1)));
    const auto marked = [this](const std::string& open) {
        const QImage shown = played("setParam(CAMERA,OFF); Camera(300,-300,9);" + open);
        int count = 0;
        for (int y = 0; y < shown.height(); ++y)
            for (int x = 0; x < shown.width(); ++x) {
                const QColor colour = shown.pixelColor(x, y);
                count += std::max(colour.red(), colour.green()) > 2 * colour.blue() + 30;
            }
        return count;
    };
    for (const std::string focus : {"Focus(0);", "FocusAdded(0);", "FocusAdded(1);"}) {
        EXPECT_GT(marked(focus), 100) << focus;
        EXPECT_EQ(marked(focus + "setParam(OBJINFOS,OFF);"), 0) << focus;
        editor.scriptRenderParams.objectInfos = true;
    }
}

// While plants are edited, it keeps the colour that it has.
TEST_F(ScriptEffects, TheObjectThatWasRedBeforeAGameIsSoAfterIt) {
    build();
    ASSERT_TRUE(appendObject(theScene.worldObjects, buildScriptBoxMesh(1, 1, 1)));
    theScene.vegetals.emplace_back();
    paintedView();
    editor.vegetalEditMode = true;
    played("Focus(1);");
    paintedView();
    EXPECT_EQ(theScene.worldObjects[0]->viewTint, (Vec3{1, 0, 0}));
    EXPECT_EQ(theScene.worldObjects[1]->viewTint, (Vec3{1, 1, 1}));
}

TEST_F(ScriptEffects, LinkLinesHoldTurnedBodiesTogether) {
    const Vec3 place{100, -40, 70};
    build(place, 8);
    ASSERT_TRUE(appendObject(theScene.addedObjects, buildScriptBoxMesh(1, 1, 1)));
    SceneObject &upper = *theScene.addedObjects[0], &lower = *theScene.addedObjects[1];
    upper.rotation = {20, 70, -35};
    lower.rotation = {-50, 10, 100};
    const auto corner = [](const SceneObject& object, int vertex) {
        return transformPointMatrix4(object.vertices[vertex].localPosition,
                                     currentPlacement(object).positions);
    };
    lower.position = corner(upper, 2) - corner(lower, 1);
    ASSERT_TRUE(runUndoable("start", resetAllAnimationKeys));
    upper.text = "SLINK ( 0)";
    lower.text = "[0] DLINK ( 1)\r\n";
    const Vec3 hook = corner(upper, 0), start = lower.position;
    script("createEnvPhysicVoid(0); addProp(0,0); addProp(0,1); setLinksAdded(0,1);"
           "setLinksAddedFriction(0,0,0.01); propDynamic(1);",
           "calculateEnvPhysic(0,20);");
    for (int time = 0; time < 2; ++time)
        for (SteppedPlay play(1); play.nextFrame();) {
            EXPECT_LT(lengthVec3(corner(upper, 0) - hook), 0.002);
            EXPECT_LT(lengthVec3(corner(upper, 2) - corner(lower, 1)), 0.002);
            EXPECT_GT(lengthVec3(lower.prop.position - start), 0.1);
        }
}

TEST_F(ScriptEffects, ALevelThatFollowsItsKeysLiftsTheCrateUpToTheLastKey) {
    build({100, -40, 70}, 0.5f);
    SceneObject& lift = *theScene.worldObjects[0];
    for (int key = 1; key <= 4; ++key) lift.animationKeys.keys[key].position.y -= float(2 * key);
    for (const auto& [time, reached] : {std::pair("50", -43.5f), {"100", -47.5f}}) {
        script("addFixedObject(0); createEnvPhysic(0); setEnvTransformationWO(0,0); addProp(0,0);",
               std::string("calculateEnvPhysic(0,") + time + ");");
        SteppedPlay play(1);
        while (play.nextFrame()) EXPECT_NEAR(placeOfCrate().y, lift.position.y - 1, 0.05);
        EXPECT_NEAR(lift.position.y, reached, 0.1);
    }
}

// A lift and a gate on it, which pushes the crate.
TEST_F(ScriptEffects, ABakedCrateGoesWithTheMovingLevelWhateverKeyWasShown) {
    build({100, -40, 70}, 0.51f);
    Object mesh = buildTexturedBoxMesh(1, 4, 4);
    mesh.attribute = kindExterior;
    mesh.position = {98.9f, -41, 70};
    SceneObject& gate = **appendToScene(theScene.worldObjects, std::move(mesh));
    SceneObject& lift = *theScene.worldObjects[0];
    const std::vector<PlacementKey>& crate = theScene.addedObjects[0]->animationKeys.keys;
    settle();
    for (int key = 1; key <= 4; ++key) {
        lift.animationKeys.keys[key].position.y -= float(2 * key);
        gate.animationKeys.keys[key].position += Vec3{1, -2, 0} * float(key);
    }
    for (const std::string follow : {"", "setEnvTransformationWO(0,0);"})
        for (const auto& [shown, speed] : {std::pair(0, 10), {3, 10}, {3, 200}}) {
            theScene.animation.speed = speed;
            script("addFixedObject(0); createEnvPhysic(0); addObjToEnvPhysic(0,1);"
                   "addProp(0,0); propDynamic(0);" +
                       follow,
                   "calculateEnvPhysic(0,TIME_DT);");
            applyAnimationKey(shown);
            ASSERT_TRUE(runUndoable("bake", bakeScriptAnimation));
            for (int key = 1; key <= 4; ++key) {
                const Vec3 onLift = lift.animationKeys.keys[key].position - Vec3{0, 1, 0};
                EXPECT_NEAR(crate[key].position.y, onLift.y, 0.15) << follow << speed << key;
                EXPECT_NEAR(crate[key].position.x - gate.animationKeys.keys[key].position.x, 1,
                            key == 1 ? 0.2 : 0.1)
                    << follow << speed << key;
            }
        }
}

TEST_F(ScriptEffects, ABakedFallLooksAsItWasPlayed) {
    build({100, -40, 70});
    SceneObject& crate = *theScene.addedObjects[0];
    crate.rotation = {20, 70, -35};
    ASSERT_TRUE(runUndoable("start", resetAllAnimationKeys));
    const auto corners = [&] {
        std::vector<Vec3> seen;
        for (SteppedPlay play(1); play.nextFrame();)
            seen.push_back(transformPointMatrix4({1, 2, 3}, currentPlacement(crate).positions));
        return seen;
    };
    const std::string fall = "calculateEnvPhysic(0,8); PARAMETER1=PARAMETER1+1;";
    for (const std::string& loop :
         {fall, fall,
          fall + "if(PARAMETER1==2) { delProp(0,0); }"
                 "if(PARAMETER1==3) { setObjectAddedPosition(0,102,-40.5,70); }"}) {
        script("addFixedObject(0); createEnvPhysic(0); addProp(0,0); propDynamic(0);", loop);
        const std::vector<Vec3> played = corners();
        ASSERT_TRUE(runUndoable("bake", bakeScriptAnimation));
        script("");
        const std::vector<Vec3> baked = corners();
        EXPECT_GT(crate.animationKeys.keys.back().position.y, -41);
        // Key 0 is the start, before the first turn of LOOP.
        for (size_t key = 1; key < baked.size(); ++key)
            EXPECT_LT(lengthVec3(baked[key] - played[key - 1]), 0.001) << loop << ' ' << key;
    }
}

TEST_F(ScriptEffects, ABodyWhoseMeshIsReplacedDuringThePlayStaysWhereItIs) {
    build({100, -40, 70}, 30);
    script("createEnvPhysicVoid(0); addProp(0,0); propDynamic(0);", "calculateEnvPhysic(0,5);");
    SteppedPlay play(1);
    play.nextFrame();
    const Vec3 before = placeOfCrate();
    ASSERT_TRUE(runUndoable("mesh", [] {
        SceneObject& crate = *theScene.addedObjects[0];
        return replaceMesh(crate, duplicateObject(crate));
    }));
    play.nextFrame();
    EXPECT_LT(lengthVec3(placeOfCrate() - before), 3);
}

TEST_F(ScriptEffects, AreSeenWhileTheScenePlaysAndLeaveNoTrace) {
    build();
    currentScenePath = folder + "/scene.hov";
    const QImage plain = played(""), inEditor = paintedView();
    ASSERT_EQ(played(""), plain);
    for (const char* open : {
             "petalsAddFire(1,2,-2,0,1,1,1,1023); petalsCalculate(1,1);",
             "petalsAddParticule(1,2,-2,0,0,0,0,1,0,0,1,1023);",
             "petalsAddFixed(1,2,-2,0,1,0,0,1,1023); petalsSetStatic(1);",
             "petalsAddClouds(1,2,-2,0,1,0,0,1,1023); petalsSetStatic(1);",
             "petalsCreateFurOrGrass(1,0,0,1023);",
             "petalsCreateClouds(1,\"Data/splash\",1023,1,-2);",
             "setVolumetricFog(1023,0,20);",
             "setCloneWOAsAdditionnal(1023,0); setClonePosition(1023,2,-2,0);",
             "toggleAddedVisible(0,OFF);",
             "toggleWorldVisible(0,OFF);",
         }) {
        EXPECT_NE(played(open), plain) << open;
        EXPECT_EQ(paintedView(), inEditor) << open;
    }
}

TEST_F(ScriptEffects, TheSkyHidesNoLevelAndAFogThatEndsFarAwayHidesNoSky) {
    build();
    TextureSlot& clear = theScene.textureSlots[1] = whiteTextureSlot(4);
    clear.hasAlpha = true;
    std::ranges::fill(clear.pixels, 0);
    uploadTexture(theScene, 1);
    const QImage plain = played("");
    EXPECT_EQ(played("setVolumetricFog(1,0,600);"), plain);
    EXPECT_NE(played("setVolumetricFog(1,0,50);"), plain);

    ASSERT_TRUE(appendObject(theScene.worldObjects, buildTexturedBoxMesh(4000, 4000, 4000)));
    EXPECT_NE(played(""), plain);
}

TEST_F(ScriptEffects, ATitleMovesAndAMorphCloneTakesItsFrame) {
    build();
    SceneObject& ground = *theScene.worldObjects[0];
    for (const float size : {0.05f, 0.2f}) {
        MorphFrame& frame = ground.morphFrames.emplace_back();
        for (const Vertex& vertex : ground.vertices)
            frame.vertices.push_back({vertex.localPosition * size, vertex.normal});
    }
    const auto clone = [&](const std::string& pose) {
        return played("setCloneWOAsMorph(0,0); setClonePosition(0,0,-2,0);" + pose);
    };
    EXPECT_NE(clone("setCloneAnim(0,0,1,0);"), clone("setCloneAnim(0,0,1,1);"));
    EXPECT_EQ(clone("setCloneAnim(0,0,1,1);"), clone("setCloneAnim(0,1,0,0);"));

    const auto title = [&](const std::string& motion) {
        script("addText(0,\"Title\");" + motion, "playAnim(0,1);");
        startAnimationPlayback();
        editor.frameTimeStep = 0; // where the motion begins
        const QImage shown = paintedView();
        stopAnimationPlayback();
        return shown;
    };
    const QImage moving = title("setTextAnim(0,KEY_START,KEY_END,-0.5,0.25,1,1);");
    EXPECT_EQ(moving, title("setTextOffPos(0,-0.5,0.25);"));
    EXPECT_NE(moving, title(""));
}

TEST_F(ScriptEffects, ALitCloneLooksLikeItsObjectAndHasAShadowOfItsOwn) {
    build({}, 1);
    editor.cameraPitch = -400;
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    const std::string clone =
        "toggleAddedVisible(0,OFF); setCloneWOAsAdditionnal(0,0); setClonePosition(0,0,-1,0);";
    const QImage withShadow = played(""), without = played("setAddedShadow(0,OFF);");
    EXPECT_NE(withShadow, without);
    EXPECT_EQ(played(clone + "setAddedShadow(0,OFF);"), withShadow);
    EXPECT_EQ(played(clone + "setCloneShadow(0,OFF);"), without);
}

TEST_F(ScriptEffects, AMorphCloneThrowsTheShadowOfAFigure) {
    build({}, 500);
    for (const bool hasBones : {true, false}) {
        Object body = buildTexturedBoxMesh(2, 3, 2);
        body.attribute = kindExterior;
        body.position = {0, 0, 900};
        MorphFrame frame;
        for (const Vertex& vertex : body.vertices)
            frame.vertices.push_back({vertex.localPosition, vertex.normal});
        if (!hasBones) body.morphFrames = {frame};
        SceneObject& made = **appendToScene(theScene.worldObjects, std::move(body));
        if (!hasBones) continue;
        made.skeleton.emplace().converted = true;
        made.skeleton->bones.resize(1);
    }
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    editor.cameraPitch = -1024; // from above, and from below the clone
    const Vec3 place = theScene.dayLightDirection * -40;
    const std::string there = "setClonePosition(0," + std::to_string(place.x) + "," +
                              std::to_string(place.y) + "," + std::to_string(place.z) + ");";
    const QImage figure = played("setCloneWO(0,1);" + there);
    EXPECT_NE(figure, played(""));
    EXPECT_EQ(figure, played("setCloneWOAsMorph(0,2);" + there));
}

TEST_F(ScriptEffects, AMorphCloneInACourtStandsInTheSunWhateverItsLamps) {
    build({}, 500);
    Object court = buildTexturedBoxMesh(20, 3, 20), body = buildTexturedBoxMesh(1, 1, 1);
    theScene.worldObjects[0]->rotation = {};
    court.position = {0, -1.5f, 20}; // at the corners of the ground, or no sun falls in
    std::erase_if(court.faces, [&](const Face& face) {
        return std::ranges::all_of(face.indices, [&](uint32_t corner) {
            return court.vertices[corner].localPosition.y < 0;
        });
    });
    body.position = {0, 0, 900};
    MorphFrame& frame = body.morphFrames.emplace_back();
    for (const Vertex& vertex : body.vertices)
        frame.vertices.push_back({vertex.localPosition, vertex.normal});
    for (Object* object : {&court, &body})
        ASSERT_TRUE(appendToScene(theScene.worldObjects, std::move(*object)));
    makeCurrent(*theScene.worldObjects[1]);
    editor.cameraPitch = -700;
    const auto seenAt = [&](const std::string& place) {
        EXPECT_TRUE(lightScene(theScene));
        theScene.lightingShown = true;
        return played("setCloneWOAsMorph(0,2); setClonePosition(0," + place + ");");
    };
    const auto countDifferent = [](const QImage& a, const QImage& b) {
        int different = 0;
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x)
                different += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > 30;
        return different;
    };
    const QImage withoutLamps = seenAt("0,-1,20");
    for (const float z : {20, 28}) {
        theScene.lights.push_back({{4, -1, z}, {0.01f, 0.01f, 0.01f}});
        EXPECT_LT(countDifferent(seenAt("0,-1,20"), withoutLamps), 50) << z;
    }

    // Nor does it flicker on its way past strong ones.
    theScene.lights = {{{9.7f, -2, 20}, {1, 1, 1}, 0.4f, 50},
                       {{0, -1.6f, 20}, {1, 1, 1}, 0.4f, 50}};
    theScene.dayLightColor = {0.8f, 0.8f, 0.8f, 1};
    theScene.dayLightDirection = normalizeVec3({0.1f, 1, 0.1f});
    EXPECT_LT(countDifferent(seenAt("0,-0.5,22.875"), seenAt("0,-0.5,23")), 2500);
}

TEST_F(ScriptEffects, GrassKeepsClearOfWhatStandsOnItAndStaysWithinTheLimit) {
    build();
    theScene.worldObjects[0]->rotation = {};
    Object slab = buildTexturedBoxMesh(6, 0.2f, 6);
    slab.position = {0, -1, 0};
    setAllFacesTexture(slab, 1);
    ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(slab)));
    script("petalsCreateFurOrGrass(0,0,0,1); petalsInit(1,2000000000); petalsInit(2,5);");
    const SteppedPlay play(1);
    ASSERT_GT(particleEmitters[0]->particles.size(), 100u);
    for (const Particle& blade : particleEmitters[0]->particles)
        if (const auto [x, y, z] = blade.position; y < 0.5f) {
            EXPECT_GE(std::max(std::abs(x), std::abs(z)), 3);
        }
    EXPECT_EQ(particleEmitters[0]->capacity + particleEmitters[1]->capacity +
                  particleEmitters[2]->capacity,
              maxParticles);
}

TEST_F(ScriptEffects, NoArgumentsHarmTheScene) {
    build();
    theScene.addedObjects[0]->text = "SLINK(0)\r\nDLINK[0](1)\r\nDLINK[7]()";
    const std::vector<std::string> wholes{
        "0", "0", "0", "0", "1", "-1", "1024", "2147483647", "-2147483647-1"};
    const std::vector<std::string> fractions{"0.0", "1.0",  "3.0",   "-2.0",     "0.5",
                                             "2.0", "huge", "-huge", "huge*huge"};
    std::vector<BuiltinEntry> rows;
    for (const auto family : {cloneBuiltins, particleBuiltins, physicsBuiltins})
        for (const BuiltinEntry& row : family().functions)
            if (row.name != "setParam" && row.name != "setShadows" && row.name != "StopAnim")
                rows.push_back(row);
    played("");
    const QImage before = paintedView();
    RandomNumbers random;
    for (int round = 0; round < 8; ++round) {
        std::string text = "float huge; huge=1000000000.0; huge=huge*huge*huge*huge;";
        for (int i = 0; i < 600; ++i) text += randomCall(random, rows, wholes, fractions);
        played(text);
    }
    EXPECT_EQ(paintedView(), before);
}

TEST_F(ScriptEffects, TheLassoMakesOneUndoableObjectOfFourPointsOrMore) {
    const auto draw = [&](const std::vector<PixelPoint>& points, bool isInterrupted = false) {
        const Window& view = windows->viewWindow;
        ASSERT_TRUE(armLasso());
        move(view, points[0].x, points[0].y);
        send(QEvent::MouseButtonPress, view, points[0].x, points[0].y);
        settle();
        for (const auto& [x, y] : points) move(view, x, y);
        if (isInterrupted) runCommand(CommandId::deleteSelection);
        settle();
        send(QEvent::MouseButtonRelease, view, points.back().x, points.back().y);
        settle();
    };
    draw({{100, 100}, {200, 100}, {200, 200}, {150, 200}}); // the last is too near
    EXPECT_EQ(theScene.worldObjectCount(), 0);

    ASSERT_TRUE(writeFile("Scripts/broken.mesh", Bytes{'x', '(', ')', ';'}));
    EXPECT_TRUE(runMeshScriptFile("broken.mesh").reason().starts_with("ERROR"));
    EXPECT_FALSE(runMeshScriptFile("missing.mesh"));
    draw({{100, 100}, {200, 100}, {200, 200}, {149, 200}}, true);
    EXPECT_EQ(theScene.worldObjectCount(), 0);
    draw({{100, 100}, {200, 100}, {200, 200}, {149, 200}});
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(theScene.worldObjects[0]->name, "Plate");
    EXPECT_TRUE(undoLastCommand());
    EXPECT_EQ(theScene.worldObjectCount(), 0);
}

} // namespace
} // namespace korvane
