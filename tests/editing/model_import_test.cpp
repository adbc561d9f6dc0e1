#include "editing/model_import.h"

#include "animation/key_blend.h"
#include "core/object_geometry.h"
#include "editing/key_commands.h"
#include "editing_test.h"
#include "scene/scene.h"

namespace korvane {
namespace {

using ModelImport = EditingTest;

ModelGroup triangleAt(Vec3 place, int32_t id, int32_t parentId) {
    ModelGroup group;
    group.id = id;
    group.parentId = parentId;
    group.restTransform.translation = place;
    group.mesh.positions = {{0, 0, 0}, {1, 0, 0}, {0, 2, 3}};
    group.mesh.faces = {{{0, 1, 2}}};
    return group;
}

// A body that is lifted while it makes three quarters of a turn, with an arm that swings on it, a
// hand that only hangs there, a stand that does nothing, and a wheel whose keys only turn it.
LoadedModel movingModel() {
    const Quaternion none, threeQuarters{-.70710678f, 0, .70710678f, 0}, tilted{.8f, .6f, 0, 0};
    LoadedModel model;
    model.groups = {triangleAt({0, 5, 0}, 1, -1), triangleAt({2, 0, 0}, 2, 1),
                    triangleAt({1, 0, 0}, 3, 2), triangleAt({7, 0, 0}, 4, -1),
                    triangleAt({20, 0, 0}, 5, -1)};
    model.groups[0].keys = {{none, {0, 5, 0}}, {threeQuarters, {0, 10, 0}}};
    model.groups[1].bindTransform.translation = {2, 5, 0};
    model.groups[1].keys = {{none, {}}, {tilted, {}}};
    for (const Quaternion turn : {tilted, none}) {
        ModelKey& key = pushModelKey(model.groups[4].keys, 0);
        key.rotation = turn;
        key.hasPosition = false;
    }
    return *finishModel(std::move(model));
}

TEST_F(ModelImport, WhatMovesInAFileStandsAndMovesInTheSceneAsThere) {
    ASSERT_TRUE(appendToScene(theScene.worldObjects, Object()));
    theScene.worldObjects[0]->position = {100, 0, 0};
    editor.currentObjectIndex = 0;
    LoadedModel model = movingModel();
    ASSERT_TRUE(runUndoable("import", [&]() -> Result<void> {
        const auto done =
            importModelGroups({.model = model, .lines = {0, 1, 2, 3, 4}}, {.asAdded = true});
        return done ? Result<void>() : done.refusal();
    }));
    ASSERT_EQ(theScene.addedObjectCount(), 5);
    EXPECT_EQ(theScene.addedObjects[4]->position, (Vec3{20, 0, 0}));
    for (const auto& object : theScene.addedObjects)
        EXPECT_EQ(object->matrixMode, 0u) << "who edits it sees no turn but that of its keys";

    const auto compare = [&](int number, const Placement& placement, const std::string& when) {
        SceneObject& object = *theScene.addedObjects[number];
        transformObjectByMatrices(object, placement);
        const Object inFile = createObjectFromGroup(model.groups[number]);
        for (int i = 0; i < 3; ++i)
            EXPECT_LT(
                lengthVec3(object.vertices[i].worldPosition - inFile.vertices[i].localPosition),
                1e-4f)
                << "object " << number << ' ' << when;
    };
    constexpr int keyCount = 2;
    for (const int key : {0, 1, 0}) {
        applyAnimationKey(key);
        poseModelAtFrame(model, keyCount + key, 0);
        for (int number = 0; number < 5; ++number)
            compare(number, currentPlacement(*theScene.addedObjects[number]),
                    "at key " + std::to_string(key));
    }
    const std::vector<PlacementKey>& keys = theScene.addedObjects[0]->animationKeys.keys;
    poseModelAtFrame(model, keyCount, .25f);
    compare(0, placementOfKey(blendKeys(keys[0], keys[1], .25f)), "between the keys");
}

TEST_F(ModelImport, APartStaysOnWhatHasFewerKeys) {
    LoadedModel model;
    model.groups = {triangleAt({0, 5, 0}, 1, -1), triangleAt({2, 0, 0}, 2, 1)};
    model.groups[0].keys = {{{}, {0, 5, 0}}, {{}, {0, 10, 0}}};
    model.groups[1].keys.resize(4);
    model = *finishModel(std::move(model));
    ASSERT_TRUE(importModelGroups({.model = model, .lines = {0, 1}}, {.asAdded = true}));
    const auto heightAt = [](int number, int key) {
        return theScene.addedObjects[number]->animationKeys.keys.at(key).position.y;
    };
    for (int key = 0; key < 4; ++key) {
        EXPECT_FLOAT_EQ(heightAt(0, key), key == 0 ? -5 : -10) << key;
        EXPECT_FLOAT_EQ(heightAt(1, key), heightAt(0, key)) << key;
    }
}

} // namespace
} // namespace korvane
