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

void keepBevelledOpenings(BooleanPlan& plan, const std::vector<Link>& links) {
    if (std::ranges::none_of(plan.pairs, isBevelled)) return;
    const Combined& wish = plan.wish;
    const auto hasChanged = [&](const Combined& pair) {
        return std::ranges::any_of(links, [&](const Link& link) {
            return pair.has(link.object) && pair.has(link.partner) && !holds(link);
        });
    };
    std::vector<StayingOpening> others;
    for (const Combined& pair : plan.pairs) {
        const bool isStaying = isBevelled(pair);
        if (pair.isCut || (!isStaying && !plan.isToBeMade(pair)) ||
            (pair.has(wish.object) && pair.has(wish.partner)) || hasChanged(pair))
            continue;
        const Box place = placeOfOpening(pair);
        const bool isBesideWish = pair.has(wish.object) || pair.has(wish.partner);
        if (plan.isKnown || !isBesideWish ||
            !placeOfOpening(wish).grown(-3 * margin).touches(place)) {
            (isStaying ? plan.staying : others).push_back({pair, place});
        } else if (isStaying) {
            plan.addChanged(*pair.object);
            plan.addChanged(*pair.partner);
        }
    }
    for (size_t i = 0; i < plan.staying.size(); ++i)
        std::erase_if(others, [&](const StayingOpening& other) {
            const bool touches = other.place.touches(plan.staying[i].place);
            if (touches) plan.staying.push_back(other);
            return touches;
        });
}

} // namespace korvane
