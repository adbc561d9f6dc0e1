// One texture of a scene: the encoded picture as it is stored, and the pixels made from it.
#pragma once

#include <cstdint>
#include <string>

#include "platform/bytes.h"

namespace korvane {

// Scene files hold the numbers of both.
enum OverglowMode : uint8_t {
    overglowFourthPower,
    overglowCube,
    overglowSquare,
    overglowByFactors
};
enum SlotRole : uint32_t { noSlotRole, fogGeneratorRole, emittanceRole };

struct TextureSlot {
    bool used = false;

    // The stored form is one of these two; the PNG holds when both are there.
    Bytes pngBytes;
    Bytes jpeg2000Bytes; // a bare codestream

    Bytes pixels; // R, G, B, A; rows from the top
    uint32_t width = 0;
    uint32_t height = 0;
    bool hasAlpha = false;    // the picture brought its own alpha
    bool storesAlpha = false; // or a channel for it that is opaque everywhere

    uint8_t opacity = 0; // percent
    uint8_t overglowMode = overglowFourthPower;
    uint16_t overglowFactors = 0; // red in bits 0-3, green in 4-7, blue in 8-11
    uint32_t role = noSlotRole;

    // A texture made by a script keeps the script, so that it can be made again.
    std::string scriptText;
    Bytes scriptFile;

    std::string fileName; // where the picture was loaded from
    bool isWhite = false; // the placeholder, which the next texture may replace
};

} // namespace korvane
