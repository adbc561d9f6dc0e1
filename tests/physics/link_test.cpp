#include "core/matrix_n.h"
#include "playground.h"

using namespace korvane;

namespace {

constexpr Shape bead{"bead", propBox, {0.8f, 0.3f, 0.3f}};

Vec3 toPropLocalPoint(const Prop& prop, Vec3 point) {
    return transformDirectionMatrix4(point - prop.position,
                                     setMatrix4Transposed(getPropRotationMatrix(prop)));
}

void join(Playground& ground, Prop& a, Prop& b, Vec3 point) {
    EXPECT_TRUE(createPropPairLink(ground.env, a, toPropLocalPoint(a, point), b,
                                   toPropLocalPoint(b, point)));
}

void hang(Playground& ground, Prop& prop, Vec3 point) {
    EXPECT_TRUE(createPropAnchorLink(ground.env, prop, point, toPropLocalPoint(prop, point)));
}

// Level, from the origin along x. Every other link is made first, so that chains must be joined.
void addChain(Playground& ground, int count) {
    for (int i = 0; i < count; ++i)
        letGo(ground.add(bead, {float(i) + 0.5f, 0, 0})).linkFriction = 0.1f;
    hang(ground, ground.objects[0].prop, {});
    for (const int first : {2, 1})
        for (int i = first; i < count; i += 2)
            join(ground, ground.objects[i].prop, ground.objects[i - 1].prop, {float(i), 0, 0});
}

float widestJoint(const EnvPhysic& env) {
    const auto inWorld = [](const Prop* prop, Vec3 attach) {
        return prop ? transformPointMatrix4(attach, getPropWorldMatrix(*prop)) : attach;
    };
    float widest = 0;
    for (const LinkChain& chain : env.chains)
        for (const PropLink& link : chain.links)
            widest = std::max(widest, lengthVec3(inWorld(link.bodyA, link.attachA) -
                                                 inWorld(link.bodyB, link.attachB)));
    return widest;
}

} // namespace

TEST(Links, APendulumHasItsPeriod) {
    Playground ground;
    Prop& prop = letGo(
        ground.add(cube, Vec3{std::sin(10 * degree), std::cos(10 * degree), 0} * 2, {0, 0, 10}));
    hang(ground, prop, {});
    std::vector<float> passes;
    for (int step = 0; step < 300; ++step) {
        const float before = prop.position.x;
        ground.run(1);
        if (before > 0 && prop.position.x <= 0)
            passes.push_back((float(step) + before / (before - prop.position.x)) * stepTime);
    }
    ASSERT_GE(passes.size(), 3u);
    EXPECT_NEAR((passes[2] - passes[0]) / 2, 3.052, 0.03);
}

TEST(Links, ALongChainKeepsItsJointsClosed) {
    Playground ground;
    addChain(ground, 31);
    EXPECT_EQ(ground.env.chains.size(), 1u);
    float widest = 0;
    for (int i = 0; i < 100; ++i, ground.run(1)) widest = std::max(widest, widestJoint(ground.env));
    EXPECT_LT(widest, 0.001);
    EXPECT_GT(ground.objects.back().prop.position.y, 10);
}

TEST(Links, AChainComesToHangStraightSleepsAndWakesAsAWhole) {
    Playground ground;
    addChain(ground, 5);
    EXPECT_TRUE(ground.fallsAsleepWithin(3000));
    for (const Object& object : ground.objects) EXPECT_NEAR(object.prop.position.x, 0, 0.05);

    shoot(ground.add(ball, {-1, 4.4f, 0}), {8, 0, 0});
    ground.run(6);
    EXPECT_FALSE(ground.objects[0].prop.resting);
    EXPECT_GT(ground.objects[4].prop.position.x, 0.2);
}

TEST(Links, ADoorSwingsAboutItsTwoHinges) {
    for (const bool hasFrame : {false, true}) {
        Playground ground;
        Prop& door = ground.add({"door", propBox, {1, 2, 0.1f}}, {0.5f, 0, 0});
        Prop& frame = ground.add(cube, {-0.5f, 0, 0});
        for (const Vec3 hinge : {Vec3{0, -0.8f, 0}, Vec3{0, 0.8f, 0}})
            hasFrame ? join(ground, door, frame, hinge) : hang(ground, door, hinge);
        for (const Vec3 bolt : {Vec3{-1, 0.5f, 0}, Vec3{-1, -0.5f, 0}, Vec3{-0.5f, 0, 0.5f}})
            hang(ground, frame, bolt);
        shoot(door, {0, 0, 1});
        ground.run(30);
        EXPECT_GT(door.position.z, 0.45);
        EXPECT_NEAR(door.position.y, 0, 1e-3);
        EXPECT_LT(widestJoint(ground.env), 1e-4);
    }
}

// Its joints say nearly the same as each other, however it bends.
TEST(Links, AClothHoldsTogetherWhenItIsHit) {
    constexpr int side = 5;
    for (const int hooks : {2, side}) {
        Playground ground;
        for (int i = 0; i < side * side; ++i) {
            const Vec3 place{float(i % side), float(i / side), 0};
            Prop& patch = letGo(ground.add({"patch", propBox, {1, 1, 0.1f}}, place));
            patch.linkFriction = 0.1f;
            if (i % side > 0) join(ground, patch, ground.objects[i - 1].prop, place - Vec3{0.5f});
            if (i >= side)
                join(ground, patch, ground.objects[i - side].prop, place - Vec3{0, 0.5f});
            else if (i % (side - 1) == 0 || hooks == side)
                hang(ground, patch, place - Vec3{0, 0.5f});
        }
        for (int hit = 0; hit < 4; ++hit) {
            shoot(ground.objects[7 * hit].prop, {3, 0, 15});
            for (int i = 0; i < 30; ++i, ground.run(1))
                ASSERT_LT(widestJoint(ground.env), 0.01) << hooks << " hooks, hit " << hit;
        }
    }
}

// The judge is the whole system of bodies and multipliers, solved at once, whose joints are stiff.
TEST(Links, VelocitiesAreThoseOfTheDenseSystem) {
    constexpr int bodies = 4, rows = 4 * bodies;
    Playground ground;
    Dice dice;
    const auto anyVector = [&] { return dice.anyRotation() / 180; };
    for (int i = 0; i < bodies; ++i) {
        Prop& prop = ground.add(cube, anyVector() * 3, dice.anyRotation());
        prop.velocity = anyVector();
        prop.angularVelocity = anyVector();
        i == 0 ? hang(ground, prop, anyVector())
               : join(ground, prop, ground.objects[i / 2].prop, anyVector());
    }
    LinkChain& chain = ground.env.chains.at(0);
    MatrixN system, momentum, block;
    resizeMatrixN(system, 6 * bodies + rows, 6 * bodies + rows);
    resizeMatrixN(momentum, system.rows, 1);
    for (int i = 0; i < 6 * bodies; ++i) {
        const Prop& prop = *chain.chainProps[i / 6];
        system(i, i) = i % 6 < 3 ? 10.0f / 6 : 10;
        momentum(i, 0) = system(i, i) * (i % 6 < 3 ? prop.angularVelocity : prop.velocity)[i % 3];
    }
    int row = 6 * bodies;
    for (const PropLink& link : chain.links) {
        for (const auto& [prop, attach, slot, sign] :
             {std::tuple(link.bodyA, link.attachA, link.slotA, 1.0f),
              {link.bodyB, link.attachB, link.slotB, -1.0f}}) {
            if (!prop) continue;
            buildCrossMatrixN4(
                block, transformDirectionMatrix4(attach, getPropRotationMatrix(*prop)), sign);
            pasteMatrixN(system, block, row, 6 * int(slot));
            pasteMatrixN(system, transposeMatrixN(block), 6 * int(slot), row);
        }
        row += 4;
    }
    const auto expected = solveMatrixN(system, momentum);
    ASSERT_TRUE(expected);
    stepLinkChain(chain, 0.0035f, 1);
    for (int i = 0; i < 6 * bodies; ++i) {
        const Prop& prop = *chain.chainProps[i / 6];
        EXPECT_NEAR((i % 6 < 3 ? prop.angularVelocity : prop.velocity)[i % 3], (*expected)(i, 0),
                    5e-4);
    }
}

TEST(Links, AChainFallsApartWhereABodyIsTakenOut) {
    Playground ground;
    addChain(ground, 5);
    removePropFromEnvPhysic(ground.env, ground.objects[2].prop);
    const Vec3 left = ground.objects[2].prop.position;
    ground.run(60);
    EXPECT_EQ(ground.objects[2].prop.position, left);
    EXPECT_LT(ground.objects[1].prop.position.y, 2);
    EXPECT_GT(ground.objects[3].prop.position.y, 10);
    EXPECT_EQ(ground.env.chains.size(), 2u);
    EXPECT_LT(widestJoint(ground.env), 0.001);
}

TEST(Links, SenselessLinksAreRefusedAndRepeatsIgnored) {
    Playground ground, elsewhere;
    Prop &a = ground.add(cube, {}), &b = ground.add(cube, {1, 0, 0});
    EXPECT_FALSE(createPropPairLink(ground.env, a, {}, a, {1, 0, 0}));
    EXPECT_FALSE(createPropPairLink(ground.env, a, {}, elsewhere.add(cube, {}), {}));
    EXPECT_FALSE(createPropAnchorLink(ground.env, a, {NAN, 0, 0}, {}));
    EXPECT_TRUE(ground.env.chains.empty());
    join(ground, a, b, {0.5f, 0, 0});
    join(ground, a, b, {0.5f, 0, 0});
    join(ground, b, a, {0.5f, 0, 0});
    EXPECT_EQ(ground.env.chains.at(0).links.size(), 1u);
}

TEST(Links, ContradictingLinksKeepTheirBodiesNear) {
    Dice dice;
    for (int i = 0; i < 12; ++i) {
        Playground ground;
        ground.addFloor();
        for (int k = 0; k < 4; ++k) throwDown(ground.add(cube, {float(k), -1, 0}));
        const auto anyBody = [&]() -> Prop& {
            return ground.objects[dice.numbers.next() % 4].prop;
        };
        const auto anyPoint = [&] {
            return dice.numbers.next() % 3 ? dice.anyRotation() / 90 : Vec3();
        };
        for (int k = 0; k <= i % 12; ++k) {
            Prop &a = anyBody(), &b = anyBody();
            const Vec3 first = anyPoint(), second = anyPoint();
            &a == &b ? createPropAnchorLink(ground.env, a, first, second)
                     : createPropPairLink(ground.env, a, first, b, second);
        }
        ground.run(30);
        for (const Object& object : ground.objects)
            EXPECT_LT(lengthVec3(object.prop.position), 100) << i;
    }
}
