#include "core/prop.h"

#include <gtest/gtest.h>

using namespace korvane;

TEST(Prop, StandsStillInTheWorldUntilItIsSetUp) {
    Prop prop;
    EXPECT_EQ(getPropWorldMatrix(prop), Matrix4());
    prop.position = {1, 2, 3};
    prop.orientation = eulerDegreesToQuaternion({0, 0, 90});
    const Vec3 p = transformPointMatrix4({1, 0, 0}, getPropWorldMatrix(prop));
    EXPECT_NEAR(p.x, 1, 1e-6);
    EXPECT_NEAR(p.y, 1, 1e-6);
    EXPECT_EQ(transformPointMatrix4({}, getPropRotationMatrix(prop)), Vec3());
}

TEST(Prop, OnlyMeshShapesKeepTheirMesh) {
    const std::shared_ptr<const PropMesh> mesh(std::shared_ptr<void>(),
                                               reinterpret_cast<PropMesh*>(8)); // never followed
    for (const auto& [choose, type, fullMesh, keeps] :
         {std::tuple(&setPropShapeBox, PropShapeType::box, 0, false),
          {&setPropShapeSphere, PropShapeType::sphere, 0, false},
          {&setPropShapeMesh, PropShapeType::mesh, 0, true},
          {&setPropShapeFullMesh, PropShapeType::mesh, 1, true}}) {
        Prop prop;
        prop.meshObject = mesh;
        choose(prop);
        EXPECT_EQ(prop.shapeType, type);
        EXPECT_EQ(prop.fullMesh, fullMesh);
        EXPECT_EQ(prop.meshObject == mesh, keeps);
    }
}

TEST(Prop, SpinsAboutTheAxesOfTheWorld) {
    // A body that lies on its side and spins about the vertical axis of the world.
    Quaternion q = eulerDegreesToQuaternion({90, 0, 0});
    const Quaternion start = q;
    const Vec3 spin{0, 2, 0};
    const int steps = 20000;
    for (int i = 0; i < steps; ++i) q = q + (0.5f / steps) * spinQuaternion(spin, q);
    const Quaternion expected =
        multiplyQuaternion(quaternionFromAxisAngle({0, 1, 0}, lengthVec3(spin)), start);
    EXPECT_NEAR(q.w, expected.w, 1e-3);
    EXPECT_NEAR(q.x, expected.x, 1e-3);
    EXPECT_NEAR(q.y, expected.y, 1e-3);
    EXPECT_NEAR(q.z, expected.z, 1e-3);
}
