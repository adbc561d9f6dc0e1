// The "Object Epuration Function": welds what lies closer than a tolerance that grows with the
// factor, and merges the flat regions anew.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Refused are factors that are not above 0 and objects with morph frames, which cannot follow a
// new triangulation.
Result<Object> purifyObject(const Object& object, float factor);

// That refusal alone, for all that triangulates anew.
Result<void> checkNotAnimated(const Object& object);

// Also the face groups; the second also the marks of the vertices.
void clearFaceTags(Object& object);
void clearSelectionAndMarks(Object& object);

// --- For programs on the engine. The modeller calls none of these. ---

// The tags, the groups, and what makes faces transparent.
void clearFaceMarks(Object& object);

} // namespace korvane
