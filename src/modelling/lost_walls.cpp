#include "modelling/lost_walls.h"

#include <algorithm>
#include <set>

#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "modelling/closed_shape.h"
#include "modelling/face_mapping.h"
#include "modelling/rebuild.h"

namespace korvane {
namespace {

// Which face of the mesh shows how a wall looks now: one in its plane, as that may have got another
// texture since the two were apart.
struct Model {
    Model(const Object& mesh, const Object& walls, const Face& wall) {
        for (const Face& candidate : mesh.faces) {
            if (!isParallel(candidate, wall)) continue;
            if (!face) face = &candidate;
            if (dotVec3(candidate.normal, wall.normal) < 0 ||
                !isInPlaneOf(mesh, candidate, walls, wall))
                continue;
            if (!isInPlane) face = &candidate;
            isInPlane = true;
            if (looksAs(FaceMapping(mesh, candidate), candidate, walls, wall)) {
                face = &candidate;
                isSame = true;
                return;
            }
        }
        if (!face) face = &mesh.faces[0];
    }

    static bool isParallel(const Face& face, const Face& wall) {
        return std::abs(dotVec3(face.normal, wall.normal)) > 1 - precisionEpsilons.weldEpsilon;
    }
    static bool isInPlaneOf(const Object& mesh, const Face& face, const Object& walls,
                            const Face& wall) {
        const Vec3 apart = mesh.corner(face, 0).localPosition - walls.corner(wall, 0).localPosition;
        return std::abs(dotVec3(apart, wall.normal)) <= precisionEpsilons.distanceEpsilon;
    }
    static bool looksAs(const FaceMapping& mapping, const Face& face, const Object& walls,
                        const Face& wall) {
        return face.texture == wall.texture && std::ranges::all_of(wall.indices, [&](uint32_t i) {
                   const Vec2 apart =
                       mapping.uvAt(walls.vertices[i].localPosition) - walls.vertices[i].uv;
                   return std::abs(apart.x) + std::abs(apart.y) < 0.01f;
               });
    }

    const Face* face = nullptr;
    bool isInPlane = false, isSame = false;
};

// Who has given all that is left of an object other textures means the lost walls, too.
bool hasNewTextures(const Object& object) {
    std::set<int16_t> before;
    for (const Face& wall : object.solid->mesh().faces) before.insert(wall.texture);
    return std::ranges::none_of(object.faces,
                                [&](const Face& face) { return before.contains(face.texture); });
}

// With corners of their own, as a texture may end at each edge.
void appendAsContinued(const Object& walls, const Object& source, Object& target) {
    const bool isTexturedAnew = hasNewTextures(source);
    for (const Face& wall : walls.faces) {
        const Model model(source, walls, wall);
        const bool isRetextured =
            wall.texture == unknownTexture || (model.isInPlane && !model.isSame);
        const FaceMapping mapping(source, *model.face);
        Face face = *model.face;
        for (int k = 0; k < 3; ++k) {
            Vertex corner = source.corner(*model.face, k);
            corner.localPosition = walls.corner(wall, k).localPosition;
            corner.uv =
                isRetextured ? mapping.uvAt(corner.localPosition) : walls.corner(wall, k).uv;
            corner.lightmapUv = {};
            face.indices[k] = target.vertexCount();
            target.vertices.push_back(corner);
        }
        if (!isRetextured && !isTexturedAnew)
            face.texture = wall.texture, face.texture2 = wall.texture2;
        face.normal = wall.normal;
        face.lightmap = 0;
        target.faces.push_back(face);
    }
}

// What is left of walls beside a part of them.
Object withoutPart(const Object& walls, const Object& part) {
    auto rest = surfaceWithout(walls, part);
    return rest ? *std::move(rest) : Object();
}

// What gone objects have opened in it: these openings look the other way.
Object doorwaysOf(const Object& object) {
    return withoutPart(surfaceOf({object, object.solid->openings}), surfaceOf(PlacedSolid(object)));
}

// Where a ceiling was lowered, the walls above it are folded: outside the solid they lie in the
// planes of its walls and look the other way, mostly with another one on their back. A curtain
// hangs elsewhere.
Object withoutFolds(Object object) {
    Object solid = copyWholeObject(object.solid->mesh());
    if (auto flat = surfaceWithout(solid, duplicateObjectFlipped(solid)))
        solid = *std::move(flat); // it may have them too
    auto folds = surfaceWithout(object, solid);
    if (!folds) return object;
    computeObjectNormals(solid);
    computeObjectNormals(*folds);
    std::erase_if(folds->faces, [&](const Face& face) {
        return std::ranges::none_of(solid.faces, [&](const Face& wall) {
            return Model::isParallel(face, wall) && dotVec3(face.normal, wall.normal) < 0 &&
                   Model::isInPlaneOf(*folds, face, solid, wall);
        });
    });
    if (folds->faces.empty()) return object;
    const auto outside =
        partOf(*folds, KeptPart::outside, PlacedSolid(object), SurfaceCrossing::Touch::grows);
    if (!outside || !*outside) return object;
    Object rest = withoutWalls(object, **outside);
    copyObjectState(object, rest);
    return rest;
}

// Between two corners of the mesh.
bool isOnEdge(const Object& mesh, Vec3 corner, float tolerance) {
    return std::ranges::any_of(mesh.faces, [&](const Face& face) {
        for (int k = 0; k < 3; ++k) {
            const Vec3 from = mesh.corner(face, k).localPosition,
                       edge = mesh.corner(face, (k + 1) % 3).localPosition - from;
            const float length = lengthVec3(edge),
                        along = length > 0 ? dotVec3(corner - from, edge) / length : 0;
            if (along > tolerance && along < length - tolerance &&
                lengthVec3(corner - from - edge * (along / length)) <= tolerance)
                return true;
        }
        return false;
    });
}

// But for the openings. The walls get the corners that the object has around them.
Object withWalls(const Object& object, Object& walls) {
    Object whole = copyWholeObject(object);
    if (const SharedSolid& openings = object.solid->openings)
        walls = withoutWalls(walls, surfaceOf({object, openings}));
    if (walls.faces.empty()) return whole;
    walls = withCornersOf(object, walls);
    computeObjectNormals(walls);
    appendAsContinued(walls, object, whole);
    return whole;
}

// With these walls, which are found when somebody needs them: most are never asked for.
SharedSolid withOpeningsLater(const Object& object, const SolidState& state,
                              std::function<Object(const Object& itself)> find) {
    const auto make = [itself = std::make_shared<const Object>(copyWholeObject(object)),
                       find = std::move(find)] {
        Object opened = find(*itself);
        opened.attribute = itself->attribute;
        const SharedSolid all = withOpenings(itself->solid, *itself, opened);
        return all->openings ? copyWholeObject(all->openings->mesh()) : Object();
    };
    return std::make_shared<const Solid>(*object.solid, state,
                                         std::make_shared<const Solid>(make, SolidState()));
}

// The walls of an object that lie under a cover, which looks the same way.
Object wallsUnder(const Object& cover, const Object& object) {
    if (cover.faces.empty()) return {};
    const Object surface = surfaceOf(PlacedSolid(object));
    return withoutPart(surface, withoutPart(surface, cover));
}

// In the axes of the object, and looking the same way.
void appendSurfaceOf(const PlacedSolid& one, const Object& object, Object& walls) {
    Object surface = surfaceOf(one);
    moveToAxes(surface, *one.place, object);
    if (facesLookInwards(surface) != facesLookInwards(object.solid->mesh()))
        flipObjectFaces(surface, true);
    appendMesh(surface, walls);
}

// What an object lacks of these walls of its own, but for doorways, and for the floors that others
// that stay have instead of it, as they are larger.
Object lostOf(const Object& walls, const Object& object, std::vector<PlacedSolid> doorways,
              const std::vector<PlacedSolid>& staying) {
    if (walls.faces.empty()) return {};
    Object known = copyWholeObject(object);
    for (const PlacedSolid& one : staying)
        if (one.solid->rank > object.solid->rank) appendSurfaceOf(one, object, known);
    doorways.insert(doorways.end(), staying.begin(), staying.end());
    std::erase_if(doorways, [&, box = boxInWorld(object, walls)](const PlacedSolid& one) {
        return !box.touches(boxInWorld(*one.place, one.solid->mesh()));
    });
    appendMesh(wallsIn(doorways, object, true), known);
    return withoutPart(walls, known);
}

// The object without the hole of a pillar that is gone. But where that went through an upright
// wall, it was a window.
Object withoutHoleOf(const PlacedSolid& pillar, const Object& object,
                     const std::vector<PlacedSolid>& staying) {
    Object walls = lostOf(wallsUnder(wallsIn({pillar}, object), object), object, {}, staying);
    const MeetingFrame here(object, {}), there(*pillar.place, {});
    const Point3 upright = MeetingFrame(Object(), {}).fromLocal({0, 1, 0});
    const auto isWindow = [&](const Face& face) {
        const auto at = [&](int k) { return here.fromLocal(walls.corner(face, k).localPosition); };
        const Plane wall{normalizePoint3(crossPoint3(at(1) - at(0), at(2) - at(0))), at(0)};
        constexpr double level = 0.5; // a steeper one is no floor and no roof
        double low = 0, high = 0;     // of the pillar, on both sides of the wall
        for (const Vertex& corner : pillar.solid->mesh().vertices) {
            const double height = wall.heightOf(there.fromLocal(corner.localPosition));
            low = std::min(low, height), high = std::max(high, height);
        }
        const double margin = 10 * roundingOf(object);
        return std::abs(dotPoint3(wall.normal, upright)) < level && low < -margin && high > margin;
    };
    Object windows = duplicateObjectFlipped(walls);
    std::erase_if(windows.faces, std::not_fn(isWindow));
    std::erase_if(walls.faces, isWindow);
    Object whole = withWalls(object, walls);
    whole.solid = withOpenings(object.solid, object, windows);
    return whole;
}

// The object with the floors that larger ones had instead of it, which are gone.
Object withFloorsOf(const std::vector<PlacedSolid>& gone, const Object& object,
                    const std::vector<PlacedSolid>& staying) {
    Object floors = copyWholeObject(*placeOf(object));
    for (const PlacedSolid& one : gone)
        if (one.solid->rank > object.solid->rank) appendSurfaceOf(one, object, floors);
    Object walls = lostOf(wallsUnder(floors, object), object, gone, staying);
    return withWalls(object, walls);
}

} // namespace

Object lostWalls(const Object& object) {
    return withoutPart(surfaceOf(PlacedSolid(object)), object);
}

Object withLostWalls(const Object& object, const std::vector<PlacedSolid>& staying) {
    Object walls = lostOf(surfaceOf(PlacedSolid(object)), object, {}, staying);
    Object whole = withWalls(object, walls);
    if (!object.solid->isReshaped) return whole;
    whole = withoutFolds(std::move(whole));
    // An opening is as large as before, and its edges may have grown: a hairline would stay open.
    const auto endsOnEdge = [&, tolerance = 4 * float(roundingOf(object))](const Vertex& corner) {
        return isOnEdge(object, corner.localPosition, tolerance);
    };
    if (!object.solid->openings || std::ranges::none_of(walls.vertices, endsOnEdge)) return whole;
    Object fitted = optimizeObject(whole);
    copyObjectState(whole, fitted);
    return fitted;
}

std::optional<Object> withClosedShape(const Object& object, const Object& partner) {
    auto shape = closedShapeOf(object);
    if (!shape) return std::nullopt;
    setAllFacesTexture(*shape, unknownTexture);
    Object closed = copyWholeObject(object);
    closed.solid = std::make_shared<const Solid>(*std::move(shape), *solidOf(object));
    closed.solid = withOpenings(closed.solid, closed, withoutWalls(lostWalls(closed), partner));
    return closed;
}

Object wallsIn(const std::vector<PlacedSolid>& others, const Object& object, bool opensOnly) {
    Object within = copyWholeObject(*placeOf(object));
    const Object surface = surfaceOf(PlacedSolid(object));
    for (const PlacedSolid& other : others)
        for (const auto touch : bothTouches) {
            if (opensOnly && touch == SurfaceCrossing::Touch::shrinks &&
                isRoom(object) == other.isRoom())
                continue;
            if (const auto part = partOf(surface, KeptPart::inside, other, touch); part && *part)
                appendMesh(**part, within);
        }
    return within;
}

SharedSolid withoutOpeningsIn(const Object& partner, const Object& object) {
    const SharedSolid solid = object.solid;
    if (!solid || !solid->openings) return solid;
    const Object doorways = doorwaysOf(object);
    const Object others = withoutWalls(doorways, wallsIn({PlacedSolid(partner)}, object, true));
    Object left = withoutPart(surfaceOf({object, solid->openings}), withoutPart(doorways, others));
    SharedSolid openings;
    if (!left.faces.empty())
        openings = std::make_shared<const Solid>(std::move(left), SolidState());
    return std::make_shared<const Solid>(*solid, *solid, openings);
}

Object wallsOpenedBy(const std::vector<PlacedSolid>& gone, const Object& object,
                     const std::vector<PlacedSolid>& staying) {
    return lostOf(wallsUnder(wallsIn(gone, object, true), object), object, staying, {});
}

std::optional<Object> withDoorwaysOf(const Object& partner, const Object& object) {
    if (!partner.solid || !partner.solid->openings) return std::nullopt;
    const Object doorways = doorwaysOf(partner);
    if (doorways.faces.empty()) return std::nullopt;
    const Object surface = surfaceOf(PlacedSolid(object));
    Object opened = withoutPart(surface, withoutWalls(surface, doorways));
    if (opened.faces.empty()) return std::nullopt;
    opened.attribute = object.attribute;
    Object open = withoutWalls(object, doorways);
    copyObjectState(object, open);
    open.solid = withOpenings(solidOf(object), object, duplicateObjectFlipped(opened));
    return open;
}

SharedSolid stayingOpen(const Object& object) {
    if (!object.solid) return nullptr;
    SolidState state = *object.solid;
    state.joins.clear();
    return withOpeningsLater(object, state, lostWalls);
}

Object withoutPartners(const std::vector<PlacedSolid>& pillars,
                       const std::vector<PlacedSolid>& others, const Object& object,
                       const std::vector<PlacedSolid>& staying, bool leaveFloors) {
    Object rest = copyWholeObject(object);
    for (const PlacedSolid& pillar : pillars) rest = withoutHoleOf(pillar, rest, staying);
    if (others.empty()) return rest;
    if (leaveFloors) rest = withFloorsOf(others, rest, staying);
    rest.solid = withOpeningsLater(rest, *rest.solid, [others, staying](const Object& itself) {
        return duplicateObjectFlipped(wallsOpenedBy(others, itself, staying));
    });
    return rest;
}

} // namespace korvane
