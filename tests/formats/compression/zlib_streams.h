// The other coder, that ours must understand and be understood by.
#pragma once

#include <stdexcept>

#include <zlib.h>

#include "platform/bytes.h"

namespace korvane {

inline Bytes zlibDeflate(ByteView data, int level, int strategy = Z_DEFAULT_STRATEGY) {
    z_stream z{};
    deflateInit2(&z, level, Z_DEFLATED, -15, 8, strategy);
    Bytes out(deflateBound(&z, data.size()) + 16);
    z.next_in = const_cast<Bytef*>(data.data());
    z.avail_in = static_cast<uInt>(data.size());
    z.next_out = out.data();
    z.avail_out = static_cast<uInt>(out.size());
    const bool whole = deflate(&z, Z_FINISH) == Z_STREAM_END;
    out.resize(z.total_out);
    deflateEnd(&z);
    if (!whole) throw std::runtime_error("zlib could not pack it");
    return out;
}

// Also checks that the stream ends with its last byte.
inline Bytes zlibInflate(const Bytes& packed, size_t size) {
    z_stream z{};
    inflateInit2(&z, -15);
    Bytes out(size + 1);
    z.next_in = const_cast<Bytef*>(packed.data());
    z.avail_in = static_cast<uInt>(packed.size());
    z.next_out = out.data();
    z.avail_out = static_cast<uInt>(out.size());
    const bool whole = inflate(&z, Z_FINISH) == Z_STREAM_END && z.avail_in == 0;
    const char* reason = z.msg ? z.msg : "the stream does not end with its last byte";
    out.resize(z.total_out);
    inflateEnd(&z);
    if (!whole) throw std::runtime_error(reason);
    return out;
}

} // namespace korvane
