#include "core/file_names.h"

#include <fstream>

#include "core/text_scanners.h"
#include "platform/files.h"

namespace korvane {

std::string getFileExtensionUpper(std::string_view path) {
    return convertToUpperCase(std::string(path.substr(path.rfind('.') + 1)));
}

bool canOpenFile(const std::string& path) {
    const auto found = findPath(path);
    return found && isRegularFile(*found) && std::ifstream(*found, std::ios::binary).is_open();
}

} // namespace korvane
