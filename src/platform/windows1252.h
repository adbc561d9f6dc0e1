// Text inside the system is 8-bit, in Windows-1252. It meets other alphabets only at the
// screen, in fonts and in pages.
#pragma once

#include <cstdint>

namespace korvane {

char32_t fromWindows1252(uint8_t letter);

// '?' for a character that the 8-bit alphabet lacks.
uint8_t toWindows1252(char32_t character);

} // namespace korvane
