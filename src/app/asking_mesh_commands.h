// The mesh commands that ask or tell the user something. They ask only when they can act.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

Result<void> askAndTesselateRound();
Result<void> askAndFlatten();
Result<void> askAndMergeCloserVertices();
Result<void> askAndDetachFaces();
Result<void> askAndCompileMetaballs();

// An added object has none, and the user is told.
Result<void> convertToAddedWithoutBones();

// Maps one object, and writes how it then lies on its texture as a picture to paint over.
Result<void> mapAndExportLayout(void (*mapper)(Object&));

} // namespace korvane
