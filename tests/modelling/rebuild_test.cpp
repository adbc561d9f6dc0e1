// Rebuilding takes away needless faces and nothing else.
#include "modelling/rebuild.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/tessellation.h"
#include "modelling/primitives.h"
#include "modelling/purify.h"
#include "modelling/separate_regions.h"
#include "modelling/triangulation.h"
#include "solids.h"

using namespace korvane;

namespace {

Object grid() {
    Object object = *buildGridMesh(8, 8, 8);
    for (Vertex& vertex : object.vertices)
        vertex.uv = {vertex.localPosition.x, vertex.localPosition.z};
    computeObjectNormals(object);
    return object;
}

uint32_t vertexNear(const Object& object, Vec3 place) {
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        if (lengthVec3(object.vertices[i].localPosition - place) < 0.01f) return i;
    ADD_FAILURE();
    return 0;
}

} // namespace

TEST(Rebuild, MergesWhatLooksLikeOneFace) {
    struct Case {
        const char* what;
        std::function<void(Object&)> change;
        size_t faces;
    };
    for (const auto& [what, change, faces] : std::vector<Case>{
             {"an even floor", [](Object&) {}, 2},
             {"a floor of two textures",
              [](Object& floor) {
                  for (Face& face : floor.faces)
                      face.texture = floor.corner(face, 0).localPosition.x +
                                         floor.corner(face, 1).localPosition.x +
                                         floor.corner(face, 2).localPosition.x >
                                     0;
              },
              4},
             {"a jump in the texture",
              [](Object& floor) {
                  for (uint32_t i = 0; i < floor.faceCount(); ++i) {
                      Face& face = floor.faces[i];
                      if (i < floor.faceCount() / 2) continue;
                      for (uint32_t& index : face.indices) {
                          floor.vertices.push_back(floor.vertices[index]);
                          floor.vertices.back().uv.x += 0.5f;
                          index = floor.vertexCount() - 1;
                      }
                  }
              },
              4},
             {"a jump in the lightmap",
              [](Object& floor) {
                  for (Face& face : std::span(floor.faces).subspan(floor.faceCount() / 2)) {
                      for (uint32_t& index : face.indices) {
                          floor.vertices.push_back(floor.vertices[index]);
                          floor.vertices.back().lightmapUv.x += 1;
                          index = floor.vertexCount() - 1;
                      }
                  }
              },
              4},
             {"a low hill",
              [](Object& floor) {
                  floor.vertices[vertexNear(floor, {0, 0, 0})].localPosition.y -= 0.03f;
              },
              6 + 10}}) {
        Object floor = grid();
        change(floor);
        const Object result = optimizeObject(floor);
        EXPECT_EQ(result.faces.size(), faces) << what;
        EXPECT_NEAR(measuresOf(result).area, measuresOf(floor).area, 1e-4) << what;
        for (const Vertex& vertex : result.vertices)
            EXPECT_NEAR(std::remainder(vertex.uv.x - vertex.localPosition.x, 0.5f), 0, 1e-5)
                << what;
        EXPECT_EQ(optimizeObject(result).vertices.size(), result.vertices.size()) << what;
    }
}

// Other programs leave corners on one side of an edge only.
TEST(Rebuild, ClosesSeamsWhereOneSideLacksACorner) {
    Object cube = boxBetween({-1, -1, -1}, {1, 1, 1});
    cube.vertices.push_back(cube.vertices[0]);
    const uint32_t middle = cube.vertexCount() - 1;
    const auto [a, b, c] = cube.faces[0].indices;
    cube.vertices[middle].localPosition =
        (cube.vertices[a].localPosition + cube.vertices[b].localPosition) * 0.5f;
    cube.faces.push_back(cube.faces[0]);
    cube.faces.back().indices = {middle, b, c};
    cube.faces[0].indices = {a, middle, c};
    EXPECT_GT(joinedMeasures(cube).openEdges, 0u);
    const Object result = optimizeObject(cube);
    EXPECT_EQ(joinedMeasures(result).openEdges, 0u);
    EXPECT_EQ(result.faces.size(), 12u);
}

// So they come from booleans and from merging. Here one wall has a corner in the middle of its
// border, where a texture ends, and the next one has it too.
TEST(Rebuild, JoinsCornersThatDifferByTheirLastDigit) {
    Object cube = *tesselateObject(buildScriptBoxMesh(2, 2, 2));
    for (Face& face : cube.faces) {
        if (face.normal.x > 0.5f)
            for (const uint32_t index : face.indices)
                cube.vertices[index].localPosition.x = 0.9999999f;
        const float z = cube.corner(face, 0).localPosition.z +
                        cube.corner(face, 1).localPosition.z + cube.corner(face, 2).localPosition.z;
        if (face.normal.y > 0.5f && z > 0) face.texture = 1;
    }
    const Object result = rebuildObjectMesh(cube);
    EXPECT_EQ(joinedMeasures(result).openEdges, 0u);
    EXPECT_LT(result.faces.size(), 20u);
}

// The new corner lies on the sliver's edge too, which then leads back over itself.
TEST(Rebuild, ClosesSeamsBesideSlivers) {
    Object strip;
    for (const Vec3 place : {Vec3{0, 1.00003f, 0}, {2, 1.00001f, 0}, {3, 0.99999f, 0}, {1, 1, 0}})
        strip.vertices.emplace_back().localPosition = place;
    for (const Triangle& corners : {Triangle{0, 3, 1}, {3, 0, 2}})
        strip.faces.emplace_back().indices = corners;
    computeObjectNormals(strip);
    forgetFailedTriangulations();
    EXPECT_EQ(measuresOf(optimizeObject(strip)).openEdges, 4u);
    EXPECT_TRUE(failedTriangulationOutlines().empty());
}

TEST(Rebuild, KeepsRoundShapesAndTinyObjects) {
    const Object ball = *buildUvSphereMesh(1, 60);
    EXPECT_NEAR(measuresOf(optimizeObject(ball)).volume, measuresOf(ball).volume, 1e-6);
    Object speck = cubeMesh();
    for (Vertex& vertex : speck.vertices) vertex.localPosition *= 4e-6f;
    EXPECT_EQ(optimizeObject(speck).faces.size(), 12u);
}

// The shadow splitter marks lit and dark parts of a wall.
TEST(Rebuild, KeepsTagsApart) {
    Object floor = grid();
    for (uint32_t i = 0; i < floor.faceCount(); ++i)
        floor.faces[i].tag = i < 64 ? 0 : i < 96 ? 1 : 5;
    int regions = 0;
    const auto [result, failed] = rebuildObjectMeshPerTag(floor, 2, [&] { ++regions; });
    EXPECT_EQ(regions, 2);
    EXPECT_EQ(failed, 0u);
    ASSERT_EQ(result.faces.size(), 4u);
    EXPECT_EQ(result.faces[0].tag, 0u);
    EXPECT_EQ(result.faces[3].tag, 1u);
    EXPECT_NEAR(measuresOf(result).area, 48, 1e-4);
}

TEST(Rebuild, TellsOfARegionThatItCannotFill) {
    Object spiral; // a fan that goes round more than once and covers its own beginning
    spiral.vertices.emplace_back();
    for (uint32_t i = 0; i <= 8; ++i) {
        const float angle = float(i), radius = 2 + 0.1f * angle;
        spiral.vertices.emplace_back().localPosition = {radius * std::cos(angle), 0,
                                                        radius * std::sin(angle)};
        if (i > 0) spiral.faces.push_back({.indices = {0, i, i + 1}});
    }
    const RebuiltObject result = rebuildObjectMeshPerTag(spiral, 1);
    EXPECT_TRUE(result.triangulationFailed);
    EXPECT_EQ(result.object.faces.size(), spiral.faces.size());
}

TEST(SeparateRegions, GivesEachSideItsOwnVertices) {
    Object cube = cubeMesh();
    const Object result = separateCoplanarRegions(cube);
    EXPECT_EQ(result.vertices.size(), 24u);
    ASSERT_EQ(result.faces.size(), 12u);
    for (uint32_t i = 0; i < 12; ++i) EXPECT_EQ(result.faces[i].tag, i / 2 + 1);
}

TEST(Purify, CleansCoarserDetailWithTheFactor) {
    Object cube = boxBetween({-1, -1, -1}, {1, 1, 1});
    cube.name = "Crate";
    cube.text = "SHADOW:0\n";
    // A corner that an import has torn apart by a hair.
    cube.vertices.push_back(cube.vertices[0]);
    cube.vertices.back().localPosition.x += 5e-5f;
    cube.faces[0].indices[0] = cube.vertexCount() - 1;
    EXPECT_GT(joinedMeasures(cube, 1).openEdges, 0u);
    const auto result = purifyObject(cube, 7);
    ASSERT_TRUE(result.ok());
    const Measures measures = joinedMeasures(*result, 1);
    EXPECT_EQ(measures.openEdges, 0u);
    EXPECT_NEAR(measures.volume, -8, 1e-3);
    EXPECT_EQ(result->name, "Crate");
    EXPECT_EQ(result->text, "SHADOW:0\n");

    EXPECT_EQ(purifyObject(cube, 1e6f)->faces.size(), 12u) << "nothing vanishes";
    EXPECT_FALSE(purifyObject(cube, 0));
    cube.morphFrames.push_back({"", std::vector<MorphVertex>(cube.vertices.size())});
    EXPECT_FALSE(purifyObject(cube, 7));
}
