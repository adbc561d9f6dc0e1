// Texts on their way to the screen and back.
#pragma once

#include <string>

#include <QString>

namespace korvane {

// Names of files keep the bytes that they have on the disk, which are UTF-8 nearly everywhere. No
// sensible Windows-1252 text is valid UTF-8 by chance.
QString screenText(const std::string& text);

// The same for menus and buttons, where '&' would underline a letter.
QString captionText(const std::string& text);

// Back to Windows-1252.
std::string innerText(const QString& text);

} // namespace korvane
