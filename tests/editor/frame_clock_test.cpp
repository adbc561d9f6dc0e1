#include "editor/frame_clock.h"

#include <gtest/gtest.h>

namespace korvane {

// What moves by this factor would otherwise run at another speed.
TEST(FrameClock, CountsSixtiethsOfASecond) {
    FrameClock clock;
    clock.previous -= std::chrono::milliseconds(500);
    EXPECT_NEAR(getFrameTimeFactor(clock), 30, 5);
    EXPECT_LT(getFrameTimeFactor(clock), 5);
}

} // namespace korvane
