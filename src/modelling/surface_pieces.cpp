#include "modelling/surface_pieces.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "core/object_geometry.h"
#include "core/partial_copies.h"
#include "core/precision.h"
#include "core/weld_map.h"
#include "modelling/directed_edges.h"
#include "modelling/face_mapping.h"
#include "modelling/half_spaces.h"
#include "modelling/plane_axes.h"
#include "modelling/straight_runs.h"

namespace korvane {
namespace {

using Edge = DirectedEdge;

// A face that the cut has changed: what remains of it has these edges around it, each with the
// remaining part to its left.
struct Remnant {
    int operand = 0;
    uint32_t face = 0;
    std::vector<Edge> edges;
};

struct LineEnd {
    double place;
    uint32_t point;
    bool begins;
};

// As many as `begins` counts; below 0 it counts lines that end.
void addEnds(std::vector<LineEnd>& ends, double place, uint32_t point, int32_t begins) {
    for (int32_t i = 0; i < std::abs(begins); ++i) ends.push_back({place, point, begins > 0});
}

// Joins the points where lines begin with those where they end, in their order along the line.
void joinEnds(std::vector<LineEnd>& ends, std::vector<Edge>& edges) {
    std::sort(ends.begin(), ends.end(), [](const LineEnd& a, const LineEnd& b) {
        return std::pair(a.place, a.point) < std::pair(b.place, b.point);
    });
    size_t begin = 0, end = 0;
    while (true) {
        while (begin < ends.size() && !ends[begin].begins) ++begin;
        while (end < ends.size() && ends[end].begins) ++end;
        if (begin == ends.size() || end == ends.size()) return;
        edges.push_back({ends[begin++].point, ends[end++].point});
    }
}

// Edges for some of the numbers below a limit; most have none.
class EdgesByNumber {
public:
    explicit EdgesByNumber(size_t limit) : placeOf_(limit, none) {}

    std::vector<Edge>& at(uint32_t number) {
        if (placeOf_[number] == none) {
            placeOf_[number] = uint32_t(edges_.size());
            edges_.emplace_back();
        }
        return edges_[placeOf_[number]];
    }

    const std::vector<Edge>* find(uint32_t number) const {
        return placeOf_[number] == none ? nullptr : &edges_[placeOf_[number]];
    }

private:
    static constexpr uint32_t none = ~0u;
    std::vector<uint32_t> placeOf_;
    std::vector<std::vector<Edge>> edges_;
};

class Cutter {
public:
    Cutter(const CutOperand& p, const CutOperand& q, double tolerance,
           std::vector<Point3> crossingPoints)
        : operands_{&p, &q}, tolerance_(tolerance), firstPoints_{0, uint32_t(p.mesh.points.size())},
          firstNew_(uint32_t(p.mesh.points.size() + q.mesh.points.size())),
          newPoints_(std::move(crossingPoints)) {}

    // False when the operand is inside the other one more than once.
    bool cutByCrossing(const SurfaceCrossing& crossing, int operand);
    Result<void> cutByTree(SurfaceCrossing::Touch touch, int operand);
    void cutByCover(const Object& cover, int operand);
    void takeHome(const SurfaceCrossing& crossing); // what was moved so that nothing touches
    bool fill(); // false when what remains of a face is no polygon
    CutSurfaces result() const;

private:
    // The steps of cutByCrossing.
    std::optional<std::vector<int32_t>> findKeptPoints(const SurfaceCrossing& crossing,
                                                       int operand) const;
    EdgesByNumber cutEdges(const SurfaceCrossing& crossing, int operand,
                           const std::vector<int32_t>& kept) const;
    EdgesByNumber findCutLines(const SurfaceCrossing& crossing, int operand) const;
    void cutFaces(int operand, const std::vector<int32_t>& kept, const EdgesByNumber& partsOfEdge,
                  const EdgesByNumber& linesInFace);

    bool isCut(int operand) const;
    std::vector<bool> findPointsOfPiece(int operand) const;
    std::vector<uint8_t> findNeedlessPoints(int operand) const;
    std::vector<uint8_t> findUnreached(int operand) const;
    void appendPiece(int operand, const std::vector<uint8_t>& isLeftOut, CutSurfaces& cut,
                     std::vector<uint32_t>& pointAt) const;
    void copyUnreached(int operand, const std::vector<uint8_t>& isUnreached, CutSurfaces& cut,
                       const std::vector<uint32_t>& pointAt) const;

    const SolidMesh& mesh(int operand) const { return operands_[operand]->mesh; }
    bool keepsInside(int operand) const { return operands_[operand]->kept == KeptPart::inside; }

    Point3 placeOf(uint32_t point) const {
        if (point >= firstNew_) return newPoints_[point - firstNew_];
        const int operand = point < firstPoints_[1] ? 0 : 1;
        const SolidMesh& m = mesh(operand);
        return (isHome_ && !m.homes.empty() ? m.homes : m.points)[point - firstPoints_[operand]];
    }

    uint32_t joined(uint32_t point) const { return joined_.empty() ? point : joined_[point]; }

    Triangle joinedCornersOf(int operand, uint32_t face) const {
        Triangle corners = mesh(operand).faces[face];
        for (uint32_t& corner : corners) corner = joined(firstPoints_[operand] + corner);
        return corners;
    }

    // Of a whole face, which then may get more corners.
    void makeRemnant(int operand, uint32_t face) {
        const auto [a, b, c] = joinedCornersOf(operand, face);
        isWhole_[operand][face] = 0;
        remnants_.push_back({operand, face, {{a, b}, {b, c}, {c, a}}});
    }

    // How far corners may have come off their faces: joining moves them, and so does each round of
    // splits.
    double cornerSlack() const { return 16 * tolerance_; }

    void addOutline(const SolidPolygon& part, Remnant& remnant);
    void joinPoints();
    void dropNeedlessSplits();
    bool splitAtPoints();
    bool fillRemnants();

    std::array<const CutOperand*, 2> operands_;
    double tolerance_;
    // Points of p, of q, and of the cuts, in one series.
    std::array<uint32_t, 2> firstPoints_;
    uint32_t firstNew_;
    std::vector<Point3> newPoints_;
    bool isHome_ = false;
    bool isUncovered_ = false;     // by cutByCover
    std::vector<uint32_t> joined_; // the one that stands for each

    std::array<std::vector<uint8_t>, 2> isWhole_; // of each face
    std::vector<Remnant> remnants_;

    struct PieceFace {
        uint32_t source;
        Triangle corners;
    };
    std::array<std::vector<PieceFace>, 2> pieceFaces_; // what remains of faces that are not whole
};

bool Cutter::cutByCrossing(const SurfaceCrossing& crossing, int operand) {
    const auto kept = findKeptPoints(crossing, operand);
    if (!kept) return false;
    cutFaces(operand, *kept, cutEdges(crossing, operand, *kept), findCutLines(crossing, operand));
    return true;
}

// 1 for the points that remain, else 0. Nothing when the operand is inside the other one more than
// once.
std::optional<std::vector<int32_t>> Cutter::findKeptPoints(const SurfaceCrossing& crossing,
                                                           int operand) const {
    auto kept = operand == 0 ? crossing.depthsP() : crossing.depthsQ();
    if (!kept) return std::nullopt;
    for (uint32_t point = 0; point < mesh(operand).vertexAt.size(); ++point) {
        int32_t& depth = (*kept)[point];
        depth += mesh(1 - operand).isCavity;
        if (depth < 0 || depth > 1) return std::nullopt;
        if (!keepsInside(operand)) depth = 1 - depth;
    }
    return kept;
}

// What remains of each edge that is cut.
EdgesByNumber Cutter::cutEdges(const SurfaceCrossing& crossing, int operand,
                               const std::vector<int32_t>& kept) const {
    const std::vector<EdgeEntry>& edges = mesh(operand).edges.edges();
    std::vector<EdgeHit> hits = operand == 0 ? crossing.hitsP : crossing.hitsQ;
    std::sort(hits.begin(), hits.end(),
              [](const EdgeHit& a, const EdgeHit& b) { return a.edge < b.edge; });
    EdgesByNumber parts(edges.size());
    std::vector<LineEnd> ends;
    for (size_t i = 0; i < hits.size();) {
        const uint32_t number = hits[i].edge;
        const EdgeEntry& edge = edges[number];
        ends.clear();
        addEnds(ends, 0, firstPoints_[operand] + edge.a, kept[edge.a]);
        addEnds(ends, 1, firstPoints_[operand] + edge.b, -kept[edge.b]);
        for (; i < hits.size() && hits[i].edge == number; ++i)
            addEnds(ends, hits[i].place, firstNew_ + hits[i].point,
                    keepsInside(operand) ? hits[i].change : -hits[i].change);
        joinEnds(ends, parts.at(number));
    }
    return parts;
}

// The lines in which faces of the operand cross those of the other one.
EdgesByNumber Cutter::findCutLines(const SurfaceCrossing& crossing, int operand) const {
    std::vector<PairHit> hits = crossing.faceHits;
    const auto faceOf = [&](const PairHit& hit) { return operand == 0 ? hit.faceP : hit.faceQ; };
    const auto otherOf = [&](const PairHit& hit) { return operand == 0 ? hit.faceQ : hit.faceP; };
    std::sort(hits.begin(), hits.end(), [&](const PairHit& a, const PairHit& b) {
        return std::pair(faceOf(a), otherOf(a)) < std::pair(faceOf(b), otherOf(b));
    });
    EdgesByNumber lines(mesh(operand).faces.size());
    std::vector<LineEnd> ends;
    for (size_t i = 0; i < hits.size();) {
        const PairHit first = hits[i];
        const Point3 along =
            crossPoint3(mesh(0).normals[first.faceP], mesh(1).normals[first.faceQ]);
        ends.clear();
        for (; i < hits.size() && hits[i].faceP == first.faceP && hits[i].faceQ == first.faceQ;
             ++i) {
            const uint32_t point = firstNew_ + hits[i].point;
            addEnds(ends, dotPoint3(along, placeOf(point)), point,
                    (operand == 0) == keepsInside(operand) ? -hits[i].change : hits[i].change);
        }
        joinEnds(ends, lines.at(faceOf(first)));
    }
    return lines;
}

void Cutter::cutFaces(int operand, const std::vector<int32_t>& kept,
                      const EdgesByNumber& partsOfEdge, const EdgesByNumber& linesInFace) {
    const SolidMesh& m = mesh(operand);
    isWhole_[operand].assign(m.ownFaceCount(), 0);
    for (uint32_t face = 0; face < m.ownFaceCount(); ++face) {
        const Triangle& corners = m.faces[face];
        const std::vector<Edge>* lines = linesInFace.find(face);
        bool isCut = lines != nullptr;
        for (int k = 0; k < 3 && !isCut; ++k) isCut = partsOfEdge.find(m.edges.edgeOf(face, k));
        if (!isCut) {
            isWhole_[operand][face] = kept[corners[0]] > 0;
            continue;
        }
        Remnant remnant{operand, face, {}};
        for (int k = 0; k < 3; ++k) {
            const uint32_t number = m.edges.edgeOf(face, k);
            const uint32_t a = corners[k], b = corners[(k + 1) % 3];
            const std::vector<Edge>* parts = partsOfEdge.find(number);
            if (!parts) {
                if (kept[a] > 0)
                    remnant.edges.push_back({firstPoints_[operand] + a, firstPoints_[operand] + b});
                continue;
            }
            const bool forwards = m.edges.edges()[number].a == a;
            for (const Edge& edge : *parts)
                remnant.edges.push_back(forwards ? edge : Edge{edge[1], edge[0]});
        }
        if (lines) remnant.edges.insert(remnant.edges.end(), lines->begin(), lines->end());
        remnants_.push_back(std::move(remnant));
    }
}

// A polygon in a plane of the other mesh goes to the side to which it moves, or from which the
// plane moves away, as p grows or shrinks.
Result<void> Cutter::cutByTree(SurfaceCrossing::Touch touch, int operand) {
    const SolidMesh& m = mesh(operand);
    const auto built = buildHalfSpaces(mesh(1 - operand), m.box);
    if (!built) return refused(operands_[1 - operand]->name + " is open. " + built.reason());
    const SolidTree& tree = *built;
    const int32_t keptLeaf = keepsInside(operand) ? insideLeaf : outsideLeaf;
    const bool grows = touch == SurfaceCrossing::Touch::grows;

    struct Part {
        int32_t node;
        SolidPolygon polygon;
    };
    const auto isInFront = [&](uint32_t face, const SolidBspNode& node) {
        return operand == 0 ? grows == (dotPoint3(m.normals[face], node.normal) > 0) : !grows;
    };
    std::vector<Part> parts;
    isWhole_[operand].assign(m.ownFaceCount(), 0);
    for (uint32_t face = 0; face < m.ownFaceCount(); ++face) {
        const auto [a, b, c] = m.faces[face];
        Remnant remnant{operand, face, {}};
        const size_t pointsBefore = newPoints_.size();
        bool isWhole = true;
        parts.push_back({tree.empty() ? outsideLeaf : 0, {m.points[a], m.points[b], m.points[c]}});
        while (!parts.empty()) {
            Part part = std::move(parts.back());
            parts.pop_back();
            while (part.node >= 0) {
                const SolidBspNode& node = tree[part.node];
                const PolygonSide side = sideOfPolygon(part.polygon, node);
                if (side == PolygonSide::both) {
                    SplitPolygon split = splitPolygon(part.polygon, node);
                    parts.push_back({node.childA, std::move(split.front)});
                    part.polygon = std::move(split.back);
                }
                const bool goesToFront = side == PolygonSide::front ||
                                         (side == PolygonSide::inPlane && isInFront(face, node));
                part.node = goesToFront ? node.childA : node.childB;
            }
            if (part.node != keptLeaf) {
                isWhole = false;
                continue;
            }
            addOutline(part.polygon, remnant);
        }
        isWhole_[operand][face] = isWhole;
        if (isWhole)
            newPoints_.resize(pointsBefore);
        else if (!remnant.edges.empty())
            remnants_.push_back(std::move(remnant));
    }
    return {};
}

struct FlatPart {
    SolidPolygon corners;
    Point3 normal;

    bool isNear(const SolidPolygon& points, double slack) const { // to its plane
        return std::ranges::all_of(
            points, [&](Point3 p) { return std::abs(dotPoint3(normal, p - corners[0])) <= slack; });
    }
};

// Cuts the part out of convex polygons, where they lie in its plane. False when it takes nothing.
bool cutOut(const FlatPart& part, std::vector<SolidPolygon>& polygons, double tolerance,
            double slack) {
    const auto isBeside = [&](const SolidPolygon& polygon, const std::vector<SolidBspNode>& sides) {
        return std::ranges::any_of(sides, [&](const SolidBspNode& side) {
            return std::ranges::all_of(polygon,
                                       [&](Point3 p) { return side.heightOf(p) > -tolerance; });
        });
    };
    const std::vector<SolidBspNode> sides = sidesOf(part.corners, part.normal);
    std::vector<SolidPolygon> rest;
    bool isCut = false;
    for (SolidPolygon& polygon : polygons) {
        if (isBeside(polygon, sides) || isBeside(part.corners, sidesOf(polygon, part.normal))) {
            rest.push_back(std::move(polygon));
            continue;
        }
        const size_t restBefore = rest.size();
        SolidPolygon common = polygon;
        for (const SolidBspNode& side : sides) {
            // Through a corner when it passes that near: at a sharp one, the point beside it would
            // take its place.
            SplitPolygon split = splitPolygon(common, side, tolerance);
            if (!split.front.empty()) rest.push_back(std::move(split.front));
            common = std::move(split.back);
            if (common.empty()) break;
        }
        // Only there: a narrow face is askew by its corners' rounding, and far from it that counts.
        if (!common.empty() && part.isNear(common, slack)) {
            isCut = true;
            continue;
        }
        rest.resize(restBefore);
        rest.push_back(std::move(polygon));
    }
    polygons = std::move(rest);
    return isCut;
}

// Takes away what lies in one plane with faces of the cover that look the same way, and under them.
void Cutter::cutByCover(const Object& object, int operand) {
    const SolidMesh& m = mesh(operand);
    const double slack = cornerSlack();
    std::vector<FlatPart> cover;
    std::vector<Box3> boxes;
    for (const Face& face : object.faces) {
        std::array<Point3, 3> corners;
        Box3 box;
        for (int k = 0; k < 3; ++k) {
            corners[k] = operands_[operand]->frame.fromLocal(object.corner(face, k).localPosition);
            box.include(corners[k], 2 * tolerance_);
        }
        if (!box.touches(m.box)) continue;
        const Point3 area = crossPoint3(corners[2] - corners[0], corners[1] - corners[0]);
        cover.push_back(
            {{corners.begin(), corners.end()}, normalizePoint3(m.isFlipped ? area * -1 : area)});
        boxes.push_back(box);
    }
    std::vector<uint32_t> numbers(cover.size());
    std::iota(numbers.begin(), numbers.end(), 0u);
    const BoxTree tree(boxes, std::move(numbers));

    isUncovered_ = true;
    isWhole_[operand].assign(m.ownFaceCount(), 1);
    std::vector<SolidPolygon> parts;
    std::vector<uint32_t> near;
    for (uint32_t face = 0; face < m.ownFaceCount(); ++face) {
        near.clear();
        tree.visitTouching(m.boxes[face], [&](uint32_t i) { near.push_back(i); });
        if (near.empty()) continue;
        const auto [a, b, c] = m.faces[face];
        const FlatPart own{{m.points[a], m.points[b], m.points[c]}, m.normals[face]};
        const double longest = std::max({lengthPoint3(own.corners[1] - own.corners[0]),
                                         lengthPoint3(own.corners[2] - own.corners[1]),
                                         lengthPoint3(own.corners[0] - own.corners[2])});
        // A sliver has no normal that tells.
        const bool isSliver = lengthPoint3(m.areaOf(face)) <= 4 * tolerance_ * longest;
        parts.assign(1, own.corners);
        bool isCut = false;
        for (const uint32_t i : near) {
            constexpr double leastCosine = 0.99;
            const FlatPart& part = cover[i];
            const bool mayLieInPlane = isSliver ? part.isNear(own.corners, slack)
                                                : dotPoint3(own.normal, part.normal) >= leastCosine;
            if (mayLieInPlane) isCut = cutOut(part, parts, tolerance_, slack) || isCut;
        }
        isWhole_[operand][face] = !isCut;
        if (!isCut || parts.empty()) continue;
        Remnant remnant{operand, face, {}};
        for (const SolidPolygon& part : parts) addOutline(part, remnant);
        remnants_.push_back(std::move(remnant));
    }
}

void Cutter::addOutline(const SolidPolygon& part, Remnant& remnant) {
    const uint32_t first = firstNew_ + uint32_t(newPoints_.size());
    const uint32_t count = uint32_t(part.size());
    for (uint32_t i = 0; i < count; ++i)
        remnant.edges.push_back({first + i, first + (i + 1) % count});
    newPoints_.insert(newPoints_.end(), part.begin(), part.end());
}

void Cutter::takeHome(const SurfaceCrossing& crossing) {
    isHome_ = true;
    std::ranges::copy(crossing.pointsAtHome(), newPoints_.begin());
}

// Points of the cut that fall on each other or on a corner become one.
void Cutter::joinPoints() {
    if (newPoints_.empty()) return;
    std::vector<uint32_t> near;
    std::vector<bool> isNear(firstNew_);
    for (const Remnant& remnant : remnants_) {
        for (const uint32_t corner : mesh(remnant.operand).faces[remnant.face]) {
            const uint32_t point = firstPoints_[remnant.operand] + corner;
            if (!isNear[point]) near.push_back(point);
            isNear[point] = true;
        }
    }
    // Earlier cuts may have left corners just where this one makes some.
    for (int operand = 0; operand < 2 && isUncovered_; ++operand)
        for (uint32_t i = 0; i < mesh(operand).vertexAt.size(); ++i)
            if (const uint32_t point = firstPoints_[operand] + i;
                !isNear[point] && mesh(1 - operand).box.holds(placeOf(point)))
                near.push_back(point);
    std::sort(near.begin(), near.end());
    for (uint32_t i = 0; i < newPoints_.size(); ++i) near.push_back(firstNew_ + i);
    std::vector<Vec3> places;
    for (const uint32_t point : near) places.push_back(toVec3(placeOf(point)));
    const WeldMap weld = findWeld(places, float(2 * tolerance_), WeldRule::firstKept);
    joined_.resize(firstNew_ + newPoints_.size());
    std::iota(joined_.begin(), joined_.end(), 0u);
    for (uint32_t i = 0; i < weld.size(); ++i) joined_[near[i]] = near[weld[i]];
    for (Remnant& remnant : remnants_) {
        for (Edge& edge : remnant.edges) edge = {joined(edge[0]), joined(edge[1])};
        cancelOpposites(remnant.edges);
    }
}

bool Cutter::fill() {
    joinPoints();
    for (int round = 0; round < 8 && splitAtPoints(); ++round) {
    }
    if (isUncovered_) {
        dropNeedlessSplits();
        splitAtPoints();
    }
    return fillRemnants();
}

// Where a polygon was split along the whole line of a side, its neighbours know nothing of it.
void Cutter::dropNeedlessSplits() {
    std::vector<Point3> places(firstNew_ + newPoints_.size());
    StraightRuns runs;
    runs.reset(places.size());
    for (const Remnant& remnant : remnants_)
        for (const auto& [a, b] : remnant.edges) {
            runs.addEdge(a, b);
            places[a] = placeOf(a);
        }
    runs.dropPoints(places);
    for (uint32_t point = 0; point < firstNew_; ++point) runs.restore(point);
    std::vector<Edge> edges;
    for (Remnant& remnant : remnants_) {
        edges.clear();
        for (const auto& [a, b] : remnant.edges)
            if (!runs.isDropped(a)) edges.push_back({a, runs.endOfRun(a, b)});
        cancelOpposites(edges);
        remnant.edges = edges;
    }
}

// An edge on which another corner of its remnant lies gets a corner there, in all faces: otherwise
// slivers without width would remain between them.
bool Cutter::splitAtPoints() {
    std::unordered_map<uint64_t, std::vector<std::pair<double, uint32_t>>> splits;
    std::vector<bool> isEnd(firstNew_ + newPoints_.size());
    std::vector<std::pair<double, uint32_t>> corners;
    for (const Remnant& remnant : remnants_) {
        corners.clear();
        for (const Edge& edge : remnant.edges)
            for (const uint32_t end : edge) corners.push_back({placeOf(end).x, end});
        std::sort(corners.begin(), corners.end());
        corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
        if (corners.size() < 3) continue;
        for (const Edge& edge : remnant.edges) {
            const auto [low, high] = std::minmax(edge[0], edge[1]);
            const Point3 a = placeOf(low), along = placeOf(high) - a;
            const double squared = dotPoint3(along, along);
            const double start = std::min(a.x, a.x + along.x) - tolerance_;
            const double end = std::max(a.x, a.x + along.x) + tolerance_;
            auto corner = std::lower_bound(corners.begin(), corners.end(), std::pair(start, 0u));
            for (; corner != corners.end() && corner->first <= end; ++corner) {
                const uint32_t point = corner->second;
                if (point == low || point == high) continue;
                const Point3 there = placeOf(point) - a;
                const double place = dotPoint3(there, along) / squared;
                if (!(place > 0 && place < 1)) continue;
                if (lengthPoint3(there - along * place) >= 2 * tolerance_) continue;
                auto& split = splits[edgeKey(low, high)];
                const std::pair entry(place, point);
                if (std::find(split.begin(), split.end(), entry) == split.end())
                    split.push_back(entry);
                isEnd[low] = isEnd[high] = true;
            }
        }
    }
    if (splits.empty()) return false;
    for (auto& [key, split] : splits) std::sort(split.begin(), split.end());

    // Whole faces beside a split edge are no longer whole.
    for (int operand = 0; operand < 2; ++operand) {
        for (uint32_t face = 0; face < isWhole_[operand].size(); ++face) {
            if (!isWhole_[operand][face]) continue;
            const Triangle c = joinedCornersOf(operand, face);
            if (isEnd[c[0]] + isEnd[c[1]] + isEnd[c[2]] < 2) continue;
            if (!splits.contains(edgeKey(c[0], c[1])) && !splits.contains(edgeKey(c[1], c[2])) &&
                !splits.contains(edgeKey(c[2], c[0])))
                continue;
            makeRemnant(operand, face);
        }
    }
    std::vector<Edge> edges;
    for (Remnant& remnant : remnants_) {
        edges.clear();
        for (const Edge& edge : remnant.edges) {
            const auto split = splits.find(edgeKey(edge[0], edge[1]));
            if (split == splits.end()) {
                edges.push_back(edge);
                continue;
            }
            uint32_t last = std::min(edge[0], edge[1]);
            const size_t first = edges.size();
            for (const auto& [place, point] : split->second) {
                edges.push_back({last, point});
                last = point;
            }
            edges.push_back({last, std::max(edge[0], edge[1])});
            if (edge[0] > edge[1])
                for (size_t i = first; i < edges.size(); ++i) std::swap(edges[i][0], edges[i][1]);
        }
        cancelOpposites(edges);
        remnant.edges = edges;
    }
    return true;
}

bool Cutter::fillRemnants() {
    ConstrainedDelaunay delaunay;
    std::vector<uint32_t> points;
    std::vector<PlanePoint> places;
    std::vector<Edge> edges;
    std::vector<Triangle> triangles;
    for (const Remnant& remnant : remnants_) {
        if (remnant.edges.empty()) continue;
        points.clear();
        for (const Edge& edge : remnant.edges)
            points.insert(points.end(), edge.begin(), edge.end());
        std::sort(points.begin(), points.end());
        points.erase(std::unique(points.begin(), points.end()), points.end());
        const PlaneAxes axes(toVec3(mesh(remnant.operand).normals[remnant.face]));
        places.clear();
        for (const uint32_t point : points) places.push_back(axes.placeOf(placeOf(point)));
        const auto numberOf = [&](uint32_t point) {
            return uint32_t(std::lower_bound(points.begin(), points.end(), point) - points.begin());
        };
        edges.clear();
        for (const Edge& edge : remnant.edges)
            edges.push_back({numberOf(edge[0]), numberOf(edge[1])});
        triangles.clear();
        if (!fillFrayedOutline(delaunay, places, edges, cornerSlack(), triangles)) return false;
        for (Triangle& triangle : triangles) {
            for (uint32_t& corner : triangle) corner = points[corner];
            pieceFaces_[remnant.operand].push_back({remnant.face, triangle});
        }
    }
    return true;
}

// Where the meshes only touch, faces may have got new corners on their sides and lost nothing.
bool Cutter::isCut(int operand) const {
    const SolidMesh& m = mesh(operand);
    if (m.isPart) return true;
    const auto isOnSide = [&](uint32_t point, uint32_t face, int k) {
        const Point3 a = m.points[m.faces[face][k]], b = m.points[m.faces[face][(k + 1) % 3]];
        const Point3 off = crossPoint3(b - a, placeOf(point) - a);
        return lengthPoint3(off) <= cornerSlack() * lengthPoint3(b - a);
    };
    size_t uncut = std::ranges::count(isWhole_[operand], 1);
    for (const Remnant& remnant : remnants_) {
        if (remnant.operand != operand || remnant.edges.empty()) continue;
        uncut += std::ranges::all_of(remnant.edges, [&](const Edge& edge) {
            for (int k = 0; k < 3; ++k)
                if (isOnSide(edge[0], remnant.face, k) && isOnSide(edge[1], remnant.face, k))
                    return true;
            return false;
        });
    }
    return uncut < m.ownFaceCount();
}

std::vector<bool> Cutter::findPointsOfPiece(int operand) const {
    std::vector<bool> isUsed(firstNew_ + newPoints_.size());
    for (uint32_t face = 0; face < isWhole_[operand].size(); ++face)
        if (isWhole_[operand][face])
            for (const uint32_t corner : mesh(operand).faces[face])
                isUsed[joined(firstPoints_[operand] + corner)] = true;
    for (const PieceFace& face : pieceFaces_[operand])
        for (const uint32_t corner : face.corners) isUsed[corner] = true;
    return isUsed;
}

// Whether two faces lie in one plane and look the same way. `slack` counts the usual rounding.
bool areInOnePlane(const SolidMesh& m, uint32_t face, uint32_t other, double slack) {
    const Point3 normal = m.normals[face], origin = m.points[m.faces[face][0]];
    if (dotPoint3(normal, m.normals[other]) < 1 - slack * precisionEpsilons.distanceEpsilon)
        return false;
    return std::ranges::all_of(m.faces[other], [&](uint32_t corner) {
        const Point3 from = m.points[corner] - origin;
        return std::abs(dotPoint3(normal, from)) <=
               slack * (10 * precision.weldEpsilon + 1e-6 * lengthPoint3(from));
    });
}

// The points within flat parts, and those on a straight edge between two of them.
std::vector<uint8_t> Cutter::findNeedlessPoints(int operand) const {
    constexpr uint32_t none = ~0u;
    const SolidMesh& m = mesh(operand);
    const Object& object = operands_[operand]->object;
    // Where three planes meet is a corner. That settles most points at little cost.
    constexpr double leastSine = 1e-3;
    std::vector<std::array<uint32_t, 2>> planesAt(m.points.size(), {none, none});
    std::vector<uint8_t> isNeedless(m.points.size(), 1);
    for (uint32_t face = 0; face < m.ownFaceCount(); ++face) {
        for (const uint32_t point : m.faces[face]) {
            if (!isNeedless[point]) continue;
            auto& [first, second] = planesAt[point];
            if (first == none) {
                first = face;
                continue;
            }
            const Point3 edge =
                crossPoint3(m.normals[first], m.normals[second == none ? face : second]);
            const double least = leastSine * leastSine * dotPoint3(edge, edge);
            if (second != none) {
                const double off = dotPoint3(edge, m.normals[face]);
                isNeedless[point] = off * off <= least;
            } else if (least > std::pow(leastSine, 4)) {
                second = face;
            }
        }
    }
    StraightRuns runs;
    runs.reset(m.points.size());
    std::vector<bool> isOnEdge(m.points.size());
    for (uint32_t face = 0; face < m.ownFaceCount(); ++face) {
        const Triangle& corners = m.faces[face];
        if (std::ranges::none_of(corners, [&](uint32_t point) { return isNeedless[point]; }))
            continue;
        const Face& source = object.faces[m.sources[face]];
        for (int k = 0; k < 3; ++k) {
            const int32_t other = m.edges.faceAcross(face, k);
            if (other >= 0 && !m.isLid(other) && areInOnePlane(m, face, other, 1)) {
                const Face& beside = object.faces[m.sources[other]];
                if (hasSameMaterial(source, beside) &&
                    FaceMapping(object, source).isContinuedOn(object, beside))
                    continue;
            }
            const uint32_t a = corners[k], b = corners[(k + 1) % 3];
            runs.addEdge(a, b);
            isOnEdge[a] = isOnEdge[b] = true;
        }
    }
    runs.dropPoints(m.points, std::vector<bool>(m.points.size(), true));
    for (uint32_t point = 0; point < isNeedless.size(); ++point)
        if (isOnEdge[point] && !runs.isDropped(point)) isNeedless[point] = false;
    return isNeedless;
}

// The whole faces that keep clear of the other mesh, and of the flat regions that the cut changes.
// Flat parts with needless corners count as reached, for they are to be filled anew.
std::vector<uint8_t> Cutter::findUnreached(int operand) const {
    if (std::ranges::count(isWhole_[operand], 1) == 0) return isWhole_[operand];
    const SolidMesh& m = mesh(operand);
    const Box3& near = mesh(1 - operand).box;
    std::vector<uint8_t> isUnreached = isWhole_[operand];
    const std::vector<uint8_t> isNeedless = findNeedlessPoints(operand);
    std::vector<uint32_t> reached;
    for (uint32_t face = 0; face < isUnreached.size(); ++face) {
        if (!isUnreached[face]) continue;
        const bool isClear = !m.boxes[face].touches(near) &&
                             std::ranges::all_of(m.faces[face], [&](uint32_t corner) {
                                 const uint32_t point = firstPoints_[operand] + corner;
                                 return joined(point) == point && !isNeedless[corner];
                             });
        if (isClear) continue;
        isUnreached[face] = 0;
        reached.push_back(face);
    }
    for (const PieceFace& piece : pieceFaces_[operand]) reached.push_back(piece.source);
    const auto reach = [&](uint32_t face) {
        if (m.isLid(face) || !isUnreached[face]) return;
        isUnreached[face] = 0;
        reached.push_back(face);
    };
    while (!reached.empty()) {
        const uint32_t face = reached.back();
        reached.pop_back();
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = m.faces[face][k], b = m.faces[face][(k + 1) % 3];
            const auto beside = m.edges.facesWith(a, b), across = m.edges.facesWith(b, a);
            // Where blocks touch along an edge, nothing tells which two faces belong together.
            const bool isShared = beside.size() > 1 || across.size() > 1;
            for (const uint32_t other : across)
                if (isShared || areInOnePlane(m, face, other, 2)) reach(other);
            if (isShared)
                for (const uint32_t other : beside) reach(other);
        }
    }
    return isUnreached;
}

// Each flat part gets vertices of its own, as those have that are filled anew.
void Cutter::copyUnreached(int operand, const std::vector<uint8_t>& isUnreached, CutSurfaces& cut,
                           const std::vector<uint32_t>& pointAt) const {
    constexpr uint32_t none = ~0u;
    const Object& object = operands_[operand]->object;
    const SolidMesh& m = mesh(operand);
    const MeetingFrame& frame = operands_[operand]->frame;
    Object& piece = cut.unreached[operands_[operand]->tag];
    struct Copy {
        uint32_t vertex, face; // the first one that has it
        uint32_t older;        // copy of the same vertex
        Vec3 normal{};         // the sum of its faces
    };
    std::vector<Copy> copies;
    std::vector<uint32_t> latest(object.vertices.size(), none);
    copies.reserve(object.vertices.size());
    const auto copyFor = [&](uint32_t vertex, uint32_t face) {
        for (uint32_t copy = latest[vertex]; copy != none; copy = copies[copy].older)
            if (copies[copy].face == face || areInOnePlane(m, copies[copy].face, face, 1))
                return copy;
        copies.push_back({vertex, face, latest[vertex]});
        return latest[vertex] = uint32_t(copies.size() - 1);
    };
    piece.faces.reserve(std::ranges::count(isUnreached, 1) + 2 * cut.whole.faces.size());
    for (uint32_t face = 0; face < isUnreached.size(); ++face) {
        if (!isUnreached[face]) continue;
        const Face& source = object.faces[m.sources[face]];
        Face& result = piece.faces.emplace_back();
        const Vec3 normal = frame.directionToLocal(m.normals[face]);
        result.normal = m.isFlipped ? -normal : normal;
        for (int k = 0; k < 3; ++k) {
            const uint32_t copy = copyFor(source.indices[k], face);
            copies[copy].normal += result.normal;
            result.indices[k] = copy;
        }
        result.texture = source.texture;
        result.texture2 = source.texture2;
        result.lightmap = source.lightmap;
        result.selectMark = source.selectMark;

        for (int k = 0; k < 3; ++k) {
            const int32_t other = m.edges.faceAcross(face, k);
            if (other < 0 || m.isLid(other) || isUnreached[other]) continue;
            const uint32_t a = pointAt[firstPoints_[operand] + m.faces[face][k]];
            const uint32_t b = pointAt[firstPoints_[operand] + m.faces[face][(k + 1) % 3]];
            if (a == none || b == none) continue; // half-spaces have cut off what was there
            cut.borders[operands_[operand]->tag].push_back(m.isFlipped ? DirectedEdge{b, a}
                                                                       : DirectedEdge{a, b});
        }
    }
    piece.vertices.reserve(copies.size() + 2 * cut.whole.vertices.size());
    for (const Copy& copy : copies) {
        const Vertex& source = object.vertices[copy.vertex];
        Vertex& vertex = piece.vertices.emplace_back();
        vertex.localPosition = object.vertices[m.vertexAt[m.pointOf[copy.vertex]]].localPosition;
        vertex.normal = normalizeVec3(copy.normal);
        vertex.uv = source.uv;
        vertex.lightmapUv = source.lightmapUv;
    }
}

// `pointAt` numbers the points of the joined mesh.
void Cutter::appendPiece(int operand, const std::vector<uint8_t>& isLeftOut, CutSurfaces& cut,
                         std::vector<uint32_t>& pointAt) const {
    const Object& object = operands_[operand]->object;
    const SolidMesh& m = mesh(operand);
    const MeetingFrame& frame = operands_[operand]->frame;
    const MeetingFrame& sharedFrame = operands_[operands_[0]->tag == 0 ? 0 : 1]->frame;
    constexpr uint32_t none = ~0u;
    const uint32_t firstPoint = firstPoints_[operand];

    // Every vertex at a point gets the same place, that of the object's own corner if it has one.
    // But in the seam a corner gives way to the one with which it was joined.
    const std::vector<bool> isInSeam = findPointsOfPiece(1 - operand);
    const double rounding = 0.01 * tolerance_;
    std::vector<uint32_t> cornerAt(firstNew_ + newPoints_.size(), none);
    for (uint32_t i = 0; i < m.vertexAt.size(); ++i) {
        uint32_t& corner = cornerAt[joined(firstPoint + i)];
        if (corner == none) corner = m.vertexAt[i];
    }
    const auto appendVertex = [&](Vertex vertex, uint32_t point) {
        const Vertex* own = cornerAt[point] != none ? &object.vertices[cornerAt[point]] : nullptr;
        if (own && isInSeam[point] &&
            lengthPoint3(frame.fromLocal(own->localPosition) - placeOf(point)) > rounding)
            own = nullptr;
        cut.isNew.push_back(cornerAt[point] == none);
        cut.ownPlaces.push_back(own ? own->localPosition : frame.toLocal(placeOf(point)));
        vertex.localPosition = sharedFrame.toLocal(placeOf(point));
        const uint32_t number = cut.whole.vertexCount();
        if (pointAt[point] == none) {
            pointAt[point] = uint32_t(cut.mesh.vertexAt.size());
            cut.mesh.vertexAt.push_back(number);
        }
        cut.mesh.pointOf.push_back(pointAt[point]);
        cut.whole.vertices.push_back(vertex);
        return number;
    };
    std::vector<uint32_t> newIndex(object.vertices.size(), none);
    const auto keep = [&](uint32_t vertex) {
        if (newIndex[vertex] == none)
            newIndex[vertex] =
                appendVertex(object.vertices[vertex], joined(firstPoint + m.pointOf[vertex]));
        return newIndex[vertex];
    };

    const auto append = [&](uint32_t face, Triangle corners) {
        if (m.isFlipped) std::swap(corners[1], corners[2]);
        Triangle places;
        for (int k = 0; k < 3; ++k) places[k] = cut.mesh.pointOf[corners[k]];
        if (places[0] == places[1] || places[1] == places[2] || places[2] == places[0]) return;
        cut.mesh.sources.push_back(cut.whole.faceCount());
        cut.mesh.faces.push_back(places);
        Face& result = cut.whole.faces.emplace_back(object.faces[m.sources[face]]);
        result.indices = corners;
        result.tag = operands_[operand]->tag;
    };
    for (uint32_t face = 0; face < isWhole_[operand].size(); ++face) {
        if (!isWhole_[operand][face] || isLeftOut[face]) continue;
        Triangle corners = object.faces[m.sources[face]].indices;
        for (uint32_t& corner : corners) corner = keep(corner);
        if (m.isFlipped) std::swap(corners[1], corners[2]);
        append(face, corners);
    }
    for (size_t i = 0; i < pieceFaces_[operand].size();) {
        const uint32_t face = pieceFaces_[operand][i].source;
        const Face& source = object.faces[m.sources[face]];
        const FaceMapping mapping(object, source);
        std::unordered_map<uint32_t, uint32_t> vertexAt;
        for (const uint32_t vertex : source.indices)
            vertexAt[joined(firstPoint + m.pointOf[vertex])] = keep(vertex);
        for (; i < pieceFaces_[operand].size() && pieceFaces_[operand][i].source == face; ++i) {
            Triangle corners = pieceFaces_[operand][i].corners;
            for (uint32_t& corner : corners) {
                const auto [entry, isNew] = vertexAt.try_emplace(corner);
                if (isNew) {
                    const Vec3 place = frame.toLocal(placeOf(corner));
                    Vertex vertex;
                    vertex.uv = mapping.uvAt(place);
                    vertex.lightmapUv = mapping.lightmapUvAt(place);
                    entry->second = appendVertex(vertex, corner);
                }
                corner = entry->second;
            }
            append(face, corners);
        }
    }
}

CutSurfaces Cutter::result() const {
    CutSurfaces cut;
    const auto isKept = [&](int i) { return operands_[i]->kept != KeptPart::nothing; };
    std::array<std::vector<uint8_t>, 2> isUnreached;
    std::vector<uint32_t> pointAt(firstNew_ + newPoints_.size(), ~0u);
    for (int i = 0; i < 2; ++i) {
        cut.isCut[operands_[i]->tag] = isCut(i);
        if (!isKept(i)) continue;
        isUnreached[i] = findUnreached(i);
        appendPiece(i, isUnreached[i], cut, pointAt);
    }
    for (int i = 0; i < 2; ++i)
        if (isKept(i)) copyUnreached(i, isUnreached[i], cut, pointAt);
    return cut;
}

// Whether the crossing tells what of mesh `cut` is inside the other one. Lids are only a guess, so
// it does not where they are hit, or where they alone make a solid of the faces.
bool doesCrossingTell(const SurfaceCrossing& crossing, const SolidMesh& p, const SolidMesh& q,
                      int cut) {
    bool isHit = false;
    for (const PairHit& hit : crossing.faceHits) {
        const std::array isLid{p.isLid(hit.faceP), q.isLid(hit.faceQ)};
        if (isLid[cut]) continue;
        if (isLid[1 - cut]) return false;
        isHit = true;
    }
    return isHit || (cut == 0 ? q : p).enclosesSpace;
}

} // namespace

Result<CutSurfaces> cutSurfaces(const CutOperand& p, const CutOperand& q, const CutRules& rules) {
    const std::array operands{&p, &q};
    const double gap = 4 * rules.tolerance; // as between boxes that do not touch
    const SurfaceCrossing crossing(p.mesh, q.mesh, rules.touch, rules.touching, gap);
    if (crossing.points.size() > SurfaceCrossing::mostPoints) return refused(crossTooOften);
    Cutter cutter(p, q, rules.tolerance, crossing.points);
    for (int i = 0; i < 2; ++i) {
        if (operands[i]->kept == KeptPart::nothing) continue;
        if (doesCrossingTell(crossing, p.mesh, q.mesh, i) && cutter.cutByCrossing(crossing, i))
            continue;
        const CutOperand& other = *operands[1 - i];
        if (!other.mesh.hasLids()) return refused(other.name + " crosses itself.");
        if (const auto cut = cutter.cutByTree(rules.touch, i); !cut) return cut.refusal();
    }
    if (!p.mesh.homes.empty()) {
        Cutter atHome = cutter;
        atHome.takeHome(crossing);
        if (atHome.fill()) return atHome.result();
        // The two lie so close together that no corner may move back.
    }
    if (!cutter.fill()) return refused("The faces along the cut do not fit together.");
    return cutter.result();
}

Result<CutSurfaces> uncoverSurfaces(const std::array<CutOperand, 2>& operands,
                                    const std::array<const Object*, 2>& covers, double tolerance) {
    Cutter cutter(operands[0], operands[1], tolerance, {});
    for (const int i : {0, 1}) cutter.cutByCover(*covers[i], i);
    if (!cutter.fill()) return refused("The faces along the cut do not fit together.");
    return cutter.result();
}

Object facesWithin(const Box& box, const Object& mesh,
                   const std::function<Vec3(Vec3 corner)>& placeOf) {
    Object near;
    copyObjectState(mesh, near);
    for (Face face : mesh.faces) {
        const auto at = [&](int k) { return placeOf(mesh.corner(face, k).localPosition); };
        Box around{at(0), at(0)};
        around.include(at(1)), around.include(at(2));
        if (!around.touches(box)) continue;
        for (uint32_t& index : face.indices) {
            near.vertices.push_back(mesh.vertices[index]);
            index = near.vertexCount() - 1;
        }
        near.faces.push_back(face);
    }
    return near;
}

void appendMesh(const Object& source, Object& target) {
    const uint32_t first = target.vertexCount();
    const size_t firstFace = target.faces.size();
    target.vertices.insert(target.vertices.end(), source.vertices.begin(), source.vertices.end());
    target.faces.insert(target.faces.end(), source.faces.begin(), source.faces.end());
    for (Face& face : std::span(target.faces).subspan(firstFace))
        for (uint32_t& index : face.indices) index += first;
}

std::optional<Object> surfaceWithout(const Object& mesh, const Object& all, double tolerance) {
    const Object cover = facesWithin(boundingBox(mesh).grown(8 * float(tolerance)), all);
    if (mesh.faces.empty() || cover.faces.empty()) return copyWholeObject(mesh);
    const Object nothing;
    const MeetingFrame frame(nothing, {});
    const SolidMesh whole(mesh, frame, tolerance, Facing::unknown);
    const SolidMesh part(cover, frame, tolerance,
                         whole.isFlipped ? Facing::inwards : Facing::outwards);
    const auto both = uncoverSurfaces({CutOperand{"", mesh, whole, frame, KeptPart::outside, 0},
                                       {"", cover, part, frame, KeptPart::nothing, 1}},
                                      {&cover, &nothing}, tolerance);
    if (!both) return std::nullopt;
    Object rest = copyWholeObject(both->unreached[0]);
    rest.position = mesh.position;
    rest.rotation = mesh.rotation;
    appendMesh(both->whole, rest);
    return duplicateTaggedFaces(rest, 0); // without the vertices that no face has
}

std::optional<Object> surfaceWithout(const Object& mesh, const Object& cover) {
    return surfaceWithout(mesh, cover, roundingOf(mesh));
}

} // namespace korvane
