// The small pictures before the lines of the file browser.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace korvane {

std::span<const uint32_t> folderPicture();
std::span<const uint32_t> parentFolderPicture();

// By the extension, in upper case and without its dot.
std::span<const uint32_t> filePicture(std::string_view extension);

} // namespace korvane
