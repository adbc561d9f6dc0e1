// Inputs of all kinds, and the other coder that ours must understand and be understood by.
#pragma once

#include <gtest/gtest.h>
#include <zlib.h>

#include <random>

#include "platform/bytes.h"

namespace korvane {

// From noise to long repeats, by the number of different bytes and how often old text returns.
inline Bytes randomData(std::mt19937& random, size_t size) {
    const unsigned bytes = 1 + random() % (random() % 2 ? 256 : 8), repeats = random() % 8;
    Bytes data;
    while (data.size() < size) {
        if (data.size() > 3 && random() % 8 < repeats) {
            const size_t from = random() % data.size(), length = random() % 300;
            for (size_t i = 0; i < length; ++i) data.push_back(data[from + i]);
        }
        data.push_back(static_cast<uint8_t>(random() % (1 + random() % bytes) * 37));
    }
    data.resize(size);
    return data;
}

inline Bytes zlibDeflate(const Bytes& data, int level, int strategy = Z_DEFAULT_STRATEGY) {
    z_stream z{};
    deflateInit2(&z, level, Z_DEFLATED, -15, 8, strategy);
    Bytes out(deflateBound(&z, data.size()) + 16);
    z.next_in = const_cast<Bytef*>(data.data());
    z.avail_in = static_cast<uInt>(data.size());
    z.next_out = out.data();
    z.avail_out = static_cast<uInt>(out.size());
    EXPECT_EQ(deflate(&z, Z_FINISH), Z_STREAM_END);
    out.resize(z.total_out);
    deflateEnd(&z);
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
    EXPECT_EQ(inflate(&z, Z_FINISH), Z_STREAM_END) << (z.msg ? z.msg : "");
    EXPECT_EQ(z.avail_in, 0u);
    out.resize(z.total_out);
    inflateEnd(&z);
    return out;
}

} // namespace korvane
