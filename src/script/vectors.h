// The vectors (3 floats) and matrices (16, row by row) of scripts, where they lie in a program.
// Each result is computed in double and rounded once. It may take the place of an operand.
#pragma once

#include <cmath>
#include <cstring>

#include "script/program.h"

namespace korvane {

inline void setVector(ScriptWord* to, double x, double y, double z) {
    to[0].f = float(x);
    to[1].f = float(y);
    to[2].f = float(z);
}

inline void addVectors(ScriptWord* to, const ScriptWord* a, const ScriptWord* b) {
    setVector(to, a[0].f + b[0].f, a[1].f + b[1].f, a[2].f + b[2].f);
}
inline void subtractVectors(ScriptWord* to, const ScriptWord* a, const ScriptWord* b) {
    setVector(to, a[0].f - b[0].f, a[1].f - b[1].f, a[2].f - b[2].f);
}
inline void scaleVector(ScriptWord* to, const ScriptWord* v, float by) {
    setVector(to, v[0].f * by, v[1].f * by, v[2].f * by);
}
inline void divideVector(ScriptWord* to, const ScriptWord* v, float by) {
    setVector(to, v[0].f / by, v[1].f / by, v[2].f / by);
}

inline float dotProduct(const ScriptWord* a, const ScriptWord* b) {
    return float(double(a[0].f) * b[0].f + double(a[1].f) * b[1].f + double(a[2].f) * b[2].f);
}

inline void crossProduct(ScriptWord* to, const ScriptWord* a, const ScriptWord* b) {
    const double ax = a[0].f, ay = a[1].f, az = a[2].f;
    const double bx = b[0].f, by = b[1].f, bz = b[2].f;
    setVector(to, ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx);
}

// The translation stands in the last row here, and in the last column below.
inline void vectorTimesMatrix(ScriptWord* to, const ScriptWord* v, const ScriptWord* m) {
    const double x = v[0].f, y = v[1].f, z = v[2].f;
    const auto column = [&](int c) {
        return x * m[c].f + y * m[4 + c].f + z * m[8 + c].f + m[12 + c].f;
    };
    setVector(to, column(0), column(1), column(2));
}

inline void matrixTimesVector(ScriptWord* to, const ScriptWord* m, const ScriptWord* v) {
    const double x = v[0].f, y = v[1].f, z = v[2].f;
    const auto row = [&](int r) {
        return m[4 * r].f * x + m[4 * r + 1].f * y + m[4 * r + 2].f * z + m[4 * r + 3].f;
    };
    setVector(to, row(0), row(1), row(2));
}

inline void matrixTimesMatrix(ScriptWord* to, const ScriptWord* a, const ScriptWord* b) {
    ScriptWord product[16];
    for (int r = 0; r < 4; r++) {
        for (int c = 0; c < 4; c++) {
            double sum = 0;
            for (int k = 0; k < 4; k++) sum += double(a[4 * r + k].f) * b[4 * k + c].f;
            product[4 * r + c].f = float(sum);
        }
    }
    std::memcpy(to, product, sizeof product);
}

// A rotation is that about x, then y, then z, in radians, for vectors on the right.
inline void setMatrix(ScriptWord* to, ScriptMatrix kind, const ScriptWord* by) {
    const double x = by[0].f, y = by[1].f, z = by[2].f;
    double m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    if (kind == ScriptMatrix::Translation) {
        m[12] = x, m[13] = y, m[14] = z;
    } else if (kind == ScriptMatrix::Scaling) {
        m[0] = x, m[5] = y, m[10] = z;
    } else if (kind == ScriptMatrix::Rotation) {
        const double c0 = std::cos(x), c1 = std::cos(y), c2 = std::cos(z);
        const double s0 = std::sin(x), s1 = std::sin(y), s2 = std::sin(z);
        m[0] = c2 * c1, m[1] = -s2 * c1, m[2] = s1;
        m[4] = s0 * c2 * s1 + s2 * c0, m[5] = c2 * c0 - s0 * s2 * s1, m[6] = -c1 * s0;
        m[8] = s2 * s0 - c0 * c2 * s1, m[9] = c0 * s2 * s1 + c2 * s0, m[10] = c1 * c0;
    }
    for (int k = 0; k < 16; k++) to[k].f = float(m[k]);
}

} // namespace korvane
