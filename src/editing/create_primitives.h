// The commands of the "Create" menus.
#pragma once

#include <array>

#include "editing/macro_language.h"
#include "editor/command_id.h"
#include "platform/result.h"

namespace korvane {

// Those of the shape's builder in modelling/, in their order. The line of its word holds them too.
using PrimitiveArguments = std::array<double, 7>;

enum class ShapeEdges { sharp, round };

// Appends a new world object and makes it the current one; the one before becomes the second, so
// that a boolean can follow. Does nothing for an empty bank and for ids of other commands. What
// there is no room for is refused.
//
//     createPrimitive(CommandId::createCylinder, {height, radius, sides});
Result<void> createPrimitive(CommandId id, const PrimitiveArguments& arguments,
                             ShapeEdges edges = ShapeEdges::sharp);

// The same with what the user has typed in "Generated Parameters". Does nothing while added objects
// are edited.
Result<void> handlePrimitiveCreationCommand(CommandId id);

// They take the measures from their line, and work in added-object mode too.
MacroWords creationWords();

} // namespace korvane
