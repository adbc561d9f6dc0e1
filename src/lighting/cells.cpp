#include "lighting/cells.h"

#include <optional>

#include "core/face_hits.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/lit_parts.h"

namespace korvane {
namespace {

constexpr float airOverExterior = 4;
constexpr float viewMargin = 2.5f, outdoorViewMargin = 6;
constexpr float farthestCell = 1e7f, farthestCrossing = 1000;

Box raised(Box box, float by) {
    box.low.y -= by;
    return box;
}

template <class Fits>
int firstCell(const Scene& scene, Fits fits) {
    for (int i = 0; i < scene.worldObjectCount(); ++i) {
        const SceneObject& cell = *scene.worldObjects[i];
        if (!cell.vertices.empty() && fits(cell, worldBoxOf(cell))) return i;
    }
    return noCell;
}

// Of the cells that fit, the first with the least cost.
template <class Fits, class Cost>
int cheapestCell(const Scene& scene, Fits fits, Cost costOf) {
    int best = noCell;
    float least = farthestCell;
    for (int i = 0; i < scene.worldObjectCount(); ++i) {
        const SceneObject& cell = *scene.worldObjects[i];
        if (cell.vertices.empty() || !fits(cell, worldBoxOf(cell))) continue;
        if (const float cost = costOf(cell); cost < least) least = cost, best = i;
    }
    return best;
}

template <class Fits>
int nearestCell(const Scene& scene, Vec3 p, Fits fits) {
    return cheapestCell(scene, fits,
                        [&](const Object& cell) { return lengthVec3(cell.position - p); });
}

int orNearest(int cell, const Scene& scene, Vec3 p) {
    return cell != noCell ? cell
                          : nearestCell(scene, p, [](const Object&, const Box&) { return true; });
}

// The box of a turned room reaches into its neighbours. Where boxes overlap, this decides.
bool isOverOrUnderFace(const Object& cell, Vec3 p) {
    const Box box = worldBoxOf(cell).grown(1);
    const Vec3 above{p.x, box.low.y, p.z}, below{p.x, box.high.y, p.z};
    return findFirstFaceHit(cell, above, below, above).has_value();
}

// Also of what has neither floor nor ceiling.
bool isBetweenWalls(const Object& cell, Vec3 p) {
    const Box box = worldBoxOf(cell).grown(1);
    const auto hasWallTowards = [&](Vec3 end) { return findFirstFaceHit(cell, p, end, p); };
    return (hasWallTowards({box.low.x, p.y, p.z}) && hasWallTowards({box.high.x, p.y, p.z})) ||
           (hasWallTowards({p.x, p.y, box.low.z}) && hasWallTowards({p.x, p.y, box.high.z}));
}

float heightOfFloor(const Object& cell) { return -worldBoxOf(cell).high.y; }

// What hangs half in a wall has its position on the side of the box, and so in none.
int findRoomTouching(const Scene& scene, Vec3 p) {
    constexpr float hair = 1e-3f;
    const auto touches = [&](const SceneObject& cell, const Box& box) {
        return isLightable(cell) && cell.attribute == kindInterior &&
               isInsideBox(p, box.grown(hair));
    };
    return cheapestCell(scene, touches, heightOfFloor);
}

// Of several, the one with the lowest floor.
int findRoomAround(const Scene& scene, Vec3 p, float airAbove) {
    const auto holds = [&](const SceneObject& cell, const Box& box) {
        return isLightable(cell) && !isExterior(cell) && isInsideBox(p, raised(box, airAbove));
    };
    const int room = cheapestCell(scene, holds, heightOfFloor);
    if (room == noCell) return noCell;
    const SceneObject& lowest = *scene.worldObjects[room];
    const int other = cheapestCell(
        scene,
        [&](const SceneObject& cell, const Box& box) {
            return &cell != &lowest && holds(cell, box) && isOverOrUnderFace(cell, p);
        },
        heightOfFloor);
    return other == noCell || isOverOrUnderFace(lowest, p) ? room : other;
}

// Whether the way meets a face of the exterior before one of the room; nothing when it misses one
// of the two.
std::optional<bool> meetsExteriorFirst(const Object& room, const Object& exterior, Vec3 from,
                                       Vec3 to) {
    const auto inside = findFirstFaceHit(room, from, to, from);
    const auto outside = inside ? findFirstFaceHit(exterior, from, to, from) : std::nullopt;
    if (!outside) return {};
    const float toRoom = lengthVec3(inside->point - from);
    const float toExterior = lengthVec3(outside->point - from);
    if (std::max(toRoom, toExterior) > farthestCrossing) return {};
    return toExterior < toRoom;
}

bool isOutdoors(const Object& room, const Object& exterior, Vec3 p) {
    const bool isRoomNearer = lengthVec3(room.position - p) < lengthVec3(exterior.position - p);
    const Object& nearer = isRoomNearer ? room : exterior;
    const Vec3 q = nearer.position;
    if (const auto first = meetsExteriorFirst(room, exterior, p, q)) return *first;

    const Box box = worldBoxOf(nearer);
    const Vec3 low = box.low * 0.85f + q * 0.15f, high = box.high * 0.85f + q * 0.15f;
    const Vec2 probes[]{{low.x, low.z}, {high.x, low.z}, {low.x, high.z}, {high.x, high.z},
                        {low.x, q.z},   {high.x, q.z},   {q.x, low.z},    {q.x, high.z}};
    return std::any_of(std::begin(probes), std::end(probes), [&](Vec2 probe) {
        return meetsExteriorFirst(room, exterior, p, {probe.x, q.y, probe.y}).value_or(false);
    });
}

} // namespace

bool isLightInRoom(const Scene& scene, const Object& cell, Vec3 light) {
    return cell.attribute == kindInterior && isInsideBox(light, worldBoxOf(cell)) &&
           (scene.hasOldLightSlots || isOverOrUnderFace(cell, light) ||
            isBetweenWalls(cell, light));
}

int findLightCellFirstFit(const Scene& scene, Vec3 light) {
    const auto isRoom = [&](int cell) {
        return scene.worldObjects[cell]->attribute == kindInterior;
    };
    int found = firstCell(
        scene, [&](const Object& cell, const Box&) { return isLightInRoom(scene, cell, light); });
    if (found == noCell)
        found = firstCell(scene, [&](const SceneObject& cell, const Box& box) {
            return isExterior(cell) && isInsideBox(light, box) &&
                   std::any_of(cell.links.begin(), cell.links.end(), isRoom);
        });
    return orNearest(found, scene, light);
}

int findAddedObjectCell(const Scene& scene, Vec3 position) {
    const auto holds = [&](const Object&, const Box& box) { return isInsideBox(position, box); };
    return orNearest(firstCell(scene, holds), scene, position);
}

int findCellAtPoint(const Scene& scene, Vec3 point) {
    const auto holds = [&](const Object& cell, const Box& box) {
        return !isExterior(cell) && isInsideBox(point, box);
    };
    int found = firstCell(scene, [&](const Object& cell, const Box& box) {
        return holds(cell, box) && isOverOrUnderFace(cell, point);
    });
    if (found == noCell) found = firstCell(scene, holds);
    if (found == noCell)
        found = firstCell(scene, [&](const Object& cell, const Box& box) {
            return isExterior(cell) && isInsideBox(point, raised(box, airOverExterior));
        });
    if (found == noCell)
        found = firstCell(scene, [&](const Object& cell, const Box& box) {
            return !isExterior(cell) && isOverFootprint(point, box) && box.low.y < point.y;
        });
    return orNearest(found, scene, point);
}

int findCameraCell(const Scene& scene, Vec3 viewpoint) {
    // The air above a room is the lower part of the storey above it, which comes first.
    int room = findRoomAround(scene, viewpoint, 0);
    if (room == noCell) room = findRoomTouching(scene, viewpoint);
    if (room == noCell) room = findRoomAround(scene, viewpoint, viewMargin);
    const int exterior =
        nearestCell(scene, viewpoint, [&](const SceneObject& cell, const Box& box) {
            return isLightable(cell) && isExterior(cell) &&
                   isInsideBox(viewpoint, box.grown(viewMargin));
        });
    if (room != noCell && exterior != noCell)
        return isOutdoors(*scene.worldObjects[room], *scene.worldObjects[exterior], viewpoint)
                   ? exterior
                   : room;
    if (room != noCell || exterior != noCell) return std::max(room, exterior);
    return firstCell(scene, [&](const SceneObject& cell, const Box& box) {
        return isLightable(cell) && isExterior(cell) &&
               isOverFootprint(viewpoint, box.grown(outdoorViewMargin));
    });
}

int findLightCell(const Scene& scene, Vec3 light) {
    const int room = cheapestCell(
        scene,
        [&](const Object& cell, const Box& box) {
            return cell.attribute == kindInterior && isInsideBox(light, box);
        },
        [](const Object& cell) {
            const Box box = worldBoxOf(cell);
            const Vec3 size = box.high - box.low;
            return size.x * size.y * size.z;
        });
    return orNearest(room, scene, light);
}

} // namespace korvane
