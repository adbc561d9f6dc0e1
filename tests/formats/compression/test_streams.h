// Inputs of all kinds, and the other coder that ours must understand and be understood by.
#pragma once

#include <gtest/gtest.h>

#include <random>

#include "platform/bytes.h"
#include "zlib_streams.h"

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

} // namespace korvane
