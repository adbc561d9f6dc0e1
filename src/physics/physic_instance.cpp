#include "physics/physic_instance.h"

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

} // namespace

void initEnvInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                     float friction) {
    initInstance(instance, object, buildFaceKdTree(object, depth), restitution, friction);
}

void updateInstanceTransform(PhysicInstance& instance) {
    computeObjectWorldGeometry(*instance.object);
    instance.matrix = composePlacement(*instance.object).positions;
}

std::vector<EdgeEntry> prepareCollisionMesh(const Object& object) {
    const WeldMap weld =
        findWeld(positionsOf(object), precisionEpsilons.weldEpsilon, WeldRule::lastKept);
    EdgeList known(object.faces.size() * 3 / 2);
    std::vector<EdgeEntry> edges;
    for (const Face& face : object.faces) {
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = weld[face.indices[k]], b = weld[face.indices[(k + 1) % 3]];
            const size_t knownBefore = known.edges().size();
            const EdgeEntry& edge = known.edges()[known.add(a, b)];
            if (edge.a == a && (a != b || known.edges().size() > knownBefore))
                edges.push_back({a, b});
        }
    }
    return edges;
}

void initLightingInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                          float friction) {
    initInstance(instance, object, buildFaceKdTreeWithEdges(object, depth), restitution, friction);
}

} // namespace korvane
