// Pictures of what the program's windows show. They come from the windows themselves, so nothing
// that covers them on the screen is seen.
#pragma once

#include <string>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

class Window;

// The last picture of a window or area at another size, by nearest pixels and without a narrow
// margin. Empty when the window is no larger than that margin.
PixelImage captureWindowImage(const Window& window, int width, int height);

// The PNG of the view that a scene file keeps for the load dialog.
Bytes makeSaveThumbnail(const Window& view);

// The whole window, under the first free number in the folder. Gives the file's path.
Result<std::string> saveScreenshot(const Window& window, const std::string& folder);

} // namespace korvane
