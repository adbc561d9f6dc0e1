#include "physics/physic_instance.h"

#include "core/edge_list.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/weld_map.h"
#include "physics/physic_body.h"

namespace korvane {
namespace {

void initInstance(PhysicInstance& instance, Object& object, FaceKdTree faceTree, float restitution,
                  float friction) {
    instance.object = &object;
    instance.localBox = boxAlongAxes(boundingBox(object));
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

Vec3 wayOfPoint(const PhysicInstance& instance, Vec3 point) {
    const Vec3 way = instance.position - instance.previousPosition;
    if (instance.rotation == instance.previousRotation) return way;
    const Matrix4& now = instance.matrix;
    const Vec3 local = transformDirectionMatrix4(point - Vec3{now(3, 0), now(3, 1), now(3, 2)},
                                                 setMatrix4Transposed(now));
    const auto turned = [&](Vec3 rotation) {
        Matrix4 turn;
        rotateMatrix4EulerDegrees(turn, rotation);
        return transformDirectionMatrix4(local, turn);
    };
    return way + turned(instance.rotation) - turned(instance.previousRotation);
}

void placeInstance(PhysicInstance& instance, const Matrix4& matrix) {
    instance.matrix = matrix;
    instance.bounds = boundsOfBox(placedBox(instance.localBox, matrix), 0);
}

void updateInstanceTransform(PhysicInstance& instance) {
    computeObjectWorldGeometry(*instance.object);
    placeInstance(instance, composePlacement(*instance.object).positions);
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
