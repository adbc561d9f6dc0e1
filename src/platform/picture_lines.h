// Lines of a list that show a picture and a note before their text.
#pragma once

#include <vector>

#include "platform/dialog.h"

class QListWidget;

namespace korvane {

void fillWithPictureLines(QListWidget& list, const std::vector<ListLine>& lines);

} // namespace korvane
