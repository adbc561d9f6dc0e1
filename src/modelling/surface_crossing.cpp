#include "modelling/surface_crossing.h"

#include <array>
#include <optional>

namespace korvane {
namespace {

// The edges at each point of a mesh.
struct EdgesAt {
    explicit EdgesAt(const SolidMesh& mesh) : starts(mesh.points.size() + 1) {
        const auto& edges = mesh.edges.edges();
        for (const EdgeEntry& edge : edges) ++starts[edge.a + 1], ++starts[edge.b + 1];
        for (size_t i = 1; i < starts.size(); ++i) starts[i] += starts[i - 1];
        numbers.resize(2 * edges.size());
        std::vector<uint32_t> next(starts.begin(), starts.end() - 1);
        for (uint32_t i = 0; i < edges.size(); ++i)
            numbers[next[edges[i].a]++] = numbers[next[edges[i].b]++] = i;
    }

    std::vector<uint32_t> starts, numbers;
};

// Points outside the other mesh's box are not inside it. From there, and from one point of each
// part that they do not reach, the hits tell the depth of all others. Nothing when they contradict
// what the points say themselves.
template <class DepthOf>
std::optional<std::vector<int32_t>> spreadDepths(const SolidMesh& mesh, const Box3& otherBox,
                                                 const std::vector<EdgeHit>& hits,
                                                 DepthOf depthOf) {
    constexpr int32_t unknown = INT32_MIN;
    std::vector<int32_t> changes(mesh.edges.edges().size());
    for (const EdgeHit& hit : hits) changes[hit.edge] += hit.change;
    std::vector<int32_t> depths(mesh.points.size(), unknown);
    std::vector<uint32_t> reached;
    bool allOutside = true;
    for (uint32_t i = 0; i < depths.size(); ++i) {
        if (otherBox.holds(mesh.points[i])) {
            allOutside = false;
            continue;
        }
        depths[i] = 0;
        reached.push_back(i);
    }
    if (allOutside) return depths;
    const EdgesAt edgesAt(mesh);
    bool isSeeded = false;
    for (uint32_t seed = 0; seed <= depths.size(); ++seed) {
        while (!reached.empty()) {
            const uint32_t point = reached.back();
            reached.pop_back();
            for (uint32_t i = edgesAt.starts[point]; i < edgesAt.starts[point + 1]; ++i) {
                const uint32_t number = edgesAt.numbers[i];
                const EdgeEntry& edge = mesh.edges.edges()[number];
                const bool forwards = edge.a == point;
                int32_t& depth = depths[forwards ? edge.b : edge.a];
                if (depth != unknown) continue;
                depth = depths[point] + (forwards ? changes[number] : -changes[number]);
                reached.push_back(forwards ? edge.b : edge.a);
            }
        }
        if (seed == depths.size() || depths[seed] != unknown) continue;
        depths[seed] = depthOf(seed);
        reached.push_back(seed);
        isSeeded = true;
    }
    // One point that touches may be mistaken, and would take its whole part to the wrong side.
    constexpr size_t witnesses = 8;
    for (size_t i = 1; i <= witnesses && isSeeded; ++i) {
        const uint32_t point = uint32_t((depths.size() - 1) * i / witnesses);
        if (depthOf(point) != depths[point]) return std::nullopt;
    }
    return depths;
}

// All faces above and below a point.
struct Columns {
    explicit Columns(const SolidMesh& mesh) {
        std::vector<uint32_t> all(mesh.faces.size());
        for (uint32_t i = 0; i < all.size(); ++i) all[i] = i;
        tree = BoxTree(mesh.boxes, std::move(all));
    }

    template <class Visit>
    void visit(Point3 p, Visit visitFace) const {
        Box3 column;
        column.include(p);
        column.low[2] = -Box3::far;
        column.high[2] = Box3::far;
        tree.visitTouching(column, visitFace);
    }

    BoxTree tree;
};

std::vector<uint32_t> facesTouching(const SolidMesh& mesh, const Box3& box) {
    std::vector<uint32_t> faces;
    for (uint32_t i = 0; i < mesh.faces.size(); ++i)
        if (mesh.boxes[i].touches(box)) faces.push_back(i);
    return faces;
}

// Hands each edge to one of its faces, so that it is looked at once.
std::vector<uint8_t> findOwnEdges(const SolidMesh& mesh, const std::vector<uint32_t>& faces) {
    std::vector<uint8_t> own(3 * mesh.faces.size());
    std::vector<bool> isTaken(mesh.edges.edges().size());
    for (const uint32_t face : faces) {
        for (int k = 0; k < 3; ++k) {
            const uint32_t edge = mesh.edges.edgeOf(face, k);
            own[3 * size_t(face) + k] = !isTaken[edge];
            isTaken[edge] = true;
        }
    }
    return own;
}

// Whether a plane along one of two faces has each of them on a side of its own. The boxes of long
// faces that lie askew touch far more often than the faces.
bool areApart(const SolidMesh& p, uint32_t faceP, const SolidMesh& q, uint32_t faceQ, double gap) {
    const auto rangeOf = [](const SolidMesh& mesh, uint32_t face, Point3 normal) {
        const auto [a, b, c] = mesh.faces[face];
        const double heightA = dotPoint3(normal, mesh.points[a]),
                     heightB = dotPoint3(normal, mesh.points[b]),
                     heightC = dotPoint3(normal, mesh.points[c]);
        return std::pair(std::min({heightA, heightB, heightC}),
                         std::max({heightA, heightB, heightC}));
    };
    for (const Point3 normal : {p.normals[faceP], q.normals[faceQ]}) {
        const auto [lowP, highP] = rangeOf(p, faceP, normal);
        const auto [lowQ, highQ] = rangeOf(q, faceQ, normal);
        if (lowP - highQ > gap || lowQ - highP > gap) return true;
    }
    return false;
}

// Where a height that changes evenly from `a` to `b` is 0, between the two places.
double placeOfZero(double placeA, double a, double placeB, double b) {
    return a == b ? placeA : placeA + (placeB - placeA) * std::clamp(a / (a - b), 0.0, 1.0);
}

} // namespace

Growth::Growth(const SolidMesh& mesh, const Box3& near) : ways(mesh.points.size()) {
    std::vector<uint32_t> faces = facesTouching(mesh, near);
    std::erase_if(faces, [&](uint32_t face) { return mesh.isLid(face); });
    for (const uint32_t face : faces)
        for (const uint32_t corner : mesh.faces[face])
            ways[corner] = ways[corner] + mesh.normals[face];
    // By trial: a corner that has such a way at all gets it in a few rounds.
    constexpr int maxRounds = 50;
    constexpr double leastLift = 0.05, turnShare = 0.5, leastTurn = 0.1;
    for (int round = 0; round < maxRounds && !isEven; ++round) {
        isEven = true;
        for (const uint32_t face : faces) {
            const Point3 normal = mesh.normals[face];
            for (const uint32_t corner : mesh.faces[face]) {
                Point3& way = ways[corner];
                const double length = lengthPoint3(way);
                if (dotPoint3(way, normal) > leastLift * length || lengthPoint3(normal) == 0)
                    continue;
                way = way + normal * (turnShare * length + leastTurn);
                isEven = false;
            }
        }
    }
}

SurfaceCrossing::SurfaceCrossing(const SolidMesh& p, const SolidMesh& q, Touch touch,
                                 double tolerance, double gap)
    : p_(p), q_(q), tolerance_(tolerance), outwards_(touch == Touch::grows ? 1 : -1) {
    const std::vector<uint32_t> facesP = facesTouching(p, q.box), facesQ = facesTouching(q, p.box);
    growth_ = Growth(p, q.box).ways;
    if (touch == Touch::shrinks)
        for (Point3& way : growth_) way = way * -1;
    if (facesP.empty() || facesQ.empty()) return;

    const std::vector<uint8_t> ownP = findOwnEdges(p, facesP), ownQ = findOwnEdges(q, facesQ);
    const auto isNear = [&](const SolidMesh& mesh, uint32_t face, int k, const Box3& box) {
        Box3 edge;
        edge.include(mesh.points[mesh.faces[face][k]], tolerance);
        edge.include(mesh.points[mesh.faces[face][(k + 1) % 3]], tolerance);
        return edge.touches(box);
    };
    const BoxTree treeP(p.boxes, facesP), treeQ(q.boxes, facesQ);
    treeP.visitPairs(treeQ, [&](uint32_t faceP, uint32_t faceQ) {
        if (points.size() > mostPoints || areApart(p, faceP, q, faceQ, gap)) return;
        for (int k = 0; k < 3; ++k) {
            if (ownP[3 * size_t(faceP) + k] && isNear(p, faceP, k, q.boxes[faceQ]))
                crossEdgeP(p.edges.edgeOf(faceP, k), faceQ);
            if (ownQ[3 * size_t(faceQ) + k] && isNear(q, faceQ, k, p.boxes[faceP]))
                crossEdgeQ(faceP, q.edges.edgeOf(faceQ, k));
        }
    });
}

// 1 when the face runs along its edge k in the direction in which the mesh lists it, else -1.
int SurfaceCrossing::directionIn(const SolidMesh& mesh, uint32_t face, int k) const {
    return mesh.edges.edges()[mesh.edges.edgeOf(face, k)].a == mesh.faces[face][k] ? 1 : -1;
}

// The three steps of one idea. A point is left of another or not; from that follows over which
// points an edge stands, seen along y; and from that, over which a face stands, seen along z.
// Points that touch count as those of p moved a little to the right and up.
bool SurfaceCrossing::isLeft(uint32_t pointP, Point3 q) const {
    const double x = p_.points[pointP].x;
    return x == q.x ? growth_[pointP].x < 0 : x < q.x;
}

SurfaceCrossing::Shadow SurfaceCrossing::pointOverEdge(uint32_t point, uint32_t edgeQ) const {
    const EdgeEntry& edge = q_.edges.edges()[edgeQ];
    const Point3 p = p_.points[point], a = q_.points[edge.a], b = q_.points[edge.b];
    Shadow shadow;
    shadow.count = int(isLeft(point, b)) - int(isLeft(point, a));
    if (shadow.count == 0) return shadow;
    const double width = b.x - a.x, height = b.y - a.y;
    shadow.placeQ = (p.x - a.x) / width;
    shadow.rise = a.y + shadow.placeQ * height - p.y;
    if (std::abs(shadow.rise * width) < tolerance_ * std::sqrt(width * width + height * height))
        shadow.rise = 0;
    shadow.lean = height / width * growth_[point].x - growth_[point].y;
    return shadow;
}

SurfaceCrossing::Shadow SurfaceCrossing::edgeOverPoint(uint32_t edgeP, uint32_t point) const {
    const EdgeEntry& edge = p_.edges.edges()[edgeP];
    const Point3 q = q_.points[point], a = p_.points[edge.a], b = p_.points[edge.b];
    Shadow shadow;
    shadow.count = int(isLeft(edge.b, q)) - int(isLeft(edge.a, q));
    if (shadow.count == 0) return shadow;
    const double width = b.x - a.x, height = b.y - a.y;
    shadow.placeP = (q.x - a.x) / width;
    shadow.rise = q.y - (a.y + shadow.placeP * height);
    if (std::abs(shadow.rise * width) < tolerance_ * std::sqrt(width * width + height * height))
        shadow.rise = 0;
    const Point3 way = mixPoint3(growth_[edge.a], growth_[edge.b], shadow.placeP);
    shadow.lean = height / width * way.x - way.y;
    return shadow;
}

SurfaceCrossing::Shadow SurfaceCrossing::edgeOverEdge(uint32_t edgeP, uint32_t edgeQ) const {
    const EdgeEntry &p = p_.edges.edges()[edgeP], &q = q_.edges.edges()[edgeQ];
    std::array<Shadow, 4> ends{pointOverEdge(p.a, edgeQ), pointOverEdge(p.b, edgeQ),
                               edgeOverPoint(edgeP, q.a), edgeOverPoint(edgeP, q.b)};
    Shadow crossing;
    crossing.count = ends[1].value() - ends[0].value() - ends[3].value() + ends[2].value();
    if (crossing.count == 0) return crossing;
    ends[1].placeP = 1;
    ends[3].placeQ = 1;
    // The stretch in which both edges stand over each other has two ends; they cross in between.
    const Shadow *first = nullptr, *last = nullptr;
    for (const Shadow& end : ends)
        if (end.count != 0) (first ? last : first) = &end;
    const bool touches = first->rise == 0 && last->rise == 0;
    const double from = touches ? first->lean : first->rise, to = touches ? last->lean : last->rise;
    crossing.placeP = placeOfZero(first->placeP, from, last->placeP, to);
    crossing.placeQ = placeOfZero(first->placeQ, from, last->placeQ, to);

    const Point3 a = p_.points[p.a], b = p_.points[p.b], c = q_.points[q.a], d = q_.points[q.b];
    const Point3 apart = mixPoint3(c, d, crossing.placeQ) - mixPoint3(a, b, crossing.placeP);
    const Point3 product = crossPoint3(b - a, d - c), across = normalizePoint3(product);
    const bool isOneLine =
        touches && lengthPoint3(product) < 1e-5 * lengthPoint3(b - a) * lengthPoint3(d - c);
    const Point3 way = mixPoint3(growth_[p.a], growth_[p.b], crossing.placeP);
    crossing.rise = apart.z;
    if (std::abs(dotPoint3(apart, across)) < tolerance_) crossing.rise = 0;
    if (isOneLine) { // what counts is the way off it
        const Point3 along = b - a;
        const double slide =
            (way.x * along.x + way.y * along.y) / (along.x * along.x + along.y * along.y);
        crossing.lean = slide * along.z - way.z;
    } else {
        crossing.lean = -dotPoint3(way, across) * across.z;
    }
    return crossing;
}

SurfaceCrossing::Shadow SurfaceCrossing::pointOverFace(uint32_t point, uint32_t faceQ) const {
    Shadow shadow;
    for (int k = 0; k < 3; ++k)
        shadow.count +=
            directionIn(q_, faceQ, k) * pointOverEdge(point, q_.edges.edgeOf(faceQ, k)).value();
    if (shadow.count == 0) return shadow;
    const Point3 normal = q_.normals[faceQ];
    const double height = dotPoint3(normal, p_.points[point] - q_.points[q_.faces[faceQ][0]]);
    shadow.rise = std::abs(height) < tolerance_ ? 0 : -height * shadow.count;
    shadow.lean = -dotPoint3(growth_[point], normal) * shadow.count;
    return shadow;
}

SurfaceCrossing::Shadow SurfaceCrossing::faceOverPoint(uint32_t faceP, uint32_t point) const {
    Shadow shadow;
    for (int k = 0; k < 3; ++k)
        shadow.count +=
            directionIn(p_, faceP, k) * edgeOverPoint(p_.edges.edgeOf(faceP, k), point).value();
    if (shadow.count == 0) return shadow;
    const double height =
        dotPoint3(p_.normals[faceP], q_.points[point] - p_.points[p_.faces[faceP][0]]);
    shadow.rise = std::abs(height) < tolerance_ ? 0 : height * shadow.count;
    shadow.lean = -outwards_ * shadow.count;
    return shadow;
}

namespace {

// What is known of an edge beside a face.
struct EdgeBesideFace {
    void add(double place, const auto& shadow, int direction) {
        change += direction * shadow.value();
        if (shadow.count) (shadow.isBelow() ? below : above) = place;
    }

    std::optional<double> below, above; // a place at which it is
    int change = 0;                     // from one end to the other
};

// Between the two: where the edge passes through the plane of the face. When all of it lies in the
// plane, at the edge of the face.
double placeOfHit(const EdgeBesideFace& known, Point3 from, Point3 to, const SolidMesh& mesh,
                  uint32_t face, double tolerance) {
    if (!known.below || !known.above) return 0;
    const Point3 normal = mesh.normals[face], corner = mesh.points[mesh.faces[face][0]];
    double heightA = dotPoint3(normal, from - corner), heightB = dotPoint3(normal, to - corner);
    if (std::abs(heightA) < tolerance) heightA = 0;
    if (std::abs(heightB) < tolerance) heightB = 0;
    const auto [low, high] = std::minmax(*known.below, *known.above);
    if (heightA == heightB) return low > 0 ? low : high < 1 ? high : low;
    return std::clamp(heightA / (heightA - heightB), low, high);
}

} // namespace

void SurfaceCrossing::crossEdgeP(uint32_t edgeP, uint32_t faceQ) {
    const EdgeEntry& edge = p_.edges.edges()[edgeP];
    EdgeBesideFace known;
    known.add(0, pointOverFace(edge.a, faceQ), -1);
    known.add(1, pointOverFace(edge.b, faceQ), 1);
    for (int k = 0; k < 3; ++k) {
        const Shadow crossing = edgeOverEdge(edgeP, q_.edges.edgeOf(faceQ, k));
        known.add(crossing.placeP, crossing, -directionIn(q_, faceQ, k));
    }
    if (known.change == 0) return;

    const Point3 from = p_.points[edge.a], to = p_.points[edge.b];
    const double place = placeOfHit(known, from, to, q_, faceQ, tolerance_);
    const uint32_t point = uint32_t(points.size());
    points.push_back(mixPoint3(from, to, place));
    hitsP.push_back({edgeP, place, point, known.change});
    for (const uint32_t face : p_.edges.facesWith(edge.a, edge.b))
        faceHits.push_back({face, faceQ, point, known.change});
    for (const uint32_t face : p_.edges.facesWith(edge.b, edge.a))
        faceHits.push_back({face, faceQ, point, -known.change});
}

void SurfaceCrossing::crossEdgeQ(uint32_t faceP, uint32_t edgeQ) {
    const EdgeEntry& edge = q_.edges.edges()[edgeQ];
    EdgeBesideFace known;
    known.add(0, faceOverPoint(faceP, edge.a), -1);
    known.add(1, faceOverPoint(faceP, edge.b), 1);
    for (int k = 0; k < 3; ++k) {
        const Shadow crossing = edgeOverEdge(p_.edges.edgeOf(faceP, k), edgeQ);
        known.add(crossing.placeQ, crossing, directionIn(p_, faceP, k));
    }
    if (known.change == 0) return;

    const Point3 from = q_.points[edge.a], to = q_.points[edge.b];
    const double place = placeOfHit(known, from, to, p_, faceP, tolerance_);
    const uint32_t point = uint32_t(points.size());
    points.push_back(mixPoint3(from, to, place));
    hitsQ.push_back({edgeQ, place, point, -known.change});
    for (const uint32_t face : q_.edges.facesWith(edge.a, edge.b))
        faceHits.push_back({faceP, face, point, known.change});
    for (const uint32_t face : q_.edges.facesWith(edge.b, edge.a))
        faceHits.push_back({faceP, face, point, -known.change});
}

std::vector<Point3> SurfaceCrossing::pointsAtHome() const {
    std::vector<std::array<uint32_t, 2>> facesAt(points.size());
    for (const PairHit& hit : faceHits) facesAt[hit.point] = {hit.faceP, hit.faceQ};
    const auto homesOf = [](const SolidMesh& mesh) -> const std::vector<Point3>& {
        return mesh.homes.empty() ? mesh.points : mesh.homes;
    };
    std::vector<Point3> places = points;
    for (const bool isEdgeOfP : {true, false}) {
        const SolidMesh &mesh = isEdgeOfP ? p_ : q_, &other = isEdgeOfP ? q_ : p_;
        const std::vector<Point3>&homes = homesOf(mesh), &otherHomes = homesOf(other);
        for (const EdgeHit& hit : isEdgeOfP ? hitsP : hitsQ) {
            const EdgeEntry& edge = mesh.edges.edges()[hit.edge];
            const auto [a, b, c] = other.faces[facesAt[hit.point][isEdgeOfP ? 1 : 0]];
            const Point3 from = homes[edge.a], to = homes[edge.b], corner = otherHomes[a];
            const Point3 normal =
                normalizePoint3(crossPoint3(otherHomes[c] - corner, otherHomes[b] - corner));
            const double height = dotPoint3(normal, from - corner);
            const double fall = height - dotPoint3(normal, to - corner);
            // Along a face, nothing but the hit tells where.
            constexpr double leastSlope = 0.1;
            const bool isSteep = std::abs(fall) > leastSlope * lengthPoint3(to - from);
            places[hit.point] =
                mixPoint3(from, to, isSteep ? std::clamp(height / fall, 0.0, 1.0) : hit.place);
        }
    }
    return places;
}

std::optional<std::vector<int32_t>> SurfaceCrossing::depthsP() const {
    std::optional<Columns> columns;
    return spreadDepths(p_, q_.box, hitsP, [&](uint32_t point) {
        if (!columns) columns.emplace(q_);
        int32_t depth = 0;
        columns->visit(p_.points[point],
                       [&](uint32_t face) { depth += pointOverFace(point, face).value(); });
        return depth;
    });
}

std::optional<std::vector<int32_t>> SurfaceCrossing::depthsQ() const {
    std::optional<Columns> columns;
    return spreadDepths(q_, p_.box, hitsQ, [&](uint32_t point) {
        if (!columns) columns.emplace(p_);
        int32_t depth = 0;
        columns->visit(q_.points[point],
                       [&](uint32_t face) { depth -= faceOverPoint(face, point).value(); });
        return depth;
    });
}

} // namespace korvane
