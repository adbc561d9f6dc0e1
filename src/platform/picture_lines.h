// Lines of a list that show a picture and a note before their text.
#pragma once

#include <vector>

#include "platform/dialog.h"

class QListWidget;

namespace korvane {

constexpr int folderRole = 0x101; // Qt::UserRole + 1: whether the line is that of a folder

void fillWithPictureLines(QListWidget& list, const std::vector<ListLine>& lines);

} // namespace korvane
