#include "platform/random.h"

namespace korvane {

int nextRandom() {
    thread_local RandomNumbers numbers;
    return numbers.next();
}

} // namespace korvane
