#include "core/prop.h"

namespace korvane {
namespace {

void setShape(Prop& prop, PropShapeType type, bool fullMesh) {
    prop.shapeType = type;
    prop.fullMesh = fullMesh;
    if (type != PropShapeType::mesh) prop.meshObject = nullptr;
}

} // namespace

void setPropShapeBox(Prop& prop) { setShape(prop, PropShapeType::box, false); }
void setPropShapeMesh(Prop& prop) { setShape(prop, PropShapeType::mesh, false); }
void setPropShapeFullMesh(Prop& prop) { setShape(prop, PropShapeType::mesh, true); }
void setPropShapeSphere(Prop& prop) { setShape(prop, PropShapeType::sphere, false); }

void resetPropMotion(Prop& prop) {
    prop.velocity = prop.angularVelocity = {};
    prop.subStepForce = prop.subStepTorque = {};
}

Quaternion spinQuaternion(Vec3 w, Quaternion q) {
    return multiplyQuaternion({0, w.x, w.y, w.z}, q);
}

Matrix4 getPropRotationMatrix(const Prop& prop) {
    Matrix4 matrix;
    applyQuaternionToMatrix4(matrix, prop.orientation);
    return matrix;
}

Matrix4 getPropWorldMatrix(const Prop& prop) {
    Matrix4 matrix = getPropRotationMatrix(prop);
    translateMatrix4(matrix, prop.position);
    return matrix;
}

} // namespace korvane
