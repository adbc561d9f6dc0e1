// A bank of things to furnish a level with. All wear one picture, which has a material in each
// quarter, so that a model file needs no other beside it.
#include <cmath>
#include <numbers>

#include "core/normals.h"
#include "core/vertex_face_pool.h"
#include "formats/images/png.h"
#include "formats/models/export_model.h"
#include "sample_parts.h"

namespace korvane {
namespace {

enum Material { wood, iron, stone, crateWood };
constexpr const char* materialPictures[] = {"planks", "metal_plates", "rock", "crate"};
constexpr uint32_t quarterSize = 256;
constexpr const char* pictureName = "furniture.png";

void attach(VertexFacePool& whole, Object piece, Material material, Vec3 position = {}) {
    constexpr float margin = 0.02f; // keeps the neighbouring quarter out of the filter's reach
    const Vec2 corner{float(material % 2) / 2 + margin, float(material / 2) / 2 + margin};
    for (Vertex& vertex : piece.vertices) {
        vertex.uv = corner + vertex.uv * (0.5f - 2 * margin);
        vertex.localPosition += position;
    }
    must(appendObjectToPoolLocal(whole, piece));
}

Object box(float x, float y, float z) { return buildScriptBoxMesh(x, y, z); }

// An outline of radii and heights, from the top down, turned about the y axis.
Object lathe(const std::vector<Vec2>& outline) {
    constexpr uint32_t sides = 12;
    Object mesh;
    for (const Vec2 point : outline)
        for (uint32_t side = 0; side <= sides; ++side) {
            const float around = float(side) / sides,
                        angle = 2 * std::numbers::pi_v<float> * around;
            Vertex& vertex = mesh.vertices.emplace_back();
            vertex.localPosition = {point.x * std::cos(angle), point.y, point.x * std::sin(angle)};
            vertex.uv = {1 - std::abs(2 * around - 1),
                         (point.y - outline.front().y) / (outline.back().y - outline.front().y)};
        }
    mesh.faces.resize(2 * sides * (outline.size() - 1));
    for (uint32_t ring = 0; ring + 1 < outline.size(); ++ring)
        for (uint32_t side = 0; side < sides; ++side) {
            const uint32_t upper = ring * (sides + 1) + side, lower = upper + sides + 1;
            addQuadFaces(mesh, 2 * (ring * sides + side), {upper, upper + 1, lower + 1, lower});
        }
    return mesh;
}

Object disc(float radius, float height) {
    return turned(must(buildCylinderMesh(height, radius, 12)));
}

void barrel(VertexFacePool& whole) {
    attach(whole,
           lathe({{0.45f, -0.7f}, {0.56f, -0.35f}, {0.6f, 0}, {0.56f, 0.35f}, {0.45f, 0.7f}}),
           wood);
    attach(whole, disc(0.45f, 1.38f), wood);
    for (const float y : {-0.42f, 0.42f}) attach(whole, disc(0.57f, 0.1f), iron, {0, y, 0});
}

void bench(VertexFacePool& whole) {
    attach(whole, box(3, 0.12f, 0.8f), wood);
    attach(whole, box(3, 0.45f, 0.08f), wood, {0, -0.55f, -0.34f});
    for (const float x : {-1.1f, 1.1f}) {
        attach(whole, box(0.3f, 0.74f, 0.7f), stone, {x, 0.43f, 0});
        attach(whole, box(0.1f, 0.9f, 0.06f), iron, {x, -0.35f, -0.41f});
    }
}

void table(VertexFacePool& whole) {
    attach(whole, box(2.6f, 0.14f, 1.5f), wood, {0, -0.53f, 0});
    for (const float x : {-1.1f, 1.1f})
        for (const float z : {-0.55f, 0.55f})
            attach(whole, box(0.16f, 1.06f, 0.16f), wood, {x, 0.07f, z});
}

void fence(VertexFacePool& whole) {
    for (const float y : {-0.3f, 0.3f}) attach(whole, box(3, 0.14f, 0.06f), wood, {0, y, 0});
    for (int post = -2; post <= 2; ++post)
        attach(whole, box(0.24f, 1.3f, 0.06f), wood, {0.6f * float(post), 0, 0.06f});
}

void crate(VertexFacePool& whole) { attach(whole, box(1.1f, 1.1f, 1.1f), crateWood); }

void trough(VertexFacePool& whole) {
    attach(whole, box(2, 0.15f, 0.7f), iron, {0, 0.1f, 0});
    for (const float side : {-1.0f, 1.0f}) {
        attach(whole, box(2.4f, 0.8f, 0.2f), stone, {0, 0, 0.45f * side});
        attach(whole, box(0.2f, 0.8f, 0.7f), stone, {1.1f * side, 0, 0});
    }
}

struct Thing {
    const char* name;
    void (*assemble)(VertexFacePool&);
    float lowest; // its y

    // It looks outwards.
    Object mesh() const {
        VertexFacePool whole;
        assemble(whole);
        Object object = createObjectFromPool(whole);
        computeObjectNormals(object);
        return object;
    }
};

// In the order of `Furniture`.
constexpr Thing things[] = {{"BENCH", bench, 0.8f},  {"FENCE", fence, 0.65f},
                            {"TABLE", table, 0.6f},  {"BARREL", barrel, 0.7f},
                            {"CRATE", crate, 0.55f}, {"TROUGH", trough, 0.4f}};

} // namespace

void writeFurniturePicture() {
    constexpr uint32_t size = 2 * quarterSize, channels = 4;
    PixelImage picture;
    picture.width = picture.height = size;
    picture.pixels.resize(size * size * channels);
    for (uint32_t quarter = 0; quarter < 4; ++quarter) {
        const PixelImage material =
            must(readPngFile(std::string("textures/") + materialPictures[quarter] + ".png"));
        const uint32_t left = quarter % 2 * quarterSize, top = quarter / 2 * quarterSize;
        for (uint32_t y = 0; y < quarterSize; ++y)
            std::copy_n(&material.pixels[y * quarterSize * channels], quarterSize * channels,
                        &picture.pixels[((top + y) * size + left) * channels]);
    }
    must(writePngFile(PngFilter::up, picture, pictureName));
}

int furnitureTexture() { return must(loadTextureFile(theScene, pictureName)); }

void furnish(Furniture which, int slot, Vec3 foot, WorldKind kind) {
    const Thing& thing = things[int(which)];
    place(thing.name, turned(thing.mesh()), kind, slot, foot - Vec3{0, thing.lowest, 0});
}

void buildFurniture() {
    const int slot = furnitureTexture();
    ModelExportSource bank{.textureSlots = theScene.textureSlots};
    int number = 0;
    for (const Thing& thing : things) {
        add(thing.name, thing.mesh(), propBox, slot,
            {3.6f * float(number % 3 - 1), -thing.lowest, number < 3 ? -1.8f : 1.8f});
        bank.addedObjects.push_back(theScene.addedObjects.back().get());
        ++number;
    }
    LoadedModel model = prepareExportModel(bank, ModelFormat::vek3d, {.exportTextureNames = true});
    for (size_t i = 0; i < model.groups.size(); ++i) model.groups[i].name = things[i].name;
    must(writeFile("furniture.3d", writeModel(model, ModelFormat::vek3d)));

    place("FLOOR", repeated(buildTexturedBoxMesh(12, 0.5f, 8), 3, 2), kindExterior,
          texture("flagstones"), {0, 0.25f, 0});
    lightUp();
}

} // namespace korvane
