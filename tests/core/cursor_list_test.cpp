#include "core/cursor_list.h"

#include <gtest/gtest.h>

#include <vector>

namespace korvane {
namespace {

struct Group {
    uint32_t key = 0;
};

std::vector<uint32_t> keys(const CursorList<Group>& list) {
    std::vector<uint32_t> found;
    for (int i = 0; i < list.count(); ++i) found.push_back(list.at(i)->key);
    return found;
}

TEST(CursorList, ElementsStayInPlaceWhileTheListChanges) {
    CursorList<Group> list;
    const Group* first = &list.push({1});
    const Group* second = &list.push({2});
    for (uint32_t key = 3; key < 100; ++key) list.push({key});
    EXPECT_EQ(list.remove(first), second);
    EXPECT_EQ(list.at(0), second);
    EXPECT_EQ(list.remove(list.at(list.count() - 1)), nullptr);
    EXPECT_EQ(list.at(-1), nullptr);
    EXPECT_EQ(list.at(list.count()), nullptr);
    const int count = list.count();
    const Group stranger;
    EXPECT_EQ(list.remove(&stranger), nullptr);
    EXPECT_EQ(list.count(), count);
}

TEST(CursorList, EachKeyHasOneElementAndItsPlaceDependsOnTheSearchBefore) {
    using Keys = std::vector<uint32_t>;
    const std::vector<std::pair<Keys, Keys>> cases = {
        {{5, 9, 3, 7}, {3, 5, 9, 7}}, {{5, 3, 7, 1, 3, 7, 5}, {1, 5, 3, 7}}, {{4, 4}, {4}}};
    for (const auto& [inserted, expected] : cases) {
        CursorList<Group> list;
        for (const uint32_t key : inserted) EXPECT_EQ(list.findOrInsertKeyedNode(key).key, key);
        EXPECT_EQ(keys(list), expected);
    }
}

} // namespace
} // namespace korvane
