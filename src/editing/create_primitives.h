// The commands of the "Create" menus.
#pragma once

namespace korvane {

// Appends a new world object and makes it the current one; the one before becomes the second, so
// that a boolean can follow. Does nothing while added objects are edited, for an empty bank and for
// ids of other commands. What there is no room for is refused with a message.
void handlePrimitiveCreationCommand(int id);

} // namespace korvane
