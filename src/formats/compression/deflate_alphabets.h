// The alphabets of RFC 1951, shared by the coder and the decoder.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace korvane {

constexpr int endOfBlock = 256;
constexpr int firstLengthSymbol = 257;
constexpr int literalSymbols = 286; // literals, the end of the block, lengths
constexpr int distanceSymbols = 30;
constexpr int codeLengthSymbols = 19;

// A symbol stands for `base` plus the value of its extra bits.
struct ValueRange {
    uint16_t base;
    uint8_t extraBits;
};

constexpr std::array<ValueRange, 29> lengthRanges{{
    {3, 0},  {4, 0},  {5, 0},  {6, 0},   {7, 0},   {8, 0},   {9, 0},   {10, 0},  {11, 1},  {13, 1},
    {15, 1}, {17, 1}, {19, 2}, {23, 2},  {27, 2},  {31, 2},  {35, 3},  {43, 3},  {51, 3},  {59, 3},
    {67, 4}, {83, 4}, {99, 4}, {115, 4}, {131, 5}, {163, 5}, {195, 5}, {227, 5}, {258, 0},
}};

constexpr std::array<ValueRange, distanceSymbols> distanceRanges{{
    {1, 0},     {2, 0},     {3, 0},     {4, 0},      {5, 1},      {7, 1},
    {9, 2},     {13, 2},    {17, 3},    {25, 3},     {33, 4},     {49, 4},
    {65, 5},    {97, 5},    {129, 6},   {193, 6},    {257, 7},    {385, 7},
    {513, 8},   {769, 8},   {1025, 9},  {1537, 9},   {2049, 10},  {3073, 10},
    {4097, 11}, {6145, 11}, {8193, 12}, {12289, 12}, {16385, 13}, {24577, 13},
}};

// Which of the ranges a value falls into.
inline constexpr auto indexOfLength = [] {
    std::array<uint8_t, 259> indexes{};
    for (size_t length = 3, i = 0; length < indexes.size(); ++length) {
        while (i + 1 < lengthRanges.size() && length >= lengthRanges[i + 1].base) ++i;
        indexes[length] = static_cast<uint8_t>(i);
    }
    return indexes;
}();

// Each power of two has two codes.
constexpr unsigned indexOfDistance(unsigned distance) {
    const unsigned value = distance - 1;
    if (value < 2) return value;
    const unsigned power = std::bit_width(value) - 1;
    return 2 * power + (value >> (power - 1) & 1);
}

// The order in which a dynamic block gives the lengths of its code-length codes.
constexpr std::array<uint8_t, codeLengthSymbols> codeLengthOrder{16, 17, 18, 0, 8,  7, 9,  6, 10, 5,
                                                                 11, 4,  12, 3, 13, 2, 14, 1, 15};

constexpr int fixedLiteralLength(int symbol) {
    return symbol < 144 ? 8 : symbol < 256 ? 9 : symbol < 280 ? 7 : 8;
}
constexpr int fixedDistanceLength = 5;

} // namespace korvane
