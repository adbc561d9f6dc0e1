#include "modelling/object_solids.h"

#include <algorithm>
#include <atomic>

#include "core/box.h"
#include "core/flip.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/point_grid.h"
#include "modelling/combination.h"
#include "modelling/rebuild.h"
#include "modelling/region_filler.h"
#include "modelling/solid_mesh.h"
#include "modelling/surface_pieces.h"

namespace korvane {
namespace {

// Places, faces and their textures: all that counts of a solid. An object has many times as much.
struct BareMesh {
    explicit BareMesh(const Object& mesh) {
        corners.reserve(mesh.vertices.size());
        faces.reserve(mesh.faces.size());
        for (const Vertex& vertex : mesh.vertices)
            corners.push_back({vertex.localPosition, vertex.uv});
        for (const Face& face : mesh.faces)
            faces.push_back({face.indices, face.texture, face.texture2});
    }

    Object toObject() const {
        Object object;
        object.vertices.reserve(corners.size());
        object.faces.reserve(faces.size());
        for (const auto& [place, uv] : corners)
            object.vertices.push_back({.localPosition = place, .uv = uv});
        for (const auto& [indices, texture, texture2] : faces)
            object.faces.push_back({.indices = indices, .texture = texture, .texture2 = texture2});
        return object;
    }

    struct Corner {
        Vec3 place;
        Vec2 uv;
    };
    struct TexturedFace {
        Triangle indices;
        int16_t texture, texture2;
    };
    std::vector<Corner> corners;
    std::vector<TexturedFace> faces;
};

} // namespace

Object bareMesh(const Object& mesh) { return BareMesh(mesh).toObject(); }

Object withCornersOf(const Object& mesh, const Object& walls, bool byShapeAlone) {
    WeldedMesh joined(walls, float(roundingOf(mesh)));
    const std::vector<Vec3> corners = positionsOf(mesh);
    const PointGrid grid(corners, float(4 * roundingOf(mesh)));
    OpenBorders rims;
    for (const uint32_t vertex : joined.vertexAt)
        rims.staysThere.push_back(grid.lowest(walls.vertices[vertex].localPosition,
                                              mesh.vertexCount(),
                                              [](uint32_t) { return true; }) >= 0);
    return RegionFiller(walls, std::move(joined),
                        {.byShapeAlone = byShapeAlone, .farthest = farthestOf(mesh)}, rims)
        .result()
        .object;
}

double areaOf(const Object& mesh) {
    double area = 0;
    for (const Face& face : mesh.faces) {
        const auto corner = [&](int k) { return toPoint3(mesh.corner(face, k).localPosition); };
        area += lengthPoint3(crossPoint3(corner(1) - corner(0), corner(2) - corner(0))) / 2;
    }
    return area;
}

bool isClosed(const Object& mesh) {
    if (doEdgesCancel(mesh)) return true;
    const WeldedMesh joined(mesh, float(roundingOf(mesh)));
    return findOpenEdges(joined.faces, joined.vertexAt.size()).empty();
}

Object mergedMesh(const Object& mesh) {
    Object merged = optimizeObject(mesh);
    return isClosed(merged) ? std::move(merged) : copyWholeObject(mesh);
}

std::optional<Object> closedMesh(const Object& mesh) {
    const auto flat = surfaceWithout(mesh, duplicateObjectFlipped(mesh));
    Object merged = mergedMesh(flat ? *flat : mesh);
    if (!isClosed(merged)) return std::nullopt;
    return merged;
}

int32_t nextSolidNumber() {
    static std::atomic<int32_t> last = 0;
    return ++last;
}

void giveSolidOfItsOwn(Object& copy) {
    if (!copy.solid) return;
    SolidState state = *copy.solid;
    state.rank.copy = nextSolidNumber();
    state.isReshaped = state.isReshaped || !state.joins.empty();
    state.joins.clear();
    copy.solid = withState(copy.solid, state);
}

SharedSolid solidOf(const Object& object) {
    if (object.solid) return object.solid;
    const auto make = [mesh = std::make_shared<const BareMesh>(object)] {
        return optimizeObject(mesh->toObject());
    };
    const SolidState state{.rank = {computeBoundingBoxVolume(object), nextSolidNumber()},
                           .anchor = computeBoundingBoxCentre(object)};
    return std::make_shared<const Solid>(make, state);
}

void moveToAxes(Object& mesh, const Object& from, const Object& to) {
    const MeetingFrame there(from, to.position), here(to, to.position);
    for (Vertex& vertex : mesh.vertices)
        vertex.localPosition = here.toLocal(there.fromLocal(vertex.localPosition));
}

SharedSolid withState(const SharedSolid& solid, const SolidState& state) {
    if (*solid == state) return solid;
    return std::make_shared<const Solid>(*solid, state, solid->openings);
}

Join joinOf(const Solid& solid, const Object& object, const Solid& partnersSolid,
            const Object& partner, Join::Role role) {
    return {partnersSolid.rank,
            role,
            solid.anchorIn(object),
            object.rotation,
            partnersSolid.anchorIn(partner),
            partner.rotation};
}

const Join* joinWith(const Object& object, const Object& partner) {
    if (!object.solid || !partner.solid) return nullptr;
    const std::vector<Join>& joins = object.solid->joins;
    const auto found = std::ranges::find(joins, partner.solid->rank, &Join::partner);
    return found == joins.end() ? nullptr : &*found;
}

SharedSolid withJoin(const SharedSolid& solid, const Object& object, const Solid& partnersSolid,
                     const Object& partner, std::optional<Join::Role> role) {
    SolidState state = *solid;
    std::erase_if(state.joins,
                  [&](const Join& join) { return join.partner == partnersSolid.rank; });
    if (role) state.joins.push_back(joinOf(*solid, object, partnersSolid, partner, *role));
    return withState(solid, state);
}

SharedSolid withOpenings(const SharedSolid& solid, const Object& object, const Object& walls) {
    if (!solid || walls.faces.empty()) return solid;
    Object added = bareMesh(walls);
    moveToAxes(added, walls, object);
    // What is left of a body in a room looks the other way.
    if ((walls.attribute == kindInterior) != (object.attribute == kindInterior))
        flipObjectFaces(added, true);
    if (solid->openings) {
        const Object& known = solid->openings->mesh();
        if (auto more = surfaceWithout(added, known, roundingOf(object))) added = *std::move(more);
        if (added.faces.empty()) return solid;
        appendMesh(known, added);
    }
    // Without corners on straight edges, which would not know whether to follow the next wall.
    return std::make_shared<const Solid>(
        *solid, *solid,
        std::make_shared<const Solid>(optimizeObject(added, {.byShapeAlone = true}), SolidState()));
}

SharedSolid withDeletedFaces(const SharedSolid& solid, const Object& rest, const Object& deleted) {
    const double tolerance = roundingOf(rest);
    const Object& mesh = solid->mesh();
    Object opened = copyWholeObject(deleted);
    for (const Face& wall : mesh.faces) {
        const auto place = [&](int k) { return toPoint3(mesh.corner(wall, k).localPosition); };
        const Point3 normal =
            normalizePoint3(crossPoint3(place(1) - place(0), place(2) - place(0)));
        const auto hasFaceThere = [&](const Object& part) {
            return std::ranges::any_of(part.faces, [&](const Face& face) {
                return std::ranges::all_of(face.indices, [&](uint32_t corner) {
                    const Point3 at = toPoint3(part.vertices[corner].localPosition);
                    return std::abs(dotPoint3(normal, at - place(0))) <= 4 * tolerance;
                });
            });
        };
        if (!hasFaceThere(deleted) || hasFaceThere(rest)) continue;
        const uint32_t first = opened.vertexCount();
        for (int k = 0; k < 3; ++k) opened.vertices.push_back(mesh.corner(wall, k));
        opened.faces.push_back({.indices = {first, first + 1, first + 2}});
    }
    return withOpenings(solid, rest, opened);
}

void forgetOutgrownSolid(Object& object) {
    if (!object.solid || !isClosed(object)) return;
    const Object& solid = object.solid->mesh();
    const auto outside = surfaceWithout(object, solid);
    if (!outside || !outside->faces.empty()) object.solid = nullptr;
}

} // namespace korvane
