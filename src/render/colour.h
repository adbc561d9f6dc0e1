// Colours as the 3D device takes them.
#pragma once

#include <algorithm>
#include <cstdint>

namespace korvane {

// 0 to 1 becomes 0 to 255, and what lies outside ends there.
inline uint32_t packColourByte(float value) {
    return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255.0f);
}

inline uint32_t packColour(float red, float green, float blue, float alpha = 1) {
    return packColourByte(alpha) << 24 | packColourByte(red) << 16 | packColourByte(green) << 8 |
           packColourByte(blue);
}

// 0xRRGGBB, as windows take it.
inline uint32_t packRgbBytes(const uint8_t* rgb) {
    return uint32_t(rgb[0] << 16 | rgb[1] << 8 | rgb[2]);
}

} // namespace korvane
