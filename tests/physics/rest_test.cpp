// Bodies come to rest where they should, and wake when they should.
#include "core/precision.h"
#include "playground.h"

using namespace korvane;

namespace {

void addPile(Playground& ground, const Shape& shape, int count, Dice& dice) {
    ground.addRoom(7);
    for (int i = 0; i < count; ++i) {
        const Vec3 place{float(i % 3 - 1) * 2, -1.5f - float(i / 9) * 2, float(i / 3 % 3 - 1) * 2};
        throwDown(ground.add(shape, place + Vec3{dice.within(0.1f), 0, dice.within(0.1f)},
                             dice.anyRotation()));
    }
}

bool isInRoom(const Object& object) {
    const Vec3 at = object.prop.position;
    return std::abs(at.x) < 3.5f && std::abs(at.z) < 3.5f && at.y < 0;
}

} // namespace

TEST(Rest, DroppedBodiesFallAsleepOnTheFloor) {
    Dice dice;
    for (const Shape& shape :
         {cube, plank, barrel, ball, meshCube, Shape{"die", propBox, {0.2f, 0.2f, 0.2f}},
          Shape{"block", propBox, {4, 4, 4}}, Shape{"sheet", propBox, {1, 0, 1}}}) {
        for (int i = 0; i < 6; ++i) {
            SCOPED_TRACE(testing::Message() << shape.name << " " << i);
            Playground ground;
            i % 2 ? ground.addTiledFloor() : void(ground.addFloor());
            const Vec3 start{dice.within(2), -shape.size.y / 2 - dice.between(0.5f, 5),
                             dice.within(2)};
            Prop& prop = ground.add(shape, start, {0, dice.within(180), 0});
            i % 3 ? throwDown(prop) : letGo(prop);
            EXPECT_TRUE(ground.fallsAsleepWithin(200));
            EXPECT_LT(lowestPoint(ground.objects[0]), 0.002);
            EXPECT_GT(lowestPoint(ground.objects[0]), -0.015);
            EXPECT_LT(std::hypot(prop.position.x - start.x, prop.position.z - start.z), 0.1);
        }
    }
}

// Their edges cross in many places, which never come to terms.
TEST(Rest, FullMeshRingsFallAsleepOnOneAnother) {
    for (const std::vector<Vec3>& rotations : {std::vector<Vec3>{{}, {}},
                                               {{}, {0, 15, 0}},
                                               {{}, {0, 40, 0}},
                                               {{}, {0, 22.5f, 0}, {3, 45, 0}},
                                               {{}, {0, 67.5f, 0}, {3, 135, 0}}}) {
        SCOPED_TRACE(testing::Message()
                     << rotations.size() << " rings, turned by " << rotations[1].y);
        Playground ground;
        ground.addFloor();
        float height = 0.3f;
        for (const Vec3 rotation : rotations) {
            letGo(ground.add(placed(*buildTorusMesh(1, 0.25f, 8), {0, -height, 0}, rotation),
                             propFullMesh));
            height += 0.6f;
        }
        EXPECT_TRUE(ground.fallsAsleepWithin(600));
        for (size_t i = 1; i < rotations.size(); ++i)
            EXPECT_LT(ground.objects[i].prop.position.y, -0.6f * float(i));
    }
}

TEST(Rest, SmallBouncesEndOnTheFloorAndNotInTheAir) {
    for (const PropKind kind : {propSphere, propBox}) {
        for (const float height : {1.0f, 1.7f, 2.3f}) {
            Playground ground;
            ground.addFloor(0.9f);
            throwDown(ground.add({"", kind, {0.2f, 0.2f, 0.2f}}, {0, -height, 0}));
            EXPECT_TRUE(ground.fallsAsleepWithin(2000));
            EXPECT_GT(lowestPoint(ground.objects[0]), -0.015) << height;
        }
    }
}

TEST(Rest, TumbledBodiesFallAsleepFarFromTheOriginToo) {
    Dice dice;
    for (const Vec3 place : {Vec3{}, Vec3{900, -400, 700}}) {
        for (const Shape& shape : {cube, plank, meshCube}) {
            for (int i = 0; i < 4; ++i) {
                Playground ground;
                ground.addBlock({100, 2, 100}, place + Vec3{0, 1, 0});
                throwDown(ground.add(shape, place + Vec3{0, -3, 0}, dice.anyRotation()));
                EXPECT_TRUE(ground.fallsAsleepWithin(200)) << shape.name << " " << i;
                EXPECT_NEAR(lowestPoint(ground.objects[0]), place.y, 0.015)
                    << shape.name << " " << i;
            }
        }
    }
}

TEST(Rest, UnevenStacksStand) {
    Dice dice;
    for (const auto& [height, isThrown] : {std::pair(2, false),
                                           {3, false},
                                           {5, false},
                                           {7, false},
                                           {10, false},
                                           {5, true},
                                           {10, true}}) {
        for (int i = 0; i < 2; ++i) {
            SCOPED_TRACE(testing::Message() << height << (isThrown ? " thrown " : " let go ") << i);
            Playground ground;
            ground.addFloor();
            for (int k = 0; k < height; ++k) {
                Prop& prop =
                    ground.add(cube, {dice.within(0.05f), -0.5f - float(k), dice.within(0.05f)},
                               {0, dice.within(5), 0});
                isThrown ? throwDown(prop) : letGo(prop);
            }
            EXPECT_TRUE(ground.fallsAsleepWithin(isThrown ? 200 : 30));
            EXPECT_NEAR(ground.objects.back().prop.position.y, 0.5f - float(height),
                        0.02f * float(height));
        }
    }
}

TEST(Rest, APileFallsAsleepInItsRoomWithoutOverlap) {
    Dice dice;
    for (const Shape& shape : {cube, ball}) {
        Playground ground;
        addPile(ground, shape, 64, dice);
        EXPECT_TRUE(ground.fallsAsleepWithin(300)) << shape.name;
        float closest = Box3::far;
        for (const Object& a : ground.objects) {
            EXPECT_TRUE(isInRoom(a)) << shape.name;
            for (const Object& b : ground.objects)
                if (&a != &b)
                    closest = std::min(closest, lengthVec3(a.prop.position - b.prop.position));
        }
        EXPECT_GT(closest, 0.99) << shape.name;
    }
}

TEST(Rest, ApproximationPartsBodiesAndThrowsNoneOut) {
    for (const Shape& shape : {cube, ball, barrel, fullMeshCube}) {
        Dice dice;
        Playground ground;
        ground.env.approximation = 1;
        addPile(ground, shape, 18, dice);
        ground.run(50);
        EXPECT_TRUE(std::ranges::all_of(ground.objects, isInRoom)) << shape.name;

        const auto distanceAfterAStep = [&](bool approximation) {
            Playground space;
            space.env.gravity = 0;
            space.env.approximation = approximation;
            Prop &a = letGo(space.add(shape, {})),
                 &b = letGo(space.add(shape, {0.85f, 0.1f, 0.05f}));
            space.run(1);
            return lengthVec3(a.position - b.position);
        };
        EXPECT_GT(distanceAfterAStep(true), distanceAfterAStep(false)) << shape.name;
    }
}

TEST(Rest, TheSameSceneGivesTheSameBitsWhateverThePrecisionSetting) {
    const auto play = [](Precision setting) {
        precision = setting;
        Dice dice;
        Playground ground;
        addPile(ground, barrel, 12, dice);
        ground.run(40);
        precision = precisionEpsilons;
        std::vector<Matrix4> poses;
        for (const Object& object : ground.objects)
            poses.push_back(getPropWorldMatrix(object.prop));
        return poses;
    };
    EXPECT_TRUE(play(precisionEpsilons) == play(highPrecisionEpsilons));
}

TEST(Rest, BodiesLieOnNarrowAndOnLargerThings) {
    constexpr Shape slab{"slab", propBox, {3, 0.3f, 3}};
    const struct {
        const char* what;
        std::vector<Vec3> posts; // of 0.4 × 2 × `depth`
        float depth;
    } cases[] = {{"a post", {{0, -1, 0}}, 0.4f},
                 {"a wall", {{0, -1, 0}}, 10},
                 {"two walls, unevenly", {{-1.6f, -1, 0}, {1.2f, -1, 0}}, 10}};
    for (const auto& [what, posts, depth] : cases) {
        Playground ground;
        for (const Vec3 post : posts) ground.addBlock({0.4f, 2, depth}, post);
        Prop& prop = throwDown(ground.add(slab, {0.02f, -4, 0.03f}));
        EXPECT_TRUE(ground.fallsAsleepWithin(100)) << what;
        EXPECT_LT(lengthVec3(prop.position - Vec3{0.02f, -2.15f, 0.03f}), 0.03) << what;
    }
    for (const PropKind kind : {propBox, propFullMesh}) {
        Playground ground;
        ground.addFloor();
        // Made as rooms are, looking inwards.
        letGo(ground.add(placed(buildTexturedBoxMesh(4, 4, 4), {0, -2, 0}), kind));
        Prop& small = throwDown(ground.add({"", kind, {1, 1, 1}}, {0.7f, -6, 0.3f}));
        EXPECT_TRUE(ground.fallsAsleepWithin(200));
        EXPECT_NEAR(small.position.y, -4.5, 0.04);
    }
}

TEST(Rest, ABoxLiesOnALedgeOfTheLevelByItsRim) {
    constexpr float rim = 0.03f; // as the help tells
    for (const Shape& shape : {cube, plank}) {
        Playground ground;
        for (const float side : {-1.0f, 1.0f})
            ground.addBlock({10, 2, 10}, {side * (5 + shape.size.x / 2 - rim), 1, 0});
        const Prop& prop = letGo(ground.add(shape, {0, -shape.size.y / 2, 0}));
        EXPECT_TRUE(ground.fallsAsleepWithin(200));
        EXPECT_NEAR(prop.position.y, -shape.size.y / 2, 0.05f) << shape.name;
    }
}

TEST(Rest, CratesThatLeanIntoAGapFallAsleep) {
    Dice dice;
    int awake = 0;
    for (int i = 0; i < 40; ++i) {
        Playground ground;
        ground.addFloor();
        for (const float x : {0.0f, 2.0f}) ground.addBlock({1, 0.3f, 20}, {x, -0.15f, 0});
        letGo(ground.add(meshCube, {dice.between(0.6f, 1.4f), -1.5f, 0}, dice.anyRotation()));
        awake += !ground.fallsAsleepWithin(600);
    }
    EXPECT_LE(awake, 4);
}

// As in a wall whose lowest stones are shot away.
TEST(Rest, StonesFallBetweenNeighboursThatTouchThem) {
    for (const float edge : {1.0f, 4.0f})
        for (const int columns : {3, 5, 9})
            for (const bool isThrown : {false, true}) {
                SCOPED_TRACE(testing::Message() << columns << " columns of " << edge);
                const Shape stone{"stone", propBox, {edge, edge, edge}};
                Playground ground;
                ground.addFloor();
                for (int i = 0; i < 5 * columns; ++i)
                    if (const int column = i / 5, row = i % 5; column != columns / 2 || row > 1)
                        ground.add(stone, edge * Vec3{float(column - columns / 2), -0.5f - row, 0});
                for (Object& object : ground.objects)
                    isThrown ? throwDown(object.prop) : letGo(object.prop);
                EXPECT_TRUE(ground.fallsAsleepWithin(300));
                for (int row = 0; row < 3; ++row)
                    EXPECT_NEAR(ground.objects[columns / 2 * 5 + row].prop.position.y,
                                -edge * (0.5f + float(row)), 0.1f);
            }
}

TEST(Rest, ThinPlanksStandOnTheEdgesOfOthers) {
    for (const float thickness : {0.01f, 0.03f, 0.1f}) {
        const Shape board{"board", propBox, {3, 1, thickness}};
        Playground ground;
        ground.addFloor();
        for (const float height : {0.5f, 1.5f}) letGo(ground.add(board, {0, -height, 0}));
        EXPECT_TRUE(ground.fallsAsleepWithin(100));
        EXPECT_NEAR(ground.objects[1].prop.position.y, -1.5f, 0.05f) << thickness;
    }
}

TEST(Rest, ASmallStoneLiesAcrossTwoOthers) {
    constexpr float edge = 0.08f, apart = edge / 2 + 0.02f;
    const Shape stone{"stone", propBox, {edge, edge, edge}};
    Playground ground;
    ground.addFloor();
    for (const Vec3 place : {Vec3{-apart, -0.5f, 0}, {apart, -0.5f, 0}, {0, -1.5f, 0}})
        letGo(ground.add(stone, {place.x, place.y * edge, 0}));
    EXPECT_TRUE(ground.fallsAsleepWithin(100));
    EXPECT_NEAR(ground.objects[2].prop.position.y, -1.5f * edge, 0.015f);
}

TEST(Rest, BodiesOfUnequalSizeDoNotKeepEachOtherAwake) {
    Playground ground;
    ground.addFloor();
    letGo(ground.add({"block", propBox, {4, 4, 4}}, {0, -2, 0}));
    shoot(ground.add(cube, {2.5f, -0.5f, 0}), {0, 2, 0});
    EXPECT_TRUE(ground.fallsAsleepWithin(30));
}

TEST(Rest, ALargeCrateThatLeansOnASmallOneStops) {
    for (const float side : {6.0f, 8.0f, 12.0f}) {
        for (const float beside : {0.0f, 0.8f, 2.0f}) {
            Playground ground;
            ground.addFloor();
            letGo(ground.add(cube, {0, -0.5f, 0}));
            throwDown(ground.add({"crate", propBox, {side, side, side}},
                                 {beside, -side / 2 - 3, 0.1f}, {0, 20, 0}));
            EXPECT_TRUE(ground.fallsAsleepWithin(400)) << side << " long, " << beside << " beside";
        }
    }
}

TEST(Rest, ACrateWithItsOriginAtItsFootStaysOnTheFloor) {
    Playground ground;
    ground.addFloor();
    Object crate = placed(cube.mesh(), {0, -2, 0});
    for (Vertex& vertex : crate.vertices) vertex.localPosition.y -= 0.5f;
    Prop& prop = throwDown(ground.add(std::move(crate), propBox));
    EXPECT_TRUE(ground.fallsAsleepWithin(100));
    EXPECT_NEAR(prop.position.y, 0, 0.015);
}

TEST(Rest, TheLevelLiftsSunkBodiesButLeavesBuriedStaticOnes) {
    for (const auto& [sunk, isAwake, after] :
         {std::tuple(0.3f, true, 0.0f), {0.03f, false, 0.0f}, {0.3f, false, 0.3f}}) {
        Playground ground;
        ground.addFloor();
        Prop& prop = ground.add(cube, {0, sunk - 0.5f, 0});
        if (isAwake) letGo(prop);
        ground.run(20);
        EXPECT_NEAR(lowestPoint(ground.objects[0]), after, 0.002) << sunk;
    }
}

TEST(Rest, APlatformTakesItsSleepersUpAndDown) {
    for (const auto& [way, steps] :
         {std::pair{-0.05f, 10}, {0.05f, 10}, {0.5f, 10}, {0.0005f, 1000}}) {
        Playground ground;
        Object& platform = ground.addBlock({4, 1, 4}, {0, 0.5f, 0});
        letGo(ground.add(cube, {0, -0.5f, 0}));
        Prop& top = letGo(ground.add(cube, {0, -1.5f, 0}));
        ASSERT_TRUE(ground.fallsAsleepWithin(30));
        for (int i = 0; i < steps; ++i, ground.run(1)) platform.position.y += way;
        EXPECT_TRUE(ground.fallsAsleepWithin(200)) << way;
        EXPECT_NEAR(top.position.y, float(steps) * way - 1.5f, 0.04) << way;
    }
}

TEST(Rest, OnABouncyFloorThatSinksNothingHopsHigherThanItFell) {
    for (const Shape& shape : {cube, ball}) {
        for (const float restitution : {0.5f, 0.8f}) {
            Playground ground;
            Object& floor = ground.addFloor(restitution);
            Prop& prop = letGo(ground.add(shape, {0, -0.5f, 0}));
            ASSERT_TRUE(ground.fallsAsleepWithin(30));
            std::array<float, 4> highest{}; // above the floor, in each quarter of the way
            for (int i = 0; i < 400; ++i) {
                floor.position.y += 0.03f;
                ground.run(1);
                const float height = floor.position.y - 1 - lowestPoint(ground.objects[0]);
                highest[i / 100] = std::max(highest[i / 100], height);
            }
            EXPECT_LT(highest[0], 0.2) << shape.name << restitution;
            EXPECT_LT(highest[3], 0.05) << shape.name << restitution;
            EXPECT_TRUE(ground.fallsAsleepWithin(200)) << shape.name << restitution;
            EXPECT_NEAR(prop.position.y, 11.5, 0.015) << shape.name << restitution;
        }
    }
}

TEST(Rest, AFastPlatformDoesNotPassThroughWhatItLifts) {
    for (const Shape& shape : {plank, cube, Shape{"marble", propSphere, {0.2f, 0.2f, 0.2f}}}) {
        for (const bool tilts : {false, true}) {
            Playground ground;
            Object& platform = ground.addBlock({40, 1, 40}, {0, 0.5f, 0});
            const Prop& prop = letGo(ground.add(shape, {10, -shape.size.y / 2, 0}));
            ASSERT_TRUE(ground.fallsAsleepWithin(30));
            for (int i = 0; i < 3; ++i, ground.run(1))
                tilts ? platform.rotation.z += 10 : platform.position.y -= 2;
            EXPECT_LT(prop.position.y, -4) << shape.name << tilts;
        }
    }
}

TEST(Rest, BodiesFallAsleepWhereTheNumbersAreCoarse) {
    const Vec3 place{5000, 5000, 5000};
    for (const Shape& shape : {cube, ball, plank}) {
        Playground ground;
        ground.addBlock({200, 2, 200}, place + Vec3{0, 1, 0});
        letGo(ground.add(shape, place + Vec3{0, -3, 0}));
        EXPECT_TRUE(ground.fallsAsleepWithin(200)) << shape.name;
        EXPECT_NEAR(lowestPoint(ground.objects[0]), place.y, 0.015) << shape.name;
    }
}

TEST(Rest, ALevelTurnsTheShortWay) {
    Playground ground;
    Object& bar =
        addInstanceToEnvPhysic(ground.env, placed(buildBoxMesh(10, 1, 1), {}, {0, 359, 0}));
    Prop& beside = ground.add(cube, {0, 0, 4});
    bar.rotation.y = 1;
    ground.run(1);
    EXPECT_TRUE(beside.resting);
    bar.rotation.y = 90;
    ground.run(1);
    EXPECT_FALSE(beside.resting);
}
