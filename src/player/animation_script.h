// The compiled form of `theScene.sceneScript`.
#pragma once

#include <string>
#include <vector>

#include "script/script.h"

namespace korvane {

// Ends a play first. Gives the compiler's messages: why the text is refused, else its warnings.
std::vector<std::string> compileAnimationScript();

// The same, but the program that plays stays.
ScriptBuild testCompileAnimationScript();

// How many warnings the compiled text has, and the first. Empty when there are none.
std::string scriptWarningsInBrief();

// Why the text does not compile. Empty when it does, and before anybody has tried.
const std::vector<std::string>& scriptMistakes();
std::string scriptMistakesInBrief();
bool isKnownToBeRefused(); // the text as it stands

// Null for an empty text and for one with errors: then only the keys play.
ScriptProgram* animationScript();

// Compiles unless the program is that of the text, and tells errors over the view, each time.
void updateAnimationScript();

// For a scene that takes the place of another, and for the end of the program.
void freeAnimationScript();

} // namespace korvane
