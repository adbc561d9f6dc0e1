// The fog that a script lays over its scene: veils across the view, at growing distances.
#pragma once

#include <array>

namespace korvane {

struct Fog {
    bool fogEnabled = false; // never outside a play
    int fogTexture = 0;
    float fogNear = 0, fogFar = 50;
    std::array<int, 3> fogColor{100, 100, 100}; // percent
};

inline Fog fog;

} // namespace korvane
