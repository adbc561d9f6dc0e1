// The commands and keys that lead to a file: the scene's, the settings', a screenshot, the log.
#pragma once

namespace korvane {

void chooseAndLoadScene();
void chooseAndSaveScene();
void editSceneComment();
void editSettings();

// "Exit", and the button that closes the window.
void askToQuit();

// The same when nobody is there to press Escape for a script whose CLOSE does not end.
void quitForSystem();

void takeScreenshot();  // F9
void writeObjectsLog(); // W

} // namespace korvane
