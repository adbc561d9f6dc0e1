// Text inside the system is 8-bit, in Windows-1252. It meets other alphabets only at the
// screen, in fonts, in pages and in the names of files.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace korvane {

char32_t fromWindows1252(uint8_t letter);

// '?' for a character that the 8-bit alphabet lacks.
uint8_t toWindows1252(char32_t character);

// In UTF-8, as the disk has its names.
std::string fileNameOfText(std::string_view text);

// Of a text that may be, or hold, the name of a file. What is no UTF-8 is Windows-1252 already.
std::string windows1252Of(const std::string& text);

// Of the same texts, without a loss.
std::string utf8Of(const std::string& text);

} // namespace korvane
