// The tolerances of all geometry, switched together by the high precision setting.
#pragma once

namespace korvane {

struct Precision {
    float weldEpsilon = 1e-5f;
    float distanceEpsilon = 1e-3f;
    float planeEpsilon = 1e-2f;
};

// For code whose results must not change with the setting.
inline constexpr Precision precisionEpsilons;
inline constexpr Precision highPrecisionEpsilons{1e-7f, 1e-6f, 1e-4f};

// The present setting. Only the main thread writes it, while no worker runs.
inline Precision precision;

} // namespace korvane
