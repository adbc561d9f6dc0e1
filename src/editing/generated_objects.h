// What new objects are made from and where they are placed.
#pragma once

#include <optional>
#include <vector>

#include "core/vector.h"

namespace korvane {

struct Object;
struct SceneObject;

// The values of the dialog "Generated Parameters", kept until the program ends.
struct GeneratedObjectParams {
    int number = 8; // of segments, sides, steps or cells
    int dimensionX = 4, dimensionY = 4, dimensionZ = 4;
    int parameter = 8; // the height of stairs, the thickness of an arc
    int style = 0;     // 1 rounds off the edges, and gives the tunnel its other profile
    int application = 0;
    bool askEachTime = false;
    bool isHeightTold = false; // by a line of the macro language, to which copies keep too
    int demiQuarts = 2;        // a turn in eighths of a full one
};

// Values of `application`: where a new object lies, seen from the current one.
enum { placeAtCenter, placeOnGround, placeUp };

inline GeneratedObjectParams generatedObjectParams;

// What one shape makes of them.
struct ShapeNumbers {
    std::vector<int GeneratedObjectParams::*> unused; // grey in the dialog
    bool xIsRadius = false;
    const Object* copied = nullptr; // from the bank
};
ShapeNumbers numbersOfCopies(const Object& copied); // which are only set somewhere

bool showGeneratedParametersDialog(const ShapeNumbers& shape = {}); // false after "Forget"

// "Ground" and "Up" go by the height: that of the copy, or "Dimension Y".
Vec3 newObjectPlacementPoint(const Object* copied = nullptr);

// Opens the dialog first when the user wants to be asked each time. Nothing after "Forget", and
// then there must be no object.
std::optional<Vec3> askGeneratedObjectPlacement(const ShapeNumbers& shape = {});

// Makes it the current object and turns the camera to it.
void showNewObject(const SceneObject& object);

} // namespace korvane
