// The help pages, and the viewer that tells about the program.
#pragma once

namespace korvane {

void openDocumentation();
void openTutorials();
void openWebsite();
void startPageViewer();

// The welcome hints, from the first one.
void showAdvicesAgain();

} // namespace korvane
