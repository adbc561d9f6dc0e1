#include "modelling/face_kd_tree.h"

#include <algorithm>
#include <numeric>

#include "core/boundary.h"
#include "core/box.h"
#include "core/face_walks.h"
#include "core/mesh_arrays.h"

namespace korvane {
namespace {

// A face or a group, as far as the splits need it.
struct Item : Box {
    std::array<double, 3> cornerSum{};
    size_t cornerCount = 0;
};

Item measure(const Object& object, std::span<const uint32_t> faces) {
    const Vec3 first = object.corner(object.faces[faces[0]], 0).localPosition;
    Item item{{first, first}};
    for (const uint32_t face : faces) {
        for (int k = 0; k < 3; ++k) {
            const Vec3 corner = object.corner(object.faces[face], k).localPosition;
            item.include(corner);
            for (int axis = 0; axis < 3; ++axis) item.cornerSum[axis] += corner[axis];
        }
    }
    item.cornerCount = 3 * faces.size();
    return item;
}

class TreeBuilder {
public:
    // Fewer items than `worthSplitting` stay together.
    TreeBuilder(std::vector<Item> items, size_t worthSplitting)
        : items_(std::move(items)), worthSplitting_(worthSplitting) {}

    std::vector<FaceKdNode> build(int maxDepth) {
        std::vector<uint32_t> all(items_.size());
        std::iota(all.begin(), all.end(), 0u);
        buildFaceKdTreeNodes(std::move(all), maxDepth, 0);
        return std::move(nodes_);
    }

private:
    int32_t buildFaceKdTreeNodes(std::vector<uint32_t> members, int depth, int axis) {
        if (members.empty()) return -1;
        if (members.size() < worthSplitting_ || depth <= 0) return addLeaf(std::move(members));
        const Vec3 centre = centreOf(members);
        const Vec3 extent = extentAbout(centre, members);
        const int nextAxis = (axis + 1) % 3;
        constexpr float narrow = 0.1f;
        if (extent[axis] < narrow) {
            if (extent.x < narrow && extent.y < narrow && extent.z < narrow)
                return addLeaf(std::move(members));
            return buildFaceKdTreeNodes(std::move(members), depth - 1, nextAxis);
        }

        std::vector<uint32_t> front, back;
        for (const uint32_t member : members) {
            if (items_[member].high[axis] > centre[axis]) front.push_back(member);
            if (!(items_[member].low[axis] > centre[axis])) back.push_back(member);
        }
        if (front.size() == members.size() && back.size() == members.size())
            return buildFaceKdTreeNodes(std::move(members), depth - 1, nextAxis);

        const int32_t node = int32_t(nodes_.size());
        nodes_.push_back({axis, centre, -1, -1, {}});
        const int32_t frontChild = buildFaceKdTreeNodes(std::move(front), depth - 1, nextAxis);
        const int32_t backChild = buildFaceKdTreeNodes(std::move(back), depth - 1, nextAxis);
        nodes_[node].frontChild = frontChild;
        nodes_[node].backChild = backChild;
        return node;
    }

    int32_t addLeaf(std::vector<uint32_t> members) {
        nodes_.emplace_back().members = std::move(members);
        return int32_t(nodes_.size()) - 1;
    }

    Vec3 centreOf(const std::vector<uint32_t>& members) const {
        std::array<double, 3> sum{};
        size_t count = 0;
        for (const uint32_t member : members) {
            for (int axis = 0; axis < 3; ++axis) sum[axis] += items_[member].cornerSum[axis];
            count += items_[member].cornerCount;
        }
        const double n = double(count);
        return {float(sum[0] / n), float(sum[1] / n), float(sum[2] / n)};
    }

    Vec3 extentAbout(Vec3 centre, const std::vector<uint32_t>& members) const {
        Vec3 extent;
        for (const uint32_t member : members)
            for (int axis = 0; axis < 3; ++axis)
                extent[axis] = std::max({extent[axis], items_[member].high[axis] - centre[axis],
                                         centre[axis] - items_[member].low[axis]});
        return extent;
    }

    std::vector<Item> items_;
    size_t worthSplitting_;
    std::vector<FaceKdNode> nodes_;
};

std::vector<FaceGroup> gatherGroups(const Object& object) {
    const std::vector<Triangle> triangles = trianglesOf(object);
    const std::vector<Vec3> positions = positionsOf(object);
    const FaceNeighbours neighbours = findFaceNeighbours(triangles);
    // The walk marks a copy: other threads may be using the object.
    Object marked;
    marked.faces = object.faces;
    for (Face& face : marked.faces) {
        face.savedTag = uint16_t(face.tag);
        face.tag = 0;
    }
    std::vector<FaceGroup> groups;
    for (uint32_t seed = 0; seed < object.faceCount(); ++seed) {
        if (marked.faces[seed].tag) continue;
        const Face& first = object.faces[seed];
        FaceGroup group;
        group.id = uint32_t(groups.size()) + 1;
        group.faces = tagSameMaterialFaces(marked, neighbours, seed, group.id);
        group.normal = first.normal;
        group.texture = first.texture;
        group.cell = int32_t(first.lightmapCell) - 1;
        group.tag = first.tag;
        std::vector<Triangle> region;
        for (const uint32_t face : group.faces) region.push_back(triangles[face]);
        group.outlines = traceOutlines(findBoundary(region).open);
        for (Outline& outline : group.outlines) cleanOutlineCollinear(outline, positions);
        groups.push_back(std::move(group));
    }
    return groups;
}

// Where a query reaches from a node, and which child comes first.
struct Reach {
    bool front, back, frontFirst;
};

template <class ReachAt, class Visit>
void walk(const FaceKdTree& tree, int32_t number, const Matrix4& placement, const ReachAt& reachAt,
          const Visit& visit) {
    while (number >= 0) {
        const FaceKdNode& node = tree.nodes[number];
        if (node.axis < 0) return visit(node);
        const Vec3 normal{placement(node.axis, 0), placement(node.axis, 1),
                          placement(node.axis, 2)};
        const Vec3 on = transformPointMatrix4(node.splitPoint, placement);
        const Reach reach = reachAt([&](Vec3 p) { return dotVec3(normal, p - on); });
        if (reach.front && reach.back)
            walk(tree, reach.frontFirst ? node.frontChild : node.backChild, placement, reachAt,
                 visit);
        const bool endsInFront = reach.front && !(reach.back && reach.frontFirst);
        number = endsInFront ? node.frontChild : node.backChild;
    }
}

void addFaces(const FaceKdTree& tree, const FaceKdNode& leaf, FoundNumbers& faces) {
    for (const uint32_t member : leaf.members) {
        if (tree.groups.empty())
            faces.add(member);
        else
            for (const uint32_t face : tree.groups[member].faces) faces.add(face);
    }
}

template <class Visit>
void walkBetween(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                 const Visit& visit) {
    const auto reachAt = [&](const auto& distanceOf) -> Reach {
        constexpr float touching = 1e-4f; // a region that ends on the plane reaches both sides
        const float first = distanceOf(points[0]);
        float low = first, high = first;
        for (const Vec3 point : points.subspan<1>()) {
            low = std::min(low, distanceOf(point));
            high = std::max(high, distanceOf(point));
        }
        return {high > -touching, low < touching, first >= 0};
    };
    walk(tree, tree.nodes.empty() ? -1 : 0, placement, reachAt, visit);
}

} // namespace

FaceKdTree buildFaceKdTree(const Object& object, int maxDepth) {
    std::vector<Item> items;
    items.reserve(object.faces.size());
    for (uint32_t face = 0; face < object.faceCount(); ++face)
        items.push_back(measure(object, {&face, 1}));
    return {TreeBuilder(std::move(items), 2).build(maxDepth), {}};
}

FaceKdTree buildFaceKdTreeWithEdges(const Object& object, int maxDepth) {
    std::vector<FaceGroup> groups = gatherGroups(object);
    std::vector<Item> items;
    for (const FaceGroup& group : groups) items.push_back(measure(object, group.faces));
    return {TreeBuilder(std::move(items), 3).build(maxDepth), std::move(groups)};
}

void FoundNumbers::clear() {
    for (const uint32_t number : list_) isFound_[number] = false;
    list_.clear();
}

void FoundNumbers::add(uint32_t number) {
    if (number >= isFound_.size()) isFound_.resize(size_t(number) + 1);
    if (isFound_[number]) return;
    isFound_[number] = true;
    list_.push_back(number);
}

void queryFaceKdTreeForBody(const FaceKdTree& tree, Vec3 centre, float radius,
                            const Matrix4& placement, FoundNumbers& faces) {
    faces.clear();
    const auto reachAt = [&](const auto& distanceOf) -> Reach {
        const float distance = distanceOf(centre);
        return {distance >= -radius, distance <= radius, true};
    };
    walk(tree, tree.nodes.empty() ? -1 : 0, placement, reachAt,
         [&](const FaceKdNode& leaf) { addFaces(tree, leaf, faces); });
}

void queryFaceKdTreeFaces(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                          FoundNumbers& faces) {
    faces.clear();
    walkBetween(tree, points, placement,
                [&](const FaceKdNode& leaf) { addFaces(tree, leaf, faces); });
}

void queryFaceKdTree(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                     FoundNumbers& groups) {
    groups.clear();
    walkFaceKdTreeQuery(tree, points, placement, groups);
}

void walkFaceKdTreeQuery(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                         FoundNumbers& groups) {
    if (tree.groups.empty()) return;
    walkBetween(tree, points, placement, [&](const FaceKdNode& leaf) {
        for (const uint32_t group : leaf.members) groups.add(group);
    });
}

} // namespace korvane
