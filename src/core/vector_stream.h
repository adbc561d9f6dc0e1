// Vectors in binary data: three floats, x first.
#pragma once

#include "core/vector.h"
#include "formats/compression/block_stream.h"

namespace korvane {

inline Vec3 readBlockStreamVec3(BlockStreamReader& reader) {
    Vec3 v;
    v.x = readBlockStreamF32(reader);
    v.y = readBlockStreamF32(reader);
    v.z = readBlockStreamF32(reader);
    return v;
}

inline void writeBlockStreamVec3(BlockStream& stream, Vec3 v) {
    writeBlockStreamF32(stream, v.x);
    writeBlockStreamF32(stream, v.y);
    writeBlockStreamF32(stream, v.z);
}

} // namespace korvane
