// The same fractals in C++. A script's a*b/c is a*(b/c), and its sines are computed in double.
#include "play.h"

#include <algorithm>
#include <cmath>

using namespace korvane;
using namespace korvane::test;

namespace {

constexpr int width = 64, height = 28;

int iterate(float cx, float cy, int limit) {
    float x = 0, y = 0;
    for (int n = 0; n < limit; n++) {
        const float nextY = 2 * x * y + cy;
        x = x * x - y * y + cx;
        y = nextY;
        if (x * x + y * y > 4) return n;
    }
    return limit;
}

void drawMandelbrot(float left, float top, float size, int limit) {
    std::vector<int> times, amount(limit + 1);
    const float across = size / width;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            times.push_back(iterate(left + x * across, top + y * (across * 2), limit));
    for (const int n : times) amount[n]++;

    std::string shade;
    int total = 0;
    for (const int points : amount) {
        shade += " .,:;+*%@#"[int(float(total) * (9.0f / (width * height)))];
        total += points;
    }
    shade[limit] = '#';
    for (int y = 0; y < height; y++) {
        std::string row;
        for (int x = 0; x < width; x++) row += shade[times[y * width + x]];
        expect(row);
    }
    expect(amount[limit]);
}

struct Dragon {
    float x = 0, y = 0, lowest = 0, highest = 0;
    int segments = 0;

    void draw(float length, float angle, float turn, int depth) {
        if (depth == 0) {
            x += float(std::cos(double(angle))) * length;
            y += float(std::sin(double(angle))) * length;
            lowest = std::min(lowest, x);
            highest = std::max(highest, x);
            segments++;
            return;
        }
        const float half = length * (70710678.0f / 1e8f), right = 78539816.0f / 1e8f;
        draw(half, angle + turn, right, depth - 1);
        draw(half, angle - turn, -right, depth - 1);
    }
};

} // namespace

TEST(ScriptPrograms, FractalsLookAsInCpp) {
    const std::string played = play("fractal.script", {""});
    drawMandelbrot(-2.2f, -1.35f, 3.2f, 100);
    drawMandelbrot(-0.765f, 0.08f, 0.03f, 200);
    Dragon dragon;
    dragon.draw(1, 0, 78539816.0f / 1e8f, 10);
    expect(dragon.segments);
    expect(dragon.x);
    expect(dragon.y);
    expect(dragon.highest - dragon.lowest);
    EXPECT_EQ(played, takeExpected());
}
