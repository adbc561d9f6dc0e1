#include <gtest/gtest.h>

#include <cmath>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "modelling/mapping_projection.h"
#include "modelling/primitives.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

// The judge tries all directions.
Vec2 plainUv(const Object& object, const Face& face, int corner, float levelFrom) {
    const Placement placement = composePlacement(object);
    const Vec3 normal = transformDirectionMatrix4(face.normal, placement.normals);
    const Vec3 position = object.corner(face, corner).localPosition;
    const Vec3 world = transformPointMatrix4(position, placement.positions);
    if (std::abs(normal.y) > levelFrom) return Vec2{world.x, world.z} * 0.5f;
    float best = 0;
    Vec3 bestEye;
    for (int i = -32; i < 32; i += 2) {
        for (int j = 0; j < 128; j += 2) {
            const float a = float(i) * 3.1415927f / 64, b = float(j) * 3.1415927f / 64;
            const Vec3 eye{std::cos(a) * std::sin(b), std::sin(a), std::cos(a) * std::cos(b)};
            const float score = std::abs(dotVec3(normalizeVec3(-eye), normal));
            if (score > best + 1e-5f) best = score, bestEye = eye;
        }
    }
    const Vec3 seen = transformDirectionMatrix4(
        position, placement.normals * buildViewMatrix4(bestEye, -bestEye, 0));
    return Vec2{seen.x, seen.y} * 0.5f;
}

TEST(AutomaticMapping, EachFaceIsSeenFromItsBestDirectionWhateverItsNeighboursNeed) {
    for (const float levelFrom : {0.99f, 0.7f}) {
        Object object = *buildTorusMesh(4, 1.5f, 12);
        object.rotation = {20, 35, 70};
        object.position = {300, -7, 11};
        applyAutomaticMapping(object, {.levelFrom = levelFrom});
        for (const Face& face : object.faces)
            for (int k = 0; k < 3; ++k)
                ASSERT_LT(
                    lengthVec2(object.corner(face, k).uv - plainUv(object, face, k, levelFrom)),
                    1e-4f);
    }
}

TEST(AutomaticMapping, DoesNotTearTheTextureWithinAFlatSide) {
    for (const auto& made : {buildUvSphereMesh(4, 8), buildTorusMesh(4, 2, 16)}) {
        Object object = duplicateObject(*made);
        applyAutomaticMapping(object, {});
        // Both halves of a side name its diagonal.
        for (const Face& face : object.faces)
            for (const Face& other : object.faces) {
                if (&face == &other || dotVec3(face.normal, other.normal) < 0.99999f) continue;
                for (int i = 0; i < 9; ++i) {
                    const Vertex &a = object.corner(face, i / 3), &b = object.corner(other, i % 3);
                    if (a.localPosition != b.localPosition) continue;
                    EXPECT_LT(lengthVec2(a.uv - b.uv), 1e-3f);
                }
            }
    }
}

TEST(AutomaticMapping, LeavesTheFacesBesideTheSelectedOnesAsTheyWere) {
    const Object before = *buildUvSphereMesh(4, 8);
    Object object = duplicateObject(before);
    object.faces[40].group = 1;
    applyAutomaticMapping(object, {});
    for (uint32_t i = 0; i < object.faceCount(); ++i)
        for (int k = 0; k < 3; ++k)
            EXPECT_EQ(object.corner(object.faces[i], k).uv == before.corner(before.faces[i], k).uv,
                      i != 40);
    EXPECT_EQ(object.faces[40].group, 0);
}

TEST(MappingProjection, TakesTheNearSideOfAClosedSource) {
    Object source = buildTexturedBoxMesh(4, 2, 6);
    source.rotation = {10, 20, 30};
    Object target = duplicateObject(source);
    for (Vertex& vertex : target.vertices) vertex.uv = {9, 9};
    projectMappingOntoObject(target, source);
    for (uint32_t i = 0; i < source.vertexCount(); ++i)
        EXPECT_LT(lengthVec2(target.vertices[i].uv - source.vertices[i].uv), 1e-4f) << i;
}

TEST(MappingProjection, ReachesWhatLiesOverAFlatSourceAndNothingBeside) {
    Object source = *buildGridMesh(8, 8, 3);
    for (Vertex& vertex : source.vertices)
        vertex.uv = {vertex.localPosition.x, vertex.localPosition.z};
    Object target = *buildGridMesh(8, 8, 8);
    target.position = {2.5f, -3, 0};
    for (Vertex& vertex : target.vertices) vertex.uv = {99, 99};
    projectMappingOntoObject(target, source);
    for (const Vertex& vertex : target.vertices) {
        const Vec3 p = vertex.localPosition + target.position;
        EXPECT_LT(lengthVec2(vertex.uv - (p.x < 4 ? Vec2{p.x, p.z} : Vec2{99, 99})), 1e-4f);
    }
}

} // namespace
} // namespace korvane
