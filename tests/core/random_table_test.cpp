#include "core/random_table.h"

#include <gtest/gtest.h>

using namespace korvane;

TEST(RandomTable, HoldsTheNumbersThatPlantsHaveAlwaysGrownBy) {
    EXPECT_EQ(randomTable()[0], 13716);
    EXPECT_EQ(randomTable()[1], 19932);
    EXPECT_EQ(randomTable()[999], 29986);
}
