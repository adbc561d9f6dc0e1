#include "physics/physic_body.h"

namespace korvane {
namespace {

InverseInertia inverseInertiaAbout(const PropTreeNode& box, Vec3 moments) {
    InverseInertia result;
    for (int k = 0; k < 3; ++k) {
        const Vec3 axis = box.axes[k], scaled = axis * moments[k];
        result.rows[0] += scaled * axis.x;
        result.rows[1] += scaled * axis.y;
        result.rows[2] += scaled * axis.z;
    }
    return result;
}

} // namespace

void placeBody(PhysicBody& body, float margin) {
    const Prop& prop = *body.prop;
    body.worldMatrix = getPropWorldMatrix(prop);
    body.box = placedBox(*prop.boundingTree, body.worldMatrix);
    body.worldInverseInertia = inverseInertiaAbout(body.box, prop.inverseInertia);
    body.bounds = prop.shapeType == PropShapeType::sphere
                      ? Box{prop.position, prop.position}.grown(prop.radius + margin)
                      : boundsOfBox(body.box, margin);
}

InverseInertia worldInverseInertiaOf(const Prop& prop, const Matrix4& rotation) {
    return inverseInertiaAbout(placedBox(*prop.boundingTree, rotation), prop.inverseInertia);
}

Quaternion turnedBy(Quaternion orientation, Vec3 angle) {
    const Quaternion turned = orientation + 0.5f * spinQuaternion(angle, orientation);
    return (1 / lengthQuaternion(turned)) * turned;
}

} // namespace korvane
