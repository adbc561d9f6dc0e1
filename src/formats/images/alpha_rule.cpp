#include "formats/images/alpha_rule.h"

#include <algorithm>

namespace korvane {
namespace {

uint8_t alphaFromLuminance(const uint8_t* p) {
    const double luminance = (0.2 * p[0] + 0.7 * p[1] + 0.1 * p[2]) / 255;
    if (luminance < 0.2) return 0;
    if (luminance > 0.7) return 255;
    return uint8_t((luminance - 0.2) * 255 / 0.5);
}

bool isKeyColour(const uint8_t* p, KeyColour key) {
    if (key == KeyColour::black) return p[0] == 0 && p[1] == 0 && p[2] == 0;
    return p[0] >= 253 && p[1] <= 2 && p[2] >= 253;
}

} // namespace

uint8_t plainAlpha(AlphaRule rule, uint8_t defaultImageAlpha) {
    switch (rule) {
    case AlphaRule::opaque:
    case AlphaRule::luminance: return 255;
    case AlphaRule::value128: return 128;
    case AlphaRule::value70: return 70;
    case AlphaRule::value150: return 150;
    case AlphaRule::blackIsClear:
    case AlphaRule::defaultAlpha:
    case AlphaRule::colourKey: return defaultImageAlpha;
    }
    return 255;
}

void applyColourRule(uint8_t* rgba, size_t count, AlphaRule rule, KeyColour key) {
    uint8_t* const end = rgba + count * 4;
    if (rule == AlphaRule::blackIsClear) {
        for (uint8_t* p = rgba; p != end; p += 4)
            if (p[0] + p[1] + p[2] < 10) p[3] = 0;
    } else if (rule == AlphaRule::luminance) {
        for (uint8_t* p = rgba; p != end; p += 4) p[3] = alphaFromLuminance(p);
    } else if (rule == AlphaRule::colourKey) {
        for (uint8_t* p = rgba; p != end; p += 4)
            if (isKeyColour(p, key)) std::fill_n(p, 4, uint8_t(0));
    }
}

} // namespace korvane
