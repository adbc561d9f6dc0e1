#include "modelling/texture_mapping.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/boundary.h"
#include "core/box.h"
#include "core/face_walks.h"
#include "core/lightmap_patches.h"
#include "core/matrix_builders.h"
#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/region_frame.h"
#include "core/selection.h"
#include "core/triangle.h"
#include "core/vertex_copy.h"
#include "modelling/plane_axes.h"
#include "modelling/purify.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float pi = 3.1415927f;

using CornerUvs = std::array<Vec2, 3>;

// The faces to map, and what becomes of their vertices.
class Mapping {
public:
    explicit Mapping(Object& object, bool obeysSelection = true)
        : object_(object), isTaken_(object.vertices.size()), nextCopy_(object.vertices.size()) {
        const bool hasSelection = obeysSelection && isAnyFaceSelected(object);
        for (uint32_t face = 0; face < object.faceCount(); ++face) {
            if (!hasSelection || isSelected(object.faces[face]))
                faces_.push_back(face);
            else // the others keep their vertices as they are
                for (const uint32_t vertex : object.faces[face].indices) isTaken_[vertex] = true;
        }
    }

    const std::vector<uint32_t>& faces() const { return faces_; }

    void set(uint32_t face, const CornerUvs& uvs) {
        for (int k = 0; k < 3; ++k) {
            uint32_t& index = object_.faces[face].indices[k];
            index = vertexWith(index, uvs[k]);
        }
    }

private:
    uint32_t vertexWith(uint32_t vertex, Vec2 uv) {
        if (!isTaken_[vertex]) {
            isTaken_[vertex] = true;
            object_.vertices[vertex].uv = uv;
            return vertex;
        }
        while (object_.vertices[vertex].uv != uv) {
            if (!nextCopy_[vertex]) {
                const uint32_t copy = appendVertexCopy(object_, vertex);
                object_.vertices[copy].uv = uv;
                nextCopy_[vertex] = copy;
                nextCopy_.push_back(0);
                return copy;
            }
            vertex = nextCopy_[vertex];
        }
        return vertex;
    }

    Object& object_;
    std::vector<uint32_t> faces_;
    std::vector<bool> isTaken_;      // of the old vertices
    std::vector<uint32_t> nextCopy_; // 0 none
};

// Calls uvOf(face, vertex) for each corner of each mapped face.
template <class UvOf>
void mapCorners(Object& object, UvOf uvOf) {
    Mapping mapping(object);
    for (const uint32_t face : mapping.faces()) {
        CornerUvs uvs;
        for (int k = 0; k < 3; ++k)
            uvs[k] = uvOf(object.faces[face], object.corner(object.faces[face], k));
        mapping.set(face, uvs);
    }
    clearSelectionAndMarks(object);
}

// 0 to 1 around the vertical axis.
float turnOf(Vec3 p) {
    float angle = p.x > 0 ? pi / 2 : 3 * pi / 2;
    if (p.z > 0) {
        angle = std::atan(p.x / p.z);
        if (angle < 0) angle += 2 * pi;
    } else if (p.z < 0) {
        angle = pi - std::atan(-p.x / p.z);
    }
    return angle / (2 * pi);
}

// Above 0 when a picture can be read from the front of the face.
float readableArea(const CornerUvs& uvs) {
    const Vec2 ab = uvs[1] - uvs[0], ac = uvs[2] - uvs[0];
    return ab.x * ac.y - ab.y * ac.x;
}

// `heightOf(position)` gives v.
template <class HeightOf>
void mapAround(Object& object, SeenSide seen, HeightOf heightOf) {
    Mapping mapping(object);
    std::vector<CornerUvs> mapped;
    double fromFront = 0;
    for (const uint32_t face : mapping.faces()) {
        const TriangleCorners corners =
            cornersOfFace(object, object.faces[face], &Vertex::localPosition);
        CornerUvs& uvs = mapped.emplace_back();
        float first = 1, last = 0;
        for (int k = 0; k < 3; ++k) {
            uvs[k] = {turnOf(corners[k]), heightOf(corners[k])};
            if (corners[k].x == 0 && corners[k].z == 0) continue; // the tip of a cone tells nothing
            first = std::min(first, uvs[k].x);
            last = std::max(last, uvs[k].x);
        }
        // A face across the seam must not show the rest of the texture backwards. One through the
        // axis takes half a turn, but for rounding.
        constexpr float half = 0.5f, rounding = 1e-5f;
        for (Vec2& uv : uvs)
            if (last - first > half + rounding && uv.x < half) uv.x += 1;
        // The two sides of a ring take as much of the texture, but the outer one is larger. A lid
        // counts for nothing: it takes nothing of the texture.
        const float area = readableArea(uvs);
        const float size = lengthVec3(crossVec3(corners[1] - corners[0], corners[2] - corners[0]));
        fromFront += std::copysign(std::sqrt(std::abs(area) * size), area);
    }
    // All or none, so that the picture is not torn where a body has a dent.
    const bool isMirrored = seen == SeenSide::front ? fromFront < 0 : fromFront > 0;
    for (size_t i = 0; i < mapped.size(); ++i) {
        if (isMirrored)
            for (Vec2& uv : mapped[i]) uv.x = 1 - uv.x;
        mapping.set(mapping.faces()[i], mapped[i]);
    }
    clearSelectionAndMarks(object);
}

// Both halves of a flat side go the same way, also on a diagonal.
int axisFacedBy(const Object& object, const Face& face) {
    const Vec3 a = object.corner(face, 0).localPosition;
    const Vec3 normal = normalizeVec3(crossVec3(object.corner(face, 2).localPosition - a,
                                                object.corner(face, 1).localPosition - a));
    constexpr float steps = 1024;
    return mainAxisOf(
        {std::round(normal.x * steps), std::round(normal.y * steps), std::round(normal.z * steps)});
}

// A box over which the texture lies once.
struct MappedBox : Box {
    float sizeAlong(int axis) const { return high[axis] - low[axis]; }
    float placeOf(Vec3 p, int axis) const {
        return sizeAlong(axis) > 0 ? (p[axis] - low[axis]) / sizeAlong(axis) : 0;
    }
    // Seen along an axis.
    Vec2 placeAcross(Vec3 p, int axis) const {
        return {placeOf(p, axis == 2 ? 0 : 2), placeOf(p, axis == 1 ? 0 : 1)};
    }
};

// Flat parts are found by new normals. The corners then get back those that they had, also where
// their vertices were parted meanwhile.
class KeptNormals {
public:
    explicit KeptNormals(Object& object) : object_(object) {
        for (const Face& face : object.faces)
            for (int k = 0; k < 3; ++k) normals_.push_back(object.corner(face, k).normal);
    }

    void giveBack() {
        size_t next = 0;
        for (const Face& face : object_.faces)
            for (const uint32_t vertex : face.indices)
                object_.vertices[vertex].normal = normals_[next++];
    }

private:
    Object& object_;
    std::vector<Vec3> normals_;
};

// A frame comes as it is read from the back.
void hangUpright(RegionFrame& frame, SeenSide seen, Vec3 down) {
    if (seen == SeenSide::front) {
        frame.origin = frame.origin + frame.height * frame.v;
        frame.v = -frame.v;
    }
    constexpr float level = 1e-3f; // on a floor all four ways are upright
    const float steepest =
        std::max(std::abs(dotVec3(frame.u, down)), std::abs(dotVec3(frame.v, down)));
    while (dotVec3(frame.v, down) < steepest - level) { // v counts downwards
        frame.origin = frame.origin + frame.width * frame.u;
        frame.u = std::exchange(frame.v, -frame.u);
        std::swap(frame.width, frame.height);
    }
}

void mapFlatRegions(Object& object, std::optional<SeenSide> seen) {
    constexpr uint32_t notMapped = ~0u;
    Mapping mapping(object);
    setAllFaceTags(object, notMapped);
    for (const uint32_t face : mapping.faces()) object.faces[face].tag = 0;
    KeptNormals normals(object);
    computeObjectNormals(object);
    normals.giveBack();
    const Matrix4 turn = composePlacement(object).normals;
    const Vec3 down{turn(0, 1), turn(1, 1), turn(2, 1)}; // in the axes of the object
    const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(object));
    std::vector<Vec2> oldUvs;
    for (const Vertex& vertex : object.vertices) oldUvs.push_back(vertex.uv);

    for (const uint32_t seed : mapping.faces()) {
        if (object.faces[seed].tag) continue;
        const MarkedFaces faces = tagCoplanarFaces(object, neighbours, seed, 1);
        const FlatRegion region = gatherRegion(object, faces);
        RegionOutline outline(object, findBoundary(region.triangles).open, region.normal);
        const auto& corners = outline.corners();
        const auto base = std::find_if(corners.begin(), corners.end(), [&](OutlineCorner corner) {
            return corners.size() > 2 && outline.isSupportedBy(corner);
        });
        std::optional<RegionFrame> frame;
        if (base != corners.end()) frame = outline.frameAlong(*base);
        if (frame && seen) hangUpright(*frame, *seen, down);
        for (const uint32_t face : faces) {
            CornerUvs uvs;
            for (int k = 0; k < 3; ++k) {
                const uint32_t vertex = object.faces[face].indices[k];
                uvs[k] = frame ? frame->coordinatesOf(object.vertices[vertex].localPosition)
                               : oldUvs[vertex];
            }
            mapping.set(face, uvs);
        }
    }
    clearSelectionAndMarks(object);
}

// Places for square patches in an N × N texture; a patch lies at a multiple of its size.
class Atlas {
public:
    explicit Atlas(uint32_t cells) : cells_(cells), isTaken_(size_t(cells) * cells) {}

    struct Cell {
        uint32_t row, column;
    };

    // The first free one, row by row. Cells never become free again, so each search goes on where
    // the last one for that size ended.
    std::optional<Cell> findFreeAtlasCell(uint32_t size) {
        Cell& cell = next_[size];
        for (; cell.row + size <= cells_; cell = {cell.row + size, 0})
            for (; cell.column + size <= cells_; cell.column += size)
                if (isFree(cell, size)) return cell;
        return {};
    }

    void take(Cell cell, uint32_t size) {
        for (uint32_t row = cell.row; row < cell.row + size; ++row)
            for (uint32_t column = cell.column; column < cell.column + size; ++column)
                isTaken_[size_t(row) * cells_ + column] = true;
    }

private:
    bool isFree(Cell cell, uint32_t size) const {
        for (uint32_t row = cell.row; row < cell.row + size; ++row)
            for (uint32_t column = cell.column; column < cell.column + size; ++column)
                if (isTaken_[size_t(row) * cells_ + column]) return false;
        return true;
    }

    uint32_t cells_;
    std::vector<bool> isTaken_;
    std::array<Cell, 5> next_{}; // by size
};

struct PatchPlace {
    Vec2 corner;
    float size = 0;
};

// `sizes` are in cells: 1, 2 or 4.
std::optional<std::vector<PatchPlace>> placePatches(const std::vector<uint32_t>& sizes,
                                                    uint32_t cells) {
    Atlas atlas(cells);
    std::vector<PatchPlace> places;
    const float cellSize = 1 / float(cells);
    for (const uint32_t size : sizes) {
        const auto cell = atlas.findFreeAtlasCell(size);
        if (!cell) return {};
        atlas.take(*cell, size);
        places.push_back(
            {Vec2{float(cell->column), float(cell->row)} * cellSize, float(size) * cellSize});
    }
    return places;
}

// The directions from which the automatic mapper looks, in rows of one elevation. A texture runs on
// over all faces that are seen from the same one.
class Viewpoints {
public:
    Viewpoints() {
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                const float a = float(2 * row - rows) * pi / 64, b = float(2 * column) * pi / 64;
                const Vec3 eye{std::cos(a) * std::sin(b), std::sin(a), std::cos(a) * std::cos(b)};
                looks_.push_back(normalizeVec3(-eye));
                views_.push_back(buildViewMatrix4({}, -eye, 0));
            }
        }
    }

    // The first of those that face a normal best, from its front or its back. Null when none does.
    const Matrix4* viewOf(Vec3 normal) const {
        float scoreToBeat = 0.7f;
        if (!(lengthVec3(normal) > scoreToBeat)) return nullptr;
        const float elevation = std::asin(std::min(1.0f, std::abs(normalizeVec3(normal).y)));
        const int offset = int(std::lround(elevation * rows / pi));
        const Matrix4* best = nullptr;
        for (int row = 0; row < rows; ++row) {
            if (std::abs(std::abs(row - rows / 2) - offset) > 1) continue;
            for (int i = row * columns; i < (row + 1) * columns; ++i) {
                const float score = std::abs(dotVec3(looks_[i], normal));
                if (score <= scoreToBeat) continue;
                scoreToBeat = score + rounding;
                best = &views_[i];
            }
        }
        return best;
    }

private:
    static constexpr int rows = 32, columns = 64;
    // A direction and the opposite one face a normal equally well, and so do some others. The
    // normals of two halves of a flat side differ by less.
    static constexpr float rounding = 1e-5f;

    std::vector<Vec3> looks_;
    std::vector<Matrix4> views_;
};

CornerUvs automaticUvs(const Object& object, const Face& face, const Placement& placement,
                       const AutomaticMapping& options) {
    static const Viewpoints viewpoints;
    const Vec3 normal = transformDirectionMatrix4(face.normal, placement.normals);
    const bool isLevel = std::abs(normal.y) > options.levelFrom;
    const Matrix4* view = isLevel ? nullptr : viewpoints.viewOf(normal);
    const Matrix4 projection = view ? placement.normals * *view : placement.positions;
    CornerUvs uvs;
    for (int k = 0; k < 3; ++k) {
        const Vertex& vertex = object.corner(face, k);
        const Vec3 p = transformPointMatrix4(vertex.localPosition, projection) * options.scale;
        uvs[k] = isLevel ? Vec2{p.x, p.z} : view ? Vec2{p.x, p.y} : vertex.uv;
    }
    return uvs;
}

} // namespace

void applySphericalMapping(Object& object, SeenSide seen) {
    mapAround(object, seen, [](Vec3 p) {
        const float length = lengthVec3(p);
        const float height = length > 0 ? std::clamp(p.y / length, -1.0f, 1.0f) : 0;
        return (std::asin(height) + pi / 2) / pi;
    });
}

void applyCylindricalMapping(Object& object, SeenSide seen) {
    const MappedBox box{boundingBox(object)};
    mapAround(object, seen, [&](Vec3 p) { return box.placeOf(p, 1); });
}

void applyBoundedPlanarMapping(Object& object) {
    const Mapping mapping(object);
    if (mapping.faces().empty()) return clearSelectionAndMarks(object);
    const Vec3 first = object.corner(object.faces[mapping.faces()[0]], 0).localPosition;
    MappedBox box{{first, first}};
    for (const uint32_t face : mapping.faces())
        for (int k = 0; k < 3; ++k) box.include(object.corner(object.faces[face], k).localPosition);
    mapCorners(object, [&](const Face& face, const Vertex& vertex) {
        return box.placeAcross(vertex.localPosition, axisFacedBy(object, face));
    });
}

void applyCharacterMapping(Object& object) {
    const MappedBox box{boundingBox(object)};
    const float x = box.sizeAlong(0), y = box.sizeAlong(1), z = box.sizeAlong(2);
    const int thinnest = x <= y && x <= z ? 0 : y <= z ? 1 : 2;
    mapCorners(object, [&](const Face& face, const Vertex& vertex) {
        Vec2 uv = box.placeAcross(vertex.localPosition, thinnest);
        if (face.normal[thinnest] < 0.1f) uv.x += 1;
        return Vec2{uv.x / 2, uv.y};
    });
}

void applyPlanarMapping(Object& object) { mapFlatRegions(object, {}); }

void applyPicturesToWalls(Object& object, SeenSide seen) { mapFlatRegions(object, seen); }

void applyPaintingMapping(Object& object) {
    object.paintedMapping = 1;
    KeptNormals normals(object);
    const std::vector<LightmapPatchFrame> frames = mapLightmapPatches(object);
    normals.giveBack();
    std::vector<float> lengths;
    float sum = 0;
    for (size_t patch = 1; patch < frames.size(); ++patch) {
        const LightmapPatchFrame& frame = frames[patch];
        lengths.push_back(
            (lengthVec3(frame.uEnd - frame.origin) + lengthVec3(frame.vEnd - frame.origin)) / 2);
        sum += lengths.back();
    }
    const float mean = lengths.empty() ? 0 : sum / float(lengths.size());
    std::vector<uint32_t> sizes;
    size_t cellsNeeded = 0;
    for (const float length : lengths) {
        sizes.push_back(length > 2 * mean ? 4 : length > mean ? 2 : 1);
        cellsNeeded += size_t(sizes.back()) * sizes.back();
    }
    uint32_t cells = uint32_t(std::sqrt(double(cellsNeeded))) + 1;
    cells += cells % 2;
    auto places = placePatches(sizes, cells);
    for (; !places; places = placePatches(sizes, cells)) cells += 2;

    for (const Face& face : object.faces) {
        const PatchPlace& place = (*places)[face.tag - 1];
        for (const uint32_t index : face.indices) {
            Vertex& vertex = object.vertices[index];
            vertex.uv = place.corner + vertex.lightmapUv * place.size;
        }
    }
    clearSelectionAndMarks(object);
}

void applyAutomaticMapping(Object& object, const AutomaticMapping& options) {
    Mapping mapping(object, options.obeysSelection);
    const std::vector<uint32_t>& faces = mapping.faces();
    const Placement placement = composePlacement(object);
    std::vector<CornerUvs> uvs(faces.size());
    parallelForRanges(faces.size(), 1024, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            uvs[i] = automaticUvs(object, object.faces[faces[i]], placement, options);
    });
    for (size_t i = 0; i < faces.size(); ++i) mapping.set(faces[i], uvs[i]);
    options.obeysSelection ? clearFaceTags(object) : setAllFaceTags(object, 0);
}

void scaleVertexUVs(Object& object, float u, float v) {
    for (Vertex& vertex : object.vertices) vertex.uv = {vertex.uv.x * u, vertex.uv.y * v};
}

} // namespace korvane
