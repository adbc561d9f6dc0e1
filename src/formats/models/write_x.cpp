// X files as text: one frame for each group, with plain white materials.
#include <algorithm>

#include "formats/models/model_formats.h"
#include "formats/models/model_text.h"
#include "formats/models/x_axes.h"

namespace korvane {
namespace {

const char* afterItem(size_t i, size_t count) { return i + 1 < count ? ";," : ";;"; }

void writeMatrix(ModelText& text, const char* indent, Vec3 position) {
    text.line(indent, "FrameTransformMatrix {");
    text.line(indent, "1.000,0.000,0.000,0.000,0.000,1.000,0.000,0.000,0.000,0.000,1.000,0.000,",
              position.x, ",", position.y, ",", position.z, ",1.000;;");
    text.line(indent, "}");
    text.line();
}

void writeVectorsAndFaces(ModelText& text, const char* indent, const std::vector<Vec3>& vectors,
                          const std::vector<ModelFace>& faces) {
    text.line(indent, vectors.size(), ";");
    for (size_t i = 0; i < vectors.size(); ++i) {
        const Vec3 v = swapModelAndXAxes(vectors[i]);
        text.line(indent, v.x, ";", v.y, ";", v.z, afterItem(i, vectors.size()));
    }
    text.line(indent, faces.size(), ";");
    for (size_t i = 0; i < faces.size(); ++i) {
        const auto [a, b, c] = faces[i].indices;
        text.line(indent, "3;", a, ",", b, ",", c, afterItem(i, faces.size()));
    }
}

void writeMaterials(ModelText& text, const std::vector<ModelFace>& faces) {
    int32_t largest = 0;
    for (const ModelFace& face : faces) largest = std::max(largest, face.material);
    text.line("\t\t\tMeshMaterialList {");
    text.line("\t\t\t\t", largest + 1, ";");
    text.line("\t\t\t\t", faces.size(), ";");
    // Other programs drop a face that has no material.
    for (size_t i = 0; i < faces.size(); ++i)
        text.line("\t\t\t\t", std::max(faces[i].material, 0), i + 1 < faces.size() ? "," : ";");
    for (int32_t i = 0; i <= largest; ++i) {
        text.line();
        for (const char* line : {"Material {", "1.000;1.000;1.000;1.000;;", "0.000;",
                                 "1.000;1.000;1.000;;", "0.000;0.000;0.000;;", "}"})
            text.line("\t\t\t\t", line);
    }
    text.line();
    text.line("\t\t\t}");
}

void writeMesh(ModelText& text, const ModelMesh& mesh) {
    text.line("\t\tMesh {");
    writeVectorsAndFaces(text, "\t\t\t", mesh.positions, mesh.faces);
    text.line();

    text.line("\t\t\tMeshNormals {");
    writeVectorsAndFaces(text, "\t\t\t\t", mesh.normals, mesh.faces);
    text.line("\t\t\t}");
    text.line();

    text.line("\t\t\tMeshTextureCoords {");
    text.line("\t\t\t\t", mesh.uvs.size(), ";");
    for (size_t i = 0; i < mesh.uvs.size(); ++i)
        text.line("\t\t\t\t", mesh.uvs[i].x, ";", mesh.uvs[i].y, afterItem(i, mesh.uvs.size()));
    text.line("\t\t\t}");
    text.line();

    writeMaterials(text, mesh.faces);
    text.line("\t\t}");
}

} // namespace

Bytes writeXTextFile(const LoadedModel& model) {
    ModelText text(3);
    text.line("xof 0303txt 0032");
    text.line();
    text.line("Frame SCENE_ROOT {");
    text.line();
    writeMatrix(text, "\t", {});
    for (const ModelGroup& group : model.groups) {
        std::string name = group.name;
        for (const char unfit : {' ', '\xB0'}) std::ranges::replace(name, unfit, '_');
        text.line();
        text.line("\tFrame ", name, " {");
        text.line();
        writeMatrix(text, "\t\t", swapModelAndXAxes(group.restTransform.translation));
        writeMesh(text, group.mesh);
        text.line("\t}");
    }
    text.line("}");
    return std::move(text.bytes);
}

} // namespace korvane
