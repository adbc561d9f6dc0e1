#pragma once

#include <optional>

#include "animation/skeleton.h"

namespace korvane {

// Between "Backup" and "Restore" of the bones panel.
inline std::optional<Skeleton> copiedSkeleton;

} // namespace korvane
