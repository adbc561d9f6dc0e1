#include "modelling/straight_runs.h"

#include <algorithm>

namespace korvane {
namespace {

double distanceToSegment(Point3 p, Point3 a, Point3 b) {
    const Point3 along = b - a;
    const double squared = dotPoint3(along, along);
    const double place = squared > 0 ? dotPoint3(p - a, along) / squared : 0;
    return lengthPoint3(p - mixPoint3(a, b, std::clamp(place, 0.0, 1.0)));
}

} // namespace

void StraightRuns::dropPoints(const std::vector<Point3>& places,
                              const std::vector<bool>& staysOnBorder, double rounding) {
    struct Run {
        std::array<uint32_t, 2> ends{};
        std::array<double, 2> slack{}; // how far the dropped points between lie off the line
    };
    isDropped_.assign(places.size(), false);
    std::vector<Run> runs(places.size());
    for (uint32_t i = 0; i < places.size(); ++i) runs[i].ends = links_[i].ends;
    for (uint32_t i = 0; i < places.size(); ++i) {
        if (links_[i].count != 2) continue;
        if (links_[i].balance != 0 && !staysOnBorder.empty() && staysOnBorder[i]) continue;
        const auto [a, b] = runs[i].ends;
        if (a == b) continue;
        const double length = lengthPoint3(places[a] - places[b]);
        const double off = distanceToSegment(places[i], places[a], places[b]) +
                           std::max(runs[i].slack[0], runs[i].slack[1]);
        if (!(off <= 2 * rounding + 5e-7 * length)) continue;
        isDropped_[i] = true;
        for (const auto& [end, other] : {std::pair(a, b), std::pair(b, a)}) {
            const int k = runs[end].ends[0] == i ? 0 : 1;
            if (runs[end].ends[k] != i) continue; // a corner, which has no run
            runs[end].ends[k] = other;
            runs[end].slack[k] = off;
        }
    }
}

} // namespace korvane
