// What alpha rules do to the pixels of a picture that has no alpha of its own.
#pragma once

#include <cstddef>
#include <cstdint>

#include "formats/images/pixel_image.h"

namespace korvane {

// The alpha of a pixel whose colour the rule leaves alone.
uint8_t plainAlpha(AlphaRule rule, uint8_t defaultImageAlpha);

enum class KeyColour { nearMagenta, black };

// Goes through RGBA pixels that have their plain alpha, and changes those whose colour the
// rule looks at. Most rules look at none.
void applyColourRule(uint8_t* rgba, size_t count, AlphaRule rule, KeyColour key);

} // namespace korvane
