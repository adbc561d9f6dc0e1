#include "formats/models/model_files.h"

#include "core/file_names.h"
#include "formats/models/model_formats.h"
#include "platform/files.h"

namespace korvane {
namespace {

// What has a row here is listed by the importers, and opened when it is dropped or named at the
// start.
struct FileFormat {
    std::string_view extension;
    Result<LoadedModel> (*read)(ByteView);
    bool hasFigures = false;
};

const FileFormat formats[] = {
    {"3D", readModelFile},      {"X", readXTextFile}, {"MD2", readMd2File, true},
    {"MD3", readMd3File, true}, {"3DS", read3dsFile}, {"PCB", readPcbFile},
};

const FileFormat* findFormat(const std::string& path) {
    const std::string extension = getFileExtensionUpper(path);
    for (const FileFormat& format : formats)
        if (extension == format.extension) return &format;
    return nullptr;
}

} // namespace

bool isModelFile(const std::string& path) { return findFormat(path); }

bool isFigureFile(const std::string& path) {
    const FileFormat* format = findFormat(path);
    return format && format->hasFigures;
}

Result<LoadedModel> readModelByExtension(const std::string& path) {
    const FileFormat* format = findFormat(path);
    if (!format) return refused(path + ": this is no model file.");
    const auto file = readFile(path);
    if (!file) return file.refusal();
    auto model = format->read(*file);
    if (!model) return refused(path + ": " + model.reason() + '.');
    return model;
}

std::vector<std::string> modelFileMasks(ModelFiles files) {
    std::vector<std::string> masks;
    for (const FileFormat& format : formats)
        if (files == ModelFiles::all || !format.hasFigures)
            masks.push_back("*." + std::string(format.extension));
    return masks;
}

} // namespace korvane
