// The lighting works with the ordinary tolerances, whatever the user has chosen for modelling.
#pragma once

#include <utility>

#include "core/precision.h"

namespace korvane {

// For as long as it lives. Only on the main thread, while no worker runs.
class LowPrecisionEpsilons {
public:
    LowPrecisionEpsilons() : before_(std::exchange(precision, precisionEpsilons)) {}
    ~LowPrecisionEpsilons() { precision = before_; }
    LowPrecisionEpsilons(const LowPrecisionEpsilons&) = delete;
    LowPrecisionEpsilons& operator=(const LowPrecisionEpsilons&) = delete;

private:
    Precision before_;
};

} // namespace korvane
