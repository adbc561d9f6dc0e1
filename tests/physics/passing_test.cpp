// Nothing passes through what should stop it, and nothing catches on what should not.
#include "playground.h"

using namespace korvane;

TEST(Passing, NothingIsShotThroughAWall) {
    Dice dice;
    for (const Shape& shape : {ball, cube, meshCube}) {
        for (const float speed : {30.0f, 140.0f, 200.0f, 1000.0f, 2000.0f}) {
            for (int i = 0; i < 4; ++i) {
                Playground ground;
                ground.addBlock({0.1f, 900, 900}, {0.05f, 0, 0});
                const Vec3 start{i % 2 ? -0.9f : dice.between(-4, -1), dice.within(3),
                                 dice.within(3)};
                Prop& prop = shoot(ground.add(shape, start, dice.anyRotation()), {speed, 0, 0});
                ground.run(8);
                EXPECT_LT(prop.position.x, 0) << shape.name << " at " << speed;
            }
        }
    }
}

TEST(Passing, NoBodyIsShotThroughARowOfOthers) {
    Dice dice;
    for (const Shape& shot : {ball, cube}) {
        for (const Shape& target : {ball, cube}) {
            for (const float speed : {20.0f, 100.0f, 1000.0f}) {
                for (int i = 0; i < 3; ++i) {
                    Playground ground;
                    ground.env.gravity = 0;
                    Prop& a =
                        shoot(ground.add(shot, {dice.between(-5, -1.1f), 0, 0}), {speed, 0, 0});
                    Prop &b = ground.add(target, {}),
                         &c = ground.add(target, {dice.between(2, 3), 0, 0});
                    ground.run(16);
                    EXPECT_LT(a.position.x, b.position.x)
                        << shot.name << " at " << target.name << " " << speed;
                    EXPECT_LT(b.position.x, c.position.x)
                        << shot.name << " at " << target.name << " " << speed;
                }
            }
        }
    }
}

TEST(Passing, BodiesSlideOverTheSeamsOfAFloorOfBlocks) {
    for (const Shape& shape : {cube, ball, barrel}) {
        Playground smooth, blocks;
        smooth.addFloor();
        for (int i = 0; i < 12; ++i) blocks.addBlock({1, 1, 4}, {float(i), 0.5f, 0});
        const Vec3 start{0, -shape.size.y / 2, 0};
        Prop &a = shoot(smooth.add(shape, start), {5, 0, 0}),
             &b = shoot(blocks.add(shape, start), {5, 0, 0});
        smooth.run(50);
        blocks.run(50);
        EXPECT_LT(lengthVec3(a.position - b.position), 0.05) << shape.name;
    }
}

TEST(Passing, PlanksAndBricksSlideFromOnePieceOfGroundToTheNext) {
    constexpr Shape brick{"brick", propBox, {0.5f, 0.5f, 0.5f}};
    for (const Shape& shape : {Shape{"lath", propBox, {3, 0.2f, 0.5f}}, plank, brick}) {
        Dice dice;
        int caught = 0;
        for (int i = 0; i < 40; ++i) {
            Playground whole, halves;
            whole.addBlock({80, 2, 80}, {0, 1, 0});
            for (const float x : {-20.0f, 20.0f}) halves.addBlock({40, 2, 80}, {x, 1, 0});
            const Vec3 start{dice.between(-8, -2), -shape.size.y / 2 - 0.01f, 0};
            const Vec3 turn{0, dice.within(30), 0}, speed{dice.between(6, 11), 0, dice.within(1)};
            const Prop &a = shoot(whole.add(shape, start, turn), speed),
                       &b = shoot(halves.add(shape, start, turn), speed);
            whole.run(100);
            halves.run(100);
            caught += lengthVec3(a.position - b.position) > 0.5f;
        }
        EXPECT_LE(caught, 1) << shape.name;
    }
}

TEST(Passing, ABeamThatIsTooLowStopsWhatSlidesUnderIt) {
    for (const Shape& shape : {cube, plank})
        for (const float tooLow : {0.03f, 0.045f, 0.1f}) {
            Playground ground;
            ground.addFloor();
            ground.addBlock({0.5f, 3, 10}, {3, tooLow - shape.size.y - 1.5f, 0});
            const Prop& prop = shoot(ground.add(shape, {0, -shape.size.y / 2, 0}), {8, 0, 0});
            ground.run(100);
            EXPECT_LT(prop.position.x, 3) << shape.name << " by " << tooLow;
        }
}

TEST(Passing, ABodyPushedOffATableFallsBesideIt) {
    for (const Shape& shape : {cube, plank, barrel}) {
        Playground ground;
        ground.addFloor();
        ground.addBlock({4, 2, 4}, {-2, -1, 0});
        Prop& prop = shoot(ground.add(shape, {-0.5f, -2 - shape.size.y / 2, 0}), {2.5f, 0, 0});
        float highest = prop.position.y;
        for (int i = 0; i < 80; ++i, ground.run(1)) highest = std::min(highest, prop.position.y);
        EXPECT_GT(highest, -2.1f - shape.size.y / 2) << shape.name << " was thrown up";
        EXPECT_GT(prop.position.x, 0) << shape.name;
        EXPECT_NEAR(lowestPoint(ground.objects[0]), 0, 0.02) << shape.name;
    }
}

TEST(Passing, ThinThingsStayOnTheFloorWhateverLandsOnThem) {
    for (const PropKind kind : {propBox, propMesh, propFullMesh}) {
        for (const float thickness : {0.0f, 0.02f, 0.05f}) {
            for (const float drop : {1.0f, 5.0f, 20.0f}) {
                Playground ground;
                ground.addFloor();
                Prop& plate =
                    ground.add(placed(buildBoxMesh(1, thickness, 1), {0, -2, 0}, {10, 0, 5}), kind);
                throwDown(plate);
                ground.run(60);
                throwDown(ground.add({"crate", propBox, {3, 3, 3}}, {0.2f, -3 - drop, 0.1f},
                                     {20, 30, 40}));
                ground.run(60);
                EXPECT_LT(plate.position.y, 0)
                    << "kind " << int(kind) << ", " << thickness << " thick, hit from " << drop;
            }
        }
    }
}

TEST(Passing, AFallingChainPilesUpOnTheFloor) {
    constexpr float size = 0.1f;
    const Vec3 toJoint{0, 0.6f * size, 0};
    for (const int height : {4, 8, 14, 20}) {
        Playground ground;
        ground.addFloor();
        Prop* above = nullptr;
        for (int i = 0; i < 16; ++i) {
            const float y = -size * (float(height) + 1.2f * float(16 - i));
            Prop& link = throwDown(
                ground.add({"link", propBox, {size, size, size}}, {0.01f * float(i), y, 0}));
            if (above) createPropPairLink(ground.env, *above, toJoint, link, -toJoint);
            above = &link;
        }
        ground.run(60);
        for (const Object& link : ground.objects) EXPECT_LT(link.prop.position.y, 0) << height;
    }
}

TEST(Passing, SheetsThatTouchFlyAsFastAsOne) {
    Playground ground;
    ground.env.gravity = 0;
    for (const float height : {0.0f, 0.01f})
        shoot(ground.add(placed(buildBoxMesh(1, 0, 1), {0, height, 0}), propBox), {100, 0, 0});
    ground.run(10);
    EXPECT_NEAR(ground.objects[0].prop.position.x, 100 * stepTime * 10, 1);
}

TEST(Passing, AHoopOfWireFallsOverAPole) {
    for (const PropKind kind : {propMesh, propFullMesh}) {
        Playground ground;
        ground.addFloor();
        ground.addBlock({0.5f, 4, 0.5f}, {0, -2, 0});
        const Prop& hoop =
            throwDown(ground.add(placed(*buildTorusMesh(2, 0.01f, 16), {0, -6, 0}), kind));
        ground.run(100);
        EXPECT_NEAR(hoop.position.y, 0, 0.1f) << int(kind);
    }
}

TEST(Passing, AThinCarpetLandsOnTheFloor) {
    for (const float side : {3.0f, 10.0f, 20.0f}) {
        for (const float thickness : {0.005f, 0.01f, 0.05f}) {
            for (const float height : {1.0f, 4.0f, 9.0f}) {
                Playground ground;
                ground.addFloor();
                const Prop& carpet = throwDown(ground.add(
                    placed(buildBoxMesh(side, thickness, side), {0, -height, 0}), propMesh));
                ground.run(100);
                EXPECT_LT(carpet.position.y, 0) << side << ", " << thickness << ", " << height;
            }
        }
    }
}

TEST(Passing, ThinMeshesRideALift) {
    const struct {
        const char* what;
        Object mesh;
    } things[] = {{"carpet", buildBoxMesh(1, 0.009f, 1)},
                  {"rod", buildBoxMesh(0.009f, 0.009f, 1)},
                  {"hoop", *buildTorusMesh(1, 0.01f, 8)}};
    for (const auto& [what, mesh] : things) {
        for (const float way : {0.002f, 0.02f}) {
            Playground ground;
            Object& lift = ground.addFloor();
            const Prop& thing =
                throwDown(ground.add(placed(duplicateObject(mesh), {0, -0.1f, 0}), propMesh));
            ground.run(60);
            for (int step = 0; step < 60; ++step, ground.run(1)) lift.position.y -= way;
            EXPECT_LT(thing.position.y, lift.position.y - 1) << what << ", " << way;
        }
    }
}

TEST(Passing, ACoinDoesNotSinkIntoAPlatformThatTilts) {
    for (const float thickness : {0.05f, 0.1f}) {
        for (const float place : {-6.0f, -3.0f, 3.0f, 6.0f}) {
            Playground ground;
            Object& platform = ground.addBlock({20, 1, 20}, {0, 0.5f, 0});
            Prop& coin = throwDown(ground.add(
                placed(*buildCylinderMesh(thickness, 0.5f, 12), {place, -thickness, 1}), propMesh));
            for (int step = 0; step < 120; ++step) {
                platform.rotation.z = 15 * std::sin(0.05f * float(step));
                ground.run(1);
            }
            const Matrix4 toPlatform = setMatrix4Transposed(ground.env.instances[0].matrix);
            const Vec3 way =
                transformDirectionMatrix4(coin.position - platform.position, toPlatform);
            EXPECT_LT(way.y, -0.5f) << thickness << " thick at " << place;
        }
    }
}
