// Compressed bytes with an optional pre-filter that turns slowly varying data into small
// differences, which compress better.
#pragma once

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The numbers are stored in files.
enum class PackFilter : uint32_t {
    none = 0,
    bytePlanes = 1, // 16-bit values: delta 2, then all low bytes before all high bytes
    delta1 = 2,
    delta4 = 3, // RGBA pixels
    delta3 = 4, // RGB pixels
};

// The one who unpacks must know the size and the filter.
Bytes packBufferDelta1(ByteView data);
Bytes packBufferDelta3(ByteView data);
Bytes packBufferDelta4(ByteView data); // no file of ours has it

Result<Bytes> unpackBuffer(ByteView packed, uint32_t unpackedSize, PackFilter mode);

// Text files may stand packed on the disk ("zzz" and "zzw" files). Gives the text of a packed or
// plain file, with one line feed more than it has, so that its last word is ended.
Result<Bytes> unpackTextFile(Bytes file);

} // namespace korvane
