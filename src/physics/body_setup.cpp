#include "physics/body_setup.h"

#include <algorithm>
#include <numeric>

#include "core/enclosure.h"
#include "core/matrix_builders.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/point3.h"
#include "modelling/solid_mesh.h"
#include "physics/env_physic.h"

namespace korvane {
namespace {

constexpr float massOfUnitCube = 10;

// Beyond these, inertia and its inverse are no floats.
constexpr float leastBodySize = 1e-5f, greatestBodySize = 1e7f;

bool hasUsableSize(const Object& object) {
    const auto isNear = [](const Vertex& vertex) {
        return lengthVec3(vertex.localPosition) < greatestBodySize;
    };
    if (object.faces.empty() || !std::ranges::all_of(object.vertices, isNear)) return false;
    const Vec3 first = object.corner(object.faces[0], 0).localPosition;
    return std::ranges::any_of(object.faces, [&](const Face& face) {
        return std::ranges::any_of(face.indices, [&](uint32_t vertex) {
            return lengthVec3(object.vertices[vertex].localPosition - first) > leastBodySize;
        });
    });
}

// A flat object would have no mass.
PropTreeNode thickened(PropTreeNode box) {
    constexpr float leastShare = 0.01f;
    const float least = leastShare * std::ranges::max(box.halfExtents);
    for (float& half : box.halfExtents) half = std::max(half, least);
    return box;
}

float volumeOf(const PropTreeNode& box) {
    return 8 * box.halfExtents[0] * box.halfExtents[1] * box.halfExtents[2];
}

PropTreeNode boxAround(const std::vector<Vec3>& points, const Matrix4& axes) {
    const Matrix4 toAxes = setMatrix4Transposed(axes);
    const Vec3 first = transformDirectionMatrix4(points[0], toAxes);
    Box box{first, first};
    for (const Vec3 point : points) box.include(transformDirectionMatrix4(point, toAxes));
    return placedBox(boxAlongAxes(box), axes);
}

// The diagonals of the faces tilt the principal axes of a plain brick, so the object's own axes
// hold unless the fit is clearly better.
PropTreeNode fittedBox(const Object& object) {
    constexpr float clearlySmaller = 0.95f;
    std::vector<Vec3> corners;
    for (const Face& face : object.faces)
        for (int k = 0; k < 3; ++k) corners.push_back(object.corner(face, k).localPosition);
    const PropTreeNode upright = boxAround(corners, {});
    const PropTreeNode fitted = boxAround(corners, principalAxes(corners));
    return volumeOf(thickened(fitted)) < clearlySmaller * volumeOf(thickened(upright)) ? fitted
                                                                                       : upright;
}

// Its mesh could pass a floor in one sub-step. A hoop of wire is thicker, and keeps its hole.
bool isFlat(const PropTreeNode& box) {
    constexpr float thinnestMesh = 0.004f;
    const float half = leastHalfExtent(box);
    return 2 * half < thinnestMesh && half < leastHalfExtent(thickened(box));
}

PropMesh copyCollisionMesh(const Object& object, const PropTreeNode& box) {
    PropMesh mesh{positionsOf(object), prepareCollisionMesh(object), {}, {}, leastHalfExtent(box)};
    const bool looksInwards = facesLookInwards(object);
    std::vector<Box3> boxes;
    for (const Face& face : object.faces) {
        auto [a, b, c] = face.indices;
        if (looksInwards) std::swap(b, c);
        mesh.faces.push_back(
            makePhysicFace(mesh.positions[a], mesh.positions[b], mesh.positions[c]));
        boxes.emplace_back();
        for (const Vec3 corner : mesh.faces.back().corners) boxes.back().include(toPoint3(corner));
    }
    std::vector<uint32_t> all(boxes.size());
    std::iota(all.begin(), all.end(), 0u);
    mesh.faceTree = BoxTree(boxes, std::move(all));
    return mesh;
}

void chooseShape(Prop& prop, PropKind kind) {
    switch (kind) {
    case propBox: return setPropShapeBox(prop);
    case propSphere: return setPropShapeSphere(prop);
    case propFullMesh: return setPropShapeFullMesh(prop);
    case propCylinderX:
    case propCylinderY:
    case propCylinderZ:
    case propMesh: return setPropShapeMesh(prop);
    }
}

// Of a solid ball, or of the solid box, which then also gives the radius.
void computePropInertia(Prop& prop) {
    if (prop.shapeType == PropShapeType::sphere) {
        const float inverse = 5 / (2 * prop.radius * prop.radius * prop.mass);
        prop.inverseInertia = {inverse, inverse, inverse};
        return;
    }
    const auto [x, y, z] = prop.boundingTree->halfExtents;
    prop.radius = lengthVec3({x, y, z}) + lengthVec3(prop.boundingTree->centre);
    prop.inverseInertia =
        Vec3{1 / (y * y + z * z), 1 / (x * x + z * z), 1 / (x * x + y * y)} * (3 / prop.mass);
}

} // namespace

Result<void> setUpProp(Object& object, PropKind kind) {
    Prop& prop = object.prop;
    if (EnvPhysic* env = environmentOf(prop)) removePropFromEnvPhysic(*env, prop);
    Prop fresh;
    fresh.shapeType = prop.shapeType;
    fresh.fullMesh = prop.fullMesh;
    prop = std::move(fresh);
    if (!hasFiniteLength(object.position) || !hasFiniteLength(object.rotation))
        return refused("The place of the object is no number.");
    prop.position = object.position;
    prop.orientation = eulerDegreesToQuaternion(object.rotation);
    prop.resting = 1;
    if (!hasUsableSize(object)) return refused("The object has no size that a body can have.");

    chooseShape(prop, kind);
    const PropTreeNode box = fittedBox(object);
    prop.boundingTree = std::make_unique<PropTreeNode>(thickened(box));
    if (prop.shapeType == PropShapeType::mesh && isFlat(box)) setPropShapeBox(prop);
    if (prop.shapeType == PropShapeType::mesh)
        prop.meshObject = std::make_shared<const PropMesh>(copyCollisionMesh(object, box));
    prop.radius = computeBoundingRadius(object);
    prop.mass = massOfUnitCube * std::sqrt(volumeOf(thickened(boxAlongAxes(boundingBox(object)))));
    computePropInertia(prop);
    return {};
}

void makePropStatic(Prop& prop) {
    prop.resting = 1;
    prop.restCountdown = 0;
}

void wakeProp(Prop& prop) {
    prop.resting = 0;
    prop.restCountdown = std::max(prop.restCountdown, subStepsOfWakeProp);
}

void pushProp(Prop& prop, Vec3 force, Vec3 point) {
    if (!hasFiniteLength(force) || !hasFiniteLength(point)) return;
    prop.resting = 0;
    prop.force = force;
    prop.forcePoint = point;
}

} // namespace korvane
