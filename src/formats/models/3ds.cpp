// 3DS files: a tree of chunks, with z up, faces that are seen counter-clockwise, and v from the
// bottom. Vertices are stored where they stand in the world, so the nodes and their keys, which
// only say how they would move, are left to 3ds_keyframer.h.
#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "core/file_names.h"
#include "formats/models/3ds_chunks.h"
#include "formats/models/model_formats.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr size_t longestList = 0xFFFF;
constexpr float largestSound = 1e6f; // what is larger, or no number, is rubbish

struct StoredFace {
    uint16_t a, b, c, flags;
};

// --- Reading ------------------------------------------------------------------------------------

template <class Record>
std::vector<Record> readList(BlockStreamReader& in) {
    return readRecords<Record>(in, readBlockStreamU16(in));
}

using MaterialsByName = std::map<std::string, int32_t>;

// How a material lays its picture on the mapping.
struct PicturePlace {
    Vec2 scale{1, 1}, offset;
    bool operator==(const PicturePlace&) const = default;
};

void readMaterial(BlockStreamReader& in, LoadedModel& model, MaterialsByName& materials,
                  std::vector<PicturePlace>& places) {
    std::string name, picture;
    PicturePlace place;
    walk3dsChunks(in, [&](uint16_t id, BlockStreamReader& body) {
        if (id == materialNameChunk) name = readBlockStreamString(body);
        if (id == materialTextureChunk)
            walk3dsChunks(body, [&](uint16_t part, BlockStreamReader& value) {
                switch (part) {
                case fileNameChunk: picture = readBlockStreamString(value); break;
                case uScaleChunk: place.scale.x = readBlockStreamF32(value); break;
                case vScaleChunk: place.scale.y = readBlockStreamF32(value); break;
                case uOffsetChunk: place.offset.x = readBlockStreamF32(value); break;
                case vOffsetChunk: place.offset.y = readBlockStreamF32(value); break;
                default: break;
                }
            });
    });
    constexpr float smallestScale = 1e-6f;
    for (float* scale : {&place.scale.x, &place.scale.y})
        if (std::abs(*scale) < smallestScale) *scale = 1; // other readers take 0 so
    for (const float value : {place.scale.x, place.scale.y, place.offset.x, place.offset.y})
        if (!(std::abs(value) < largestSound)) place = {};
    if (!materials.emplace(name, int32_t(model.materials.size())).second) return;
    ModelMaterial& material = model.materials.emplace_back();
    places.push_back(place);
    if (picture.empty()) return;
    // We read no JPEG; the user puts a converted picture beside it.
    if (getFileExtensionUpper(picture) == "JPG") picture.replace(picture.size() - 3, 3, "PNG");
    material.texture = int32_t(model.textures.size());
    model.textures.push_back({.fileName = picture});
}

void readFaces(BlockStreamReader& in, const MaterialsByName& materials, ModelMesh& mesh) {
    const auto stored = readList<StoredFace>(in);
    mesh.faces.resize(stored.size());
    for (size_t i = 0; i < stored.size(); ++i)
        mesh.faces[i] = {{stored[i].a, stored[i].c, stored[i].b}};
    walk3dsChunks(in, faceMaterialChunk, [&](BlockStreamReader& list) {
        const auto named = materials.find(readBlockStreamString(list));
        const int32_t material = named == materials.end() ? noModelEntry : named->second;
        for (const uint16_t face : readList<uint16_t>(list))
            if (face < mesh.faces.size()) mesh.faces[face].material = material;
    });
}

// The middle of a picture stays when it is made smaller. A vertex between two materials that lay
// theirs differently gets a copy.
void placePictures(ModelMesh& mesh, const std::vector<PicturePlace>& places) {
    if (std::ranges::count(places, PicturePlace()) == std::ssize(places)) return;
    const std::vector<Vec2> stored = mesh.uvs;
    std::vector<bool> isPlaced(stored.size());
    std::map<std::tuple<uint32_t, float, float>, uint32_t> vertices; // by the stored one and its uv
    for (ModelFace& face : mesh.faces)
        for (uint32_t& vertex : face.indices) {
            if (vertex >= stored.size() || vertex >= mesh.positions.size()) continue;
            constexpr Vec2 middle{0.5f, 0.5f};
            const auto material = size_t(face.material);
            const PicturePlace place = material < places.size() ? places[material] : PicturePlace();
            const Vec2 way = stored[vertex] - place.offset - middle;
            const Vec2 uv = Vec2{way.x * place.scale.x, way.y * place.scale.y} + middle;
            const auto [known, isNew] = vertices.try_emplace({vertex, uv.x, uv.y}, vertex);
            if (isNew && isPlaced[vertex]) {
                known->second = uint32_t(mesh.positions.size());
                mesh.positions.push_back(Vec3(mesh.positions[vertex]));
                mesh.uvs.resize(mesh.positions.size());
            }
            isPlaced[vertex] = true;
            mesh.uvs[known->second] = uv;
            vertex = known->second;
        }
}

// Some programs leave rubbish in vertices that no face has. It goes into the middle, where it moves
// no pivot.
void tidyUnusedVertices(ModelMesh& mesh) {
    std::vector<bool> isUsed(mesh.positions.size());
    for (const ModelFace& face : mesh.faces)
        for (const uint32_t vertex : face.indices)
            if (vertex < isUsed.size()) isUsed[vertex] = true;
    Vec3 sum;
    for (size_t i = 0; i < isUsed.size(); ++i)
        if (isUsed[i]) sum += mesh.positions[i];
    const auto count = std::ranges::count(isUsed, true);
    for (size_t i = 0; i < isUsed.size() && count > 0; ++i) {
        if (isUsed[i]) continue;
        const float away = lengthVec3(mesh.positions[i]); // 0 where nothing was written
        if (!(away > 0 && away < largestSound * import3dsScale))
            mesh.positions[i] = sum / float(count);
        if (i < mesh.uvs.size() && !(std::hypot(mesh.uvs[i].x, mesh.uvs[i].y) < largestSound))
            mesh.uvs[i] = {};
    }
}

ModelGroup readMesh(BlockStreamReader& in, const MaterialsByName& materials,
                    const std::vector<PicturePlace>& places, int32_t number) {
    ModelGroup group;
    ModelMesh& mesh = group.mesh;
    walk3dsChunks(in, [&](uint16_t id, BlockStreamReader& body) {
        if (id == verticesChunk) mesh.positions = readList<Vec3>(body);
        if (id == mappingChunk) mesh.uvs = readList<Vec2>(body);
        if (id == facesChunk) readFaces(body, materials, mesh);
    });
    for (Vec3& position : mesh.positions) position = modelFromZUp(position) * import3dsScale;
    for (Vec2& uv : mesh.uvs) uv = flipV(uv);
    group.id = number;
    group.name =
        formatted("Object %d : (%zu,%zu)", number, mesh.positions.size(), mesh.faces.size());
    placePictures(mesh, places);
    tidyUnusedVertices(mesh);
    return group;
}

void readEditorChunk(BlockStreamReader& in, LoadedModel& model) {
    MaterialsByName materials;
    std::vector<PicturePlace> places; // of each material
    BlockStreamReader first = in;     // materials may stand behind the faces that name them
    walk3dsChunks(first, materialChunk,
                  [&](BlockStreamReader& body) { readMaterial(body, model, materials, places); });
    in.failed = first.failed;
    walk3dsChunks(in, objectChunk, [&](BlockStreamReader& object) {
        readBlockStreamString(object);
        walk3dsChunks(object, meshChunk, [&](BlockStreamReader& body) {
            model.groups.push_back(readMesh(body, materials, places, int32_t(model.groups.size())));
        });
    });
}

// --- Writing ------------------------------------------------------------------------------------

template <class WriteBody>
void writeChunk(BlockStream& out, ChunkId id, WriteBody writeBody) {
    const uint32_t start = out.size();
    writeBlockStreamU16(out, id);
    writeBlockStreamU32(out, 0);
    writeBody();
    const uint32_t length = out.size() - start;
    std::memcpy(&out.bytes[start + sizeof id], &length, sizeof length);
}

template <class Record>
void writeList(BlockStream& out, ChunkId id, const std::vector<Record>& records) {
    writeChunk(out, id, [&] {
        writeBlockStreamU16(out, uint16_t(records.size()));
        writeBlockStreamBytes(out, {reinterpret_cast<const uint8_t*>(records.data()),
                                    records.size() * sizeof(Record)});
    });
}

// As much of a mesh as 16-bit counts allow.
struct Piece {
    std::vector<Vec3> positions;
    std::vector<Vec2> uvs;
    std::vector<StoredFace> faces;
};

std::vector<Piece> piecesOf(const ModelGroup& group) {
    const ModelMesh& mesh = group.mesh;
    std::vector<Piece> pieces(1);

    struct Place {
        size_t pieceCount = 0; // when the vertex was last taken
        uint16_t index = 0;
    };
    std::vector<Place> places(mesh.positions.size());
    const auto take = [&](uint32_t vertex) {
        Piece& piece = pieces.back();
        if (places[vertex].pieceCount != pieces.size()) {
            places[vertex] = {pieces.size(), uint16_t(piece.positions.size())};
            piece.positions.push_back(
                modelToZUp(mesh.positions[vertex] + group.restTransform.translation));
            piece.uvs.push_back(flipV(mesh.uvs[vertex]));
        }
        return places[vertex].index;
    };

    const bool fitsWhole = std::max(mesh.positions.size(), mesh.faces.size()) <= longestList;
    if (fitsWhole) // and then its vertices keep their numbers
        for (uint32_t vertex = 0; vertex < mesh.positions.size(); ++vertex) take(vertex);
    for (const ModelFace& face : mesh.faces) {
        const Piece& last = pieces.back();
        if (!fitsWhole &&
            (last.faces.size() == longestList || last.positions.size() + 3 > longestList))
            pieces.emplace_back();
        const auto [a, b, c] = face.indices;
        constexpr uint16_t allFlags = 0xFFFF;
        pieces.back().faces.push_back({take(a), take(c), take(b), allFlags});
    }
    return pieces;
}

void writeObject(BlockStream& out, const Piece& piece, int number) {
    std::string name = formatted("%6d", number);
    std::ranges::replace(name, ' ', 'X');
    writeChunk(out, objectChunk, [&] {
        writeBlockStreamString(out, name);
        writeChunk(out, meshChunk, [&] {
            writeList(out, verticesChunk, piece.positions);
            writeList(out, mappingChunk, piece.uvs);
            writeList(out, facesChunk, piece.faces);
            constexpr std::array<Vec3, 4> axesAndOrigin{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}};
            writeChunk(out, localSystemChunk, [&] { writeRecord(out, axesAndOrigin); });
        });
    });
}

} // namespace

Result<LoadedModel> read3dsFile(ByteView file) {
    BlockStreamReader in{file};
    if (readBlockStreamU16(in) != mainChunk) return refused("this is no 3DS file");
    // Whatever follows the main chunk is no part of the model.
    const size_t length = readBlockStreamU32(in);
    BlockStreamReader body{readBlockStreamBytes(in, length - chunkHeaderSize)};
    LoadedModel model;
    walk3dsChunks(body, editorChunk,
                  [&](BlockStreamReader& editor) { readEditorChunk(editor, model); });
    if (in.failed || body.failed) return modelIsCut();
    return finishModel(std::move(model));
}

Bytes write3dsFile(const LoadedModel& model) {
    BlockStream out;
    writeChunk(out, mainChunk, [&] {
        writeChunk(out, editorChunk, [&] {
            int number = 0;
            for (const ModelGroup& group : model.groups)
                for (const Piece& piece : piecesOf(group)) writeObject(out, piece, number++);
        });
    });
    return std::move(out.bytes);
}

} // namespace korvane
