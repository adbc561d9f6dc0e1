// What the user has set: the values of korvane.cfg. The file itself is read and written by the
// application.
#pragma once

#include <array>
#include <string>

namespace korvane {

struct Settings {
    bool fccActive = false; // the Ant network
    std::string textureDirectory;
    std::string objectsDirectory;
    int backupsFrequency = 16; // vertex moves between two whole undo copies, at least 1
    bool economicMode = false; // panels open without fade, no repaint at every mouse move
    int panelColorR = 0, panelColorG = 88, panelColorB = 240;
    std::array<std::string, 6> recentFiles;
    std::array<int, 2> animTriScreenSize = {320, 200}; // pictures of the ray caster
    bool windowStyleFlag = false;                      // the window is maximised
    bool loadStyleFlag = false; // off: the load dialog first shows the sample scenes
    int windowSizeX = 1240, windowSizeY = 950;
    int adviceIndex = 0; // -1: no advice at start-up
    int iconSet = 1;     // the folder is "Icons" followed by iconSet + 1
    int alternatePixelCenter = 1;
    std::string wallpaperPath;
    int erlResolution = 384; // not in the file
};

inline Settings settings;

// Also tells the renderer, which does not see the settings.
void setAlternatePixelCenter(bool on);

} // namespace korvane
