#include "modelling/linings.h"

#include <algorithm>

#include "core/flip.h"
#include "core/normals.h"
#include "core/partial_copies.h"
#include "core/precision.h"
#include "modelling/face_mapping.h"
#include "modelling/joined_objects.h"
#include "modelling/placed_solids.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

// The walls of an object that others have instead of it: what lines its holes, and doorways. With a
// tool, only those near it.
Object wallsOfOthers(const Object& object, const PlacedSolid* tool = nullptr) {
    const Object& solid = object.solid->mesh();
    auto walls = tool ? surfaceWithout(facesNear(*tool, object, solid),
                                       facesNear(*tool, object, object), roundingOf(object))
                      : surfaceWithout(solid, object, roundingOf(object));
    if (!walls) return {};
    walls->position = object.position;
    walls->rotation = object.rotation;
    return *std::move(walls);
}

// Those of them that may come back.
std::optional<Object> lostWalls(const Object& object) {
    const Object walls = wallsOfOthers(object);
    const SharedSolid& openings = object.solid->openings;
    return openings ? withoutWalls(walls, surfaceOf({object, openings})) : copyWholeObject(walls);
}

// What of the tool lines no hole of the object, or of the others of that kind.
Object looseWalls(const Object& walls, bool isOfRooms, const std::vector<const Object*>& others) {
    Object loose = copyWholeObject(walls);
    for (const Object* other : others)
        if (!loose.faces.empty() && other->solid && isRoom(*other) == isOfRooms)
            loose = withoutWalls(loose, wallsOfOthers(*other));
    return loose;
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
    walls->position = object.position;
    walls->rotation = object.rotation;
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
    const Object rest = withoutWalls(tool, wallsOfOthers(object));
    if (looseWalls(rest, isRoom(object), others).faces.empty()) return Lining::wholly;
    const auto lining = surfaceWithout(tool, rest, roundingOf(tool));
    return lining && !lining->faces.empty() ? Lining::partly : Lining::none;
}

bool linesHoles(const Object& tool, bool isOfRooms, const std::vector<const Object*>& others) {
    const Object loose = looseWalls(tool, isOfRooms, others);
    if (loose.faces.empty()) return true;
    const auto lining = surfaceWithout(tool, loose, roundingOf(tool));
    return lining && !lining->faces.empty();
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
        const Object walls = wallsOfOthers(object, &whole);
        const Object loose = withoutWalls(walls, *tool);
        if (loose.faces.empty())
            appendMesh(walls, linings);
        else if (const auto lining = surfaceWithout(walls, loose, roundingOf(object)))
            appendMesh(*lining, linings);
    }
    return linings;
}

Object liningsWithin(const PlacedSolid& partner, const Object& room,
                     const std::vector<const Object*>& others) {
    if (!room.solid || !room.solid->rank.isMixed) return {};
    const auto liningsOf = [&](const Object& mesh) {
        std::optional<Object> walls = surfaceWithout(mesh, room.solid->mesh(), roundingOf(room));
        if (!walls || walls->faces.empty()) return Object();
        walls->position = room.position;
        walls->rotation = room.rotation;
        const Object loose = looseWalls(*walls, isRoom(room), others);
        if (loose.faces.empty()) return *std::move(walls);
        // Of two rooms that became one object, the wall between them is needed no more, either.
        Object backs = copyWholeObject(loose);
        flipObjectFaces(backs, true);
        const auto needed = surfaceWithout(loose, backs, roundingOf(room));
        if (!needed) return Object();
        if (!needed->faces.empty()) walls = surfaceWithout(*walls, *needed, roundingOf(room));
        return walls ? *std::move(walls) : Object();
    };
    if (liningsOf(room).faces.empty()) return {};
    // Of the whole mesh: single walls do not show on which side it lies.
    const auto within = partOf(room, KeptPart::inside, partner, SurfaceCrossing::Touch::shrinks);
    if (!within || !*within) return {};
    Object linings = liningsOf(**within);
    moveToAxes(linings, room, *partner.place);
    return linings;
}

std::optional<Object> withWallsBack(const Object& room, const std::vector<const Object*>& others) {
    std::optional<Object> lost = lostWalls(room);
    leaveOutNeedless(others, room, lost);
    return withWalls(room, lost);
}

Object wallsOpenedBy(const Object& gone, const Object& room,
                     const std::vector<const Object*>& others) {
    const PlacedSolid place(gone);
    const Object lost = wallsOfOthers(room, &place);
    std::optional<Object> rest = copyWholeObject(lost);
    leaveOutNeedless({&gone}, room, rest);
    std::optional<Object> opened = rest ? withoutWalls(lost, *rest) : copyWholeObject(lost);
    leaveOutNeedless(others, room, opened);
    if (!opened) return {};
    opened->attribute = room.attribute;
    return *std::move(opened);
}

void keepLinings(const Object& tool, const Object& object, const std::vector<const Object*>& others,
                 Object& piece) {
    auto rest = surfaceWithout(tool, piece, roundingOf(tool));
    if (!rest) return;
    rest->position = tool.position;
    rest->rotation = tool.rotation;
    const Object loose = looseWalls(*rest, isRoom(object), others);
    const auto lining =
        loose.faces.empty() ? std::move(rest) : surfaceWithout(*rest, loose, roundingOf(tool));
    if (!lining) return;
    Object walls = copyWholeObject(*lining);
    setAllFaceTags(walls, 0);
    walls = duplicateTaggedFaces(walls, 0); // without the vertices that no face has
    computeObjectNormals(walls);
    appendMesh(walls, piece);
}

} // namespace korvane
