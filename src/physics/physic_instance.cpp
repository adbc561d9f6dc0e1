#include "physics/physic_instance.h"

#include "core/edge_list.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/weld_map.h"

namespace korvane {

void initEnvInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                     float friction) {
    instance.object = &object;
    instance.faceTree = buildFaceKdTree(object, depth);
    instance.restitution = restitution;
    instance.friction = friction;
    updateInstanceTransform(instance);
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

} // namespace korvane
