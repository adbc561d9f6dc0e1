#include "editor/settings.h"

#include "render/bitmap_font.h"

namespace korvane {

void setAlternatePixelCenter(bool on) {
    settings.alternatePixelCenter = on;
    alternatePixelCenter = on;
}

} // namespace korvane
