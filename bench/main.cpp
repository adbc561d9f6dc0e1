// The entry of every group's program: prints its rows.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "compare.h"
#include "platform/heap.h"

namespace korvane::bench {
namespace {

struct NamedGroup {
    std::string name;
    Work rows;
};

std::vector<NamedGroup>& groups() {
    static std::vector<NamedGroup> all;
    return all;
}

double secondsOf(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double median(std::vector<double> times) {
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

// Enough rounds for a steady median, but no row takes much longer than two seconds.
bool enough(size_t rounds, double total) { return rounds >= 3 && (rounds >= 31 || total > 1.5); }

} // namespace

Group::Group(std::string name, Work rows) {
    groups().push_back({std::move(name), std::move(rows)});
}

void compare(const std::string& what, const std::string& rival, const Work& ours,
             const Work& theirs, const std::string& note) {
    ours();
    theirs();
    std::vector<double> a, b;
    for (double total = 0; !enough(a.size(), total); total += a.back() + b.back()) {
        a.push_back(secondsOf(ours));
        b.push_back(secondsOf(theirs));
    }
    std::printf("  %-44s %10.3f ms   %-10s %10.3f ms   %5.2f x  %s\n", what.c_str(),
                median(a) * 1e3, rival.c_str(), median(b) * 1e3, median(b) / median(a),
                note.c_str());
    std::fflush(stdout);
}

double measure(const std::string& what, const Work& ours, const std::string& note) {
    ours();
    std::vector<double> a;
    for (double total = 0; !enough(a.size(), total); total += a.back())
        a.push_back(secondsOf(ours));
    std::printf("  %-44s %10.3f ms   %s\n", what.c_str(), median(a) * 1e3, note.c_str());
    std::fflush(stdout);
    return median(a);
}

} // namespace korvane::bench

int main() {
    using namespace korvane::bench;
    korvane::keepFreedMemory(); // as the modeller does; it speeds up both sides
    for (const auto& group : groups()) {
        std::printf("%-46s %13s   %-10s %13s   times as fast\n", group.name.c_str(), "korvane",
                    "rival", "");
        group.rows();
    }
}
