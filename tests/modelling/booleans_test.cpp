// Level makers cut doors into walls, one after the other: nothing may tear, and every face keeps
// its texture.
#include "modelling/booleans.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <random>

#include "core/flip.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "core/solid.h"
#include "core/tessellation.h"
#include "modelling/combination.h"
#include "modelling/following_solids.h"
#include "modelling/primitives.h"
#include "modelling/rebuild.h"
#include "modelling/surface_pieces.h"
#include "solids.h"

using namespace korvane;

namespace {

constexpr auto add = BooleanOperation::add, subtract = BooleanOperation::subtract,
               split = BooleanOperation::split;

// The volume that the result encloses, positive when it looks inwards like its operands.
double volumeOf(const BooleanPieces& pieces) { return -joinedMeasures(wholeOf(pieces)).volume; }

Object painted(Object object, int16_t texture, uint32_t attribute = 0) {
    setAllFacesTexture(object, texture);
    object.attribute = attribute;
    return object;
}

// Adds it to the rooms. One that is used up has no faces.
void joinWithAll(Object room, std::vector<Object>& rooms) {
    for (Object& other : rooms) {
        if (room.faces.empty() || other.faces.empty()) continue;
        auto pieces = csgBooleanObjects(room, other, add);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        room = pieces->a ? std::move(*pieces->a) : Object();
        other = pieces->b ? std::move(*pieces->b) : Object();
    }
    rooms.push_back(std::move(room));
}

} // namespace

TEST(Booleans, CombineRoomsAndBodies) {
    const auto a = [](uint32_t kind) { return painted(boxBetween({0, 0, 0}, {2, 2, 2}), 1, kind); };
    const auto b = [](uint32_t kind) { return painted(boxBetween({1, 0, 0}, {4, 2, 2}), 2, kind); };
    struct Case {
        uint32_t kindA, kindB;
        BooleanOperation operation;
        double volume; // a is 8, b 12, together they are 16
    };
    for (const auto& [kindA, kindB, operation, volume] : std::vector<Case>{
             {0, 0, add, 16}, {1, 1, add, 16}, {0, 0, subtract, 4}, {1, 2, subtract, 8}}) {
        const auto pieces = csgBooleanObjects(a(kindA), b(kindB), operation);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        EXPECT_EQ(joinedMeasures(wholeOf(*pieces)).openEdges, 0u);
        EXPECT_NEAR(volumeOf(*pieces), volume, 1e-4);
    }
    // Of a room and a body, the body's faces are drawn from the back: the pieces look the same way
    // as before, and together they enclose b without a, or a without b.
    for (const auto& [operation, outer, inner] :
         {std::tuple(add, 1.0, 0.0), std::tuple(subtract, 0.0, 1.0)}) {
        auto pieces = csgBooleanObjects(a(0), b(1), operation);
        ASSERT_TRUE(pieces.ok());
        flipObjectFaces(operation == add ? *pieces->a : *pieces->b, true);
        EXPECT_NEAR(volumeOf(*pieces), outer * 8 + inner * 4, 1e-4);
    }
}

TEST(Booleans, ThePiecesOfACutFitWhicheverWayTheOperandsLooked) {
    for (const bool isBodyTurned : {false, true})
        for (const bool isToolTurned : {false, true}) {
            Object body = buildTexturedBoxMesh(4, 4, 4), tool = buildTexturedBoxMesh(2, 2, 2);
            tool.position = {2, 1.5f, 0.5f};
            if (isBodyTurned) flipObjectFaces(body, true);
            if (isToolTurned) flipObjectFaces(tool, true);
            const auto pieces = csgBooleanObjects(body, tool, BooleanOperation::subtract);
            ASSERT_TRUE(pieces);
            EXPECT_EQ(joinedMeasures(wholeOf(*pieces)).openEdges, 0u)
                << isBodyTurned << isToolTurned;
        }
}

// Boxes on a grid share planes, edges and corners in every way that there is.
TEST(Booleans, StayClosedWhereFacesTouch) {
    std::mt19937 random(7);
    const auto randomBox = [&] {
        Vec3 low, high;
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = float(random() % 4);
            high[axis] = low[axis] + 1 + float(random() % 3);
        }
        return std::pair(low, high);
    };
    for (int i = 0; i < 1500; ++i) {
        const auto [lowA, highA] = randomBox();
        const auto [lowB, highB] = randomBox();
        double a = 1, b = 1, common = 1;
        for (int axis = 0; axis < 3; ++axis) {
            a *= highA[axis] - lowA[axis];
            b *= highB[axis] - lowB[axis];
            common *= std::max(0.0f, std::min(highA[axis], highB[axis]) -
                                         std::max(lowA[axis], lowB[axis]));
        }
        // Placed and turned together, far from the origin: their walls no longer agree to the bit.
        Object objectA = boxBetween(lowA - Vec3{1, 1, 1}, highA - Vec3{1, 1, 1});
        Object objectB = boxBetween(lowB, highB);
        objectA.rotation = objectB.rotation = {float(random() % 360), 30.0f * float(i % 3), 0};
        const Matrix4 turned = composePlacement(objectA).normals;
        objectB.position = {float(i % 5) * 33.3f, 0, -100};
        objectA.position = objectB.position + transformDirectionMatrix4({1, 1, 1}, turned);

        const bool joins = i % 2;
        const auto pieces = csgBooleanObjects(objectA, objectB, joins ? add : subtract);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        const Measures measures = joinedMeasures(wholeOf(*pieces), 15);
        ASSERT_EQ(measures.openEdges, 0u) << "pair " << i;
        ASSERT_NEAR(-measures.volume, joins ? a + b - common : a - common, 0.02) << "pair " << i;
    }
}

// Of the box, only a strip remains along the ridge of the pipe, which is too narrow to be kept.
TEST(Booleans, StayClosedWhereAnEdgeGrazesARidge) {
    Object pipe = *buildHalfPipeMesh(1, 1.5f, 2, 20), box = buildTexturedBoxMesh(4, 3, 4);
    pipe.position = {34.4109879f, -0.125303775f, -1};
    box.position = {32.1890106f, 0.125303775f, 1};
    pipe.rotation = box.rotation = {0, 90, 33};
    const auto pieces = csgBooleanObjects(pipe, box, subtract);
    ASSERT_TRUE(pieces) << pieces.reason();
    EXPECT_EQ(joinedMeasures(wholeOf(*pieces)).openEdges, 0u);
}

// There, rounding bends a joint that stands upright while the two are cut.
TEST(Booleans, KeepTheirVolumeFarAwayHoweverTheyAreTurned) {
    const struct {
        Vec3 home, lowA, highA, lowB, highB;
        double volume;
    } cases[] = {{{1266, 0, 318}, {1, 1, 3}, {4, 5, 4}, {2, 3, 0}, {3, 7, 3}, 24},
                 {{1576, 0, 624}, {0, 3, 3}, {2, 5, 5}, {2, 3, 3}, {4, 6, 6}, 26}};
    for (const auto& [home, lowA, highA, lowB, highB, volume] : cases)
        for (int degrees = 0; degrees < 360; ++degrees) {
            Object a = boxBetween({}, highA - lowA), b = boxBetween({}, highB - lowB);
            a.rotation = b.rotation = {float(degrees), 0, 0};
            const Matrix4 turned = composePlacement(a).normals;
            a.position = home + transformDirectionMatrix4(lowA, turned);
            b.position = home + transformDirectionMatrix4(lowB, turned);
            auto pieces = csgBooleanObjects(a, b, add);
            ASSERT_TRUE(pieces.ok()) << pieces.reason();
            for (auto* piece : {&pieces->a, &pieces->b}) (*piece)->position -= home;
            EXPECT_NEAR(-joinedMeasures(wholeOf(*pieces), 60).volume, volume, 0.05) << degrees;
        }
}

// Far away, the edges of a piece no longer lie quite where those of its solid do.
TEST(Booleans, APieceKeepsItsFloorFarAway) {
    const auto boxAt = [](Vec3 low, Vec3 size) {
        Object box = boxBetween({}, size);
        box.rotation = {227, 0, 0};
        box.position =
            Vec3{550, 0, 1906} + transformDirectionMatrix4(low, composePlacement(box).normals);
        return box;
    };
    Object hall = boxAt({2, 0, 1}, {5, 5, 3});
    for (const Object& other : {boxAt({2, 0, 0}, {4, 1, 3}), boxAt({1, 0, 2}, {3, 3, 5})}) {
        auto pieces = csgBooleanObjects(hall, other, add);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        hall = std::move(*pieces->a);
    }
    EXPECT_NEAR(measuresOf(hall).area, 110 - 4 - 2 * 6, 0.01); // less three openings in its walls
}

TEST(Booleans, StayClosedThroughTwentyCuts) {
    std::mt19937 random(3);
    const auto within = [&](float low, float high) {
        return low + (high - low) * float(random() % 10001) / 10000;
    };
    for (int chain = 0; chain < 6; ++chain) {
        Object body = boxBetween({-3, -3, -3}, {3, 3, 3});
        for (int step = 0; step < 20; ++step) {
            Object tool = step % 3 == 0   ? boxBetween({-1, -0.5f, -1}, {1, 0.5f, 1})
                          : step % 3 == 1 ? *buildUvSphereMesh(within(0.4f, 1.5f), 12)
                                          : *buildTorusMesh(1.5f, 0.4f, 12);
            tool.position = {within(-3, 3), within(-3, 3), within(-3, 3)};
            if (step % 2) tool.rotation = {within(0, 360), within(0, 360), within(0, 360)};
            const double toolVolume = -joinedMeasures(tool).volume;
            const auto without = csgBooleanObjects(body, tool, subtract);
            const auto with = csgBooleanObjects(body, tool, add);
            ASSERT_TRUE(without.ok() && with.ok()) << without.reason() << with.reason();
            ASSERT_EQ(joinedMeasures(wholeOf(*without)).openEdges, 0u) << chain << ", " << step;
            ASSERT_EQ(joinedMeasures(wholeOf(*with)).openEdges, 0u) << chain << ", " << step;
            ASSERT_NEAR(volumeOf(*with) - volumeOf(*without), toolVolume, 1e-3 * toolVolume);
            body = optimizeObject(wholeOf(step % 4 ? *without : *with));
        }
    }
}

// Against a model of unit blocks, which knows volume and surface exactly: no wall without thickness
// may remain where the body touches the tool or itself.
TEST(Booleans, BuildWhatBlocksWouldBuild) {
    constexpr int side = 6;
    for (uint32_t chain = 0; chain < 15; ++chain) {
        std::mt19937 random(chain);
        bool blocks[side + 2][side + 2][side + 2]{};
        const auto fill = [&](Vec3 low, Vec3 high, bool solid) {
            for (int x = int(low.x); x < int(high.x); ++x)
                for (int y = int(low.y); y < int(high.y); ++y)
                    for (int z = int(low.z); z < int(high.z); ++z)
                        blocks[x + 1][y + 1][z + 1] = solid;
        };
        fill({1, 1, 1}, {5, 5, 5}, true);
        Object body = boxBetween({1, 1, 1}, {5, 5, 5});
        for (int step = 0; step < 20; ++step) {
            Vec3 low, high;
            for (int axis = 0; axis < 3; ++axis) {
                low[axis] = float(random() % side);
                high[axis] = std::min(float(side), low[axis] + 1 + float(random() % 3));
            }
            const bool joins = random() % 2;
            fill(low, high, joins);
            const auto pieces =
                csgBooleanObjects(body, boxBetween(low, high), joins ? add : subtract);
            ASSERT_TRUE(pieces.ok()) << pieces.reason();
            body = optimizeObject(wholeOf(*pieces));
            double volume = 0, area = 0;
            for (int x = 0; x <= side; ++x)
                for (int y = 0; y <= side; ++y)
                    for (int z = 0; z <= side; ++z) {
                        const bool here = blocks[x][y][z];
                        volume += here;
                        area += (here != blocks[x + 1][y][z]) + (here != blocks[x][y + 1][z]) +
                                (here != blocks[x][y][z + 1]);
                    }
            const Measures measures = joinedMeasures(body, 1);
            ASSERT_EQ(measures.openEdges, 0u) << chain << ", " << step;
            ASSERT_NEAR(-measures.volume, volume, 1e-3) << chain << ", " << step;
            ASSERT_NEAR(measures.area, area, 1e-3) << chain << ", " << step;
        }
    }
}

TEST(Booleans, KeepTexturesAndTheirPlace) {
    Object wall = painted(boxBetween({0, 0, 0}, {4, 3, 1}), 1);
    for (Vertex& vertex : wall.vertices)
        vertex.uv = {vertex.localPosition.x + vertex.localPosition.z, vertex.localPosition.y};
    wall.name = "Wall";
    const Object door = painted(boxBetween({1, 0, -1}, {2, 2, 2}), 7);
    const auto pieces = csgBooleanObjects(wall, door, subtract);
    ASSERT_TRUE(pieces.ok());
    EXPECT_EQ(pieces->a->name, "Wall");
    for (const Face& face : pieces->a->faces) EXPECT_EQ(face.texture, 1);
    for (const Face& face : pieces->b->faces) EXPECT_EQ(face.texture, 7);
    EXPECT_EQ(pieces->b->faces.size(), 6u) << "two sides and the lintel";
    for (const Vertex& vertex : pieces->a->vertices) {
        const Vec3 place = vertex.localPosition;
        EXPECT_NEAR(vertex.uv.x, place.x + place.z, 1e-5);
        EXPECT_NEAR(vertex.uv.y, place.y, 1e-5);
    }
    EXPECT_EQ(wall.faces.size(), 12u);
    EXPECT_EQ(door.faces.size(), 12u);
}

// A cut is small beside a large mesh, and what it does not reach is copied as it stands.
TEST(Booleans, LeaveTheRestOfAMeshAsItWas) {
    const auto ballOf = [](uint32_t kind, float x) {
        Object ball = mergeVerticesByPosition(*buildUvSphereMesh(1, 12));
        for (size_t i = 0; i < ball.faces.size(); ++i) ball.faces[i].texture = int16_t(i % 50);
        ball.attribute = kind;
        ball.position = {x, 0.1f, 0.05f};
        ball.rotation = {20, 40 * x, 70};
        return ball;
    };
    const auto cornersOf = [](const Object& object, const Face& face) {
        std::array<std::array<float, 5>, 3> corners;
        for (int k = 0; k < 3; ++k) {
            const Vertex& vertex = object.corner(face, k);
            const auto [x, y, z] = vertex.localPosition;
            corners[k] = {x, y, z, vertex.uv.x, vertex.uv.y};
        }
        std::ranges::sort(corners);
        return corners;
    };
    for (const auto& [kindA, kindB] : {std::pair(0u, 0u), {1u, 1u}, {0u, 1u}, {1u, 0u}})
        for (const BooleanOperation operation : {add, subtract}) {
            const Object a = ballOf(kindA, 0), b = ballOf(kindB, 1.7f);
            const auto pieces = csgBooleanObjects(a, b, operation);
            ASSERT_TRUE(pieces.ok()) << pieces.reason();
            size_t kept = 0;
            for (const auto& [before, after] : {std::pair(&a, &pieces->a), {&b, &pieces->b}}) {
                std::map<std::array<std::array<float, 5>, 3>, int16_t> textures;
                for (const Face& face : before->faces)
                    textures[cornersOf(*before, face)] = face.texture;
                for (const Face& face : (*after)->faces) {
                    const auto same = textures.find(cornersOf(**after, face));
                    if (same == textures.end()) continue;
                    ++kept;
                    EXPECT_EQ(face.texture, same->second);
                }
                // Flat faces, and each lit from the side to which it looks.
                Object lit = duplicateObject(**after);
                computeObjectNormals(lit);
                for (size_t i = 0; i < lit.vertices.size(); ++i)
                    EXPECT_LT(lengthVec3(lit.vertices[i].normal - (*after)->vertices[i].normal),
                              1e-3f)
                        << kindA << kindB << int(operation) << (before == &a);
            }
            EXPECT_GT(kept, a.faces.size() / 2);
            if (kindA == kindB) {
                EXPECT_EQ(joinedMeasures(wholeOf(*pieces)).openEdges, 0u);
            }
        }
}

TEST(Booleans, SplitWithASolidAndWithAKnife) {
    const Object block = boxBetween({-1, -1, -1}, {1, 1, 1});
    const auto byBox = csgBooleanObjects(block, boxBetween({0, -2, -2}, {3, 2, 2}), split);
    ASSERT_TRUE(byBox.ok());
    EXPECT_NEAR(measuresOf(*byBox->a).area, 12, 1e-4);
    EXPECT_NEAR(measuresOf(*byBox->b).area, 12 - 4 + 0.0, 4.1);

    Object knife = *buildGridMesh(0.5f, 0.5f, 2); // much smaller than the block
    knife.position = {0, 0.5f, 0};
    const auto byKnife = csgBooleanObjects(block, knife, split);
    ASSERT_TRUE(byKnife.ok());
    const double first = measuresOf(*byKnife->a).area, second = measuresOf(*byKnife->b).area;
    EXPECT_NEAR(first + second, 24, 1e-4);
    EXPECT_NEAR(std::min(first, second), 4 + 8 * 0.5, 1e-4);

    Object shell = boxBetween({0.2f, -2, -2}, {6, 2, 2}); // seen from outside, without its far end
    flipObjectFaces(shell, true);
    std::erase_if(shell.faces, [&](const Face& face) {
        return std::ranges::all_of(face.indices, [&](uint32_t corner) {
            return shell.vertices[corner].localPosition.x == 6;
        });
    });
    const auto byShell = csgBooleanObjects(block, shell, split);
    ASSERT_TRUE(byShell.ok());
    EXPECT_NEAR(measuresOf(*byShell->a).area, 4 + 8 * 1.2, 1e-4) << "what lies outside";
}

// After a union each object keeps only a part of its surface, but goes on cutting as a whole, also
// after it has moved.
TEST(Booleans, CutWithTheSolidThatAnObjectWas) {
    const Object left = boxBetween({0, 0, 0}, {2, 2, 2}), right = boxBetween({1, 0, 0}, {3, 2, 2});
    auto pieces = csgBooleanObjects(left, right, add);
    ASSERT_TRUE(pieces.ok());
    pieces->a->cutsAsSolid = true;
    pieces->a->position = {10, 0, 0};
    const auto cut =
        csgBooleanObjects(boxBetween({11, 0.5f, 0.5f}, {14, 1.5f, 1.5f}), *pieces->a, subtract);
    ASSERT_TRUE(cut.ok());
    EXPECT_NEAR(measuresOf(*cut->a).area, 2 * 4 + 1, 1e-4) << "cut off at x = 12";
}

// In the editor each object keeps its own piece, so that from the second cut on the wall is open.
TEST(Booleans, CutAWallAgainAndAgain) {
    Object wall = boxBetween({-6, 0, -0.5f}, {6, 4, 0.5f});
    std::vector<Object> frames;
    for (int i = 0; i < 8; ++i) {
        Object window = boxBetween({-0.4f, -0.5f, -1}, {0.4f, 0.5f, 1});
        window.position = {-5 + 1.3f * float(i), i % 2 ? 2.0f : 1.0f, 0};
        auto pieces = csgBooleanObjects(wall, window, subtract);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        wall = std::move(*pieces->a);
        frames.push_back(std::move(*pieces->b));
    }
    Object house = duplicateObject(wall);
    for (Object& frame : frames) {
        BooleanPieces both;
        both.a = std::move(house);
        both.b = std::move(frame);
        house = wholeOf(both);
    }
    const Measures measures = joinedMeasures(house);
    EXPECT_EQ(measures.openEdges, 0u);
    EXPECT_NEAR(-measures.volume, 48 - 8 * 0.8, 1e-4);
    // Two sides with 36 corners and 8 holes, four narrow sides, and four faces in each window.
    EXPECT_EQ(house.faces.size(), 2 * (36u - 2 + 2 * 8) + 4 * 2 + 8 * 4 * 2) << "needless corners";
}

// The open piece must keep the sides that its solid had, whatever its kind says.
TEST(Booleans, CutAPieceAgainWhicheverWayItLooks) {
    for (const bool looksOutwards : {false, true}) {
        for (const uint32_t kind : {kindInterior, kindPlain}) {
            for (const bool joins : {false, true}) {
                const auto box = [&](Vec3 low, Vec3 high) {
                    Object object = painted(boxBetween(low, high), 0, kind);
                    if (looksOutwards) flipObjectFaces(object, true);
                    return object;
                };
                Object block = box({-4, -4, -4}, {4, 4, 4}), tools;
                for (const float at : {1.0f, -3.0f}) {
                    const Object rod = box({at, at, -5}, {at + 2, at + 2, 5});
                    const bool isSecond = kind != kindInterior; // of bodies, a is the tool
                    auto pieces = csgBooleanObjects(isSecond ? rod : block, isSecond ? block : rod,
                                                    joins ? add : subtract);
                    ASSERT_TRUE(pieces.ok()) << pieces.reason();
                    if (isSecond) std::swap(pieces->a, pieces->b);
                    block = std::move(*pieces->a);
                    tools = wholeOf({std::move(tools), std::move(pieces->b)});
                }
                const Measures whole =
                    joinedMeasures(wholeOf({std::move(block), std::move(tools)}));
                EXPECT_EQ(whole.openEdges, 0u);
                EXPECT_NEAR(whole.volume, (looksOutwards ? 1 : -1) * (joins ? 528 : 448), 1e-3)
                    << looksOutwards << kind << joins;
            }
        }
    }
}

// Without a whole end, nothing but the volume shows the sides of a body.
TEST(Booleans, CutAHalvedBodyAgain) {
    for (const bool looksOutwards : {false, true}) {
        Object block = painted(boxBetween({0, 0, 0}, {4, 4, 8}), 0, kindPlain);
        if (looksOutwards) flipObjectFaces(block, true);
        const auto half = csgBooleanObjects(block, boxBetween({-1, -1, 4}, {5, 5, 9}), split);
        const auto rod = csgBooleanObjects(boxBetween({3, 1, 1}, {9, 2, 2}), *half->a, split);
        EXPECT_NEAR(measuresOf(*rod->b).area, 1 + 4, 1e-4) << looksOutwards;
    }
}

// A pillar is the wall of the room around it, though it looks like a body without ends.
TEST(Booleans, TakeTheSidesOfAToolsPieceFromItsKind) {
    const auto room = csgBooleanObjects(boxBetween({-5, 0, -5}, {5, 8, 5}),
                                        boxBetween({-1, -1, -1}, {1, 9, 1}), subtract);
    ASSERT_TRUE(room.ok());
    const auto niche =
        csgBooleanObjects(*room->b, boxBetween({0.5f, 3, -0.5f}, {3, 4, 0.5f}), subtract);
    ASSERT_TRUE(niche.ok());
    EXPECT_NEAR(measuresOf(*niche->b).area, 1 + 4 * 0.5, 1e-4);
}

// Where the tool reaches into an earlier hole, it ends at the faces that were there.
TEST(Booleans, WidenAHole) {
    for (const auto& [what, low, high, area] :
         std::vector<std::tuple<const char*, Vec3, Vec3, double>>{
             {"over its rim", {0.5f, 1, -3}, {2, 2, 3}, 2 * (1.5 + 1) * 2},
             {"through its middle", {-0.25f, 1, -3}, {0.25f, 2, 3}, 2 * (0.5 + 1) * 2}}) {
        const auto niche = csgBooleanObjects(boxBetween({-6, -4, -1}, {6, 4, 1}),
                                             boxBetween({-1, -3, 0}, {1, 3, 2}), subtract);
        const auto wider = csgBooleanObjects(*niche->a, boxBetween(low, high), subtract);
        ASSERT_TRUE(wider.ok()) << what;
        EXPECT_NEAR(measuresOf(*wider->b).area, area, 1e-4) << what;
    }
}

TEST(Booleans, CombineASolidWithItsCopyAHairBesideIt) {
    struct Case {
        Object shape;
        Vec3 position, rotation;
    };
    const Case cases[] = {
        {*buildUvSphereMesh(1, 16), {0, 0, 0.0001f}, {}},
        {*buildTriangleSphereMesh(1.5f, 4), {}, {0, 0.01f, 0}},
        {*buildTriangleSphereMesh(1.5f, 20), {}, {0, 0.1f, 0}},
        {buildBoxMesh(2, 2, 3), {0.00001f, 0, 0}, {}},
        {buildPrismMesh(2, 3), {}, {0.001f, 0, 0}},
        {*buildUvSphereMesh(1, 20), {}, {0, 0.01f, 0}},
        // It has a corner that cannot grow away from all its faces.
        {meshOf({{2, 1, 1}, {1, 1, -3}, {-3, -2, -1}, {3, 3, -1}, {3, -2, 3}, {-3, -2, 3}},
                {{0, 2, 4},
                 {2, 1, 4},
                 {1, 3, 4},
                 {3, 0, 4},
                 {2, 0, 5},
                 {1, 2, 5},
                 {3, 1, 5},
                 {0, 3, 5}}),
         {},
         {}}};
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        Object copy = duplicateObject(c.shape);
        copy.position = c.position;
        copy.rotation = c.rotation;
        const Measures alone = measuresOf(c.shape);
        for (const BooleanOperation operation : {add, subtract}) {
            const auto pieces = csgBooleanObjects(c.shape, copy, operation);
            ASSERT_TRUE(pieces.ok()) << pieces.reason();
            const Measures measures = joinedMeasures(wholeOf(*pieces), 15);
            EXPECT_EQ(measures.openEdges, 0u);
            EXPECT_NEAR(measures.volume, operation == add ? alone.volume : 0, 0.01);
            // A union has the area of one; a difference is a skin with two sides on half of it.
            EXPECT_LT(measures.area, 1.01 * alone.area);
        }
    }
}

// Folded faces leave a mesh closed and its volume right; only the area shows them.
TEST(Booleans, FoldNoFacesFarFromTheOrigin) {
    const auto areaAt = [](float far) {
        Object pipe = *buildHalfPipeMesh(1.43f, 2.5f, 1.69f, 8),
               ball = *buildUvSphereMesh(1.78f, 26);
        pipe.position = {999.04f - 1000 + far, 0.38f, 999.91f - 1000 + far};
        pipe.rotation = {29, 133, 281};
        ball.position = {999.12f - 1000 + far, 0.63f, 999.52f - 1000 + far};
        ball.rotation = {226, 200, 138};
        return measuresOf(*csgBooleanObjects(pipe, ball, subtract)->a).area;
    };
    EXPECT_NEAR(areaAt(1000), areaAt(0), 0.01);
}

// What the other object does not reach is put aside while the rest is filled, and leaves open
// edges.
TEST(Booleans, StayClosedWhereBodiesTouchAlongAnEdge) {
    const auto cylinder = [](float height, float radius, Vec3 place, Vec3 turn) {
        Object body = *buildCylinderMesh(height, radius, 4);
        body.position = place;
        body.rotation = turn;
        return body;
    };
    Object body = cylinder(2, 2, {0, 3, 3}, {90, 180, 0});
    for (const Object& other :
         {boxBetween({0, 4, 0}, {4, 6, 4}), cylinder(3, 1, {1, 2, 3}, {0, 270, 0}),
          boxBetween({2, 1, 4}, {6, 3, 7})}) {
        const auto pieces = csgBooleanObjects(body, other, add);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        body = optimizeObject(wholeOf(*pieces));
        EXPECT_EQ(joinedMeasures(body).openEdges, 0u);
    }
}

TEST(Booleans, LeaveNoNeedlessFacesFarFromTheCut) {
    Object hall = boxBetween({0, 0, 0}, {12, 4, 12});
    for (int i = 0; i < 3; ++i) hall = *tesselateObject(hall);
    const auto pieces = csgBooleanObjects(hall, boxBetween({11, 0, 5}, {14, 3, 7}), add);
    ASSERT_TRUE(pieces.ok());
    EXPECT_EQ(pieces->a->faces.size(), 18u) << "of " << hall.faces.size();
}

// Each corner that a cut leaves within a straight edge would spoil the cuts after it, until a floor
// breaks open.
TEST(Booleans, LeaveCornersOnlyWhereTheRoomsHaveThem) {
    for (uint32_t level = 0; level < 20; ++level) {
        std::mt19937 random(level);
        std::vector<Object> rooms;
        for (int i = 0; i < 25; ++i) {
            const bool isCorridor = i % 2;
            const auto length = [&] { return float(3 + random() % (isCorridor ? 40 : 8)); };
            Vec3 size{length(), float(3 + random() % 3), isCorridor ? 2 : length()};
            if (random() % 2) std::swap(size.x, size.z);
            const Vec3 low{float(random() % 40), -size.y, float(random() % 40)};
            Object room = boxBetween(size * -0.5f, size * 0.5f);
            room.position = low + size * 0.5f;
            for (Object& other : rooms) {
                auto pieces = csgBooleanObjects(room, other, add);
                ASSERT_TRUE(pieces.ok()) << pieces.reason();
                for (auto& [object, piece] : {std::pair(&room, &pieces->a), {&other, &pieces->b}})
                    if (*piece) *object = std::move(**piece);
            }
            rooms.push_back(std::move(room));
        }
        for (const Object& room : rooms)
            for (const Vertex& vertex : room.vertices)
                for (int axis = 0; axis < 3; ++axis) {
                    const float place = vertex.localPosition[axis] + room.position[axis];
                    ASSERT_NEAR(place, std::round(place), 1e-6f) << "level " << level;
                }
    }
}

// Or there is a crack. Far away, a corner within a side does not lie exactly on it.
TEST(Booleans, AFaceGetsTheCornersThatAreCutIntoTheOneBesideIt) {
    for (uint32_t level = 0; level < 12; ++level) {
        std::mt19937 random(level);
        const auto length = [&] { return float(3 + random() % 8); };
        std::vector<Object> rooms;
        for (int i = 0; i < 5; ++i) {
            const Vec3 half{0.5f * length(), 0.25f * length(), 0.5f * length()};
            Object room = boxBetween(half * -1, half);
            room.rotation = {30, 133, 270};
            const Vec3 middle{float(random() % 8) + half.x, -half.y, float(random() % 8) + half.z};
            room.position = transformDirectionMatrix4(middle, composePlacement(room).normals) +
                            Vec3{2000, 0, -2000};
            joinWithAll(std::move(room), rooms);
        }
        for (const Object& room : rooms)
            for (const Face& face : room.faces)
                for (int k = 0; k < 3; ++k) {
                    const Vec3 a = room.corner(face, k).localPosition;
                    const Vec3 b = room.corner(face, (k + 1) % 3).localPosition;
                    for (const Vertex& vertex : room.vertices) {
                        const float toA = lengthVec3(vertex.localPosition - a);
                        const float toB = lengthVec3(vertex.localPosition - b);
                        const bool isWithin =
                            std::min(toA, toB) > 0.1f && toA + toB < lengthVec3(b - a) + 1e-6f;
                        EXPECT_FALSE(isWithin) << "level " << level;
                    }
                }
    }
}

// Turned walls no longer agree to the bit, and equally large rooms share floors in every way.
TEST(Booleans, AGrowingLevelKeepsItsFloorHoweverItStands) {
    constexpr int side = 24, width = 6;
    for (const Vec3 turn : {Vec3{}, {0, 90, 0}, {0, 45, 0}, {0, 1, 0}, {30, 133, 270}}) {
        for (uint32_t level = 0; level < 12; ++level) {
            std::mt19937 random(level);
            std::array<std::array<bool, side>, side> isFloor{};
            std::vector<Object> rooms;
            for (int i = 0; i < 7; ++i) {
                const int x = 8 + int(random() % 9), z = 8 + int(random() % 9);
                for (int k = 0; k < width * width; ++k)
                    isFloor[x + k % width][z + k / width] = true;
                Object room = boxBetween({-3, -4, -3}, {3, 0, 3});
                room.rotation = turn;
                room.position = transformDirectionMatrix4({float(x), 0, float(z)},
                                                          composePlacement(room).normals);
                joinWithAll(std::move(room), rooms);
            }
            double area = 0, expected = 0;
            for (const auto& row : isFloor) expected += double(std::ranges::count(row, true));
            for (Object& room : rooms) {
                std::erase_if(room.faces, [&](const Face& face) {
                    return std::ranges::any_of(face.indices, [&](uint32_t corner) {
                        return room.vertices[corner].localPosition.y < -0.01f;
                    });
                });
                area += measuresOf(room).area;
            }
            EXPECT_NEAR(area, expected, 0.01) << turn.x << ", " << turn.y << ", level " << level;
        }
    }
}

TEST(Booleans, TellWhetherTheyHaveCut) {
    const Object large = boxBetween({-300, -1.5f, -300}, {300, 1.5f, 300});
    const struct {
        Vec3 place;
        bool isCut;
    } cases[] = {{{599.25f, 0, 599}, true}, // they share less than a millionth of their floors
                 {{600, 0, 20}, true},      // wall to wall
                 {{600, 0, 600}, false},    // only along an edge
                 {{601, 0, 0}, false}};
    for (const auto& [place, isCut] : cases) {
        Object other = duplicateObject(large);
        other.position = place;
        const auto pieces = csgBooleanObjects(large, other, add);
        ASSERT_TRUE(pieces.ok()) << pieces.reason();
        EXPECT_EQ(pieces->isACut, isCut) << place.x << ", " << place.z;
        EXPECT_EQ(pieces->isBCut, isCut) << place.x << ", " << place.z;
    }
}

TEST(Booleans, MergedBodiesAreJoinedWhereOneLiesWithinAnother) {
    Object one = wholeOf(
               {wholeOf({boxBetween({3, 2, 4}, {7, 4, 6}), boxBetween({1, 1, 4}, {4, 5, 6})}),
                boxBetween({2, 4, 2}, {4, 6, 7})}),
           other = wholeOf({boxBetween({4, 3, 4}, {5, 6, 5}), boxBetween({2, 2, 2}, {7, 7, 7})});
    for (Object* merged : {&one, &other}) {
        merged->attribute = kindExterior;
        merged->rotation = {139, 263, 0};
    }
    const auto pieces = csgBooleanObjects(one, other, BooleanOperation::add);
    ASSERT_TRUE(pieces.ok()) << pieces.reason();
    EXPECT_NEAR(std::abs(volumeOf(*pieces)), 125 + 12, 0.01);
}

TEST(Booleans, SayWhichObjectTheyRefuse) {
    Object good = boxBetween({0, 0, 0}, {2, 2, 2}), broken = boxBetween({1, 1, 1}, {3, 3, 3});
    good.name = "Hall";
    broken.name = "Pillar";
    Object empty, crossing = wholeOf({duplicateObject(broken), boxBetween({0, 1, 1}, {3, 3, 3})});
    crossing.solid = std::make_shared<const Solid>(copyWholeObject(crossing), SolidState());
    crossing.name = "Pillar";
    empty.name = "Nothing";
    broken.vertices[3].localPosition.y = std::nanf("");
    for (const auto& [object, reason] : std::vector<std::pair<const Object*, std::string>>{
             {&empty, "The object \"Nothing\" has no faces."},
             {&broken, "The object \"Pillar\" has a corner without a place."},
             {&crossing, "The object \"Pillar\" crosses itself."}}) {
        const auto result = csgBooleanObjects(good, *object, subtract);
        EXPECT_FALSE(result.ok());
        EXPECT_EQ(result.reason(), reason);
    }
}

// No tolerance changes that, and each one that is tried takes as long.
TEST(Booleans, RefuseAtOnceWhatCrossesInAMillionPlaces) {
    Object along, across;
    for (int i = 0; i < 300; ++i) {
        const float from = float(i), to = from + 0.5f;
        appendMesh(boxBetween({from, 0, 0}, {to, 1, 300}), along);
        appendMesh(boxBetween({0, 0, from}, {300, 1, to}), across);
    }
    EXPECT_EQ(csgBooleanObjects(along, across, add).reason(), crossTooOften);
}

// An edge is split where others have corners on it, and must not be split for ever.
TEST(Booleans, ASolidFollowsAMeshWithSlivers) {
    constexpr float step = 1.5f * precisionEpsilons.weldEpsilon;
    const struct {
        const char* what;
        std::vector<Vec3> corners;
        std::vector<Triangle> faces;
    } cases[] = {{"each corner on the edge of the other two",
                  {{}, {step, 0, 0}, {step / 2, 0, step}},
                  {{0, 1, 2}}},
                 {"all corners on one line",
                  {{-1, 0, 0}, {-0.5f, 0, 0}, {0, 0, 0}, {0.5f, 0, 0}, {-0.5f, 1, 0}},
                  {{3, 0, 4}, {4, 2, 0}, {3, 1, 0}}}};
    for (const auto& [what, corners, faces] : cases) {
        Object room = boxBetween({0, 0, 0}, {4, 3, 4});
        room.solid = std::make_shared<const Solid>(copyWholeObject(room), SolidState{{.size = 48}});
        const Object before = copyWholeObject(room);
        const uint32_t first = room.vertexCount();
        for (const Vec3 corner : corners)
            room.vertices.push_back({.localPosition = Vec3{2, 0, 2} + corner});
        room.faces.pop_back(); // a new hole
        for (const auto& [a, b, c] : faces)
            room.faces.push_back({.indices = {first + a, first + b, first + c}});
        EXPECT_TRUE(refitSolid(room, before)) << what;
    }
}

// A narrow face whose corners are rounded is askew, and its plane runs far off beyond them.
TEST(Booleans, UncoverAFloorOfNarrowFaces) {
    constexpr float off = 3 * precisionEpsilons.weldEpsilon;
    const auto meshOf = [](std::vector<Vec3> corners) {
        Object mesh;
        for (const Vec3 corner : corners) mesh.vertices.push_back({.localPosition = corner});
        for (uint32_t i = 0; i < corners.size(); i += 3)
            mesh.faces.push_back({.indices = {i, i + 1, i + 2}});
        return mesh;
    };
    const Object floor = meshOf({{19, 0, 33}, {21, 0, 53}, {19, off, 37}});
    const Object strip = meshOf({{38, 0, 47},
                                 {10, 0, 45},
                                 {14, off, 45},
                                 {38, 0, 47},
                                 {14, off, 45},
                                 {40, 0, 45},
                                 {38, 0, 47},
                                 {10, off, 47},
                                 {10, 0, 45}});
    const auto left = surfaceWithout(floor, strip, precisionEpsilons.weldEpsilon);
    ASSERT_TRUE(left);
    // Of its 4 square units, between the lines z = 45 and z = 47.
    EXPECT_NEAR(measuresOf(*left).area, 4 - 0.35, 0.002);
}
