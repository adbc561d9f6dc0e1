#include "animation/keyframes.h"

namespace korvane {

ObjectKeys restingKeys(Vec3 position, Vec3 rotation, int keyCount) {
    return {position, rotation, std::vector<PlacementKey>(keyCount + 1, {position, rotation, {}})};
}

} // namespace korvane
