// The check buttons that decide what the mouse does in the view. A mode can always be switched off;
// one that another mode shuts out is not done, without a reason.
#pragma once

#include "editor/edit_modes.h"
#include "platform/result.h"

namespace korvane {

// For a mode that changes nothing else.
Result<void> toggleMode(EditMode mode);

// From one to the other the selection is converted.
Result<void> toggleFaceSelection();
Result<void> toggleVertexSelection();
Result<void> toggleFaceCreation();

Result<void> toggleMultipleSelection();
Result<void> toggleAddedObjectMode();
Result<void> toggleVegetalEditing();
Result<void> toggleBonesEditing();

Result<void> toggleLightPosing();
Result<void> toggleVegetalPosing();
Result<void> toggleAddedPosing(); // while added objects are edited it only ends that

Result<void> toggleTexturePainting();
Result<void> toggleMappingView();

} // namespace korvane
