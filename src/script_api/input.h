#pragma once

namespace korvane {

// The editor forgets a turn of the wheel with the next message; a script gets it in its next LOOP.
// As `editor.wheelState`: -1 away from the user, 1 towards, 0 none.
void setWheelTurnForScript(int direction);

} // namespace korvane
