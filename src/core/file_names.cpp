#include "core/file_names.h"

#include "core/text_scanners.h"

namespace korvane {

std::string getFileExtensionUpper(std::string_view path) {
    return convertToUpperCase(std::string(path.substr(path.rfind('.') + 1)));
}

} // namespace korvane
