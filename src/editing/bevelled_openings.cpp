#include "editing/bevelled_openings.h"

#include <algorithm>

namespace korvane {
namespace {

constexpr float margin = 1e-3f; // more than rounding takes

// Turned inside out when the two are apart.
Box placeOfOpening(const Combined& pair) {
    const Box a = boxInWorld(*pair.object), b = boxInWorld(*pair.partner);
    Box common;
    for (int axis = 0; axis < 3; ++axis) {
        common.low[axis] = std::max(a.low[axis], b.low[axis]);
        common.high[axis] = std::min(a.high[axis], b.high[axis]);
    }
    return common.grown(margin);
}

bool isBevelled(const Combined& pair) {
    const auto isOne = [](const Object& one) { return one.solid && one.solid->isBevelled; };
    return isOne(*pair.object) || isOne(*pair.partner);
}

} // namespace

void keepBevelledOpenings(BooleanPlan& plan) {
    const auto mayStay = [&](const Combined& pair) {
        return !pair.isCut && pair.holds && !(pair == plan.wish);
    };
    std::vector<StayingOpening>& staying = plan.staying;
    for (const Combined& pair : plan.pairs)
        if (isBevelled(pair) && mayStay(pair)) staying.push_back({pair, placeOfOpening(pair)});
    if (staying.empty()) return;

    std::vector<StayingOpening> made;
    if (!plan.isKnown) made.push_back({plan.wish, placeOfOpening(plan.wish).grown(-3 * margin)});
    for (size_t i = 0; i < made.size(); ++i)
        std::erase_if(staying, [&](const StayingOpening& opening) {
            const auto [object, partner, isCut, holds] = opening.pair;
            if (!(made[i].pair.has(object) || made[i].pair.has(partner)) ||
                !made[i].place.touches(opening.place))
                return false;
            plan.addChanged(*object);
            plan.addChanged(*partner);
            made.push_back(opening);
            return true;
        });
}

} // namespace korvane
