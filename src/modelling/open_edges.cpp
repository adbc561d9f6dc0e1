#include "modelling/open_edges.h"

#include <algorithm>
#include <numeric>

#include "core/object_geometry.h"
#include "core/precision.h"
#include "modelling/placed_solids.h"

namespace korvane {
namespace {

struct Surface {
    std::vector<Vec3> places; // from an origin near them: single precision is fine enough there
    std::vector<Triangle> faces;
};

Surface surfaceOfAll(const std::vector<const Object*>& objects, const Box3& within, Point3 origin,
                     bool isOfRooms) {
    constexpr uint32_t none = ~0u;
    Surface all;
    std::vector<Point3> places;
    std::vector<uint32_t> numbers; // of the vertices, in the surface
    for (const Object* object : objects) {
        const MeetingFrame frame(*object, {});
        places.clear();
        for (const Vertex& vertex : object->vertices)
            places.push_back(frame.fromLocal(vertex.localPosition));
        numbers.assign(places.size(), none);
        // What is left of a body in a room looks the other way.
        const bool isTurned = isRoom(*object) != isOfRooms;
        for (const Face& face : object->faces) {
            Box3 box;
            for (const uint32_t index : face.indices)
                box.include(places[index], precisionEpsilons.distanceEpsilon);
            if (!box.touches(within)) continue;
            Triangle& corners = all.faces.emplace_back(face.indices);
            if (isTurned) std::swap(corners[1], corners[2]);
            for (uint32_t& corner : corners) {
                uint32_t& number = numbers[corner];
                if (number == none) {
                    number = uint32_t(all.places.size());
                    all.places.push_back(toVec3(places[corner] - origin));
                }
                corner = number;
            }
        }
    }
    return all;
}

struct Edge {
    Point3 from, way; // of unit length
    double length;
    bool isOfRoom, staysOpen, isOfOpening;
};

// Of an object that keeps its holes, as a door leaf that was detached and moved away.
bool staysOpen(const Object& object) { return object.solid && object.solid->keepsHoles; }

// Adds the two ends of the part of another edge that runs along this one: +1 where as many more run
// its way, and -1 where as many less do.
void noteRun(const Edge& edge, const Edge& other, double slack,
             std::vector<std::pair<double, int>>& ends) {
    const double slope = dotPoint3(other.way, edge.way);
    if (std::abs(slope) < 0.5) return;
    // Two nearly parallel edges of unlike length may part beyond the shorter one.
    double at[2];
    for (const int end : {0, 1}) {
        const Point3 place = other.from + other.way * (end * other.length) - edge.from;
        const double along = dotPoint3(place, edge.way);
        at[end] = std::clamp(along, 0.0, edge.length);
        const Point3 nearest = place + other.way * ((at[end] - along) / slope);
        if (lengthPoint3(nearest - edge.way * at[end]) > slack) return;
    }
    const int sign = at[0] < at[1] ? 1 : -1;
    if (other.staysOpen && sign > 0) return;
    // A window of the house is none of the room behind it.
    if (other.isOfOpening && (sign > 0 || other.isOfRoom != edge.isOfRoom)) return;
    const double low = std::min(at[0], at[1]), high = std::max(at[0], at[1]);
    if (high - low <= 2 * slack) return;
    ends.push_back({low, sign});
    ends.push_back({high, -sign});
}

// Of a way from a place, the share that lies in the box: from 0 to 1 where that is all of it.
struct ShareWithin {
    ShareWithin(Point3 start, Point3 way, const Box3& box) {
        for (int axis = 0; axis < 3; ++axis) {
            double low = box.low[axis] - start[axis], high = box.high[axis] - start[axis];
            if (std::abs(way[axis]) < 1e-12) {
                if (low > 0 || high < 0) last = -1;
                continue;
            }
            low /= way[axis], high /= way[axis];
            first = std::max(first, std::min(low, high));
            last = std::min(last, std::max(low, high));
        }
    }

    double first = 0, last = 1;
};

// Whoever opens a wall opens what ends in it, too.
bool liesOn(const Object& walls, Point3 place, double slack) {
    const MeetingFrame frame(walls, {});
    return std::ranges::any_of(walls.faces, [&](const Face& face) {
        Point3 corners[3];
        for (int k = 0; k < 3; ++k)
            corners[k] = frame.fromLocal(walls.corner(face, k).localPosition);
        const Point3 up =
            normalizePoint3(crossPoint3(corners[1] - corners[0], corners[2] - corners[0]));
        if (std::abs(dotPoint3(place - corners[0], up)) > slack) return false;
        for (int k = 0; k < 3; ++k) {
            const Point3 side = normalizePoint3(corners[(k + 1) % 3] - corners[k]);
            if (dotPoint3(crossPoint3(side, place - corners[k]), up) < -slack) return false;
        }
        return true;
    });
}

} // namespace

Box3 OpenRun::box() const {
    Box3 around;
    around.include(from);
    around.include(to);
    return around;
}

bool OpenRun::touches(const Object& room) const {
    const MeetingFrame frame(room, {});
    const Point3 start = toPoint3(frame.toLocal(from)), way = toPoint3(frame.toLocal(to)) - start;
    const double slack = std::max(double(precisionEpsilons.distanceEpsilon), 4 * roundingOf(room));
    Box3 box;
    for (const Object* mesh : {&room, &room.solid->mesh()})
        for (const Vertex& corner : mesh->vertices)
            box.include(toPoint3(corner.localPosition), slack);
    const ShareWithin share(start, way, box);
    return share.first <= share.last;
}

std::vector<OpenRun> findOpenRuns(const std::vector<const Object*>& objects, const Box3& within) {
    if (objects.empty()) return {};
    const Point3 origin{(double(within.low[0]) + within.high[0]) / 2,
                        (double(within.low[1]) + within.high[1]) / 2,
                        (double(within.low[2]) + within.high[2]) / 2};
    double rounding = 0;
    for (const Object* object : objects) rounding = std::max(rounding, roundingOf(*object));
    // Far away, corners that many joins have cut anew lie several steps of single precision apart.
    const double slack = std::max(double(precisionEpsilons.distanceEpsilon), 16 * rounding);
    std::vector<Edge> edges;
    std::vector<Box3> boxes;
    const auto addEdges = [&](const std::vector<const Object*>& surfaces, bool areOpenings) {
        for (const auto& [areRooms, stayOpen] :
             {std::pair(true, false), {true, true}, {false, false}, {false, true}}) {
            std::vector<const Object*> some;
            for (const Object* object : surfaces)
                if (isRoom(*object) == areRooms && staysOpen(*object) == stayOpen)
                    some.push_back(object);
            const Surface all = surfaceOfAll(some, within, origin, isRoom(*objects[0]));
            const JoinedMesh mesh(all.places, all.faces, float(rounding));
            for (const auto& [a, b] : findOpenEdges(mesh.faces, mesh.vertexAt.size())) {
                const Point3 from = toPoint3(all.places[mesh.vertexAt[a]]),
                             to = toPoint3(all.places[mesh.vertexAt[b]]);
                edges.push_back({from, normalizePoint3(to - from), lengthPoint3(to - from),
                                 areRooms, stayOpen, areOpenings});
                boxes.emplace_back().include(from, slack);
                boxes.back().include(to, slack);
            }
        }
    };
    addEdges(objects, false);
    const size_t count = edges.size();
    if (count == 0) return {};
    std::vector<Object> openings;
    for (const Object* object : objects)
        if (object->solid && object->solid->openings && !staysOpen(*object))
            openings.push_back(surfaceOf({*object, object->solid->openings}));
    std::vector<const Object*> pointers;
    for (const Object& opening : openings) pointers.push_back(&opening);
    addEdges(pointers, true);
    std::vector<uint32_t> numbers(edges.size());
    std::iota(numbers.begin(), numbers.end(), 0);
    const BoxTree tree(boxes, std::move(numbers));
    std::vector<OpenRun> runs;
    std::vector<std::pair<double, int>> ends;
    for (size_t i = 0; i < count; ++i) {
        if (edges[i].staysOpen) continue;
        ends.clear();
        tree.visitTouching(boxes[i], [&](uint32_t j) { noteRun(edges[i], edges[j], slack, ends); });
        std::ranges::sort(ends);
        // Beyond the box, the faces on the other side are missing.
        const Edge& edge = edges[i];
        const ShareWithin share(edge.from + origin, edge.way * edge.length, within);
        const double end = share.last * edge.length;
        double last = share.first * edge.length;
        int balance = 0;
        for (const auto& [at, step] : ends) {
            const double next = std::min(at, end);
            if (balance > 0 && next - last > 4 * slack) {
                const OpenRun run{edge.from + edge.way * last + origin,
                                  edge.from + edge.way * next + origin, edge.isOfRoom};
                const Point3 middle = mixPoint3(run.from, run.to, 0.5);
                if (std::ranges::none_of(openings, [&](const Object& opening) {
                        return isRoom(opening) == edge.isOfRoom && liesOn(opening, middle, slack);
                    }))
                    runs.push_back(run);
            }
            balance += step;
            last = std::max(last, next);
        }
    }
    return runs;
}

} // namespace korvane
