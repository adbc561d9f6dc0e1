#include "core/random_table.h"

#include "platform/random.h"

namespace korvane {

const std::array<int, 1000>& randomTable() {
    static const std::array<int, 1000> table = [] {
        RandomNumbers random;
        for (int i = 0; i < 1500; ++i) random.next();
        std::array<int, 1000> values;
        for (int& value : values) value = random.next();
        return values;
    }();
    return table;
}

} // namespace korvane
