#include "modelling/recalled_joins.h"

#include <random>

#include <gtest/gtest.h>

#include "core/object.h"
#include "core/solid.h"
#include "modelling/primitives.h"

namespace korvane {
namespace {

// To cut them at each other would take a quarter of a minute, and a file may hold thousands.
TEST(RecalledJoins, SolidsThatCrossEverywhereStayOpen) {
    Object thorns;
    std::mt19937 random(7);
    std::uniform_real_distribution<float> place(-1, 1);
    for (uint32_t i = 0; i < 800; ++i) {
        for (int k = 0; k < 3; ++k)
            thorns.vertices.emplace_back().localPosition = {place(random), place(random),
                                                            place(random)};
        thorns.faces.emplace_back().indices = {3 * i, 3 * i + 1, 3 * i + 2};
    }
    Object first = buildTexturedBoxMesh(1, 1, 1);
    first.solid = std::make_shared<const Solid>(std::move(thorns), SolidState());
    Object second = duplicateObject(first);
    recallJoins({&first, &second});
    EXPECT_TRUE(first.solid->staysOpen);
    EXPECT_TRUE(second.solid->staysOpen);
}

} // namespace
} // namespace korvane
