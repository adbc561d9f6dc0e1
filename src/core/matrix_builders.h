// Matrices for a purpose: frames along a direction, cameras, mirrors and shadows on a plane,
// principal axes, inverses.
#pragma once

#include <optional>
#include <span>

#include "core/matrix4.h"

namespace korvane {

// The scene's y axis points down.
inline constexpr Vec3 referenceUpVector{0, -1, 0};

// Append a frame at `position`. Its rows are (side, direction, up) and (up, side, direction).
void orientMatrix4YToDirection(Matrix4& m, Vec3 position, Vec3 direction);
void orientMatrix4ZToDirection(Matrix4& m, Vec3 position, Vec3 direction);

// From the world to a camera that looks along `direction`, its third axis.
Matrix4 buildViewMatrix4(Vec3 eye, Vec3 direction, float rollDegrees);

// Two unit axes across a direction, number 0 and 1.
Vec3 computeBasisAxis(Vec3 direction, int which);

// Mirrors at a plane whose normal has length 1.
Matrix4 reflectionMatrix4(Vec4 plane);

// Throws points onto the plane, away from a light: w = 1 a point, 0 a direction.
Matrix4 planarShadowMatrix4(Vec4 light, Vec4 plane);

// Over the first three rows, with their fourth column.
float sumSquaresMatrix3(const Matrix4& m);

// Rows 0 to 2 are the unit eigenvectors of the symmetric upper left 3 × 3, unsorted: callers
// count on the order in which the rotations leave them.
Matrix4 jacobiEigenvectorsMatrix3(Matrix4 a);

// The directions in which a cloud of points spreads, as its rows 0 to 2.
Matrix4 principalAxes(std::span<const Vec3> points);

// The transposed inverse of the upper left 3 × 3, or nothing when it has none. Callers that
// want the plain inverse pass a transposed matrix.
std::optional<Matrix4> inverseTransposeMatrix3Of4(const Matrix4& a);

std::optional<Matrix4> inverseMatrix4(const Matrix4& a);

} // namespace korvane
