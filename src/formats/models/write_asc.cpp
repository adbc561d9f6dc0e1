// The text form of 3DS files. It keeps the axes of the scene.
#include <algorithm>

#include "formats/models/model_formats.h"
#include "formats/models/model_text.h"

namespace korvane {
namespace {

std::string formatIndexPadded(size_t index) {
    constexpr size_t width = 4;
    const std::string digits = std::to_string(index);
    return std::string(width - std::min(width, digits.size()), ' ') + digits;
}

} // namespace

Bytes write3dsAsciiFile(const LoadedModel& model) {
    ModelText text(6);
    for (const ModelGroup& group : model.groups) {
        const ModelMesh& mesh = group.mesh;
        text.line("Named object: \"", group.name, "\"");
        text.line("Tri-mesh, Vertices: ", mesh.positions.size(), "     Faces: ", mesh.faces.size());
        text.line("Vertex list");
        for (size_t i = 0; i < mesh.positions.size(); ++i) {
            const Vec3 p =
                swapSceneAndModelAxes(mesh.positions[i] + group.restTransform.translation);
            text.line("Vertex ", formatIndexPadded(i), ":\t X:", p.x, "\t Y:", p.y, "\t Z:", p.z,
                      "\t U:", mesh.uvs[i].x, "\t V:", mesh.uvs[i].y, "\t");
        }
        text.line("Face list");
        for (size_t i = 0; i < mesh.faces.size(); ++i) {
            const auto [a, b, c] = mesh.faces[i].indices;
            text.line("Face ", formatIndexPadded(i), ":\t A:", a, "\t B:", b, "\t C:", c,
                      "\t AB:1\t BC:1\t CA:1");
        }
        text.line();
        text.line();
    }
    return std::move(text.bytes);
}

} // namespace korvane
