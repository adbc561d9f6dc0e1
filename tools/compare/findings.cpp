#include "findings.h"

#include <cstdlib>

namespace korvane {

std::string packMesh(const Object& mesh) {
    std::string packed;
    const auto add = [&](const auto&... numbers) {
        (packed.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    };
    add(uint32_t(mesh.vertices.size()), uint32_t(mesh.faces.size()));
    for (const Vertex& vertex : mesh.vertices)
        add(vertex.localPosition.x, vertex.localPosition.y, vertex.localPosition.z, vertex.normal.x,
            vertex.normal.y, vertex.normal.z);
    for (const Face& face : mesh.faces) {
        add(face.indices[0], face.indices[1], face.indices[2], int32_t(face.texture));
        for (const Vec2& uv : face.cornerUv) add(uv.x, uv.y);
    }
    return packed;
}

Findings::Findings(const std::string& file, std::string inputFolder)
    : file_(std::fopen(file.c_str(), "wb")), inputFolder_(std::move(inputFolder)) {
    if (file_) return;
    std::perror(file.c_str());
    std::exit(EXIT_FAILURE);
}

Findings::~Findings() { std::fclose(file_); }

void Findings::begin(std::string_view where) {
    write('b', where, {});
    std::fflush(file_); // what follows may end the program
}

void Findings::text(std::string_view where, std::string_view value) { write('t', where, value); }

void Findings::numbers(std::string_view where, std::span<const double> values) {
    write('n', where, {reinterpret_cast<const char*>(values.data()), values.size_bytes()});
}

void Findings::mesh(std::string_view where, const Object& mesh) {
    packedMesh(where, packMesh(mesh));
}

void Findings::bytes(std::string_view where, std::string_view file) { write('f', where, file); }

void Findings::picture(std::string_view where, int width, int height,
                       std::span<const uint8_t> pixels) {
    std::string value(reinterpret_cast<const char*>(&width), sizeof width);
    value.append(reinterpret_cast<const char*>(&height), sizeof height);
    value.append(reinterpret_cast<const char*>(pixels.data()), pixels.size());
    write('p', where, value);
}

void Findings::missing(std::string_view what) { write('-', what, {}); }

void Findings::write(char kind, std::string_view where, std::string_view value) {
    const uint32_t sizes[] = {uint32_t(where.size()), uint32_t(value.size())};
    std::fputc(kind, file_);
    std::fwrite(sizes, sizeof sizes, 1, file_);
    std::fwrite(where.data(), 1, where.size(), file_);
    std::fwrite(value.data(), 1, value.size(), file_);
}

} // namespace korvane
