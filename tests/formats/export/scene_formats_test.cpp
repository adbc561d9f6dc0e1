#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "../../core/closed_shapes.h"
#include "core/flip.h"
#include "core/normals.h"
#include "core/object_kinds.h"
#include "formats/export/erl.h"
#include "formats/export/face_measures.h"
#include "formats/export/movie.h"
#include "formats/export/swf.h"
#include "formats/export/tri.h"
#include "formats/images/jpeg2000.h"

namespace korvane {
namespace {

Object triangleOf(Vec3 a, Vec3 b, Vec3 c) {
    Object object;
    for (const Vec3 corner : {a, b, c}) object.vertices.push_back({.localPosition = corner});
    object.faces.push_back({.indices = {0, 1, 2}});
    computeObjectNormals(object);
    return object;
}

TriangleFrames framesOf(std::vector<ScreenTriangles> frames) {
    return [frames, next = size_t(0)]() mutable -> std::optional<ScreenTriangles> {
        if (next == frames.size()) return {};
        return frames[next++];
    };
}

class SceneFormats : public testing::Test {
protected:
    SceneFormats() { std::filesystem::create_directory(folder); }
    ~SceneFormats() override { std::filesystem::remove_all(folder); }

    const std::string folder = testing::TempDir() + "export";
    const std::string path = folder + "/out";
};

TEST_F(SceneFormats, ProjectsWhatFacesTheEyeBeyondTheNearDepth) {
    const PictureCamera camera{{}, {0, 0, 1}, 100, {100, 100}};
    const struct {
        const char* what;
        Vec3 depths;
        float x;
        uint32_t attribute;
        size_t triangles;
    } cases[] = {{"whole", {4, 4, 4}, 0, 0, 1},
                 {"a body shows its other side", {4, 4, 4}, 0, 1, 0},
                 {"beside the picture", {4, 4, 4}, 3, 0, 0},
                 {"beyond the size of the window", {4, 4, 4}, 1, 0, 1},
                 {"one corner at the near depth", {2, 4, 4}, 0, 0, 1},
                 {"all at the near depth", {2, 2, 2}, 0, 0, 0},
                 {"one corner too near", {1, 4, 4}, 0, 0, 2},
                 {"two corners too near", {4, 1, 1}, 0, 0, 1}};
    for (const auto& [what, z, x, attribute, count] : cases) {
        Object object = triangleOf({x, 0, z.x}, {x + 0.5f, 0, z.y}, {x, 0.5f, z.z});
        object.attribute = attribute;
        const ExportedScene scene{{&object}};
        const auto made = ScreenProjector(scene, {1000, 500}, {0, 0, -1}).project(scene, camera);
        ASSERT_EQ(made.size(), count) << what;
        if (count == 0 || z != Vec3{4, 4, 4}) continue;
        EXPECT_NEAR(made[0].corners[1].x, 625 + x * 250, 0.01) << what;
        EXPECT_NEAR(made[0].corners[2].y, 312.5, 0.01) << what;
        EXPECT_EQ(made[0].colour[0], 255) << what;
    }
}

// How near a triangle is at a pixel: one by the depth, or nothing where it is not.
std::optional<double> nearnessAt(const ScreenTriangle& triangle, Vec2 at) {
    const auto [a, b, c] = triangle.corners;
    const auto area = [](Vec2 p, Vec2 q, Vec2 r) {
        return double(q.x - p.x) * (r.y - p.y) - double(r.x - p.x) * (q.y - p.y);
    };
    const double ofA = area(at, b, c) / area(a, b, c), ofB = area(a, at, c) / area(a, b, c),
                 ofC = 1 - ofA - ofB;
    if (std::min({ofA, ofB, ofC}) < 1e-3) return {};
    return ofA / triangle.depths[0] + ofB / triangle.depths[1] + ofC / triangle.depths[2];
}

TEST_F(SceneFormats, WhatIsPaintedLastIsNearestFromEverySide) {
    std::vector<Object> level;
    const auto addBox = [&](WorldKind kind, Vec3 low, Vec3 high) {
        Object& box = level.emplace_back(cubeMesh());
        for (Vertex& vertex : box.vertices)
            for (int axis = 0; axis < 3; ++axis)
                vertex.localPosition[axis] =
                    vertex.localPosition[axis] < 0 ? low[axis] : high[axis];
        flipObjectFaces(box, true); // all shapes look inwards
        computeObjectNormals(box);
        box.attribute = kind;
    };
    addBox(kindExterior, {-9, 0, -9}, {9, 1, 9});               // the ground
    addBox(kindExterior, {-4, -4, -3}, {4, 0, 3});              // a closed house,
    addBox(kindInterior, {-3.8f, -3, -2.8f}, {0, -0.1f, 2.8f}); // its rooms,
    addBox(kindInterior, {0.2f, -3, -2.8f}, {3.8f, -0.1f, 2.8f});
    addBox(kindPlain, {-2, -1, -1}, {-1, -0.1f, 1}); // a table
    for (const float x : {-7.0f, 5.0f}) addBox(kindExterior, {x, -1, 4}, {x + 1, 0, 8});
    ExportedScene scene;
    for (const Object& object : level) scene.worldObjects.push_back(&object);

    constexpr PictureSize size{320, 200};
    const ScreenProjector projector(scene, size, {0, 0, 1});
    for (int turn = 0; turn < 36; ++turn) {
        const float angle = float(turn) * 0.1745f;
        const Vec3 eye{20 * std::sin(angle), -2.0f - float(turn % 5) * 3, 20 * std::cos(angle)};
        const ScreenTriangles painted = projector.project(scene, {eye, {}, 300, {320, 200}});
        int wrong = 0;
        for (int y = 0; y < size.height; y += 2)
            for (int x = 0; x < size.width; x += 2) {
                double last = 0, nearest = 0;
                for (const ScreenTriangle& triangle : painted)
                    if (const auto here = nearnessAt(triangle, {x + 0.5f, y + 0.5f}))
                        last = *here, nearest = std::max(nearest, *here);
                wrong += last < nearest * 0.999;
            }
        EXPECT_EQ(wrong, 0) << "turned by " << turn * 10;
    }
}

TEST_F(SceneFormats, TriHasTheLastPaintedFirstAndCutsWhatWouldWrap) {
    const ScreenTriangle near{
        {Vec2{-5.5f, 1}, {9, 1}, {1, 9}}, {}, {1, 2, 3}, {Vec2{-0.5f, 2}}, -1};
    const ScreenTriangle huge{{Vec2{-1e5f, -1e5f}, {1e6f, 0}, {0, 1e6f}}};
    ASSERT_TRUE(writeTriFile(path, {320, 200}, framesOf({{huge, near}, {}})));
    const Bytes file = *readFile(path);
    ASSERT_EQ(file.size(), 20 + 8 + 3 * 40 + 8u);
    EXPECT_EQ(Bytes(file.begin(), file.begin() + 51),
              (Bytes{'T', 'R', 'I', 0,   'H', 'D', 'R', 0, 2, 0,   0,   0,   64,  1, 0, 0, 200,
                     0,   0,   0,   'F', 'R', 'M', 0,   3, 0, 0,   0,   251, 255, 1, 0, 9, 0,
                     1,   0,   1,   0,   9,   0,   1,   2, 3, 128, 255, 255, 255, 0, 2, 0, 0}));
    EXPECT_EQ(file[67], 255);
    BlockStreamReader cut{ByteView(file).subspan(68)};
    for (int corner = 0; corner < 3; ++corner) {
        EXPECT_EQ(readBlockStreamU16(cut) % 320, 0);
        EXPECT_EQ(readBlockStreamU16(cut) % 200, 0);
    }
}

// The area that the triangles of the first shape enclose, in pixels, by a reader of its own.
double areaOfSwf(const Bytes& file, PictureSize size) {
    size_t bit = 8 * 8;
    const auto take = [&](int count) {
        int value = 0;
        for (; count > 0; --count, ++bit)
            value = value << 1 | (file.at(bit / 8) >> (7 - bit % 8) & 1);
        return value;
    };
    const auto takeSigned = [&](int count) { return take(count) << (32 - count) >> (32 - count); };
    const auto skipBytes = [&](size_t count) { bit = (bit + 7) / 8 * 8 + count * 8; };
    for (const size_t bytesAfter : {4 + 5 + 6 + 2, 7}) {
        const int bits = take(5);
        for (const int side : {0, size.width, 0, size.height})
            EXPECT_EQ(takeSigned(bits), side * 20);
        skipBytes(bytesAfter);
    }
    double area = 0, x = 0, y = 0;
    while (const int record = take(6)) {
        if (record == 0x10) {
            skipBytes(7);
        } else if (record == 3) {
            const int bits = take(5);
            x = takeSigned(bits);
            y = takeSigned(bits);
            EXPECT_EQ(take(6), 1);
        } else {
            EXPECT_EQ(record << 1 | take(1), 0x7d);
            const double dx = takeSigned(16), dy = takeSigned(16);
            area += (x * dy - y * dx) / 2;
            x += dx;
            y += dy;
        }
    }
    return area / 400;
}

TEST_F(SceneFormats, SwfKeepsTheAreaOfTrianglesOfAnySize) {
    const struct {
        PictureSize size;
        ScreenTriangle triangle;
        double area;
    } cases[] = {{{320, 200}, {{Vec2{-10, 0}, {90, 0}, {0, 50}}}, 2500},
                 {{320, 200}, {{Vec2{-10, -10}, {2000, -10}, {-10, 2000}}}, 64000},
                 {{8192, 4000}, {{Vec2{8000, 0}, {8000, 3000}, {0, 3000}}}, 12e6}};
    for (const auto& [size, triangle, area] : cases) {
        ASSERT_TRUE(writeSwfAnimationFile(path, size, framesOf({{triangle}})));
        const Bytes file = *readFile(path);
        BlockStreamReader length{ByteView(file).subspan(4)};
        EXPECT_EQ(readBlockStreamU32(length), file.size());
        EXPECT_NEAR(areaOfSwf(file, size), area, area / 1000);
    }
}

TEST_F(SceneFormats, SwfShapesHaveOneNumberingInAllFilesOfARun) {
    constexpr size_t placeOfNumber = 32;
    const auto firstNumber = [&] {
        EXPECT_TRUE(writeSwfAnimationFile(path, {320, 200}, framesOf({{}, {}, {}})));
        const Bytes file = *readFile(path);
        BlockStreamReader in{ByteView(file).subspan(placeOfNumber)};
        return int(readBlockStreamU16(in));
    };
    const int before = firstNumber();
    EXPECT_EQ(firstNumber(), before + 3);
}

TEST_F(SceneFormats, ErlListsTheCrossingsFromBelowAlsoOfAFaceThroughTheOrigin) {
    Object low = triangleOf({0, 0, 0}, {0, 2, 0}, {2, 0, 0});
    const Object high = triangleOf({0, 0, 3}, {0.5f, 0, 3}, {0, 0.5f, 3});
    for (Vertex& vertex : low.vertices) vertex.uv = {-0.25f, 0};
    low.faces[0].texture = 1;
    std::array<TextureSlot, 2> slots;
    slots[1].used = true;
    slots[1].width = 2;
    slots[1].height = 1;
    slots[1].pixels = {0, 0, 255, 255, 255, 0, 0, 255};
    ASSERT_TRUE(writeErlFile(path, {{&high}, {&low}, slots}, 2));
    const Bytes file = *readFile(path);
    Bytes cells{2, 0, 0, 0, 0, 0xf8, 1, 2, 0, 0xff, 0xff};
    for (int i = 0; i < 3; ++i) cells.insert(cells.end(), {1, 0, 0, 0, 0, 0xf8, 1});
    EXPECT_EQ(Bytes(file.begin() + 41, file.end()), cells);
}

TEST_F(SceneFormats, FacesWithoutAreaHaveAnglesToo) {
    Object line = triangleOf({}, {}, {0.1f, 0.2f, 0.2f});
    line.name = "line";
    ASSERT_TRUE(writeFaceMeasureList(path, {{&line}}));
    const Bytes file = *readFile(path);
    EXPECT_TRUE(std::string(file.begin(), file.end())
                    .starts_with("Name object: [line]\r\n[Face n\2600] l1=0.000 l2=0.300 l3=0.300 "
                                 "a1\260=90.000 a2\260=90.000 a3\260=0.0"));
}

PixelImage greyFrame(uint8_t level) {
    PixelImage frame;
    frame.width = frame.height = 64;
    frame.pixels.assign(64 * 64 * 4, level);
    return frame;
}

TEST_F(SceneFormats, AMovieHasItsFramesInOrderOrIsNotThere) {
    auto movie = MovieWriter::create(path, {});
    for (int i = 0; i < 20; ++i) ASSERT_TRUE(movie->addFrame(greyFrame(uint8_t(i * 10))));
    ASSERT_TRUE(movie->finish());
    const Bytes file = *readFile(path);
    BlockStreamReader reader{file};
    EXPECT_EQ(readBlockStreamString(reader), "PACK");
    EXPECT_EQ(readBlockStreamU32(reader), 20u);
    for (int i = 0; i < 20; ++i) EXPECT_NEAR(readJpeg2000Chunk(reader)->pixels[0], i * 10, 2);
    EXPECT_EQ(reader.left(), 0u);

    {
        auto failing = MovieWriter::create(folder + "/second", {});
        ASSERT_TRUE(failing->addFrame(greyFrame(0)));
        static_cast<void>(failing->addFrame({}));
        EXPECT_TRUE(failing->finish().reason().starts_with("second, frame 1: "));
    }
    EXPECT_EQ(listFiles(folder, "*"), std::vector<std::string>{"out"});
}

} // namespace
} // namespace korvane
