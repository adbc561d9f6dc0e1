// Vectors in binary data: three floats, x first.
#pragma once

#include "core/quaternion.h"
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

// These take 0 for what is infinite or no number. A quaternion has w first.

inline Vec3 readFiniteVec3(BlockStreamReader& reader) {
    return {readBlockStreamFinite(reader), readBlockStreamFinite(reader),
            readBlockStreamFinite(reader)};
}

inline void writeFiniteVec3(BlockStream& stream, Vec3 v) {
    for (const float value : {v.x, v.y, v.z}) writeBlockStreamFinite(stream, value);
}

inline Quaternion readFiniteQuaternion(BlockStreamReader& reader) {
    const float w = readBlockStreamFinite(reader);
    const Vec3 v = readFiniteVec3(reader);
    return {w, v.x, v.y, v.z};
}

inline void writeFiniteQuaternion(BlockStream& stream, Quaternion q) {
    for (const float value : {q.w, q.x, q.y, q.z}) writeBlockStreamFinite(stream, value);
}

} // namespace korvane
