#include "modelling/texture_mapping.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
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
        CornerUvs& uvs = mapped.emplace_back();
        bool reachesSeam = false;
        for (int k = 0; k < 3; ++k) {
            const Vec3 position = object.corner(object.faces[face], k).localPosition;
            uvs[k] = {turnOf(position), heightOf(position)};
            reachesSeam |= uvs[k].x > 0.85f;
        }
        // A face across the seam must not show the whole texture backwards.
        for (Vec2& uv : uvs)
            if (reachesSeam && uv.x < 0.15f) uv.x += 1;
        fromFront += readableArea(uvs);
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

// A frame comes as it is read from the back.
void hangUpright(RegionFrame& frame, SeenSide seen) {
    if (seen == SeenSide::front) {
        frame.origin = frame.origin + frame.height * frame.v;
        frame.v = -frame.v;
    }
    constexpr float level = 1e-3f; // on a floor all four ways are upright
    const float steepest = std::max(std::abs(frame.u.y), std::abs(frame.v.y));
    while (frame.v.y < steepest - level) { // y and v count downwards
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
    computeObjectNormals(object);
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
        if (frame && seen) hangUpright(*frame, *seen);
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

struct PatchSize {
    double width, height;
};

struct PatchPlace {
    double x = 0, y = 0;
};

// Places for patches in a square, in rows from the highest patches to the lowest.
struct PatchLayout {
    explicit PatchLayout(const std::vector<PatchSize>& sizes) : places(sizes.size()) {
        std::vector<uint32_t> order(sizes.size());
        std::iota(order.begin(), order.end(), 0u);
        std::ranges::stable_sort(order, std::ranges::greater(),
                                 [&](uint32_t patch) { return sizes[patch].height; });
        double area = 0;
        for (const auto& [width, height] : sizes) {
            area += width * height;
            side = std::max({side, width, height});
        }
        side = std::max(side, std::sqrt(area));
        while (!fits(sizes, order)) {
        }
    }

    double side = 0;
    std::vector<PatchPlace> places;

private:
    // If not, the side grows until one more patch fits into a row, or all rows do.
    bool fits(const std::vector<PatchSize>& sizes, const std::vector<uint32_t>& order) {
        constexpr double rounding = 1 + 1e-9, leastGrowth = 1.01;
        PatchPlace next;
        double rowHeight = 0, wanted = std::numeric_limits<double>::max();
        for (const uint32_t patch : order) {
            const auto& [width, height] = sizes[patch];
            if (next.x + width > side * rounding) {
                wanted = std::min(wanted, next.x + width);
                next = {0, next.y + rowHeight};
                rowHeight = 0;
            }
            places[patch] = next;
            next.x += width;
            rowHeight = std::max(rowHeight, height);
        }
        const double height = next.y + rowHeight;
        if (height <= side * rounding) return true;
        side = std::max(std::min(wanted, height), side * leastGrowth);
        return false;
    }
};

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
        float bestScore = 0.7f;
        if (!(lengthVec3(normal) > bestScore)) return nullptr;
        const float elevation = std::asin(std::min(1.0f, std::abs(normalizeVec3(normal).y)));
        const int offset = int(std::lround(elevation * rows / pi));
        const Matrix4* best = nullptr;
        for (int row = 0; row < rows; ++row) {
            if (std::abs(std::abs(row - rows / 2) - offset) > 1) continue;
            for (int i = row * columns; i < (row + 1) * columns; ++i) {
                const float score = std::abs(dotVec3(looks_[i], normal));
                if (score <= bestScore) continue;
                bestScore = score;
                best = &views_[i];
            }
        }
        return best;
    }

private:
    static constexpr int rows = 32, columns = 64;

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

void applyPaintingMapping(Object& object, SeenSide seen) {
    object.paintedMapping = 1;
    const std::vector<LightmapPatchFrame> frames = mapLightmapPatches(object);
    std::vector<PatchSize> sizes;
    double area = 0;
    for (size_t patch = 1; patch < frames.size(); ++patch) {
        const LightmapPatchFrame& frame = frames[patch];
        sizes.push_back(
            {lengthVec3(frame.uEnd - frame.origin), lengthVec3(frame.vEnd - frame.origin)});
        area += sizes.back().width * sizes.back().height;
    }
    // A gap keeps the colours of neighbours apart: some texels, but little of a small patch.
    constexpr double widestGap = 1.0 / 256, mostOfPatch = 0.1;
    const double gap =
        area > 0
            ? std::sqrt(area) * std::min(widestGap, mostOfPatch / std::sqrt(double(sizes.size())))
            : 1;
    std::vector<PatchSize> sizesWithGap = sizes;
    for (auto& [width, height] : sizesWithGap) width += gap, height += gap;
    const PatchLayout layout(sizesWithGap);

    for (const Face& face : object.faces) {
        const auto [x, y] = layout.places[face.tag - 1];
        const auto [width, height] = sizes[face.tag - 1];
        for (const uint32_t index : face.indices) {
            Vertex& vertex = object.vertices[index];
            // The patches come as they are read from the back.
            const float u = seen == SeenSide::front ? 1 - vertex.lightmapUv.x : vertex.lightmapUv.x;
            vertex.uv = {float((x + u * width) / layout.side),
                         float((y + vertex.lightmapUv.y * height) / layout.side)};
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
