// A skeleton as bytes. A tree file (.tree) is one such record; a scene file has one for each
// skeleton.
#pragma once

#include "animation/skeleton.h"
#include "formats/compression/block_stream.h"

namespace korvane {

// The record does not tell its form. Only old scene files have that without keys.
enum class SkeletonForm { withoutKeys, withKeys };

void writeSkeleton(BlockStream& out, const Skeleton& skeleton);

// Refuses bones that are no tree from bone 0. What is no number is repaired, see the reader.
Result<Skeleton> readSkeleton(BlockStreamReader& in, SkeletonForm form);

// Whole tree files. Their size is the only sign that they are one, so nothing is repaired.
Bytes skeletonToBytes(const Skeleton& skeleton);
Result<Skeleton> skeletonFromBytes(ByteView file);

} // namespace korvane
