#include "core/matrix_n.h"

#include <algorithm>

namespace korvane {
namespace {

// How a point at `r` moves along the x, y and z axis when the body turns.
constexpr std::array<Vec3, 3> leverRows(Vec3 r, float s) {
    return {{{0, r.z * s, -r.y * s}, {-r.z * s, 0, r.x * s}, {r.y * s, -r.x * s, 0}}};
}

void setTurnPart(MatrixN& matrix, int row, Vec3 values) {
    for (int c = 0; c < 3; ++c) matrix(row, c) = values[c];
}

void setMovementRows(MatrixN& matrix, Vec3 r, float scale) {
    const auto rows = leverRows(r, scale);
    for (int row = 0; row < 3; ++row) {
        setTurnPart(matrix, row, rows[row]);
        matrix(row, 3 + row) = scale;
    }
}

} // namespace

void resizeMatrixN(MatrixN& matrix, int rows, int columns) {
    matrix.rows = rows;
    matrix.columns = columns;
    matrix.data.assign(size_t(rows) * columns, 0.0f);
}

void clearMatrixN(MatrixN& matrix) { std::fill(matrix.data.begin(), matrix.data.end(), 0.0f); }

void scaleMatrixN(MatrixN& matrix, float by) {
    for (float& element : matrix.data) element *= by;
}

void pasteMatrixN(MatrixN& matrix, const MatrixN& source, int row, int column) {
    const int rows = std::min(source.rows, matrix.rows - row);
    const int columns = std::min(source.columns, matrix.columns - column);
    for (int r = 0; r < rows; ++r)
        for (int c = 0; c < columns; ++c) matrix(row + r, column + c) = source(r, c);
}

MatrixN transposeMatrixN(const MatrixN& source) {
    MatrixN transposed;
    resizeMatrixN(transposed, source.columns, source.rows);
    for (int r = 0; r < source.rows; ++r)
        for (int c = 0; c < source.columns; ++c) transposed(c, r) = source(r, c);
    return transposed;
}

void buildCrossMatrixN4(MatrixN& matrix, Vec3 r, float scale) {
    resizeMatrixN(matrix, 4, 6);
    setMovementRows(matrix, r, scale);
    setTurnPart(matrix, 3, r);
}

void buildCrossMatrixN5(MatrixN& matrix, Vec3 r, Vec3 p, Vec3 n, float scale) {
    resizeMatrixN(matrix, 5, 6);
    setMovementRows(matrix, r, scale);
    const float x = std::abs(n.x), y = std::abs(n.y), z = std::abs(n.z);
    const auto rows = leverRows(p, scale);
    const auto [first, second] = z > x && z > y   ? std::array{0, 1}
                                 : y > x && y > z ? std::array{0, 2}
                                                  : std::array{2, 1};
    setTurnPart(matrix, 3, rows[first]);
    setTurnPart(matrix, 4, rows[second]);
}

std::optional<MatrixN> solveMatrixN(const MatrixN& a, const MatrixN& b) {
    const int n = a.rows;
    if (a.columns != n || b.rows != n || b.columns != 1) return std::nullopt;

    MatrixN work;
    resizeMatrixN(work, n, n + 1);
    pasteMatrixN(work, a, 0, 0);
    pasteMatrixN(work, b, 0, n);
    std::vector<float*> rows(n); // exchanged in place of the elements
    for (int r = 0; r < n; ++r) rows[r] = &work(r, 0);

    for (int i = 0; i < n; ++i) {
        int pivot = i;
        for (int r = i + 1; r < n; ++r)
            if (std::abs(rows[r][i]) > std::abs(rows[pivot][i])) pivot = r;
        std::swap(rows[i], rows[pivot]);
        const float* top = rows[i];
        const float inverse = 1 / top[i];
        if (!std::isfinite(top[i]) || !std::isfinite(inverse)) return std::nullopt;
        for (int r = i + 1; r < n; ++r) {
            float* row = rows[r];
            const float factor = row[i];
            if (factor == 0) continue; // constraints of bodies far apart in a chain
            for (int c = i + 1; c <= n; ++c) row[c] -= top[c] * factor * inverse;
        }
    }

    MatrixN x;
    resizeMatrixN(x, n, 1);
    for (int i = n - 1; i >= 0; --i) {
        float sum = 0;
        for (int j = i + 1; j < n; ++j) sum += rows[i][j] * x.data[j];
        x.data[i] = (rows[i][n] - sum) / rows[i][i];
    }
    return x;
}

} // namespace korvane
