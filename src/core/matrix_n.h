// Dense matrices of any size, for systems of constraints. Offered to programs built on the engine:
// the physics of the modeller solves its chains link by link, and is judged by these.
#pragma once

#include <optional>
#include <vector>

#include "core/vector.h"

namespace korvane {

struct MatrixN {
    std::vector<float> data; // row by row
    int rows = 0, columns = 0;

    float& operator()(int row, int column) { return data[size_t(columns) * row + column]; }
    float operator()(int row, int column) const { return data[size_t(columns) * row + column]; }
};

// Gives the matrix that shape, with all elements 0. Memory that it has is used again.
void resizeMatrixN(MatrixN& matrix, int rows, int columns);
void clearMatrixN(MatrixN& matrix);
void scaleMatrixN(MatrixN& matrix, float by);

// Copies the source into the matrix with its first element at (row, column), as far as it fits.
void pasteMatrixN(MatrixN& matrix, const MatrixN& source, int row, int column);

MatrixN transposeMatrixN(const MatrixN& source);

// The constraint rows of a point `r` of a body, 4 × 6: three for the point's movement, one for
// the turn about r.
void buildCrossMatrixN4(MatrixN& matrix, Vec3 r, float scale);

// 5 × 6: the movement of `r`, and that of `p` along two axes across the main axis of `n`.
void buildCrossMatrixN5(MatrixN& matrix, Vec3 r, Vec3 p, Vec3 n, float scale);

// The column x with a × x = b, or nothing when the shapes do not match or there is no single x.
std::optional<MatrixN> solveMatrixN(const MatrixN& a, const MatrixN& b);

} // namespace korvane
