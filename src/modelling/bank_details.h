// Gives the faces of an object a relief. The relief is the shape of another object, a bank object
// seen from above, which repeats once in each unit of the texture coordinates.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// At a scaling position of 500 the relief is flat, and below it goes the other way. Unless
// `bankKeepMapping` is set, each flat region gets the relief once. The vertices and open borders of
// the object stay in place. Refused, with the reason for the user, when the result would be too
// fine.
Result<Object> addBankDetailsToObject(const Object& object, const Object& bank,
                                      int32_t bankScalingPosition, bool bankKeepMapping);

} // namespace korvane
