// Finds the faces of an object near a place without a look at all the others. The tree stays in the
// space of the object; queries give the object's placement and are in world space. Several threads
// may query one tree.
#pragma once

#include <span>

#include "core/object.h"
#include "core/outline.h"

namespace korvane {

// A connected flat region of one texture, lightmap and tag.
struct FaceGroup {
    uint32_t id = 0;             // its number among the groups of the tree, from 1 on
    std::vector<uint32_t> faces; // in index order
    std::vector<Outline> outlines;
    // Of its first face:
    Vec3 normal;
    int32_t texture = 0;
    int32_t cell = -1; // of the lightmap, from 0 on
    uint32_t tag = 0;
};

struct FaceKdNode {
    int32_t axis = -1; // across which the node is split, -1 for a leaf
    Vec3 splitPoint;
    int32_t frontChild = -1, backChild = -1; // -1 nothing there
    std::vector<uint32_t> members; // of a leaf: faces, or groups by their place in `groups`
};

struct FaceKdTree {
    std::vector<FaceKdNode> nodes; // the first is the root; none without faces
    std::vector<FaceGroup> groups; // only when built with edges
};

// The deepest leaves are `maxDepth` splits below the root.
FaceKdTree buildFaceKdTree(const Object& object, int maxDepth);
FaceKdTree buildFaceKdTreeWithEdges(const Object& object, int maxDepth);

// Numbers in the order in which a query met them, each once. Kept by the caller, so that one query
// after the other needs no new memory.
class FoundNumbers {
public:
    void clear();
    void add(uint32_t number);

    const std::vector<uint32_t>& list() const { return list_; }

private:
    std::vector<uint32_t> list_;
    std::vector<bool> isFound_;
};

// The faces that may lie within the sphere.
void queryFaceKdTreeForBody(const FaceKdTree& tree, Vec3 centre, float radius,
                            const Matrix4& placement, FoundNumbers& faces);

// The faces, or the groups, that may lie in the region between the five points. The last one keeps
// what has been found before. The modeller needs none of the three: they are offered to programs
// built on the engine.
using QueryPoints = std::span<const Vec3, 5>;
void queryFaceKdTreeFaces(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                          FoundNumbers& faces);
void queryFaceKdTree(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                     FoundNumbers& groups);
void walkFaceKdTreeQuery(const FaceKdTree& tree, QueryPoints points, const Matrix4& placement,
                         FoundNumbers& groups);

} // namespace korvane
