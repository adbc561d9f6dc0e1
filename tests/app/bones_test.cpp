#include "modeller.h"

#include <set>

#include "animation/bone_poses.h"
#include "animation/morph.h"
#include "animation/skin.h"
#include "app/commands.h"
#include "app/scene_files.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/object_bones.h"
#include "editing/pivot_nodes.h"
#include "editing/pose_commands.h"
#include "editing/puppet_commands.h"
#include "editing/skeleton_commands.h"
#include "editing/tools/bone_picking.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "render/screen_projection.h"
#include "view/main_view.h"

namespace korvane {
namespace {

constexpr int knee = 10;

struct Bones : Modeller {
    // An upright egg with its pivot beside its middle.
    static SceneObject& body(Vec3 position = {100, -20, 30}, Vec3 rotation = {10, 35, -70}) {
        Object mesh = *buildUvSphereMesh(1, 14);
        for (Vertex& vertex : mesh.vertices) {
            const Vec3 p = vertex.localPosition;
            vertex.localPosition = Vec3{3 * p.x, 5 * p.y, p.z} + Vec3{1, 0.5f, 0};
        }
        smoothObjectNormals(mesh);
        mesh.attribute = kindExterior;
        mesh.position = position;
        mesh.rotation = rotation;
        SceneObject& object = **appendToScene(theScene.worldObjects, std::move(mesh));
        makeCurrent(object);
        return object;
    }

    static void edit(const SceneEdit& what) {
        const Result<void> done = runUndoable("test", what);
        ASSERT_TRUE(done) << done.reason();
    }

    static void bindAndBend() {
        runCommand(CommandId::newBiped);
        runCommand(CommandId::treeWeights);
        editor.pickedBoneId = knee;
        edit([] { return turnPickedBone({50, 20, 40}); });
    }

    static std::vector<Vec3> posedInWorld(const SceneObject& figure) {
        Object posed = duplicateObject(figure);
        poseVertices(figure, composeBoneMatrices(*figure.skeleton), posed);
        std::vector<Vec3> points;
        for (const Vertex& vertex : posed.vertices)
            points.push_back(
                transformPointMatrix4(vertex.localPosition, composePlacement(figure).positions));
        return points;
    }

    static float largestGap(const std::vector<Vec3>& a, const std::vector<Vec3>& b) {
        float gap = a.size() == b.size() ? 0 : INFINITY;
        for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
            gap = std::max(gap, lengthVec3(a[i] - b[i]));
        return gap;
    }

    static std::vector<int> bonesOf(const Object& object) {
        std::vector<int> bones;
        for (const Vertex& vertex : object.vertices) bones.push_back(vertex.boneIndices[0] / 4);
        return bones;
    }

    // Under a figure at the origin, and seen from above.
    static void addGround() {
        Object ground = buildTexturedBoxMesh(40, 1, 40);
        ground.attribute = kindExterior;
        ground.position = {0, 6, 0};
        ASSERT_TRUE(appendToScene(theScene.worldObjects, std::move(ground)));
        editor.currentObjectIndex = editor.secondObjectIndex = 1; // its marks are out of the way
        edit([] { return allocateAnimationKeys(4); });
        editor.cameraPitch = -400;
        editor.cameraDistance = 25;
    }

    // The first picture of a play, which leaves nothing behind.
    QImage played(const std::string& open) {
        theScene.sceneScript =
            "void OPEN() { setParam(SHOWINFOS,OFF); " + open + " } void LOOP() {} void CLOSE() {}";
        EXPECT_EQ(compileAnimationScript(), std::vector<std::string>());
        paintMainView();
        const Bytes file = encodeOpenScene({})->bytes;
        startAnimationPlayback();
        editor.messageEnd = {};
        paintMainView();
        const auto [x, y, width, height] = layout().view;
        const QImage shown = picture().copy(x, y + height / 8, width, height * 3 / 4);
        stopAnimationPlayback();
        paintMainView();
        EXPECT_TRUE(encodeOpenScene({})->bytes == file) << open;
        return shown;
    }

    // But for some pixels on the outlines.
    static bool lookAlike(const QImage& a, const QImage& b) {
        int others = 0;
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x)
                others += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > 8;
        return others < 100;
    }

    QImage view() {
        editor.paintRequested = true;
        editor.messageEnd = {};
        settle();
        const Area area = layout().view;
        return picture().copy(area.x, area.y, area.width, area.height);
    }
};

TEST_F(Bones, AChainTurnsAboutItsJoints) {
    Skeleton arm{std::vector<BoneNode>(3), {}, {}, {}};
    for (const int id : {0, 1, 2}) arm.bones[id].position = {float(id), 0, 0};
    arm.bones[0].children = {1}, arm.bones[1].children = {2};
    arm.bones[0].eulerKeys[1] = arm.bones[1].eulerKeys[1] = {0, 0, 90};
    const auto hand = [&](float t) {
        return posedJoint(arm, composeBoneMatrices(arm, 0, 1, t), 2);
    };
    EXPECT_NEAR(hand(0).x, 2, 1e-5);
    EXPECT_NEAR(hand(0.5f).x, std::sqrt(0.5f), 1e-5);
    EXPECT_NEAR(std::abs(hand(0.5f).y), std::sqrt(0.5f) + 1, 1e-5);
    EXPECT_NEAR(hand(1).x, -1, 1e-5);
}

TEST_F(Bones, TheSkinDoesNotDependOnWhereTheFigureStandsAndIsSaved) {
    const SceneObject& atHome = body({}, {});
    bindAndBend();
    const SceneObject& away = body();
    bindAndBend();
    EXPECT_EQ(bonesOf(atHome), bonesOf(away));
    EXPECT_GT(std::ranges::count(bonesOf(away), knee), 0);

    const std::vector<Vec3> posed = posedInWorld(away);
    ASSERT_TRUE(saveOpenScene(folder + "/figure.hov", {}));
    openSceneOrBankFile(folder + "/figure.hov", {});
    EXPECT_LT(largestGap(posedInWorld(*theScene.worldObjects.at(1)), posed), 1e-3);
}

TEST_F(Bones, APosedFigureLooksTheSameAfterItsPivotHasChangedAndAfterUndo) {
    body();
    bindAndBend();
    const std::vector<Vec3> posed = posedInWorld(*currentObject());
    for (const CommandId id : {CommandId::center, CommandId::bound, CommandId::apply}) {
        runCommand(id);
        EXPECT_LT(largestGap(posedInWorld(*currentObject()), posed), 1e-3) << int(id);
        runCommand(CommandId::undo);
        EXPECT_LT(largestGap(posedInWorld(*currentObject()), posed), 1e-3) << int(id);
    }

    const Vec3 joint = currentObject()->skeleton->bones[knee].position;
    runCommand(CommandId::scaleDouble);
    EXPECT_EQ(currentObject()->skeleton->bones[knee].position, joint * 2);
    runCommand(CommandId::undo);

    // Merged into a body without bones, it keeps its own.
    body({90, -20, 30}, {0, 80, 0});
    runCommand(CommandId::merge);
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    ASSERT_TRUE(currentObject()->skeleton);
    EXPECT_EQ(currentObject()->attribute, kindExterior); // or it would be lit as a room
    const std::vector<Vec3> merged = posedInWorld(*currentObject());
    for (const Vec3 point : posed)
        ASSERT_TRUE(
            std::ranges::any_of(merged, [&](Vec3 p) { return lengthVec3(p - point) < 1e-3; }));
}

TEST_F(Bones, PivotsBecomeATreeOnlyWhenLinkedAndTakeTheirVerticesAlong) {
    SceneObject& object = body();
    for (int node = 0; node < 3; ++node) edit(createPivotNode);
    EXPECT_EQ(runUndoable("test", convertPivotNodesToTree).reason(),
              "Pivot 1 does not hang under the base pivot.");
    for (const int node : {2, 0, 1}) {
        edit([=] { return choosePivotNode(node); });
        edit([=] { return movePivotNode({0, float(node), 0}); });
        if (node != 1) edit([] { return requestPivotLink(BoneLinkRequest::create); });
    }
    editor.vertexSelectionMode = true;
    object.vertices[5].selectMark = 1;
    edit(attributeSelectionToPivot);
    editor.vertexSelectionMode = false;

    edit([] { return choosePivotNode(2); });
    edit(defineBasePivot);
    edit(convertPivotNodesToTree);
    EXPECT_EQ(object.skeleton->bones[0].position.y, 2);
    EXPECT_EQ(object.skeleton->bones[bonesOf(object)[5]].position.y, 1);

    object.skeleton->bones[1].eulerKeys[7] = {1, 2, 3};
    edit(convertTreeToPivotNodes);
    edit(replaceSkinByStickPuppet);
    EXPECT_EQ(theScene.worldObjectCount(), 2);
    runCommand(CommandId::undo);
    edit(convertPivotNodesToTree);
    EXPECT_EQ(currentFigure()->skeleton->bones[1].eulerKeys[7], (Vec3{1, 2, 3}));
}

TEST_F(Bones, ANewSkeletonLeavesThePivots) {
    const SceneObject& object = body();
    edit(createPivotNode);
    runCommand(CommandId::newBiped);
    EXPECT_TRUE(object.skeleton);
    EXPECT_EQ(object.boneNodes.size(), 1u);
    runCommand(CommandId::deleteSkeleton);
    edit(convertPivotNodesToTree);
    EXPECT_TRUE(object.boneNodes.empty()) << "they are its bones now";
}

TEST_F(Bones, PivotsBesideASkeletonLeaveItsSkinAndItsJointsAlone) {
    SceneObject& figure = body({}, {});
    for (int node = 0; node < 5; ++node) edit(createPivotNode);
    runCommand(CommandId::newBiped);
    runCommand(CommandId::treeWeights);
    const std::vector<int> skin = bonesOf(figure);
    for (const auto& change : {defineBasePivot, deletePivotNode}) {
        edit([] { return choosePivotNode(2); });
        edit(change);
        EXPECT_EQ(bonesOf(figure), skin);
    }

    editor.cameraDistance = 15;
    view();
    for (BoneNode& node : figure.boneNodes) node.position = figure.skeleton->bones[knee].position;
    const auto at = projectionOf(figure)(figure.skeleton->bones[knee].position);
    ASSERT_TRUE(at);
    move(windows->viewWindow, int(at->x), int(at->y));
    click(windows->viewWindow, int(at->x), int(at->y));
    EXPECT_EQ(editor.boneLinkCursor, 3) << "the last of those under the pointer";
    EXPECT_GE(editor.pickedBoneId, 0);
}

// The poses are set by LOOP, which the view otherwise runs after it has drawn the scene.
TEST_F(Bones, TheFirstPictureOfAMovieOfTheViewShowsThePoseOfKeyZero) {
    resize(smallSize);
    SceneObject& figure = body({}, {});
    figure.name = "TALL";
    addGround();
    editor.currentObjectIndex = 0;
    bindAndBend();
    edit([] { return turnPickedBone({80, 0, 60}); });
    editor.currentObjectIndex = 1;
    theScene.sceneScript = "void OPEN() { setParam(SHOWINFOS,OFF); resetBonesAnim(0,\"TALL\",1); "
                           "setBonesAnim(0,0,4,0,4,0); } void LOOP() { playAnim(0,1); } "
                           "void CLOSE() {}";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    std::vector<QImage> movie;
    startAnimationRecording({[&] {
                                 const auto [x, y, width, height] = layout().view;
                                 movie.push_back(picture().copy(x, y, width, height));
                                 return movie.size() < 3;
                             },
                             [] {}});
    while (editor.animationPlayState) settle();
    ASSERT_EQ(movie.size(), 3u);
    EXPECT_FALSE(figure.skeleton->bones[knee].eulerRotation == Vec3()) << "it is the user's again";
    EXPECT_TRUE(lookAlike(movie[0], movie[1])) << "all keys are at rest";
}

TEST_F(Bones, AnOpenedSceneStandsAtTheKeyWhosePoseItShows) {
    body();
    bindAndBend();
    const std::string path = folder + "/figure.hov";
    for (const int key : {0, 3}) {
        editor.currentBoneKey = key;
        edit(storeCurrentBoneKey);
        edit([] { return turnPickedBone({1, 0, 0}); }); // not stored
        ASSERT_TRUE(saveOpenScene(path, {}));
        edit([] { return stepBoneKey(4); });
        openSceneOrBankFile(path);
        EXPECT_EQ(editor.currentBoneKey, key);
        editor.pickedBoneId = knee;
        edit([] { return turnPickedBone({40, 0, 0}); });
    }
}

TEST_F(Bones, AnArmOfThreeStiffPiecesGivesThreeBonesBack) {
    SceneObject& arm = body();
    Object strip = *buildGridMesh(6, 1, 12);
    for (const float bend : {0.0f, 0.5f, 1.0f}) {
        MorphFrame& frame = strip.morphFrames.emplace_back();
        for (const Vertex& vertex : strip.vertices) {
            Vec3 p = vertex.localPosition;
            if (const float out = std::abs(p.x) - 1.25f; out > 0)
                p = {std::copysign(1.25f + out * std::cos(bend), p.x),
                     2 * bend + out * std::sin(bend), p.z};
            frame.vertices.push_back({p, vertex.normal});
        }
    }
    edit([&] { return replaceMesh(arm, std::move(strip)); });
    edit(convertCurrentMorphToBones);
    std::array<std::set<int>, 3> bonesOfPiece;
    for (const Vertex& vertex : arm.vertices) {
        const float x = vertex.localPosition.x;
        bonesOfPiece[(x > -1.25f) + (x > 1.25f)].insert(vertex.boneIndices[0]);
    }
    std::set<int> all;
    for (const std::set<int>& bones : bonesOfPiece) {
        EXPECT_EQ(bones.size(), 1u);
        all.insert(bones.begin(), bones.end());
    }
    EXPECT_EQ(all.size(), 3u);

    edit(deleteSkeleton);
    user.expect("Attributes", "Ok");
    runCommand(CommandId::attributes);
    ASSERT_TRUE(arm.skeleton);
    EXPECT_EQ(arm.skeleton->bones.size(), 17u);
}

TEST_F(Bones, AJointIsClickedAndTurnedByAKeyAndBothViewsShowThePose) {
    SceneObject& figure = body({3, -2, 1}, {0, 30, 0});
    runCommand(CommandId::newBiped);
    runCommand(CommandId::treeWeights);
    view();
    const auto joint = ScreenProjection(theRenderDevice, composePlacement(figure).positions)(
        figure.skeleton->bones[knee].position);
    ASSERT_TRUE(joint);
    move(windows->viewWindow, int(joint->x), int(joint->y));
    click(windows->viewWindow, int(joint->x), int(joint->y));
    ASSERT_EQ(editor.pickedBoneId, knee);
    for (const int taps : {1, 2, 3}) {
        key(Qt::Key_Left);
        EXPECT_EQ(figure.skeleton->bones[knee].eulerRotation.z, 4 * taps) << "all taps are alike";
    }
    for (const auto event : {QEvent::KeyPress, QEvent::KeyRelease})
        for (const int arrow : {Qt::Key_Left, Qt::Key_Up}) send(event, arrow);
    settle();
    EXPECT_EQ(figure.skeleton->bones[knee].eulerRotation, (Vec3{4, 0, 16})) << "one rolls over";
    for (int step = 0; step < 4; ++step) runCommand(CommandId::undo);

    editor.bonesDisplaySwitch = false;
    for (const bool lit : {false, true}) {
        if (lit) {
            ASSERT_TRUE(lightScene(theScene));
        }
        theScene.lightingShown = lit;
        const QImage resting = view();
        send(QEvent::KeyPress, Qt::Key_Left);
        settle();
        while (isBoneKeyHeld() && figure.skeleton->bones[knee].eulerRotation.z < 30) settle();
        send(QEvent::KeyRelease, Qt::Key_Left);
        EXPECT_NE(view(), resting) << lit;
        runCommand(CommandId::undo);
        EXPECT_EQ(figure.skeleton->bones[knee].eulerRotation, Vec3{}) << lit;
        EXPECT_EQ(editor.pickedBoneId, knee) << "the arrows still turn it";
    }
}

TEST_F(Bones, AFlippedFigureHasTheMirroredPose) {
    SceneObject& figure = body({}, {});
    bindAndBend();
    figure.skeleton->bones[1].rotation = eulerDegreesToQuaternion({20, -30, 40});
    std::vector<Vec3> expected = posedInWorld(figure);
    for (const auto& [id, axis] :
         {std::pair(CommandId::flipX, 0), {CommandId::flipY, 1}, {CommandId::flipZ, 2}}) {
        runCommand(id);
        for (Vec3& point : expected) point[axis] = -point[axis];
        EXPECT_LT(largestGap(posedInWorld(figure), expected), 1e-3) << axis;
    }
}

TEST_F(Bones, ABankObjectTakesTheSkinOrLiesAlongEachLink) {
    SceneObject& figure = body();
    bindAndBend();
    edit(convertTreeToPivotNodes);
    const std::vector<int> bones = bonesOf(figure);
    editor.primitiveParams[0] = std::make_unique<Object>(duplicateObject(figure));
    for (Vertex& vertex : editor.primitiveParams[0]->vertices) tieVertexToBone(vertex, 0);
    edit([] { return replaceMeshByBankObject(0); });
    EXPECT_EQ(bonesOf(figure), bones);

    std::vector<Vec3> joints;
    for (const BoneNode& node : figure.boneNodes)
        joints.push_back(transformPointMatrix4(node.position, composePlacement(figure).positions));
    edit([] { return replaceSkinByBankPuppet(0); });
    ASSERT_EQ(theScene.worldObjectCount(), std::ssize(joints) - 1);
    for (const Vec3 joint : joints)
        EXPECT_TRUE(std::ranges::any_of(theScene.worldObjects, [&](const auto& stick) {
            return std::ranges::any_of(stick->vertices, [&](const Vertex& vertex) {
                return lengthVec3(vertex.localPosition + stick->position - joint) < 0.1f;
            });
        }));
}

TEST_F(Bones, AFigureLooksLikeItsCloneAlsoWithMoreBonesThanTheEffectsHold) {
    SceneObject& figure = body({}, {});
    bindAndBend();
    editor.currentBoneKey = 1;
    edit(storeCurrentBoneKey);
    edit(resetPose);
    addGround();
    ASSERT_TRUE(lightScene(theScene));
    editor.shadowsEnabled = false; // the effect's outline is the coarser one
    const std::string posed = "setWorldBones(0,0,1,1.0);";
    const Skeleton few = *figure.skeleton;
    const std::vector<Vertex> vertices = figure.vertices;
    for (const bool lit : {false, true}) {
        theScene.lightingShown = lit;
        figure.skeleton = few, figure.vertices = vertices, figure.changed = 1;
        const QImage expected = played(posed);
        EXPECT_FALSE(lookAlike(played(""), expected)) << lit;
        EXPECT_TRUE(lookAlike(
            played("toggleWorldVisible(0,OFF); setCloneWO(3,0); setCloneAnim(3,0,1,1.0);"),
            expected))
            << lit;

        // The last of a chain that hangs stiffly on the knee takes over its vertices.
        std::vector<BoneNode>& bones = figure.skeleton->bones;
        for (int32_t parent = knee; bones.size() < 40; parent = int32_t(bones.size()) - 1) {
            bones[parent].children.push_back(int32_t(bones.size()));
            bones.emplace_back();
        }
        for (Vertex& vertex : figure.vertices)
            std::ranges::replace(vertex.boneIndices, boneByte(knee), boneByte(39));
        figure.changed = 1;
        EXPECT_TRUE(lookAlike(played(posed), expected)) << lit;
    }

    // Mesh and shadow follow a new pose in the buffers that they have.
    editor.shadowsEnabled = true;
    const QImage expected = played(posed);
    figure.changed = 1;
    EXPECT_FALSE(lookAlike(played(""), expected));
    const auto& [mesh, shadow] = figure.skinnedBuffers;
    ASSERT_TRUE(mesh && shadow);
    mesh->textureParamNames.back() = shadow->textureParamNames.back() = "kept";
    EXPECT_TRUE(lookAlike(played(posed), expected));
    EXPECT_EQ(mesh->textureParamNames.back(), "kept");
    EXPECT_EQ(shadow->textureParamNames.back(), "kept");
}

// Such faces remain where a wing was joined to a body.
TEST_F(Bones, FacesInsideAFigureLeaveItsShadowWhole) {
    SceneObject& figure = body({}, {});
    runCommand(CommandId::newBiped);
    runCommand(CommandId::treeWeights);
    addGround();
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    const QImage expected = played("");
    const uint32_t faces = figure.faceCount();
    for (const uint32_t outer : {faces / 4, faces / 2, 3 * faces / 4}) {
        Face inner = figure.faces[outer];
        inner.indices[2] = figure.faces[faces - 1 - outer].indices[2]; // across the body
        figure.faces.push_back(inner);
    }
    const std::vector<Vertex> shading = figure.vertices;
    computeObjectNormals(figure);
    figure.vertices = shading;
    figure.skinnedBuffers = {};
    figure.changed = 1;
    EXPECT_TRUE(lookAlike(played(""), expected));
}

TEST_F(Bones, TheLightOfTheEditorStaysOnItsSide) {
    SceneObject& figure = body({}, {0, 30, 0});
    figure.attribute = kindPlain;
    SceneObject& other = body({50, 0, 0}, {});
    editor.cameraPanOffset = figure.position - other.position; // no marks are in the way
    editor.secondObjectIndex = -1;
    editor.bonesDisplaySwitch = false;
    const QImage before = view();
    makeCurrent(figure);
    runCommand(CommandId::newBiped);
    runCommand(CommandId::treeWeights);
    makeCurrent(other);
    editor.secondObjectIndex = -1;
    EXPECT_TRUE(lookAlike(view(), before));
}

TEST_F(Bones, AFigureTakesTheColourOfTheDayLight) {
    body({}, {});
    bindAndBend();
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    const QImage atNoon = played("");
    theScene.dayLightColor = {0.5f, 0.2f, 0.1f, 0};
    EXPECT_FALSE(lookAlike(played(""), atNoon));
}

TEST_F(Bones, KeysBecomeFramesWhoseClonesAndShadowsDoNotDependOnTheFrameShown) {
    body({}, {});
    bindAndBend();
    runCommand(CommandId::scaleHalf);
    editor.pickedBoneId = 0;
    edit([] { return turnPickedBone({0, 90, 60}); });
    editor.currentBoneKey = 1;
    edit(storeCurrentBoneKey);
    const std::vector<Vec3> posed = posedInWorld(*currentObject());
    edit(createMorphList);
    ASSERT_EQ(theScene.worldObjectCount(), 2);
    user.expect("Morph compilation ?", "Sure, Compile all Objects to one.");
    runCommand(CommandId::compileMorphObject);
    const std::vector<MorphVertex>& frame = currentObject()->morphFrames.at(1).vertices;
    std::vector<Vec3> points;
    for (const MorphVertex& vertex : frame)
        points.push_back(vertex.position - frame[0].position + posed[0]);
    EXPECT_LT(largestGap(points, posed), 1e-3);

    currentObject()->position.y = 5.3f; // around its clone, for which it must not count as a room
    addGround();
    const std::string clone =
        "setCloneWOAsMorph(0,0); setClonePosition(0,0,5,0); setCloneAnim(0,0,1,1.0);";
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    const QImage expected = played(clone);
    EXPECT_FALSE(lookAlike(played(clone + "setCloneShadow(0,OFF);"), expected));
    applyObjectFrame(*theScene.worldObjects[0], 0);
    theScene.worldObjects[0]->changed = 1;
    EXPECT_TRUE(lookAlike(played(clone), expected));
}

TEST_F(Bones, WhatOnlyMovesKeepsItsBuffersWhilePlaying) {
    SceneObject& figure = body({}, {});
    bindAndBend();
    addGround();
    SceneObject& crate = **appendToScene(theScene.addedObjects, buildTexturedBoxMesh(1, 1, 1));
    SceneObject& ground = *theScene.worldObjects[1];
    giveKeysToNewObjects();
    for (SceneObject* object : {&figure, &ground, &crate})
        object->animationKeys.keys.at(1).rotation.y = 90;
    ASSERT_TRUE(lightScene(theScene));
    for (const bool lit : {false, true}) {
        theScene.lightingShown = lit;
        startAnimationPlayback();
        paintMainView();
        const auto buffers = [&] {
            return std::array{figure.skinnedBuffers.mesh.get(),
                              (lit ? ground.litBuffers.render : ground.viewBuffer).get(),
                              (lit ? crate.litBuffers.main : crate.viewBuffer).get()};
        };
        // A new buffer may get the address of the old one.
        for (VertexBufferContainer* buffer : buffers()) {
            ASSERT_TRUE(buffer) << lit;
            buffer->textureParamNames.back() = "kept";
        }
        poseSceneAtTime(0.5f);
        paintMainView();
        EXPECT_NE(crate.rotation.y, 0);
        for (VertexBufferContainer* buffer : buffers())
            EXPECT_EQ(buffer->textureParamNames.back(), "kept") << lit;
        stopAnimationPlayback();
    }
}

} // namespace
} // namespace korvane
