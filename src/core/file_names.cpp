#include "core/file_names.h"

#include "core/text_scanners.h"
#include "platform/files.h"

namespace korvane {

std::string getFileExtensionUpper(std::string_view path) {
    return convertToUpperCase(std::string(path.substr(path.rfind('.') + 1)));
}

bool canOpenFile(const std::string& path) { return readBeginningOfFile(path, 0).ok(); }

} // namespace korvane
