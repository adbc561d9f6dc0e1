// Takes keys and skeletons from files and from the backup, and puts them into files.
#pragma once

#include "platform/result.h"

namespace korvane {

// Of the whole scene.
Result<void> importAnimation();
Result<void> exportAnimation();

// Of the current world object.
Result<void> importBoneTree();
Result<void> exportBoneTree();
Result<void> showKeyframePasteDialog(); // uses the backup up

} // namespace korvane
