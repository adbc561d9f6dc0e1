#include "lighting/cells.h"

#include <array>
#include <limits>

#include "core/face_hits.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/lit_parts.h"

namespace korvane {
namespace {

constexpr float airOverExterior = 4;
constexpr float viewMargin = 2.5f, outdoorViewMargin = 6;
constexpr float farthestCell = 1e7f;
constexpr float hair = 1e-3f;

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
        const float cost = costOf(cell);
        if (!cell.vertices.empty() && cost < least && fits(cell, worldBoxOf(cell)))
            least = cost, best = i;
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

// What hangs half in the wall of a room is within, and stands on the floor, not on the ceiling
// below it. What touches a body is beside it. Aside, too, as edges lie on a grid, where a line
// meets several faces at once.
Vec3 offTheWalls(const Object& cell, Vec3 p) {
    const Vec3 inwards = (centreOf(worldBoxOf(cell)) - p) * hair;
    const Vec3 aside{0.03f * hair, 0, 0.07f * hair};
    return p + aside +
           (cell.attribute == kindInterior ? Vec3{inwards.x, -2 * hair, inwards.z} : -inwards);
}

// Whether most lines along the axes come to its walls from within, as some may be open. Floor and
// ceiling count twice: where corridors cross, there is nothing else. A body may show any side, but
// what is only under an arch is not within.
bool isWithinWalls(const Object& cell, Vec3 p) {
    constexpr float nowhere = std::numeric_limits<float>::infinity();
    const bool isRoom = cell.attribute == kindInterior;
    std::array<std::array<float, 6>, 2> ways; // to the nearest face seen from without, from within
    for (auto& way : ways) way.fill(nowhere);
    for (const Face& face : cell.faces) {
        const Vec3 a = cell.corner(face, 0).worldPosition - p;
        const Vec3 b = cell.corner(face, 1).worldPosition - p;
        const Vec3 c = cell.corner(face, 2).worldPosition - p;
        const auto isAside = [&](int axis) {
            return a[axis] > 0 ? b[axis] > 0 && c[axis] > 0 : b[axis] < 0 && c[axis] < 0;
        };
        if (isAside(0) ? isAside(1) || isAside(2) : isAside(1) && isAside(2)) continue; // most
        const Vec3 ab = crossVec3(a, b), bc = crossVec3(b, c), ca = crossVec3(c, a);
        const Vec3 area = ab + bc + ca;
        const float height = dotVec3(a, area) / lengthVec3(area);
        for (int axis = 0; axis < 3; ++axis) {
            const float size = area[axis];
            if (ab[axis] * size <= 0 || bc[axis] * size <= 0 || ca[axis] * size <= 0) continue;
            if (isRoom && std::abs(height) < hair) return true; // a picture half in the wall
            const float way = dotVec3(a, area) / size;
            float& nearest = ways[height > 0][2 * axis + (way > 0)];
            nearest = std::min(nearest, std::abs(way));
        }
    }
    int walls = 0;
    for (int side = 0; side < 6; ++side) {
        const float outer = ways[0][side], inner = ways[1][side];
        if (inner < outer + hair || (!isRoom && outer < nowhere)) walls += side / 2 == 1 ? 2 : 1;
    }
    return walls >= (isRoom ? 4 : 5);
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

// Whether an exterior, like the roof of a house, lies between the point and the room below it.
bool isOverRoof(const Scene& scene, const Object& room, Vec3 viewpoint) {
    const Vec3 p = offTheWalls(room, viewpoint);
    const auto below = findFirstFaceHit(room, p, {p.x, worldBoxOf(room).high.y + 1, p.z}, p);
    return below && firstCell(scene, [&](const SceneObject& cell, const Box& box) {
                        return isLightable(cell) && isExterior(cell) && isOverFootprint(p, box) &&
                               findFirstFaceHit(cell, p, below->point - Vec3{0, 2 * hair, 0}, p);
                    }) != noCell;
}

} // namespace

bool isLightInRoom(const Scene& scene, const Object& cell, Vec3 light) {
    return cell.attribute == kindInterior && isInsideBox(light, worldBoxOf(cell)) &&
           (scene.lightSlotsVersion == 0 || isOverOrUnderFace(cell, light) ||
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
    const auto findRoom = [&](auto holds) {
        return firstCell(scene, [&](const Object& cell, const Box& box) {
            const Vec3 inside = offTheWalls(cell, point);
            return !isExterior(cell) && isInsideBox(inside, box) && holds(cell, inside);
        });
    };
    int found = findRoom(isWithinWalls);
    if (found == noCell) found = findRoom(isOverOrUnderFace);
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
    const int exterior =
        nearestCell(scene, viewpoint, [&](const SceneObject& cell, const Box& box) {
            return isLightable(cell) && isExterior(cell) &&
                   isInsideBox(viewpoint, box.grown(viewMargin));
        });
    const auto findLowest = [&](float air, auto holds) {
        return cheapestCell(
            scene,
            [&](const SceneObject& cell, const Box& box) {
                const Vec3 p = offTheWalls(cell, viewpoint);
                return isLightable(cell) && !isExterior(cell) && isInsideBox(p, raised(box, air)) &&
                       holds(cell, p);
            },
            [](const Object& cell) { return -worldBoxOf(cell).high.y; });
    };
    const auto isAny = [](const Object&, Vec3) { return true; };
    const float air = findLowest(3 * hair, isAny) == noCell ? viewMargin : 3 * hair;
    int room = findLowest(air, isAny);
    const auto isOther = [&](const Object& cell, Vec3) {
        return &cell != scene.worldObjects[room].get();
    };
    // Where only one comes into question, nobody looks at its faces, which may be many.
    if (room != noCell && (exterior != noCell || findLowest(air, isOther) != noCell)) {
        room = findLowest(0, isWithinWalls);
        if (room != noCell) return room;
        const auto isOver = [&](const Object& cell, Vec3 p) {
            return (exterior == noCell || cell.attribute == kindInterior) &&
                   isOverOrUnderFace(cell, p);
        };
        // The air above a room is the lower part of the storey above it, which comes first.
        room = findLowest(0, isOver);
        if (room == noCell) room = findLowest(viewMargin, isOver);
        if (room != noCell && isOverRoof(scene, *scene.worldObjects[room], viewpoint))
            room = noCell;
    }
    if (room != noCell) return room;
    if (exterior != noCell) return exterior;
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
