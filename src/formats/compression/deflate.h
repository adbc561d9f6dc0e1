// Our own DEFLATE coder and decoder: raw streams (RFC 1951) without header or checksum.
// Every call has its own state, so threads work side by side.
#pragma once

#include <functional>
#include <string>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The result ends with the last byte that holds a bit of the stream.
Bytes deflateCompress(ByteView data);

// The same. The watcher is told now and then how many bytes of the data are done.
using PackingWatcher = std::function<void(size_t done)>;
Bytes deflateCompressWatched(ByteView data, const PackingWatcher& watcher);

// A small window and fixed codes: larger output, much sooner.
Bytes deflateCompressFast(ByteView data);

// Decodes until the stream ends or `expectedSize` bytes are there, whichever is first; the
// result may be shorter than asked. Damaged and cut streams are refused.
Result<Bytes> inflateRawStream(ByteView packed, size_t expectedSize);

// For data whose size is known: a stream that ends sooner is refused too.
Result<Bytes> inflateWhole(ByteView packed, size_t size);

// For readers that show what is left of a damaged file: the bytes before the damage, and
// what was wrong. `damage` is empty when inflateRawStream would accept the stream.
struct InflatedPart {
    Bytes bytes;
    std::string damage;
};
InflatedPart inflateUntilDamage(ByteView packed, size_t expectedSize);

// DEFLATE cannot expand further than this, so a larger claim is a lie. None of the functions
// above takes memory for one.
constexpr size_t maxInflateRatio = 1032;

} // namespace korvane
