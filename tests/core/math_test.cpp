#include <gtest/gtest.h>

#include <numbers>
#include <random>
#include <vector>

#include "core/matrix_builders.h"
#include "core/precision.h"

using namespace korvane;

namespace {

using Wide = std::array<std::array<double, 4>, 4>; // the same mathematics in double

constexpr double degree = std::numbers::pi / 180;

struct Random {
    std::mt19937 bits{7};
    double operator()(double from, double to) {
        return std::uniform_real_distribution<double>(from, to)(bits);
    }
    Vec3 vector(float size = 10) {
        const auto one = [&] { return static_cast<float>((*this)(-size, size)); };
        return {one(), one(), one()};
    }
    Matrix4 matrix() {
        Matrix4 m;
        for (float& element : m.m) element = static_cast<float>((*this)(-10, 10));
        return m;
    }
};

Wide wide(const Matrix4& m) {
    Wide w;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c) w[r][c] = m(r, c);
    return w;
}

Wide multiply(const Wide& a, const Wide& b) {
    Wide product{};
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            for (int k = 0; k < 4; ++k) product[r][c] += a[r][k] * b[k][c];
    return product;
}

// The textbook turn of column vectors about one axis.
Wide turn(int axis, double radians) {
    Wide m{};
    const int a = (axis + 1) % 3, b = (axis + 2) % 3;
    m[axis][axis] = m[3][3] = 1;
    m[a][a] = m[b][b] = std::cos(radians);
    m[a][b] = -std::sin(radians);
    m[b][a] = std::sin(radians);
    return m;
}

void expectNear(const Matrix4& m, const Wide& expected, double tolerance) {
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            EXPECT_NEAR(m(r, c), expected[r][c], tolerance) << "row " << r << ", column " << c;
}

void expectNear(Vec3 v, Vec3 expected, float tolerance = 1e-5f) {
    EXPECT_LT(lengthVec3(v - expected), tolerance)
        << v.x << " " << v.y << " " << v.z << " instead of " << expected.x << " " << expected.y
        << " " << expected.z;
}

Vec3 row(const Matrix4& m, int r) { return {m(r, 0), m(r, 1), m(r, 2)}; }

} // namespace

TEST(Math, ObjectRotationsTurnAboutXThenYThenZ) {
    Random random;
    for (int i = 0; i < 100; ++i) {
        const Vec3 degrees = random.vector(720);
        const Wide expected =
            multiply(multiply(turn(0, degrees.x * degree), turn(1, degrees.y * degree)),
                     turn(2, degrees.z * degree));
        Matrix4 m;
        rotateMatrix4EulerDegrees(m, degrees);
        expectNear(m, expected, 3e-6);

        Matrix4 byQuaternion;
        applyQuaternionToMatrix4(byQuaternion, eulerDegreesToQuaternion(degrees));
        expectNear(byQuaternion, expected, 5e-6);
    }
    Matrix4 m;
    rotateMatrix4EulerDegrees(m, {90, 90, 0});
    expectNear(transformPointMatrix4({0, 1, 0}, m), {1, 0, 0});
}

TEST(Math, AxisRotationsTurnTheOtherWay) {
    Matrix4 m;
    rotateMatrix4AxisAngle(m, {0, 0, 1}, std::numbers::pi_v<float> / 2);
    expectNear(transformPointMatrix4({1, 0, 0}, m), {0, 1, 0});

    Random random;
    for (int i = 0; i < 100; ++i) {
        const Vec3 axis = normalizeVec3(random.vector());
        const float angle = static_cast<float>(random(-6, 6));
        Matrix4 byAxis, byQuaternion;
        rotateMatrix4AxisAngle(byAxis, axis, angle);
        applyQuaternionToMatrix4(byQuaternion, quaternionFromAxisAngle(axis * 3, angle));
        expectNear(byAxis, wide(byQuaternion), 2e-6);
    }
}

TEST(Math, TransformsAreAppended) {
    Random random;
    for (int i = 0; i < 100; ++i) {
        const Matrix4 a = random.matrix(), b = random.matrix();
        expectNear(a * b, multiply(wide(a), wide(b)), 1e-4);

        const Vec3 by = random.vector();
        Matrix4 moved = a, scaled = a;
        translateMatrix4(moved, by);
        scaleMatrix4(scaled, by);
        expectNear(moved,
                   wide(a * Matrix4{{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, by.x, by.y, by.z, 1}}), 0);
        expectNear(scaled,
                   wide(a * Matrix4{{by.x, 0, 0, 0, 0, by.y, 0, 0, 0, 0, by.z, 0, 0, 0, 0, 1}}), 0);
    }
}

TEST(Math, InterpolationTurnsEvenly) {
    const auto about = [](Vec3 axis, double degrees) {
        return quaternionFromAxisAngle(axis, static_cast<float>(degrees * degree));
    };
    // Also the long way round, which keys of 0 and 270 degrees ask for.
    for (const double target : {0.0, 0.001, 30.0, 170.0, 270.0, 340.0}) {
        for (const float t : {0.0f, 0.25f, 0.5f, 1.0f}) {
            const Quaternion q = slerpQuaternion({}, about({0, 1, 0}, target), t);
            const Quaternion expected = about({0, 1, 0}, target * t);
            EXPECT_NEAR(q.w, expected.w, 1e-5) << target << " at " << t;
            EXPECT_NEAR(q.y, expected.y, 1e-5) << target << " at " << t;
        }
    }
    // Half a turn to either side is one orientation: the object must not move in between.
    for (const float t : {0.0f, 0.3f, 1.0f}) {
        Matrix4 m;
        applyQuaternionToMatrix4(m, slerpQuaternion(eulerDegreesToQuaternion({0, 180, 0}),
                                                    eulerDegreesToQuaternion({0, -180, 0}), t));
        expectNear(m, turn(1, std::numbers::pi), 1e-5);
    }
}

TEST(Math, ZeroVectorsStayZero) {
    EXPECT_EQ(normalizeVec3({}), Vec3());
    EXPECT_EQ(normalizeVec2({}), Vec2());
    EXPECT_EQ(normalizePlane({0, 0, 0, 5}), (Vec4{0, 0, 0, 5}));
    EXPECT_EQ(normalizePlane({0, 0, 2, 5}), (Vec4{0, 0, 1, 2.5f}));
    EXPECT_EQ(normalizePlaneDouble({0, 0, 0, 5}), (std::array<double, 4>{0, 0, 0, 5}));
    EXPECT_EQ(normalizePlaneDouble({0, 3, 4, 1}), (std::array<double, 4>{0, 0.6, 0.8, 0.2}));
}

TEST(Math, FramesStandOnTheirDirection) {
    Random random;
    std::vector<Vec3> directions{{0, 1, 0}, {0, -3, 0}, {0.001f, 1, 0}, {1, 1, 0}, {0, 0, 1}};
    for (int i = 0; i < 50; ++i) directions.push_back(random.vector());
    for (const Vec3 direction : directions) {
        const Vec3 d = normalizeVec3(direction), position = random.vector();
        Matrix4 y, z;
        orientMatrix4YToDirection(y, position, direction);
        orientMatrix4ZToDirection(z, position, direction);
        expectNear(row(y, 1), d);
        expectNear(row(z, 2), d);
        expectNear(row(y, 2), row(z, 0)); // up
        for (const Matrix4& m : {y, z}) {
            expectNear(row(m, 3), position);
            EXPECT_NEAR(lengthVec3(row(m, 0)), 1, 1e-5);
            EXPECT_NEAR(dotVec3(row(m, 0), d), row(m, 0) == d, 1e-5);
            expectNear(crossVec3(row(m, 0), row(m, 1)), row(m, 2));
            EXPECT_LE(row(z, 0).y, 1e-5) << "up is the negative y axis";
        }

        const Matrix4 view = buildViewMatrix4(position, direction, 0);
        expectNear(transformPointMatrix4(position + d * 5, view), {0, 0, 5}, 1e-4f);

        const Vec3 a = computeBasisAxis(direction, 0), b = computeBasisAxis(direction, 1);
        expectNear(crossVec3(d, a), b);
        EXPECT_NEAR(dotVec3(a, d), 0, 1e-5);
    }
    expectNear(computeBasisAxis({0, -1, 0}, 0), {0, 0, -1});
    expectNear(computeBasisAxis({0, -1, 0}, 1), {1, 0, 0});
}

TEST(Math, MirrorsAndShadowsOnAPlane) {
    expectNear(transformPointMatrix4({3, 5, 1}, reflectionMatrix4({0, 1, 0, -2})), {3, -1, 1});
    Random random;
    for (int i = 0; i < 50; ++i) {
        const Vec3 normal = normalizeVec3(random.vector()), p = random.vector();
        const Vec4 plane{normal.x, normal.y, normal.z, 3};
        const float distance = dotVec3(normal, p) + 3;
        expectNear(transformPointMatrix4(p, reflectionMatrix4(plane)), p - 2 * distance * normal,
                   1e-4f);

        const Vec3 light = p + normal * 40 + random.vector(3);
        const Vec4 shadow = projectPointMatrix4(
            {p.x, p.y, p.z, 1}, planarShadowMatrix4({light.x, light.y, light.z, 1}, plane));
        const Vec3 s{shadow.x, shadow.y, shadow.z};
        EXPECT_NEAR(dotVec3(normal, s) + 3, 0, 1e-3);
        EXPECT_LT(lengthVec3(crossVec3(normalizeVec3(p - light), normalizeVec3(s - light))), 1e-4);
    }
}

TEST(Math, PrincipalAxes) {
    EXPECT_EQ(jacobiEigenvectorsMatrix3({{3, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1}}), Matrix4());

    // Vertices along a line of 45 degrees: equal values on the diagonal.
    const Matrix4 line = jacobiEigenvectorsMatrix3({{1, 1, 0, 0, 1, 1, 0, 0, 0, 0, 0}});
    const float half = std::sqrt(0.5f);
    EXPECT_NEAR(std::abs(dotVec3(row(line, 0), {half, half, 0})) +
                    std::abs(dotVec3(row(line, 1), {half, half, 0})),
                1, 1e-5);

    // A round shape keeps the world's axes, whatever rounding left beside the diagonal.
    Matrix4 round{{3e5f, 0.02f, 0, 0, 0.02f, 3e5f, 0, 0, 0, 0, 3e5f}};
    EXPECT_EQ(jacobiEigenvectorsMatrix3(round), Matrix4());

    Random random;
    for (int i = 0; i < 100; ++i) {
        Matrix4 turned;
        rotateMatrix4EulerDegrees(turned, random.vector(180));
        Matrix4 values{{5, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0.5f}};
        const Matrix4 a = setMatrix4Transposed(turned) * values * turned;
        const Matrix4 axes = jacobiEigenvectorsMatrix3(a);
        for (int r = 0; r < 3; ++r) {
            const Vec3 axis = row(axes, r), image = transformDirectionMatrix4(axis, a);
            EXPECT_NEAR(lengthVec3(axis), 1, 1e-5);
            expectNear(image, dotVec3(image, axis) * axis, 1e-4f);
        }
    }
}

TEST(Math, Inverses) {
    Random random;
    for (int i = 0; i < 200; ++i) {
        const Matrix4 a = random.matrix();
        const auto inverse = inverseMatrix4(a);
        ASSERT_TRUE(inverse);
        expectNear(a * *inverse, wide(Matrix4()), 1e-2);

        Matrix4 corner = a;
        for (const int outside : {3, 7, 11, 12, 13, 14}) corner[outside] = 0;
        corner[15] = 1;
        const auto transposed = inverseTransposeMatrix3Of4(a);
        ASSERT_TRUE(transposed);
        expectNear(corner * setMatrix4Transposed(*transposed), wide(Matrix4()), 1e-2);
    }
    const Matrix4 swapped{{0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0}};
    EXPECT_EQ(inverseMatrix4(swapped), swapped);

    // The corners of a triangle without area, as the painting tools may pass them.
    const Matrix4 flat{{1.1f, 2.3f, 3.7f, 0, 2.2f, 4.6f, 7.4f, 0, 5, 1, 9, 0, 0, 0, 0, 1}};
    EXPECT_FALSE(inverseTransposeMatrix3Of4(flat));
    EXPECT_FALSE(inverseMatrix4(flat));
    EXPECT_FALSE(inverseMatrix4(Matrix4{{}}));
}
