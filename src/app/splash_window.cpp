#include "app/splash_window.h"

#include "formats/images/png.h"
#include "platform/files.h"
#include "render/colour.h"

namespace korvane {

std::unique_ptr<Window> showSplashWindow() {
    const auto picture = readPngFile(programFolder() + "/Data/splash.png");
    if (!picture || picture->grey) return nullptr;
    auto window =
        std::make_unique<Window>(WindowSetup{.title = "Korvane",
                                             .icon = programFolder() + "/Data/korvane.png",
                                             .width = int(picture->width),
                                             .height = int(picture->height),
                                             .procedure = [](const Message&) {}});
    const auto pixels = window->beginPaint();
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint8_t* colour = &picture->pixels[i * 4];
        pixels[i] = packRgbBytes(colour);
    }
    window->endPaint();
    window->show();
    updateWindows();
    return window;
}

} // namespace korvane
