#pragma once

#include "platform/result.h"

namespace korvane {

// Name, kind and texts of the current object. Its boxes act at once, and every way out of it keeps
// what was typed.
Result<void> showAttributesDialog();

} // namespace korvane
