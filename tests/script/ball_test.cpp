// The same balls in C++. Scripts compute with 32-bit floats and a dot product in one step, so the
// numbers agree to the last bit.
#include "play.h"

#include <array>
#include <cmath>

#include "core/vector.h"

using namespace korvane;
using namespace korvane::test;

namespace {

struct Ball {
    Vec3 position, speed;
    float radius;
    int bounces = 0;
};

float dot(Vec3 a, Vec3 b) {
    return float(double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z);
}

class Room {
public:
    Room() {
        const std::array radius{0.5f, 0.3f, 0.8f, 0.4f};
        for (int i = 0; i < 4; i++)
            balls_[i] = {{i * 1.7f - 3, -4 + i * 0.5f, i * 0.25f - 0.5f},
                         {3.0f - i * 2, 0, i * 0.5f},
                         radius[i]};
    }

    void move() {
        for (Ball& ball : balls_) {
            ball.speed += Vec3{0, 9.81f, 0} * 0.01f;
            ball.position += ball.speed * 0.01f;
        }
        for (int a = 0; a < 4; a++)
            for (int b = a + 1; b < 4; b++) collide(balls_[a], balls_[b]);
        for (Ball& ball : balls_) keepInside(ball);
        if (++frame_ % 50 == 0) report();
    }

    int hits = 0;

private:
    static void reflect(Ball& ball, float& position, float& speed, float wall) {
        position = wall;
        speed = -speed * 0.8f;
        ball.bounces++;
    }

    static void keepInside(Ball& ball) {
        auto& [p, v, r, bounces] = ball;
        if (p.y > 0 - r) {
            reflect(ball, p.y, v.y, 0 - r);
            v.x *= 0.98f;
            v.z *= 0.98f;
        } else if (p.y < -5 + r) {
            reflect(ball, p.y, v.y, -5 + r);
        }
        if (p.x < -4 + r || p.x > 4 - r) reflect(ball, p.x, v.x, p.x < 0 ? -4 + r : 4 - r);
        if (p.z < -1.5f + r || p.z > 1.5f - r)
            reflect(ball, p.z, v.z, p.z > 1.5f - r ? 1.5f - r : -1.5f + r);
    }

    void collide(Ball& a, Ball& b) {
        Vec3 between = b.position - a.position;
        const float distance = std::sqrt(dot(between, between)), reach = a.radius + b.radius;
        if (distance >= reach || distance < 0.0001f) return;
        between = {between.x / distance, between.y / distance, between.z / distance};
        const Vec3 push = between * ((reach - distance) / 2);
        a.position -= push;
        b.position += push;
        const float along = dot(a.speed - b.speed, between);
        if (along <= 0) return;
        a.speed -= between * along;
        b.speed += between * along;
        hits++;
    }

    void report() const {
        expect(frame_);
        float energy = 0;
        for (const Ball& ball : balls_) {
            expect(ball.position.x);
            expect(ball.position.y);
            expect(ball.position.z);
            expect(ball.bounces);
            energy += dot(ball.speed, ball.speed) / 2;
            energy -= ball.position.y * 9.81f;
        }
        expect(energy);
    }

    std::array<Ball, 4> balls_;
    int frame_ = 0;
};

} // namespace

TEST(ScriptPrograms, BallsBounceAsInCpp) {
    const std::string played = play("ball.script", std::vector<std::string>(600));
    Room room;
    for (int frame = 0; frame < 600; frame++) room.move();
    expect(room.hits);
    EXPECT_GT(room.hits, 5);
    EXPECT_EQ(played, takeExpected());
}
