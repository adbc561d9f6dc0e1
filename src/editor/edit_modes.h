#pragma once

namespace korvane {

// Back to the plain mode, in which a click selects an object.
void resetEditModes();

// What was painted is stored, and can no longer be taken back.
void leavePaintingMode();

// Takes the editor to the other list. The world objects get back the selection that they had.
void setAddedObjectMode(bool on);

void deselectAllObjects(); // of a multiple selection, in both lists

// Drops whatever the mouse has begun in the view. A button that is still held there counts as let
// go, and makes no click.
void endDrags();

// For a drag that keeps its own state: it is over when this number has changed.
unsigned countEndedDrags();

} // namespace korvane
