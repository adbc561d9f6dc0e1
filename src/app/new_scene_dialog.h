// "New...": empties the scene for a new start, but for the parts that the user wants to keep.
#pragma once

namespace korvane {

void showNewSceneDialog();

} // namespace korvane
