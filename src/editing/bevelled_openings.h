// Where two that are joined have been bevelled, their surfaces meet at the edge of the opening and
// nowhere else. So that stays as it is, as long as neither of the two changes and nothing new is
// joined there.
#pragma once

#include <vector>

#include "editing/boolean_plan.h"

namespace korvane {

// Of the joins that the plan would make anew. Those of bevelled ones where something new is joined
// are made anew, too.
void keepBevelledOpenings(BooleanPlan& plan);

} // namespace korvane
