// Setting bodies up, and their coming and going.
#include "playground.h"

using namespace korvane;

TEST(Body, GetsMassAndTheTightestBox) {
    Object turned = placed(buildBoxMesh(6, 1, 0.5f), {}, {20, 40, 0});
    bakeObjectTransform(turned);
    const auto volumeOfBox = [](Object object) {
        EXPECT_TRUE(setUpProp(object, propBox).ok());
        const auto [x, y, z] = object.prop.boundingTree->halfExtents;
        return 8 * x * y * z;
    };
    EXPECT_NEAR(volumeOfBox(buildBoxMesh(2, 1, 1)), 2, 1e-5);
    EXPECT_NEAR(volumeOfBox(buildBoxMesh(1, 1.1f, 1.2f)), 1.32, 1e-5);
    EXPECT_LT(volumeOfBox(std::move(turned)), 2 * 3)
        << "along its own axes it would be seven times as large";

    Object object = cube.mesh();
    ASSERT_TRUE(setUpProp(object, propSphere).ok());
    EXPECT_FLOAT_EQ(object.prop.mass, 10);
    EXPECT_FLOAT_EQ(1 / object.prop.inverseInertia.y, 3);
    EXPECT_TRUE(object.prop.resting);
}

TEST(Body, WhatHasNoSizeBecomesNone) {
    Object far = cube.mesh(), broken = cube.mesh();
    far.position.x = INFINITY;
    broken.vertices[3].localPosition.y = NAN;
    Object objects[] = {
        {}, buildBoxMesh(0, 0, 0), buildBoxMesh(1e30f, 1, 1), std::move(far), std::move(broken)};
    for (Object& object : objects) {
        EnvPhysic env;
        EXPECT_FALSE(setUpProp(object, propMesh).ok());
        addPropToEnvPhysic(env, object.prop);
        EXPECT_FALSE(isPropInEnvPhysic(env, object.prop));
    }
}

TEST(Body, OddShapesAndForcesGiveNoPositionThatIsNoNumber) {
    for (const float odd : {NAN, INFINITY, 3e38f, 1e19f, -1e12f, 1e6f}) {
        Playground ground;
        ground.env.subStepGrowth = 2;
        ground.env.approximation = 1;
        ground.addRoom(7);
        Object& platform = addInstanceToEnvPhysic(ground.env, cube.mesh(), odd, odd);
        addInstanceToEnvPhysic(ground.env, {});
        for (const PropKind kind : {propBox, propSphere, propFullMesh, PropKind(7)})
            for (const Vec3 size :
                 {Vec3{1, 1, 1}, Vec3{1, 0, 1}, Vec3{0, 2, 0}, Vec3{-1, 1, 1}, Vec3{1e-4f, 0, 0}})
                throwDown(
                    ground.add(placed(buildBoxMesh(size.x, size.y, size.z), {0, -1, 0}), kind));
        createPropPairLink(ground.env, ground.objects[0].prop, {}, ground.objects[5].prop,
                           {odd, 0, 0});
        for (size_t step = 0; step < ground.objects.size(); ++step) {
            Prop& prop = ground.objects[step].prop;
            pushProp(prop, {odd, 1, 0}, prop.position + Vec3{0, step % 2 ? odd : 1, 0});
            if (step == 10) platform.position.x = platform.rotation.z = odd;
            ground.run(1);
            for (const Object& object : ground.objects)
                for (const float value : getPropWorldMatrix(object.prop).m)
                    ASSERT_TRUE(std::isfinite(value)) << odd;
        }
    }
}

TEST(Body, WhatLayOnItFallsWhenItGoes) {
    using Way = void (*)(Playground&, EnvPhysic&);
    const std::pair<const char*, Way> ways[] = {
        {"removed",
         [](Playground& g, EnvPhysic&) { removePropFromEnvPhysic(g.env, g.objects[0].prop); }},
        {"set up again", [](Playground& g, EnvPhysic&) { (void)setUpProp(g.objects[0], propBox); }},
        {"added elsewhere",
         [](Playground& g, EnvPhysic& other) { addPropToEnvPhysic(other, g.objects[0].prop); }},
        {"overwritten", [](Playground& g, EnvPhysic&) { g.objects[0] = ball.mesh(); }},
        {"destroyed", [](Playground& g, EnvPhysic&) { g.objects.pop_front(); }}};
    for (const auto& [what, takeAway] : ways) {
        Playground ground;
        EnvPhysic other;
        ground.addFloor();
        for (int k = 0; k < 3; ++k) letGo(ground.add(cube, {0, -0.5f - float(k), 0}));
        ASSERT_TRUE(ground.fallsAsleepWithin(30));
        takeAway(ground, other);
        ground.run(60);
        EXPECT_EQ(ground.env.bodies.size(), 2u) << what;
        EXPECT_NEAR(ground.objects.back().prop.position.y, -1.5, 0.04) << what;
    }
}

TEST(Body, FallsWhenItsFloorIsRemovedAndOutlivesItsEnvironment) {
    Object crate = placed(cube.mesh(), {0, -0.5f, 0});
    ASSERT_TRUE(setUpProp(crate, propBox).ok());
    {
        Playground ground;
        const Object& floor = ground.addFloor();
        ground.addBlock({4, 1, 4}, {0, 3.5f, 0});
        addPropToEnvPhysic(ground.env, crate.prop);
        removeInstanceFromEnvPhysic(ground.env, floor);
        ground.run(60);
        EXPECT_NEAR(crate.prop.position.y, 2.5, 0.015);
    }
    EXPECT_EQ(environmentOf(crate.prop), nullptr);
}
