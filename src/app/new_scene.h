// The command "New...".
#pragma once

namespace korvane {

void beginNewScene();

} // namespace korvane
