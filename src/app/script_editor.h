// The edit beside the view, in which the user writes the script of the scene. There is one text,
// `theScene.sceneScript`: what is typed goes there before anything else happens.
#pragma once

#include "platform/result.h"
#include "platform/window.h"

namespace korvane {

// The commands of the menu "Script". Closing the window compiles, and with mistakes that were not
// told yet it stays open.
Result<void> toggleScriptWindow();
Result<void> compileSceneScript();
Result<void> showScriptDebugWindow();

// F6 tells only what is wrong.
void toggleScriptWindowByKey();

// Takes what was typed. A text that is too long for a scene is refused, and stays in the edit.
Result<void> readScriptEditWindow();

// Another number after every letter that was typed and not taken yet, and 0 when there is none.
int typedRevision();

// For every message of the main window, before it is handled.
void followScriptEdit(const Message& message);

// For the paint: as the last compile has left them.
void showMistakesBelowScript();

// When a play has begun, the keys are for the game, and at its end for the script again.
void takeKeysFromScript();

// When the scene has got another script.
void showSceneScriptInEdit();

} // namespace korvane
