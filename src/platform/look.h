// How all windows look: one style, one set of colours, one font, whatever the desktop.
#pragma once

class QApplication;

namespace korvane {

void setLook(QApplication& application);

} // namespace korvane
