// What the program tells the user, and the questions of yes or no.
#pragma once

#include <string>

#include "platform/result.h"

namespace korvane {

// How a command ends that has changed nothing. The first says nothing to the user: it was
// cancelled, or has no object to work on.
inline Refusal notDone() { return {}; }
Refusal nothingToDo(const std::string& whatToDoFirst = ""); // a line of its own

void showMessageDialog(const std::string& text);
void showNothingToDoMessage();
void showAnimationBusyMessage();
void showAnimationCompiledMessage();
void showPictureSavedMessage(const std::string& path);

// For a file that cannot be read.
void showErrorDialog(const std::string& reason);

// A long text, such as the messages of a compiler.
void showPreparedMessageDialog(const std::string& detail);

// Whether the user wants a long operation.
bool askHeavyProcessing();

// Whether the user goes on although, for this reason, something will be gone.
bool askToLoseWork(const std::string& reason, const std::string& lost = "what you have not saved");

} // namespace korvane
