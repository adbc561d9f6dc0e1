#include "formats/models/model_files.h"

#include "core/file_names.h"
#include "formats/models/model_formats.h"
#include "platform/files.h"

namespace korvane {
namespace {

using Reader = Result<LoadedModel> (*)(ByteView);

constexpr std::pair<std::string_view, Reader> readers[] = {
    {"3D", readModelFile}, {"3DS", read3dsFile}, {"X", readXTextFile},
    {"PCB", readPcbFile},  {"MD2", readMd2File}, {"MD3", readMd3File},
};

Reader findReader(const std::string& path) {
    const std::string extension = getFileExtensionUpper(path);
    for (const auto& [known, reader] : readers)
        if (extension == known) return reader;
    return nullptr;
}

} // namespace

bool isModelFile(const std::string& path) { return findReader(path); }

Result<LoadedModel> readModelByExtension(const std::string& path) {
    const Reader read = findReader(path);
    if (!read) return refused(path + ": this is no model file.");
    const auto file = readFile(path);
    if (!file) return file.refusal();
    auto model = read(*file);
    if (!model) return refused(path + ": " + model.reason() + '.');
    return model;
}

} // namespace korvane
