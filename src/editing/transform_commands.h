// Moving, turning, sizing, mirroring and aligning what is selected. The y axis points down; axes
// are numbered 0 to 2 for x, y and z.
#pragma once

#include <array>
#include <map>
#include <optional>

#include "core/vector.h"
#include "editing/macro_language.h"

namespace korvane {

struct Object;

enum class Transform { move, turn, size };

// Of the selected vertices while vertices are edited, else of the current plant, light or skeleton
// in their modes, else of the selected objects or the current one. A turn is in degrees; a size is
// by how much the mesh reaches farther from its origin. Writes no line: it is for drags.
Result<void> transformSelection(Transform transform, Vec3 amounts);

// What the first motion of a drag measures and the others go by, so that their number is of no
// account.
struct TransformAnchors {
    std::optional<Vec3> middle{}; // of several objects that turn
    bool goesOn = true; // about that of the turn before, while they are as that one left them
    std::optional<std::array<Vec3, 3>> axes{}; // of vertices that are sized
    Vec3 radii{};
    std::map<const Object*, Vec3> overshoot{}; // how far the hand went on when it was thinnest
    bool isDrag = true;                        // else a step that shrinks too much is left out
};
Result<void> transformSelection(Transform transform, Vec3 amounts, TransformAnchors& anchors);

// One press of a toolbar button. `direction` is 1 for the "Positive", "CW" and growing ones, else
// -1. A move may be halved, which no word can repeat.
struct TransformStep {
    Transform transform;
    int axis, direction;
    bool large = false, halved = false;
    bool goesOn = true; // as above
};
Result<void> stepSelection(const TransformStep& step);

// Whole objects, also while vertices are edited. Several turn about their common middle.
Result<void> rotateSelection(int axis, int degrees);
Result<void> resetCurrentRotation();

// Doubling takes only the current object. A negative factor mirrors.
Result<void> scaleSelection(float factor);

// Along its own axis, whatever else is selected.
Result<void> flipCurrentObject(int axis);

// Each vertex goes down by its distance from the y axis.
Result<void> applyRadialScale();

// Shifts the mesh of the second world object until it ends where the current one does.
enum class AlignedEnd { minimum, maximum };
Result<void> alignSecondObject(int axis, AlignedEnd end);

MacroWords transformWords();

} // namespace korvane
