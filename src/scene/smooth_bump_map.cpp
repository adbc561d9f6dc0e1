#include "scene/smooth_bump_map.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace korvane {
namespace {

constexpr int reach = 3;

// By the distance from the middle along each axis.
constexpr unsigned weights[reach + 1][reach + 1] = {
    {8, 6, 5, 2}, {6, 5, 3, 1}, {5, 3, 2, 1}, {2, 1, 1, 0}};

} // namespace

void smoothBumpMap(std::span<uint8_t> heights, int width, int height) {
    const std::vector<uint8_t> before(heights.begin(), heights.end());
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            unsigned sum = 0, total = 0;
            for (int j = std::max(y - reach, 0); j <= std::min(y + reach, height - 1); ++j)
                for (int i = std::max(x - reach, 0); i <= std::min(x + reach, width - 1); ++i) {
                    const unsigned weight = weights[std::abs(j - y)][std::abs(i - x)];
                    sum += weight * before[size_t(j) * width + i];
                    total += weight;
                }
            heights[size_t(y) * width + x] = uint8_t(sum / total);
        }
}

} // namespace korvane
