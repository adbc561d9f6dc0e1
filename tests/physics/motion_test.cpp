// Motion against the formulas of mechanics.
#include "playground.h"

using namespace korvane;

namespace {

// Rises towards -x. Returns the place at which a unit body touches it.
Vec3 addSlope(Playground& ground, float degrees) {
    addInstanceToEnvPhysic(ground.env, placed(buildBoxMesh(200, 2, 20), {}, {0, 0, -degrees}));
    return Vec3{std::sin(degrees * degree), -std::cos(degrees * degree), 0} * 1.5f;
}

float energyOf(const Prop& prop) {
    const Vec3 spin =
        toBoxAxes(placedBox(*prop.boundingTree, getPropRotationMatrix(prop)), prop.angularVelocity);
    float energy =
        prop.mass * (dotVec3(prop.velocity, prop.velocity) / 2 - fallingGravity * prop.position.y);
    for (int k = 0; k < 3; ++k) energy += spin[k] * spin[k] / prop.inverseInertia[k] / 2;
    return energy;
}

} // namespace

TEST(Motion, APushActsOnceAndGravityInAllSubStepsButTheFirst) {
    Playground ground;
    Prop &pushed = shoot(ground.add(cube, {}), {2, 0, 0}), &woken = ground.add(cube, {0, 0, 5});
    wakeProp(woken);
    ground.run(1);
    EXPECT_NEAR(pushed.velocity.y, 0.309015, 1e-6);
    ground.run(9);
    EXPECT_NEAR(pushed.velocity.x, 2, 1e-6);
    EXPECT_TRUE(woken.resting) << "without a push a body hovers";
    EXPECT_NEAR(woken.position.y, 0, 0.001);
}

TEST(Motion, ABallRollsDownASlopeWithFiveSeventhsOfItsFall) {
    for (const float slope : {5.0f, 10.0f, 20.0f, 30.0f}) {
        Playground ground;
        const Vec3 start = addSlope(ground, slope);
        Prop& prop = shoot(ground.add(ball, start), Vec3{-start.y, start.x, 0} * 0.1f);
        ground.run(20);
        const float before = lengthVec3(prop.velocity);
        ground.run(40);
        const float expected = 5.0f / 7 * fallingGravity * std::sin(slope * degree);
        EXPECT_NEAR((lengthVec3(prop.velocity) - before) / (40 * stepTime), expected,
                    expected / 100)
            << slope;
    }
}

TEST(Motion, ABallThatHasRolledUpASlopeComesBack) {
    for (const float slope : {2.0f, 8.0f, 14.0f}) {
        Playground ground;
        const Vec3 start = addSlope(ground, slope);
        const Vec3 down = Vec3{-start.y, start.x, 0} / lengthVec3(start);
        Prop& prop = shoot(ground.add(ball, start), down * -2);
        ground.run(500);
        EXPECT_GT(dotVec3(prop.position - start, down), 1) << slope;
    }
}

TEST(Motion, FrictionTurnsABallAndStopsACube) {
    for (const Vec3 way : {Vec3{1, 0, 0}, Vec3{0.6f, 0, -0.8f}}) {
        Playground ground;
        ground.addFloor();
        Prop& rolling = shoot(ground.add(ball, {0, -0.5f, -3}), way * 7);
        Prop& sliding = shoot(ground.add(cube, {0, -0.5f, 0}), way * 6);
        ground.run(100);
        EXPECT_NEAR(dotVec3(rolling.velocity, way), 5, 0.05);
        EXPECT_TRUE(sliding.resting);
        EXPECT_LT(lengthVec3(sliding.position - way * 6.8f - Vec3{0, -0.5f, 0}), 0.068);
    }
}

TEST(Motion, ACubeStaysOnAGentleSlopeAndSlidesDownASteepOne) {
    for (const auto& [slope, stays] : {std::pair(2.0f, true), {15.0f, true}, {30.0f, false}}) {
        Playground ground;
        const Vec3 start = addSlope(ground, slope);
        Prop& prop = letGo(ground.add(cube, start, {0, 0, -slope}));
        ground.run(100);
        EXPECT_EQ(lengthVec3(prop.position - start) < 0.01, stays) << slope;
    }
}

TEST(Motion, EqualBodiesShareAHeadOnHit) {
    for (const Shape& first : {ball, cube}) {
        for (const Shape& second : {ball, cube, barrel}) {
            Playground ground;
            ground.env.gravity = 0;
            Prop &a = ground.add(first, {}), &b = ground.add(second, {2, 0, 0});
            b.mass = a.mass;
            shoot(a, {4, 0, 0});
            ground.run(20);
            EXPECT_NEAR(a.velocity.x, 1.5, 0.015) << first.name << ", " << second.name;
            EXPECT_NEAR(b.velocity.x, 2.5, 0.025) << first.name << ", " << second.name;
        }
    }
}

TEST(Motion, ABallBouncesToTheSquareOfItsRestitution) {
    for (const float restitution : {0.5f, 0.9f}) {
        Playground ground;
        ground.addFloor(restitution);
        Prop& prop = letGo(ground.add(ball, {0, -5.5f, 0}));
        while (prop.velocity.y >= 0 && !prop.resting) ground.run(1);
        float height = 0;
        for (int i = 0; i < 35; ++i, ground.run(1))
            height = std::max(height, -0.5f - prop.position.y);
        const float expected = restitution * restitution * 5;
        EXPECT_NEAR(height, expected, 0.03 * expected);
    }
}

TEST(Motion, NoDropGainsEnergy) {
    Dice dice;
    for (const Shape& shape : {cube, plank, ball, barrel}) {
        for (int i = 0; i < 6; ++i) {
            Playground ground;
            ground.addFloor(i % 2 ? 0.8f : 0.2f, i % 3 ? 1 : 0.3f);
            Prop& prop = letGo(ground.add(shape, {0, dice.between(-6, -2), 0}, dice.anyRotation()));
            const float first = energyOf(prop);
            float most = 0;
            for (int step = 0; step < 150; ++step, ground.run(1))
                most = std::max(most, energyOf(prop));
            EXPECT_LT(most, 1.02f * first) << shape.name << " " << i;
        }
    }
}

TEST(Motion, SubStepsGrowWithTheFastestBody) {
    for (const auto& [speed, subSteps] : {std::pair(28.0f, 10u), {30.0f, 12u}, {1e4f, 160u}}) {
        Playground ground;
        shoot(ground.add({"pea", propSphere, {0.2f, 0.2f, 0.2f}}, {}), {speed, 0, 0});
        ground.run(1);
        EXPECT_EQ(ground.env.work.subSteps, subSteps);
    }
}

TEST(Motion, AShotElsewhereFreezesNoBodyAtTheTopOfItsFlight) {
    for (int delay = 0; delay < 8; ++delay) {
        Playground ground;
        Prop &tossed = shoot(ground.add(ball, {}), {0, -1.3f, 0}),
             &shot = ground.add(ball, {5, 0, 0});
        ground.run(delay);
        shoot(shot, {3000, 0, 0});
        ground.run(10);
        EXPECT_FALSE(tossed.resting) << delay;
    }
}

// Such as a crate that fell over the edge of the level, and falls for ever.
TEST(Motion, AShotElsewhereChangesNoSwingNoSlideAndNoFall) {
    std::vector<Vec3> alone;
    for (const float speed : {0.0f, 300.0f, 1e4f}) {
        Playground ground;
        ground.addFloor();
        Prop& swing = shoot(ground.add(cube, {0, -40, 0}), {5, 0, 0});
        ASSERT_TRUE(createPropAnchorLink(ground.env, swing, {0, -43, 0}, {0, -3, 0}));
        swing.linkFriction = 0.01f;
        const Prop &slide = shoot(ground.add(cube, {0, -0.5f, 20}), {9, 0, 0}),
                   &fall = letGo(ground.add(cube, {0, -80, 40}));
        Prop& shot = ground.add(ball, {0, -500, 0});
        for (int step = 0; step < 100; ++step, ground.run(1))
            if (speed > 0) shoot(shot, {speed, 0, 0});
        const std::vector places{swing.position, slide.position, fall.position};
        if (alone.empty()) alone = places;
        for (size_t i = 0; i < places.size(); ++i)
            EXPECT_LT(lengthVec3(places[i] - alone[i]), 0.15) << speed << ' ' << i;
    }
}
