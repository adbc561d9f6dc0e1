// Tables are read and written a column at a time, so that what a layout decides stays outside the
// loops over vertices and faces.
#include "scene/file/mesh_records.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>

#include "core/mesh_limits.h"
#include "core/position_quantiser.h"
#include "core/vector_stream.h"

namespace korvane {
namespace {

static_assert(std::endian::native == std::endian::little);

constexpr size_t boxSize = 2 * sizeof(Vec3);
using UvFractions = std::array<uint16_t, 2>;

// Goes through the columns of a table whose bytes are all there.
template <class Byte>
struct Columns {
    Byte* next;
    size_t rowSize;

    // Calls visit(item, where its value lies) for each row.
    template <class Items, class Visit>
    void each(Items& items, size_t width, const Visit& visit) {
        if (items.empty()) return;
        // Copies, as each byte that is written could be one of the members.
        const auto [first, step] = *this;
        size_t row = 0;
        for (auto& item : items) visit(item, first + step * row++);
        next += width;
    }
};

Columns<uint8_t> appendTable(BlockStream& out, size_t rows, size_t rowSize) {
    const size_t start = out.bytes.size();
    out.bytes.resize(start + rows * rowSize);
    return {out.bytes.data() + start, rowSize};
}

template <class T>
T load(const uint8_t* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

template <class T>
void store(uint8_t* to, const T& value) {
    std::memcpy(to, &value, sizeof value);
}

float finite(float value, bool& repaired) {
    if (std::abs(value) <= largestCoordinate) return value;
    repaired = true;
    return 0;
}
Vec2 finite(Vec2 v, bool& repaired) { return {finite(v.x, repaired), finite(v.y, repaired)}; }
Vec3 finite(Vec3 v, bool& repaired) {
    return {finite(v.x, repaired), finite(v.y, repaired), finite(v.z, repaired)};
}

template <class Point, class Value>
void writeFloats(Columns<uint8_t>& table, const std::vector<Point>& points, Value Point::*member) {
    bool repaired = false;
    table.each(points, sizeof(Value), [&](const Point& point, uint8_t* to) {
        store(to, finite(point.*member, repaired));
    });
}

template <class Point, class Value>
void readFloats(Columns<const uint8_t>& table, std::vector<Point>& points, Value Point::*member,
                bool& repaired) {
    table.each(points, sizeof(Value), [&](Point& point, const uint8_t* from) {
        point.*member = finite(load<Value>(from), repaired);
    });
}

size_t positionSize(bool quantised) { return quantised ? sizeof(QuantisedPosition) : sizeof(Vec3); }

size_t pointTableSize(size_t points, bool quantised, size_t restOfRow) {
    return (quantised ? boxSize : 0) + points * (positionSize(quantised) + restOfRow);
}

// A table whose rows begin with a position. Gives the columns that are left.
template <class Point>
Columns<uint8_t> writePositions(BlockStream& out, const std::vector<Point>& points,
                                Vec3 Point::*position, bool quantised, size_t restOfRow) {
    if (!quantised) {
        auto table = appendTable(out, points.size(), sizeof(Vec3) + restOfRow);
        writeFloats(table, points, position);
        return table;
    }
    const auto box = PositionQuantiser::around(points, position);
    writeFiniteVec3(out, box.low);
    writeFiniteVec3(out, box.high);
    auto table = appendTable(out, points.size(), sizeof(QuantisedPosition) + restOfRow);
    table.each(points, sizeof(QuantisedPosition),
               [&](const Point& point, uint8_t* to) { store(to, box.quantise(point.*position)); });
    return table;
}

Columns<const uint8_t> takeTable(BlockStreamReader& in, size_t rows, size_t rowSize) {
    return {readBlockStreamBytes(in, rows * rowSize).data(), rowSize};
}

template <class Point>
Columns<const uint8_t> readPositions(BlockStreamReader& in, std::vector<Point>& points,
                                     Vec3 Point::*position, bool quantised, size_t restOfRow) {
    if (!quantised) {
        auto table = takeTable(in, points.size(), sizeof(Vec3) + restOfRow);
        readFloats(table, points, position, in.repaired);
        return table;
    }
    const PositionQuantiser box{readFiniteVec3(in), readFiniteVec3(in)};
    auto table = takeTable(in, points.size(), sizeof(QuantisedPosition) + restOfRow);
    table.each(points, sizeof(QuantisedPosition), [&](Point& point, const uint8_t* from) {
        point.*position = finite(box.restore(load<QuantisedPosition>(from)), in.repaired);
    });
    return table;
}

size_t uvsSize(const MeshLayout& layout) {
    switch (layout.lightmapUvs) {
    case LightmapUvs::none: break;
    case LightmapUvs::floats: return 2 * sizeof(Vec2);
    case LightmapUvs::fractions: return sizeof(Vec2) + sizeof(UvFractions);
    }
    return sizeof(Vec2);
}

void writeVertices(BlockStream& out, const Object& object, const MeshLayout& layout, bool framed) {
    const std::vector<Vertex>& vertices = object.vertices;
    auto table = framed ? appendTable(out, vertices.size(), uvsSize(layout))
                        : writePositions(out, vertices, &Vertex::localPosition, layout.quantised,
                                         uvsSize(layout));
    writeFloats(table, vertices, &Vertex::uv);
    if (layout.lightmapUvs == LightmapUvs::floats)
        writeFloats(table, vertices, &Vertex::lightmapUv);
}

void readVertices(BlockStreamReader& in, Object& object, const MeshLayout& layout, bool framed) {
    std::vector<Vertex>& vertices = object.vertices;
    auto table = framed ? takeTable(in, vertices.size(), uvsSize(layout))
                        : readPositions(in, vertices, &Vertex::localPosition, layout.quantised,
                                        uvsSize(layout));
    readFloats(table, vertices, &Vertex::uv, in.repaired);
    if (layout.lightmapUvs == LightmapUvs::floats)
        readFloats(table, vertices, &Vertex::lightmapUv, in.repaired);
    if (layout.lightmapUvs == LightmapUvs::fractions)
        table.each(vertices, sizeof(UvFractions), [](Vertex& vertex, const uint8_t* from) {
            const auto [u, v] = load<UvFractions>(from);
            vertex.lightmapUv = {u / PositionQuantiser::steps, v / PositionQuantiser::steps};
        });
}

// From the lowest bit on: 11 of the texture, all set for none; 3 of the tag; 2 and 4 of the marks.
constexpr uint32_t noTextureCode = 0x7FF;

uint32_t faceCode(const Face& face) {
    return (face.texture & noTextureCode) | (face.tag & 7) << 11 | (face.selectMark & 3u) << 14 |
           (face.edgeMark & 15u) << 16;
}

void setFaceCode(Face& face, uint32_t code) {
    const uint32_t texture = code & noTextureCode;
    face.texture = texture == noTextureCode ? int16_t{-1} : static_cast<int16_t>(texture);
    face.tag = code >> 11 & 7;
    face.selectMark = code >> 14 & 3;
    face.edgeMark = code >> 16 & 15;
}

// Calls use(a function that gives the field of a face), for the values that are one.
template <class Use>
void withField(FaceValue value, const Use& use) {
    const auto corner = [&](int k) { use([k](auto& face) -> auto& { return face.indices[k]; }); };
    const auto member = [&](auto field) {
        use([field](auto& face) -> auto& { return face.*field; });
    };
    switch (value) {
    case FaceValue::cornerA: return corner(0);
    case FaceValue::cornerB: return corner(1);
    case FaceValue::cornerC: return corner(2);
    case FaceValue::texture: return member(&Face::texture);
    case FaceValue::texture2: return member(&Face::texture2);
    case FaceValue::selectMark: return member(&Face::selectMark);
    case FaceValue::edgeMark: return member(&Face::edgeMark);
    case FaceValue::tag: return member(&Face::tag);
    case FaceValue::lightmap: return member(&Face::lightmap);
    case FaceValue::lightmapCell: return member(&Face::lightmapCell);
    case FaceValue::faceCode:
    case FaceValue::unused: break;
    }
}

// With a width that the compiler knows, a value is copied by one instruction.
template <class Use>
void withWidth(int width, const Use& use) {
    switch (width) {
    case 1: return use(std::integral_constant<size_t, 1>());
    case 2: return use(std::integral_constant<size_t, 2>());
    case 3: return use(std::integral_constant<size_t, 3>());
    default: return use(std::integral_constant<size_t, 4>());
    }
}

size_t rowSize(const FaceTable& columns) {
    size_t size = 0;
    for (const StoredColumn column : columns) size += column.width;
    return size;
}

// So few at a time that they stay in the cache from column to column.
template <class Faces, class Use>
void inPieces(Faces& faces, const Use& use) {
    constexpr size_t most = 128;
    const std::span all(faces);
    for (size_t begin = 0; begin < all.size(); begin += most)
        use(all.subspan(begin, std::min(most, all.size() - begin)));
}

void writeFaces(BlockStream& out, std::span<const Face> faces, const FaceTable& columns) {
    auto table = appendTable(out, faces.size(), rowSize(columns));
    for (const StoredColumn column : columns) {
        const auto write = [&](const auto& valueOf) {
            withWidth(column.width, [&](auto width) {
                table.each(faces, width, [&](const Face& face, uint8_t* to) {
                    const auto value = static_cast<uint32_t>(valueOf(face));
                    std::memcpy(to, &value, width);
                });
            });
        };
        if (column.value == FaceValue::faceCode) write(faceCode);
        if (column.value == FaceValue::unused) write([](const Face&) { return 0; });
        withField(column.value, write);
    }
}

void readFaces(BlockStreamReader& in, std::span<Face> faces, const FaceTable& columns) {
    auto table = takeTable(in, faces.size(), rowSize(columns));
    for (const StoredColumn column : columns) {
        const auto read = [&](const auto& set) {
            withWidth(column.width, [&](auto width) {
                table.each(faces, width, [&](Face& face, const uint8_t* from) {
                    uint32_t value = 0;
                    std::memcpy(&value, from, width);
                    set(face, value);
                });
            });
        };
        if (column.value == FaceValue::faceCode) read(setFaceCode);
        if (column.value == FaceValue::unused) read([](Face&, uint32_t) {});
        withField(column.value, [&](const auto& fieldOf) {
            read([&](Face& face, uint32_t value) {
                auto& field = fieldOf(face);
                field = static_cast<std::remove_reference_t<decltype(field)>>(value);
            });
        });
    }
}

} // namespace

size_t meshRecordsSize(const MeshLayout& layout, const MeshCounts& counts) {
    size_t size = counts.frames == 0
                      ? pointTableSize(counts.vertices, layout.quantised, uvsSize(layout))
                      : counts.vertices * uvsSize(layout) +
                            counts.frames * pointTableSize(counts.vertices, layout.quantised, 0);
    for (const FaceTable& table : layout.faceTables) size += counts.faces * rowSize(table);
    return size;
}

void writeMeshRecords(BlockStream& out, const Object& object, const MeshLayout& layout,
                      const MeshCounts& counts) {
    out.bytes.reserve(out.bytes.size() + meshRecordsSize(layout, counts));
    writeVertices(out, object, layout, counts.frames > 0);
    if (counts.frames > 0) writeFrameRecords(out, object, layout.quantised);
    for (const FaceTable& table : layout.faceTables)
        inPieces(object.faces, [&](std::span<const Face> faces) { writeFaces(out, faces, table); });
}

Result<void> readMeshRecords(BlockStreamReader& in, Object& object, const MeshLayout& layout,
                             const MeshCounts& counts) {
    if (meshRecordsSize(layout, counts) > in.left()) return refused("a mesh is cut off");
    object.vertices.resize(counts.vertices);
    readVertices(in, object, layout, counts.frames > 0);
    readFrameRecords(in, object, counts.frames, layout.quantised);
    object.faces.resize(counts.faces);
    for (const FaceTable& table : layout.faceTables)
        inPieces(object.faces, [&](std::span<Face> faces) { readFaces(in, faces, table); });
    for (const Face& face : object.faces)
        if (std::ranges::max(face.indices) >= counts.vertices)
            return refused("a face names a vertex that is not there");
    return {};
}

void writeFrameRecords(BlockStream& out, const Object& object, bool quantised) {
    for (const MorphFrame& frame : object.morphFrames)
        writePositions(out, frame.vertices, &MorphVertex::position, quantised, 0);
}

void readFrameRecords(BlockStreamReader& in, Object& object, uint32_t frames, bool quantised) {
    if (frames * pointTableSize(object.vertexCount(), quantised, 0) > in.left()) in.failed = true;
    for (uint32_t i = 0; i < frames && !in.failed; ++i) {
        MorphFrame frame{"KEY" + std::to_string(i), std::vector<MorphVertex>(object.vertexCount())};
        readPositions(in, frame.vertices, &MorphVertex::position, quantised, 0);
        object.morphFrames.push_back(std::move(frame));
    }
}

} // namespace korvane
