// The same maze in C++, searched in the plainest way: prices are lowered until nothing changes.
#include "play.h"

#include <climits>
#include <cstdlib>

using namespace korvane;
using namespace korvane::test;

namespace {

constexpr int width = 20, height = 15;

const std::string maze = "..........#........."
                         ".########.#.#######."
                         ".#......#.#.#.....#."
                         ".#.####.#.#.#.###.#."
                         ".#.#....#...#.#.#.#."
                         ".#.#.########.#.#.#."
                         ".#.#.~~~~~~...#...#."
                         ".#.#.~####.####.###."
                         "...#.~#..#......#..."
                         ".###.~#..#####.##.##"
                         "...#.~~.......~~...."
                         "##.#.#########~####."
                         ".......~~~~.#.~~~..."
                         ".#####.###..#..####."
                         ".....#......#.......";

bool isFree(int x, int y) {
    return x >= 0 && y >= 0 && x < width && y < height && maze[y * width + x] != '#';
}

// -1 when the two places are no neighbours.
int priceOfStep(int from, int to) {
    const int x = from % width, y = from / width, dx = to % width - x, dy = to / width - y;
    if (std::abs(dx) > 1 || std::abs(dy) > 1 || !isFree(x + dx, y + dy)) return -1;
    if (!isFree(x + dx, y) || !isFree(x, y + dy)) return -1;
    return (dx && dy ? 14 : 10) * (maze[to] == '~' ? 3 : 1);
}

int cheapest(int from, int to) {
    std::vector<int> cost(maze.size(), INT_MAX / 2);
    cost[from] = 0;
    for (bool changed = true; changed;) {
        changed = false;
        for (size_t a = 0; a < maze.size(); a++) {
            for (size_t b = 0; b < maze.size(); b++) {
                const int price = priceOfStep(int(a), int(b));
                if (price < 0 || cost[a] + price >= cost[b]) continue;
                cost[b] = cost[a] + price;
                changed = true;
            }
        }
    }
    return cost[to] == INT_MAX / 2 ? -1 : cost[to];
}

// Of the way that the script drew, which may be one of several that cost the same.
int priceOfDrawnWay(const std::string& picture, int from, int to) {
    int place = from, previous = -1, price = 0;
    while (place != to) {
        int next = -1;
        for (int candidate = 0; candidate < int(picture.size()); candidate++) {
            if (picture[candidate] != 'o' || candidate == previous || candidate == place) continue;
            const int step = priceOfStep(place, candidate);
            const int chosen = next < 0 ? INT_MAX : priceOfStep(place, next);
            if (step >= 0 && step < chosen) next = candidate;
        }
        if (next < 0) return -1;
        price += priceOfStep(place, next);
        previous = std::exchange(place, next);
    }
    return price;
}

} // namespace

TEST(ScriptPrograms, FindsTheCheapestWay) {
    std::istringstream played(play("path.script", {""}));
    for (const auto& [from, to] :
         std::vector<std::pair<int, int>>{{0, 299}, {width - 1, 300 - width}}) {
        int cost = 0;
        played >> cost;
        EXPECT_EQ(cost, cheapest(from, to));
        std::string picture, row;
        for (int y = 0; y < height && played >> row; y++) picture += row;
        EXPECT_EQ(priceOfDrawnWay(picture, from, to), cost) << picture;
    }
    int unreachable = 0;
    played >> unreachable;
    EXPECT_EQ(unreachable, -1);
}
