#include "modelling/linings.h"

#include <algorithm>

#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/partial_copies.h"
#include "core/precision.h"
#include "modelling/face_mapping.h"
#include "modelling/joined_objects.h"
#include "modelling/placed_solids.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

// The missing walls that may come back.
std::optional<Object> lostWalls(const Object& object) {
    const Object walls = missingWalls(object);
    const SharedSolid& openings = object.solid->openings;
    return openings ? withoutWalls(walls, surfaceOf({object, openings})) : copyWholeObject(walls);
}

bool touches(const Object& walls, const Box3& box) {
    const MeetingFrame frame(walls, {});
    const double margin =
        std::max(double(precisionEpsilons.distanceEpsilon), 8 * roundingOf(walls));
    return std::ranges::any_of(walls.faces, [&](const Face& face) {
        Box3 around;
        for (const uint32_t index : face.indices)
            around.include(frame.fromLocal(walls.vertices[index].localPosition), margin);
        return around.touches(box);
    });
}

// What of the tool lines no hole of the object, or of the others of that kind.
Object looseWalls(const Object& walls, bool isOfRooms, const std::vector<const Object*>& others) {
    Object loose = copyWholeObject(walls);
    for (const Object* other : others)
        if (other->solid && isRoom(*other) == isOfRooms && touches(loose, reachOf(*other)))
            loose = withoutWalls(loose, missingWalls(*other));
    return loose;
}

// What is left of walls beside a part of them.
Object withoutPart(const Object& walls, const Object& part) {
    if (part.faces.empty()) return copyWholeObject(walls);
    auto rest = surfaceWithout(walls, part);
    return rest ? *std::move(rest) : Object();
}

// With corners of their own, as a texture may end at each edge. A side of which nothing is left
// takes the texture of the opposite one, or else lies as on a new object.
void appendAsContinued(const Object& walls, const Object& source, Object& target) {
    for (const Face& wall : walls.faces) {
        const auto isParallel = [&](const Face& face) {
            return std::abs(dotVec3(face.normal, wall.normal)) > 1 - precisionEpsilons.weldEpsilon;
        };
        const auto isInPlane = [&](const Face& face) {
            const Vec3 apart =
                source.corner(face, 0).localPosition - walls.corner(wall, 0).localPosition;
            return isParallel(face) && dotVec3(face.normal, wall.normal) > 0 &&
                   std::abs(dotVec3(apart, wall.normal)) < precisionEpsilons.distanceEpsilon;
        };
        auto found = std::ranges::find_if(source.faces, isInPlane);
        if (found == source.faces.end()) found = std::ranges::find_if(source.faces, isParallel);
        const bool isContinued = found != source.faces.end();
        const Face& model = isContinued ? *found : source.faces[0];
        const FaceMapping mapping(source, model);
        Face face = model;
        for (int k = 0; k < 3; ++k) {
            Vertex corner = source.corner(model, k);
            corner.localPosition = walls.corner(wall, k).localPosition;
            corner.uv = isContinued ? mapping.uvAt(corner.localPosition) : walls.corner(wall, k).uv;
            corner.lightmapUv = {};
            face.indices[k] = target.vertexCount();
            target.vertices.push_back(corner);
        }
        face.normal = wall.normal;
        face.lightmap = 0;
        target.faces.push_back(face);
    }
}

// Those that lie within the solid of the other one, or back to back with its walls.
void leaveOutWithin(const Object& other, const Object& object, std::optional<Object>& walls) {
    if (!walls || walls->faces.empty()) return;
    // Of the whole solid: single walls do not show on which side it lies.
    const auto within = partOf(surfaceOf(PlacedSolid(object)), KeptPart::inside, PlacedSolid(other),
                               SurfaceCrossing::Touch::grows);
    if (!within)
        walls = std::nullopt;
    else if (*within)
        walls = withoutWalls(*walls, **within);
}

// What fills the place of the walls, or lines a hole there.
void leaveOutNeedless(const std::vector<const Object*>& others, const Object& room,
                      std::optional<Object>& walls) {
    for (const Object* other : others) {
        if (!walls || walls->faces.empty()) return;
        // Of one that has given away most of its walls, the solid still is as large.
        if (!touches(*walls, reachOf(*other))) continue;
        if (other->solid && isRoom(*other) == isRoom(room)) leaveOutWithin(*other, room, walls);
        if (walls) walls = withoutWalls(*walls, *other); // a pillar lines its hole
    }
}

std::optional<Object> withWalls(const Object& object, std::optional<Object>& walls) {
    if (!walls || walls->faces.empty()) return std::nullopt;
    computeObjectNormals(*walls);
    applyAutomaticMapping(*walls, {.obeysSelection = false});
    Object whole = copyWholeObject(object);
    appendAsContinued(*walls, object, whole);
    return whole;
}

} // namespace

Lining liningOf(const Object& tool, const Object& object,
                const std::vector<const Object*>& others) {
    if (!tool.solid || !object.solid || hasFacesWithin(tool, PlacedSolid(object)))
        return Lining::none;
    const Object rest = withoutWalls(tool, missingWalls(object));
    if (looseWalls(rest, isRoom(object), others).faces.empty()) return Lining::wholly;
    return withoutPart(tool, rest).faces.empty() ? Lining::none : Lining::partly;
}

bool linesHoles(const Object& tool, bool isOfRooms, const std::vector<const Object*>& others) {
    return !withoutPart(tool, looseWalls(tool, isOfRooms, others)).faces.empty();
}

std::optional<Object> withLostWalls(const Object& tool, const std::vector<const Object*>& others) {
    std::optional<Object> lost = lostWalls(tool);
    for (const Object* other : others) {
        if (!other->solid || isRoom(*other) != isRoom(tool) || !areJoinedWithin(tool, *other, tool))
            continue;
        leaveOutWithin(*other, tool, lost);
        if (lost) lost = withoutWalls(*lost, *other); // a floor that both would have
    }
    return withWalls(tool, lost);
}

Object liningsIn(const Object& object, const std::vector<const Object*>& others,
                 const Box3& place) {
    Object linings;
    if (!object.solid) return linings;
    for (const Object* tool : others) {
        if (!tool->solid || (isRoom(*tool) == isRoom(object) && !tool->solid->tool) ||
            !boxOf(*tool, *tool).touches(place))
            continue;
        const PlacedSolid whole(*tool, tool->solid->tool ? tool->solid->tool : tool->solid);
        const Object walls = missingWalls(object, &whole);
        appendMesh(withoutPart(walls, withoutWalls(walls, *tool)), linings);
    }
    return linings;
}

Object borrowedWallsWithin(const PlacedSolid& place, const Object& partner, const Object& room,
                           const std::vector<const Object*>& others) {
    if (!room.solid || !room.solid->isMixed) return {};
    const auto liningsOf = [&](const Object& mesh) {
        const auto walls = surfaceWithout(mesh, room.solid->mesh());
        if (!walls || walls->faces.empty()) return Object();
        // A wall back to back with one of the partner is needed no more, either. Nor is the one
        // between two rooms that became one object.
        const Object loose = withoutWalls(looseWalls(*walls, isRoom(room), others), partner);
        Object backs = copyWholeObject(loose);
        flipObjectFaces(backs, true);
        return withoutPart(*walls, withoutPart(loose, backs));
    };
    if (liningsOf(facesNear(place, room, room)).faces.empty()) return {};
    // Of the whole mesh: single walls do not show on which side it lies.
    const auto within = partOf(room, KeptPart::inside, place, SurfaceCrossing::Touch::grows);
    if (!within || !*within) return {};
    Object linings = liningsOf(**within);
    moveToAxes(linings, room, partner);
    return linings;
}

std::optional<Object> withWallsBack(const Object& room, const std::vector<const Object*>& others) {
    std::optional<Object> lost = lostWalls(room);
    // A window that still fits its hole in the house stays open there.
    if (looseWalls(room, !isRoom(room), others).faces.empty())
        lost = withoutPart(*lost, looseWalls(*lost, !isRoom(room), others));
    leaveOutNeedless(others, room, lost);
    return withWalls(room, lost);
}

Object wallsOpenedBy(const std::vector<const Object*>& gone, const Object& room,
                     const std::vector<const Object*>& others) {
    Object shapes;
    for (const Object* object : gone) {
        Object shape = copyWholeObject(solidOf(*object)->mesh());
        moveToAxes(shape, *object, room);
        appendMesh(shape, shapes);
    }
    const PlacedSolid place(room, std::make_shared<const Solid>(std::move(shapes), SolidState()));
    const Object lost = missingWalls(room, &place);
    std::optional<Object> rest = copyWholeObject(lost);
    leaveOutNeedless(gone, room, rest);
    std::optional<Object> opened = rest ? withoutWalls(lost, *rest) : copyWholeObject(lost);
    leaveOutNeedless(others, room, opened);
    if (!opened) return {};
    opened->attribute = room.attribute;
    return *std::move(opened);
}

void keepLinings(const Object& tool, const Object& object, const std::vector<const Object*>& others,
                 Object& piece) {
    const auto rest = surfaceWithout(tool, piece);
    if (!rest) return;
    Object walls = withoutPart(*rest, looseWalls(*rest, isRoom(object), others));
    setAllFaceTags(walls, 0);
    walls = duplicateTaggedFaces(walls, 0); // without the vertices that no face has
    computeObjectNormals(walls);
    appendMesh(walls, piece);
}

} // namespace korvane
