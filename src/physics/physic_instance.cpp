#include "physics/physic_instance.h"

#include <algorithm>

#include "core/edge_list.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/weld_map.h"

namespace korvane {
namespace {

void initInstance(PhysicInstance& instance, Object& object, FaceKdTree faceTree, float restitution,
                  float friction) {
    instance.object = &object;
    instance.faceTree = std::move(faceTree);
    instance.restitution = restitution;
    instance.friction = friction;
    updateInstanceTransform(instance);
}

float radiusAboutCentroid(const Object& object, const Face& face) {
    const Vec3 a = object.corner(face, 0).localPosition;
    const Vec3 b = object.corner(face, 1).localPosition;
    const Vec3 c = object.corner(face, 2).localPosition;
    const Vec3 middle = (a + b + c) * (1.0f / 3);
    return std::max({lengthVec3(a - middle), lengthVec3(b - middle), lengthVec3(c - middle)});
}

} // namespace

void initEnvInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                     float friction) {
    initInstance(instance, object, buildFaceKdTree(object, depth), restitution, friction);
}

void initLightingInstance(PhysicInstance& instance, Object& object, float restitution,
                          float friction, int depth) {
    initInstance(instance, object, buildFaceKdTreeWithEdges(object, depth), restitution, friction);
}

void updateInstanceTransform(PhysicInstance& instance) {
    computeObjectWorldGeometry(*instance.object);
    instance.matrix = composePlacement(*instance.object).positions;
}

void prepareCollisionMesh(Object& object) {
    const WeldMap weld =
        findWeld(positionsOf(object), precisionEpsilons.weldEpsilon, WeldRule::lastKept);
    EdgeList known(object.faces.size() * 3 / 2);
    object.collisionEdges = {};
    for (Face& face : object.faces) {
        face.collisionRadius = radiusAboutCentroid(object, face);
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = weld[face.indices[k]], b = weld[face.indices[(k + 1) % 3]];
            const size_t knownBefore = known.edges().size();
            const EdgeEntry& edge = known.edges()[known.add(a, b)];
            // The face that brings an edge first owns it, and so do others with its direction.
            const bool owns = edge.a == a;
            face.neighbours[k] = owns;
            if (owns && (a != b || known.edges().size() > knownBefore))
                object.collisionEdges.open.push_back({a, b});
        }
    }
}

} // namespace korvane
