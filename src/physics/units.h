// What bodies and particles have in common.
#pragma once

namespace korvane {

constexpr float usualGravity = 9.81f;

// The time of the physics that passes in a sixtieth of a second.
constexpr float usualStepLength = 0.035f;

} // namespace korvane
