// Chooses how long the Huffman code of each symbol is.
#pragma once

#include <cstdint>
#include <span>

namespace korvane {

enum class Alphabet { literals, distances, codeLengths };

// Symbols that do not occur get length 0. At least one must occur.
void chooseCodeLengths(Alphabet alphabet, std::span<const uint16_t> frequencies,
                       std::span<uint8_t> lengths);

} // namespace korvane
