#include "core/matrix_builders.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "core/point3.h"
#include "core/precision.h"

namespace korvane {
namespace {

struct Frame {
    Vec3 direction, up, side;

    explicit Frame(Vec3 along) : direction(normalizeVec3(along)) {
        Vec3 reference = referenceUpVector;
        if (std::abs(dotVec3(reference, direction)) > 0.9999f)
            reference = {reference.z, reference.x, reference.y};
        up = normalizeVec3(reference - dotVec3(reference, direction) * direction);
        side = normalizeVec3(crossVec3(direction, up));
    }
};

Matrix4 fromRows(Vec3 x, Vec3 y, Vec3 z, Vec3 position) {
    return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, //
             position.x, position.y, position.z, 1}};
}

float offDiagonalSquares(Matrix4 a) {
    a[0] = a[5] = a[10] = 0;
    return sumSquaresMatrix3(a);
}

} // namespace

void orientMatrix4YToDirection(Matrix4& m, Vec3 position, Vec3 direction) {
    const Frame frame(direction);
    m = m * fromRows(frame.side, frame.direction, frame.up, position);
}

void orientMatrix4ZToDirection(Matrix4& m, Vec3 position, Vec3 direction) {
    const Frame frame(direction);
    m = m * fromRows(frame.up, frame.side, frame.direction, position);
}

Matrix4 buildViewMatrix4(Vec3 eye, Vec3 direction, float rollDegrees) {
    const Frame frame(direction);
    Matrix4 view;
    translateMatrix4(view, -eye);
    view = view * setMatrix4Transposed(fromRows(frame.up, frame.side, frame.direction, {}));
    rotateMatrix4EulerDegrees(view, {0, 0, rollDegrees + 90});
    return view;
}

Vec3 computeBasisAxis(Vec3 direction, int which) {
    const Vec3 d = normalizeVec3(direction);
    Vec3 reference = referenceUpVector;
    if (std::abs(dotVec3(d, reference)) > 0.999f) reference = {0, 0, -1};
    const Vec3 a = normalizeVec3(reference - dotVec3(d, reference) * d);
    return which == 0 ? a : normalizeVec3(crossVec3(d, a));
}

Matrix4 reflectionMatrix4(Vec4 plane) {
    const auto [a, b, c, d] = plane;
    return {{1 - 2 * a * a, -2 * a * b, -2 * a * c, 0, //
             -2 * b * a, 1 - 2 * b * b, -2 * b * c, 0, //
             -2 * c * a, -2 * c * b, 1 - 2 * c * c, 0, //
             -2 * a * d, -2 * b * d, -2 * c * d, 1}};
}

Matrix4 planarShadowMatrix4(Vec4 light, Vec4 plane) {
    const float dot = plane.x * light.x + plane.y * light.y + plane.z * light.z + plane.w * light.w;
    const std::array l{light.x, light.y, light.z, light.w};
    const std::array p{plane.x, plane.y, plane.z, plane.w};
    Matrix4 shadow;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c) shadow(r, c) = (r == c ? dot : 0) - p[r] * l[c];
    return shadow;
}

float sumSquaresMatrix3(const Matrix4& m) {
    float sum = 0;
    for (int r = 0; r < 3; ++r)
        sum += m(r, 0) * m(r, 0) + m(r, 1) * m(r, 1) + m(r, 2) * m(r, 2) + m(r, 3) * m(r, 3);
    return sum;
}

Matrix4 jacobiEigenvectorsMatrix3(Matrix4 a) {
    constexpr float done = 1e-10f;
    constexpr std::array pairs{std::pair(0, 1), std::pair(0, 2), std::pair(1, 2)};
    Matrix4 vectors;
    for (int rotation = 0; rotation < 1500; ++rotation) {
        // Only one triangle is asked: rounding makes the other one differ a little.
        float largest = 0;
        for (const auto& pair : pairs)
            largest = std::max(largest, std::abs(a(pair.first, pair.second)));
        auto [p, q] = pairs[2];
        for (const auto& pair : pairs)
            if (largest - std::abs(a(pair.first, pair.second)) < 1e-10f) std::tie(p, q) = pair;

        const double difference = a(q, q) - a(p, p);
        double angle;
        if (std::abs(difference) > precision.weldEpsilon)
            angle = std::atan(2.0 * a(p, q) / difference) / 2;
        else if (offDiagonalSquares(a) >= done && std::abs(a(p, q)) > 1e-5f * std::abs(a(p, p)))
            angle =
                std::copysign(std::atan(1.0), a(p, q)); // the limit for equal values: 45 degrees
        else
            break; // only rounding is left, and turning by it would tilt the axes of a round shape

        Matrix4 turn;
        turn(p, p) = turn(q, q) = static_cast<float>(std::cos(angle));
        turn(p, q) = static_cast<float>(std::sin(angle));
        turn(q, p) = -turn(p, q);
        const Matrix4 back = setMatrix4Transposed(turn);
        vectors = back * vectors;
        a = back * a * turn;
        if (offDiagonalSquares(a) < done) break;
    }
    return vectors;
}

Matrix4 principalAxes(std::span<const Vec3> points) {
    Point3 sum;
    for (const Vec3 point : points) sum = sum + toPoint3(point);
    const Vec3 mean = toVec3(sum) / float(points.size());
    double spread[3][3] = {};
    for (const Vec3 point : points) {
        const Point3 d = toPoint3(point - mean);
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 3; ++c) spread[r][c] += d[r] * d[c];
    }
    // Scaled, so that the size of the cloud plays no part.
    const double trace = spread[0][0] + spread[1][1] + spread[2][2];
    Matrix4 covariance;
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 3; ++c) covariance(r, c) = trace > 0 ? float(spread[r][c] / trace) : 0;
    return jacobiEigenvectorsMatrix3(covariance);
}

std::optional<Matrix4> inverseTransposeMatrix3Of4(const Matrix4& a) {
    // In double, because the corners of a small triangle far from the origin differ little.
    const auto m = [&](int r, int c) { return double(a(r, c)); };
    const std::array terms{m(0, 0) * m(1, 1) * m(2, 2),  m(0, 2) * m(1, 0) * m(2, 1),
                           m(0, 1) * m(1, 2) * m(2, 0),  -m(0, 2) * m(1, 1) * m(2, 0),
                           -m(0, 0) * m(1, 2) * m(2, 1), -m(0, 1) * m(1, 0) * m(2, 2)};
    double determinant = 0, size = 0;
    for (const double term : terms) {
        determinant += term;
        size += std::abs(term);
    }
    if (!(std::abs(determinant) > 1e-15 * size)) return std::nullopt;

    Matrix4 result;
    for (int r = 0; r < 3; ++r) {
        for (int c = 0; c < 3; ++c) {
            const int r1 = (r + 1) % 3, r2 = (r + 2) % 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
            result(r, c) =
                static_cast<float>((m(r1, c1) * m(r2, c2) - m(r1, c2) * m(r2, c1)) / determinant);
        }
    }
    return result;
}

std::optional<Matrix4> inverseMatrix4(const Matrix4& a) {
    std::array<std::array<double, 8>, 4> rows{}; // the matrix, and beside it its inverse to be
    std::array<double, 4> largest{};
    for (int r = 0; r < 4; ++r) {
        for (int c = 0; c < 4; ++c) {
            rows[r][c] = a(r, c);
            largest[c] = std::max(largest[c], std::abs(rows[r][c]));
        }
        rows[r][4 + r] = 1;
    }
    for (int i = 0; i < 4; ++i) {
        int pivot = i;
        for (int j = i + 1; j < 4; ++j)
            if (std::abs(rows[j][i]) > std::abs(rows[pivot][i])) pivot = j;
        std::swap(rows[pivot], rows[i]);
        const double value = rows[i][i];
        if (!(std::abs(value) > 1e-14 * largest[i])) return std::nullopt;
        for (double& element : rows[i]) element /= value;
        for (int j = 0; j < 4; ++j) {
            if (j == i) continue;
            const double factor = rows[j][i];
            for (int c = 0; c < 8; ++c) rows[j][c] -= factor * rows[i][c];
        }
    }
    Matrix4 inverse;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c) inverse(r, c) = static_cast<float>(rows[r][4 + c]);
    return inverse;
}

} // namespace korvane
