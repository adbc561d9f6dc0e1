// Writes the blocks of a DEFLATE stream.
#pragma once

#include <array>
#include <cstdint>

#include "formats/compression/deflate_alphabets.h"
#include "platform/bytes.h"

namespace korvane {

// What one block is made of, counted as it comes in.
struct DeflateBlock {
    static constexpr size_t mostTokens = 1024;

    // A literal is its byte; a match has its length above 16 bits of distance.
    std::array<uint32_t, mostTokens> tokens;
    size_t size = 0;
    std::array<uint16_t, literalSymbols> literalCounts{};
    std::array<uint16_t, distanceSymbols> distanceCounts{};

    void addLiteral(uint8_t byte) {
        tokens[size++] = byte;
        ++literalCounts[byte];
    }
    void addMatch(uint32_t length, uint32_t distance) {
        tokens[size++] = length << 16 | distance;
        ++literalCounts[firstLengthSymbol + indexOfLength[length]];
        ++distanceCounts[indexOfDistance(distance)];
    }
};

class DeflateBlockWriter {
public:
    // Codes made for the block pay where size matters; the fixed ones are there at once.
    enum class Codes { best, fixed };
    DeflateBlockWriter(Codes codes, size_t expectedSize) : codes_(codes) {
        output_.reserve(expectedSize);
    }

    // The block is empty afterwards.
    void writeBlock(DeflateBlock& block, bool final);

    // The stream, after its final block.
    Bytes take();

private:
    Codes codes_;
    Bytes output_;
    uint64_t bits_ = 0; // those of the last byte, which is not full yet
    unsigned bitCount_ = 0;
};

} // namespace korvane
