// The five sliders for opacity and glow, by the ids that they have in a dialog.
#pragma once

#include <array>

#include "platform/dialog.h"
#include "scene/texture_loading.h"

namespace korvane {

struct TextureLookSliders {
    int opacity, overglow;
    std::array<int, 3> factors;

    void appendTo(DialogGroup& group) const {
        group.controls.insert(group.controls.end(),
                              {{CONTROL_VALUESLIDER, opacity, "Opacity:", 0, 100},
                               {CONTROL_VALUESLIDER, overglow, "OverGlow", 0, 3},
                               {CONTROL_VALUESLIDER, factors[0], "R", 0, 15},
                               {CONTROL_VALUESLIDER, factors[1], "G", 0, 15},
                               {CONTROL_VALUESLIDER, factors[2], "B", 0, 15}});
    }

    void show(Dialog& dialog, const TextureLook& look) const {
        dialog.setValue(opacity, look.opacity);
        dialog.setValue(overglow, look.overglowMode);
        for (int k = 0; k < 3; ++k) dialog.setValue(factors[k], look.overglowFactors[k]);
    }

    TextureLook read(const Dialog& dialog) const {
        return {dialog.value(opacity),
                dialog.value(overglow),
                {dialog.value(factors[0]), dialog.value(factors[1]), dialog.value(factors[2])}};
    }
};

} // namespace korvane
