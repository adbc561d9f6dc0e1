#include "modelling/folds.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/point_grid.h"
#include "core/solid.h"
#include "modelling/face_mapping.h"
#include "modelling/object_solids.h"
#include "modelling/region_filler.h"
#include "modelling/solid_tree.h"

namespace korvane {
namespace {

constexpr Box3 everywhere{{-Box3::far, -Box3::far, -Box3::far}, {Box3::far, Box3::far, Box3::far}};

// What is left of a face.
struct Sheet {
    const Face& face;
    SolidBspNode plane = {};
    std::vector<SolidPolygon> pieces = {}; // convex
    bool isCut = false;
};

// Nothing of a face without width: it lies on an edge.
Sheet sheetOf(const Object& mesh, const Face& face, double tolerance) {
    SolidPolygon corners;
    for (int k = 0; k < 3; ++k) corners.push_back(toPoint3(mesh.corner(face, k).localPosition));
    const auto [a, b, c] = std::array{corners[0], corners[1], corners[2]};
    const Point3 area = crossPoint3(b - a, c - a);
    const double longest =
        std::max({lengthPoint3(b - a), lengthPoint3(c - b), lengthPoint3(a - c)});
    if (lengthPoint3(area) <= 2 * tolerance * longest) return {.face = face, .isCut = true};
    const Point3 normal = normalizePoint3(area);
    return {face, {normal, -dotPoint3(normal, a)}, {corners}};
}

bool areBackToBack(const Sheet& a, const Sheet& b, double tolerance) {
    constexpr double nearlyOpposite = -0.999;
    if (dotPoint3(a.plane.normal, b.plane.normal) > nearlyOpposite) return false;
    return std::ranges::all_of(b.pieces, [&](const SolidPolygon& piece) {
        return std::ranges::all_of(
            piece, [&](Point3 p) { return std::abs(a.plane.heightOf(p)) <= 2 * tolerance; });
    });
}

struct Overlap {
    SolidPolygon common;
    std::vector<SolidPolygon> beside;
};

// Nothing when the cover, which looks along the normal, does not lie over the polygon.
std::optional<Overlap> overlapOf(const SolidPolygon& cover, Point3 normal, SolidPolygon polygon,
                                 double tolerance) {
    std::vector<SolidPolygon> parts;
    for (size_t i = 0; i < cover.size(); ++i) {
        const Point3 along = cover[(i + 1) % cover.size()] - cover[i];
        const Point3 outwards = normalizePoint3(crossPoint3(along, normal));
        auto [beside, rest] =
            splitPolygon(polygon, {outwards, -dotPoint3(outwards, cover[i])}, tolerance);
        if (rest.size() < 3) return std::nullopt;
        if (beside.size() >= 3) parts.push_back(std::move(beside));
        polygon = std::move(rest);
    }
    return Overlap{std::move(polygon), std::move(parts)};
}

// Two rooms that are one object may have a wall between them: it has the same space on both sides.
class WallsBetween {
public:
    WallsBetween(const Object& mesh, double tolerance) : mesh_(mesh), tolerance_(tolerance) {}

    bool include(const SolidPolygon& polygon) const {
        Point3 middle;
        for (const Point3 p : polygon) middle = middle + p * (1.0 / double(polygon.size()));
        // Half of all directions at the border of the space, none beyond it.
        constexpr double most = 0.75 * 4 * std::numbers::pi;
        return std::abs(anglesAround(middle)) > most;
    }

private:
    double anglesAround(Point3 place) const {
        // Of a finely divided mesh, it has far fewer faces.
        if (!solid_) solid_ = solidOf(mesh_);
        const Object& shape = solid_->mesh();
        double sum = 0;
        for (const Face& face : shape.faces) {
            std::array<Point3, 3> way;
            std::array<double, 3> far;
            for (int k = 0; k < 3; ++k) {
                way[k] = toPoint3(shape.corner(face, k).localPosition) - place;
                far[k] = lengthPoint3(way[k]);
            }
            const Point3 area = crossPoint3(way[1] - way[0], way[2] - way[0]);
            const double volume = dotPoint3(way[0], area);
            if (std::abs(volume) <= 2 * tolerance_ * lengthPoint3(area)) continue; // in its plane
            sum += 2 * std::atan2(volume, far[0] * far[1] * far[2] +
                                              dotPoint3(way[0], way[1]) * far[2] +
                                              dotPoint3(way[1], way[2]) * far[0] +
                                              dotPoint3(way[2], way[0]) * far[1]);
        }
        return sum;
    }

    const Object& mesh_;
    double tolerance_;
    mutable SharedSolid solid_; // made when it is first asked
};

// Takes from both what they have in common.
void cancel(Sheet& a, Sheet& b, const WallsBetween* kept, double tolerance) {
    const auto replace = [](Sheet& sheet, size_t piece, const std::vector<SolidPolygon>& parts) {
        sheet.pieces.erase(sheet.pieces.begin() + piece);
        sheet.pieces.insert(sheet.pieces.end(), parts.begin(), parts.end());
        sheet.isCut = true;
    };
    for (size_t i = 0; i < a.pieces.size();) {
        bool isFound = false;
        for (size_t j = 0; j < b.pieces.size() && !isFound; ++j) {
            const auto ofA = overlapOf(b.pieces[j], b.plane.normal, a.pieces[i], tolerance);
            const auto ofB = overlapOf(a.pieces[i], a.plane.normal, b.pieces[j], tolerance);
            isFound = ofA && ofB && !(kept && kept->include(ofA->common));
            if (!isFound) continue;
            replace(a, i, ofA->beside);
            replace(b, j, ofB->beside);
        }
        if (!isFound) ++i;
    }
}

void appendPieces(const Sheet& sheet, const Object& mesh, Object& target) {
    const FaceMapping mapping(mesh, sheet.face);
    for (const SolidPolygon& piece : sheet.pieces) {
        const uint32_t first = target.vertexCount();
        for (const Point3 corner : piece) {
            Vertex& vertex = target.vertices.emplace_back();
            vertex.localPosition = toVec3(corner);
            vertex.uv = mapping.uvAt(vertex.localPosition);
            vertex.lightmapUv = mapping.lightmapUvAt(vertex.localPosition);
        }
        for (uint32_t k = 2; k < piece.size(); ++k)
            target.faces.emplace_back(sheet.face).indices = {first, first + k - 1, first + k};
    }
}

// The parts of cut faces get the corners of their neighbours, and become one again where they can.
Object filledAnew(const Object& parts, const Object& mesh, double tolerance) {
    const std::vector<Vec3> places = positionsOf(mesh);
    const PointGrid corners(places, float(2 * tolerance));
    JoinedMesh joined(parts, float(tolerance));
    OpenBorders borders;
    for (const uint32_t vertex : joined.vertexAt)
        borders.staysThere.push_back(corners.lowest(parts.vertices[vertex].localPosition,
                                                    mesh.vertexCount(),
                                                    [](uint32_t) { return true; }) >= 0);
    Object filled = RegionFiller(parts, std::move(joined), {}, borders).result().object;
    computeObjectNormals(filled);
    return filled;
}

// One for each face, in their order. Only those that reach into the place are cut.
std::vector<Sheet> sheetsOf(const Object& mesh, const Box3& place, double tolerance,
                            const WallsBetween* kept = nullptr) {
    std::vector<Sheet> sheets;
    std::vector<Box3> boxes;
    std::vector<uint32_t> near;
    sheets.reserve(mesh.faces.size());
    boxes.reserve(mesh.faces.size());
    for (const Face& face : mesh.faces) {
        Box3& box = boxes.emplace_back();
        for (int k = 0; k < 3; ++k)
            box.include(toPoint3(mesh.corner(face, k).localPosition), tolerance);
        if (box.touches(place)) {
            near.push_back(uint32_t(sheets.size()));
            sheets.push_back(sheetOf(mesh, face, tolerance));
        } else {
            sheets.push_back({face});
        }
    }
    const BoxTree tree(boxes, near);
    for (const uint32_t i : near) {
        std::vector<uint32_t> others;
        tree.visitTouching(boxes[i], [&](uint32_t j) {
            if (j < i && areBackToBack(sheets[i], sheets[j], tolerance)) others.push_back(j);
        });
        std::ranges::sort(others);
        for (const uint32_t j : others) cancel(sheets[i], sheets[j], kept, tolerance);
    }
    return sheets;
}

bool isFolded(const Sheet& sheet) { return sheet.isCut && lengthPoint3(sheet.plane.normal) > 0; }

// A curtain that hangs free has two sides, too: what would vanish as a whole is no fold.
void keepFreeSheets(const Object& mesh, double tolerance, std::vector<Sheet>& sheets) {
    const JoinedMesh joined(mesh, float(tolerance));
    std::vector<uint32_t> next(joined.vertexAt.size()); // towards the point that stands for all
    for (uint32_t i = 0; i < next.size(); ++i) next[i] = i;
    const auto pointFor = [&](const Face& face, int corner) {
        uint32_t point = joined.pointOf[face.indices[corner]];
        while (next[point] != point) point = next[point] = next[next[point]];
        return point;
    };
    for (const Face& face : mesh.faces)
        for (const int corner : {1, 2}) next[pointFor(face, corner)] = pointFor(face, 0);
    std::vector<bool> hasRest(next.size());
    for (const Sheet& sheet : sheetsOf(mesh, everywhere, tolerance))
        if (!sheet.isCut || !sheet.pieces.empty()) hasRest[pointFor(sheet.face, 0)] = true;
    for (Sheet& sheet : sheets)
        if (!hasRest[pointFor(sheet.face, 0)]) sheet.isCut = false;
}

std::optional<Object> withoutCut(const std::vector<Sheet>& sheets, const Object& mesh,
                                 double tolerance) {
    if (std::ranges::none_of(sheets, isFolded)) return std::nullopt;
    Object parts;
    copyObjectState(mesh, parts);
    parts.vertices = mesh.vertices;
    for (const Sheet& sheet : sheets) {
        if (sheet.isCut)
            appendPieces(sheet, mesh, parts);
        else
            parts.faces.push_back(sheet.face);
    }
    return filledAnew(parts, mesh, tolerance);
}

} // namespace

std::optional<Object> withoutFolds(const Object& mesh) {
    const double tolerance = roundingOf(mesh);
    auto flat = withoutCut(sheetsOf(mesh, everywhere, tolerance), mesh, tolerance);
    // Between narrow faces that are nearly back to back it may not succeed.
    if (flat && !isClosed(*flat) && isClosed(mesh)) return std::nullopt;
    return flat;
}

std::optional<Object> withoutFoldsIn(const Box3& place, const Object& mesh) {
    const double tolerance = roundingOf(mesh);
    const WallsBetween walls(mesh.solid ? mesh.solid->mesh() : mesh, tolerance);
    std::vector<Sheet> sheets;
    // The walls are asked last, as that takes long beside a fine curtain.
    for (const WallsBetween* kept : {static_cast<const WallsBetween*>(nullptr), &walls}) {
        sheets = sheetsOf(mesh, place, tolerance, kept);
        if (std::ranges::any_of(sheets, isFolded)) keepFreeSheets(mesh, tolerance, sheets);
        if (std::ranges::none_of(sheets, isFolded)) return std::nullopt;
    }
    return withoutCut(sheets, mesh, tolerance);
}

} // namespace korvane
