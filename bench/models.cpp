// Our readers and writers of models beside assimp without post-processing, all in memory.
#include <cmath>
#include <stdexcept>

#include <assimp/Exporter.hpp>
#include <assimp/Importer.hpp>

#include "compare.h"
#include "core/normals.h"
#include "formats/models/export_model.h"
#include "formats/models/model_formats.h"

namespace korvane::bench {
namespace {

// 300,000 faces.
Object hills() {
    constexpr uint32_t columns = 501, rows = 301;
    Object object;
    for (uint32_t i = 0; i < columns * rows; ++i) {
        const float x = float(i % columns), z = float(i / columns);
        Vertex& vertex = object.vertices.emplace_back();
        vertex.localPosition = {x * 0.37f, std::sin(x * 0.1f) * std::cos(z * 0.07f) * 9, z * 0.37f};
        vertex.uv = {x / columns, z / rows};
        if (x == 0 || z == 0) continue;
        object.faces.emplace_back().indices = {i, i - 1, i - columns};
        object.faces.emplace_back().indices = {i - 1, i - columns - 1, i - columns};
    }
    computeObjectNormals(object);
    return object;
}

void compareFormat(const Object& object, ModelFormat format, const std::string& name,
                   const char* ending, Result<LoadedModel> (*read)(ByteView)) {
    const auto write = [&] { return writeModel(prepareExportModel({{&object}}, format), format); };
    const Bytes file = write();
    Assimp::Importer importer;
    const auto readTheirs = [&] {
        if (!importer.ReadFileFromMemory(file.data(), file.size(), 0, ending))
            throw std::runtime_error(importer.GetErrorString());
    };
    compare(
        "read 300,000 faces of " + name, "assimp", [&] { keep(read(file).ok()); }, readTheirs,
        "both into bare arrays");
    const auto readObjects = [&] {
        const auto model = read(file);
        for (const ModelGroup& group : model->groups)
            keep(createObjectFromGroup(group).faceCount());
    };
    compare("the same, as objects with normals", "assimp", readObjects, readTheirs,
            "assimp does as above");
    const auto writeTheirs = [&] {
        Assimp::Exporter exporter;
        if (!exporter.ExportToBlob(importer.GetScene(), ending))
            throw std::runtime_error(exporter.GetErrorString());
    };
    compare(
        "write 300,000 faces of " + name, "assimp", [&] { keep(write().size()); }, writeTheirs,
        "assimp writes the scene that it read, with three vertices a face");
}

const Group models("models", [] {
    const Object object = hills();
    compareFormat(object, ModelFormat::x, "X", "x", readXTextFile);
    compareFormat(object, ModelFormat::threeDs, "3DS", "3ds", read3dsFile);
});

} // namespace
} // namespace korvane::bench
