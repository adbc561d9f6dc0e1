#include "core/matrix_n.h"

#include <gtest/gtest.h>

#include <random>
#include <tuple>

using namespace korvane;

namespace {

MatrixN matrixOf(int rows, int columns, std::vector<float> data) {
    return {std::move(data), rows, columns};
}

std::vector<float> rowOf(const MatrixN& m, int r) {
    return {m.data.begin() + r * m.columns, m.data.begin() + (r + 1) * m.columns};
}

} // namespace

TEST(MatrixN, ConstraintRowsGiveTheVelocityOfAPoint) {
    std::mt19937 bits(3);
    std::uniform_real_distribution<float> any(-5, 5);
    const Vec3 r{any(bits), any(bits), any(bits)}, spin{any(bits), any(bits), any(bits)};
    const Vec3 speed{any(bits), any(bits), any(bits)};
    MatrixN rows;
    buildCrossMatrixN4(rows, r, -1);
    const std::array body{spin.x, spin.y, spin.z, speed.x, speed.y, speed.z};
    const Vec3 point = speed + crossVec3(spin, r);
    const std::array expected{-point.x, -point.y, -point.z, dotVec3(r, spin)};
    for (int row = 0; row < 4; ++row) {
        float sum = 0;
        for (int c = 0; c < 6; ++c) sum += rows(row, c) * body[c];
        EXPECT_NEAR(sum, expected[row], 1e-4) << row;
    }
}

TEST(MatrixN, ContactRowsLieAcrossTheMainAxis) {
    const std::vector<float> x{0, 3, -2, 0, 0, 0}, y{-3, 0, 1, 0, 0, 0}, z{2, -1, 0, 0, 0, 0};
    for (const auto& [normal, first, second] : {std::tuple(Vec3{0, 0, 1}, x, y),
                                                {Vec3{0, -2, 1}, x, z},
                                                {Vec3{3, 1, 1}, z, y},
                                                {Vec3{1, 1, 0}, z, y}}) {
        MatrixN rows;
        buildCrossMatrixN5(rows, {4, 5, 6}, {1, 2, 3}, normal, 1);
        EXPECT_EQ(rowOf(rows, 3), first);
        EXPECT_EQ(rowOf(rows, 4), second);
    }
}

TEST(MatrixN, ScalesAndClearsInPlace) {
    MatrixN m = matrixOf(2, 2, {1, -2, 0, 4});
    scaleMatrixN(m, -2);
    EXPECT_EQ(m.data, (std::vector<float>{-2, 4, 0, -8}));
    clearMatrixN(m);
    EXPECT_EQ(m.data, std::vector<float>(4));
    EXPECT_EQ(m.rows, 2);
}

TEST(MatrixN, SolvesWhatHasOneSolution) {
    EXPECT_EQ(solveMatrixN(matrixOf(2, 2, {0, 1, 1, 0}), matrixOf(2, 1, {2, 3}))->data,
              (std::vector<float>{3, 2}));
    for (const float element : {4.0f, INFINITY, NAN})
        EXPECT_FALSE(solveMatrixN(matrixOf(2, 2, {1, 2, 2, element}), matrixOf(2, 1, {1, 1})));
    EXPECT_FALSE(solveMatrixN(matrixOf(2, 2, {1, 0, 0, 1}), matrixOf(2, 2, {1, 1, 1, 1})));
    EXPECT_FALSE(solveMatrixN(matrixOf(2, 3, {1, 0, 0, 1, 0, 0}), matrixOf(2, 1, {1, 1})));

    std::mt19937 bits(5);
    std::uniform_real_distribution<float> any(-1, 1);
    const int n = 60;
    MatrixN a, b;
    resizeMatrixN(a, n, n);
    resizeMatrixN(b, n, 1);
    for (int r = 0; r < n; ++r) {
        b(r, 0) = any(bits);
        for (int c = 0; c < n; ++c)
            if (std::abs(r - c) < 8) a(r, c) = any(bits) + 4 * (r == c); // a chain of bodies
    }
    const auto x = solveMatrixN(a, b);
    ASSERT_TRUE(x);
    for (int r = 0; r < n; ++r) {
        double sum = 0;
        for (int c = 0; c < n; ++c) sum += double(a(r, c)) * x->data[c];
        EXPECT_NEAR(sum, b(r, 0), 1e-5);
    }
}

TEST(MatrixN, PastesAndTransposes) {
    MatrixN m;
    resizeMatrixN(m, 2, 3);
    pasteMatrixN(m, matrixOf(2, 2, {1, 2, 3, 4}), 0, 1);
    EXPECT_EQ(m.data, (std::vector<float>{0, 1, 2, 0, 3, 4}));
    EXPECT_EQ(transposeMatrixN(m).data, (std::vector<float>{0, 0, 1, 3, 2, 4}));
    pasteMatrixN(m, matrixOf(2, 2, {9, 9, 9, 9}), 1, 2); // only one element has room
    EXPECT_EQ(m.data, (std::vector<float>{0, 1, 2, 0, 3, 9}));
}
