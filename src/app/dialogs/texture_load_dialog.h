// "Texture load" and "Bump load": a file, chosen among thumbnails, goes into a numbered slot. After
// a refusal the dialog stays open.
#pragma once

#include "platform/result.h"

namespace korvane {

// They propose a slot that holds nothing of value, and the texture that was loaded last. The first
// is refused when there is no such slot.
Result<void> showTextureLoadDialog();
void showBumpLoadDialog();

void showTextureReloadDialog(int slot);
void showBumpReloadDialog(int slot);

} // namespace korvane
