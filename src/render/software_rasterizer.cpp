#include "render/software_rasterizer.h"

#include <algorithm>
#include <cmath>

#include "core/precision.h"

namespace korvane {
namespace {

// Far points give numbers that no integer holds.
int truncate(float value) {
    constexpr float limit = 1 << 24;
    return std::isnan(value) ? 0 : static_cast<int>(std::clamp(value, -limit, limit));
}

float normalizedDepth(float w) {
    constexpr float nearEnd = 1 / SoftRenderTarget::nearPlane;
    return (1 / w - nearEnd) / (1 / SoftRenderTarget::farPlane - nearEnd);
}

bool passesDepth(SoftDepthMode mode, float depth, float stored) {
    return mode == SoftDepthMode::always ||
           (mode == SoftDepthMode::nearer ? depth < stored : depth > stored);
}

int wrap(int place, int size) {
    place %= size;
    return place < 0 ? place + size : place;
}

float brushCoverage(const SoftRenderTarget& target, float u, float v) {
    if (target.brush.empty()) return 1;
    const int column = wrap(truncate(u * target.brushWidth), target.brushWidth);
    const int row = wrap(truncate(v * target.brushHeight), target.brushHeight);
    return target.brush[static_cast<size_t>(row) * target.brushWidth + column] / 255.0f;
}

uint32_t layWhiteOver(uint32_t colour, float coverage) {
    uint32_t result = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const float old = static_cast<float>(colour >> shift & 255);
        const float value = coverage + (1 - coverage) * old / 255;
        result |= static_cast<uint32_t>(value * 255) << shift;
    }
    return result;
}

struct FlatPaint {
    uint32_t colour;
    bool operator()(const SoftRenderTarget&, SoftTexel& texel, float, float) const {
        texel.colour = colour;
        return true;
    }
};

struct BrushPaint {
    bool operator()(const SoftRenderTarget& target, SoftTexel& texel, float u, float v) const {
        const float coverage = brushCoverage(target, u, v);
        if (!(coverage > precision.distanceEpsilon)) return false;
        texel.colour = layWhiteOver(texel.colour, coverage);
        return true;
    }
};

// The ends are spread over the texels that remain of the row when it is cut by the target.
template <class Paint>
void rasterizeSpan(SoftRenderTarget& target, int y, int x0, int x1, const SoftVertex& left,
                   const SoftVertex& right, const Paint& paint) {
    x0 = std::max(x0, 0);
    x1 = std::min(x1, target.width);
    if (x0 >= x1) return;

    const float n = static_cast<float>(x1 - x0);
    const float q0 = normalizedDepth(left.w), q1 = normalizedDepth(right.w);
    float q = q0, zq = left.w * q0, u = left.u * q0, v = left.v * q0;
    const float stepQ = (q1 - q0) / n, stepZq = (right.w * q1 - zq) / n;
    const float stepU = (right.u * q1 - u) / n, stepV = (right.v * q1 - v) / n;

    SoftTexel* texel = &target.texels[static_cast<size_t>(y) * target.width + x0];
    for (int x = x0; x < x1; ++x, ++texel) {
        const float depth = zq / q;
        q += stepQ;
        zq += stepZq;
        u += stepU;
        v += stepV;
        if (depth > 0 && passesDepth(target.depthMode, depth, texel->depth) &&
            paint(target, *texel, u, v))
            texel->depth = depth;
    }
}

// A point that runs down an edge, and its change from row to row.
struct Edge {
    SoftVertex at, step;

    // An edge within one row takes all of its change at once.
    Edge(const SoftVertex& from, const SoftVertex& to) : at(from) {
        const float rows = std::max(to.y - from.y, 1.0f);
        step = {(to.x - from.x) / rows, 0, (to.w - from.w) / rows, (to.u - from.u) / rows,
                (to.v - from.v) / rows};
    }
    void advance(int rows) {
        const float n = static_cast<float>(rows);
        at.x += step.x * n;
        at.w += step.w * n;
        at.u += step.u * n;
        at.v += step.v * n;
    }
};

template <class Paint>
void rasterizeRows(SoftRenderTarget& target, int first, int end, Edge& left, Edge& right,
                   const Paint& paint) {
    const int hidden = std::clamp(-first, 0, std::max(end - first, 0));
    left.advance(hidden);
    right.advance(hidden);
    for (int y = first + hidden; y < std::min(end, target.height); ++y) {
        if (left.at.w > 0 && right.at.w > 0)
            rasterizeSpan(target, y, truncate(left.at.x), truncate(right.at.x + 0.5f), left.at,
                          right.at, paint);
        left.advance(1);
        right.advance(1);
    }
}

template <class Paint>
void rasterize(SoftRenderTarget& target, std::array<SoftVertex, 3> corners, const Paint& paint) {
    // The top corner comes first, the others keep their turn.
    std::rotate(corners.begin(),
                std::min_element(corners.begin(), corners.end(),
                                 [](const auto& p, const auto& q) { return p.y < q.y; }),
                corners.end());
    for (SoftVertex& corner : corners) {
        corner.x = static_cast<float>(truncate(corner.x));
        corner.y = static_cast<float>(truncate(corner.y));
    }
    const auto& [top, a, b] = corners;
    if ((double(a.x) - top.x) * (double(b.y) - top.y) <
        (double(b.x) - top.x) * (double(a.y) - top.y))
        return;

    const bool aIsLowest = a.y > b.y;
    const SoftVertex& bottom = aIsLowest ? a : b;
    const SoftVertex& middle = aIsLowest ? b : a;
    const int firstRow = static_cast<int>(top.y), middleRow = static_cast<int>(middle.y),
              endRow = static_cast<int>(bottom.y);

    Edge longEdge(top, bottom), upper(top, middle), lower(middle, bottom);
    const auto draw = [&](int first, int end, Edge& shortEdge) {
        if (aIsLowest)
            rasterizeRows(target, first, end, shortEdge, longEdge, paint);
        else
            rasterizeRows(target, first, end, longEdge, shortEdge, paint);
    };
    draw(firstRow, middleRow, upper);
    draw(middleRow, endRow, lower);
}

} // namespace

void rasterizeTriangle(SoftRenderTarget& target, const std::array<SoftVertex, 3>& corners,
                       uint32_t colour) {
    rasterize(target, corners, FlatPaint{colour});
}

void rasterizeTriangleLightmap(SoftRenderTarget& target, const std::array<SoftVertex, 3>& corners) {
    rasterize(target, corners, BrushPaint{});
}

} // namespace korvane
