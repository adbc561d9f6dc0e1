// Writes the blocks of a DEFLATE stream.
#pragma once

#include <array>
#include <cstdint>

#include "platform/bytes.h"

namespace korvane {

// A literal is its byte; a match has its length above 16 bits of distance.
using DeflateToken = uint32_t;
constexpr DeflateToken matchToken(uint32_t length, uint32_t distance) {
    return length << 16 | distance;
}

class DeflateBlockWriter {
public:
    static constexpr size_t tokensPerBlock = 1024;

    // Codes made for the block pay where size matters; the fixed ones are there at once.
    enum class Codes { best, fixed };
    explicit DeflateBlockWriter(Codes codes) : codes_(codes) {}

    void add(DeflateToken token) {
        if (size_ == tokensPerBlock) writeBlock(false);
        tokens_[size_++] = token;
    }

    // Ends the stream.
    Bytes finish();

private:
    void writeBlock(bool final);

    Codes codes_;
    std::array<DeflateToken, tokensPerBlock> tokens_;
    size_t size_ = 0;
    Bytes output_;
    uint64_t bits_ = 0; // those of the last byte, which is not full yet
    unsigned bitCount_ = 0;
};

} // namespace korvane
