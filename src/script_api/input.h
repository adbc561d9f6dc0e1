#pragma once

#include "platform/window.h"

namespace korvane {

// The editor forgets a turn of the wheel with the next message; a script gets it in its next LOOP.
// As `editor.wheelState`: -1 away from the user, 1 towards, 0 none.
void setWheelTurnForScript(int direction);

// A press may end before the next picture, and the game hears it all the same.
enum class ScriptButton { wheel = -1, left, right };
void keepPressForScript(Key key);
void keepPressForScript(ScriptButton button);

// What the LOOP of this picture has heard, the next one does not hear again.
void endPictureOfInput();

// Whether LOOP keeps putting the pointer back to one place, so that it has nothing to show.
bool scriptHoldsPointer();

} // namespace korvane
