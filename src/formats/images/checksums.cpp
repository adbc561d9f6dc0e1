#include "formats/images/checksums.h"

#include <algorithm>
#include <array>
#include <cstddef>

namespace korvane {
namespace {

// Table k holds what a byte does to the checksum when k more bytes follow it, so sixteen
// bytes at a time are sixteen look-ups that do not wait for each other.
constexpr size_t crcStep = 16;
using CrcTables = std::array<std::array<uint32_t, 256>, crcStep>;

constexpr CrcTables makeCrcTables() {
    CrcTables tables{};
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t value = i;
        for (int bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xEDB88320 : value >> 1;
        tables[0][i] = value;
    }
    for (size_t k = 1; k < crcStep; ++k)
        for (size_t i = 0; i < 256; ++i)
            tables[k][i] = tables[k - 1][i] >> 8 ^ tables[0][tables[k - 1][i] & 255];
    return tables;
}

constexpr CrcTables pngCrcTable = makeCrcTables();

} // namespace

uint32_t crc32(ByteView bytes) {
    uint32_t crc = 0xFFFFFFFF;
    const uint8_t* next = bytes.data();
    size_t left = bytes.size();
    for (; left >= crcStep; left -= crcStep, next += crcStep) {
        uint32_t sum = 0;
        for (size_t i = 0; i < 4; ++i)
            sum ^= pngCrcTable[crcStep - 1 - i][next[i] ^ (crc >> 8 * i & 255)];
        for (size_t i = 4; i < crcStep; ++i) sum ^= pngCrcTable[crcStep - 1 - i][next[i]];
        crc = sum;
    }
    for (; left > 0; --left) crc = crc >> 8 ^ pngCrcTable[0][(crc ^ *next++) & 255];
    return ~crc;
}

uint32_t adler32(ByteView bytes) {
    constexpr uint32_t modulus = 65521;
    constexpr size_t step = 32;
    constexpr size_t stepsBeforeOverflow = 5552 / step;
    uint32_t sum = 1, sumOfSums = 0;
    const uint8_t* next = bytes.data();
    size_t left = bytes.size();
    while (left >= step) {
        const size_t steps = std::min(left / step, stepsBeforeOverflow);
        for (size_t k = 0; k < steps; ++k, next += step) {
            uint32_t plain = 0, weighted = 0;
            for (size_t i = 0; i < step; ++i) {
                plain += next[i];
                weighted += uint32_t(step - i) * next[i];
            }
            sumOfSums += uint32_t(step) * sum + weighted;
            sum += plain;
        }
        left -= steps * step;
        sum %= modulus;
        sumOfSums %= modulus;
    }
    for (; left > 0; --left) {
        sum += *next++;
        sumOfSums += sum;
    }
    return sumOfSums % modulus << 16 | sum % modulus;
}

} // namespace korvane
