// "Lightmaps": shows the pages of the open scene's atlas, one at a time.
#pragma once

namespace korvane {

void showLightmapsDialog();

} // namespace korvane
